#include "python/LibCryptoLoader.h"

#include <dlfcn.h>

#include <string>

#include "foundation/Exceptions.h"

// The build lists the functions of libcrypto that the module calls. Each gets a stand-in here,
// which jumps to where the pointer beside it leads; so the linker has no need of the library
// itself.
#define LIBCRYPTO_FUNCTION(name)                                                             \
  extern "C" __attribute__((visibility("hidden"))) void* libcrypto_##name;                   \
  void* libcrypto_##name = nullptr;                                                          \
  asm(".pushsection .text\n.globl " #name "\n.hidden " #name "\n.type " #name                \
      ", @function\n" #name ":\n  jmp *libcrypto_" #name "(%rip)\n.size " #name ", .-" #name \
      "\n.popsection");
#include "LibCryptoFunctions.def"
#undef LIBCRYPTO_FUNCTION

namespace vornask {
namespace {

constexpr const char* kLibrary = "libcrypto.so.3";

void* FindFunction(void* library, const char* name) {
  if (void* const function = dlsym(library, name)) return function;
  throw Exception(std::string(dlerror()));
}

bool Load() {
  // Python's own modules share it. It stays loaded: its functions run at the end of the process.
  void* const library = dlopen(kLibrary, RTLD_NOW | RTLD_LOCAL);
  if (!library) throw Exception("Signing in needs the library " + std::string(kLibrary));
#define LIBCRYPTO_FUNCTION(name) libcrypto_##name = FindFunction(library, #name);
#include "LibCryptoFunctions.def"
#undef LIBCRYPTO_FUNCTION
  return true;
}

}  // namespace

void LoadLibCrypto() {
  [[maybe_unused]] static const bool isLoaded = Load();  // tried again after a failure
}

}  // namespace vornask
