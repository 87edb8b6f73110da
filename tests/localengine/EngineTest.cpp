#include "EngineTest.h"

#include <dlfcn.h>

#include <filesystem>
#include <stdexcept>

#include "foundation/Text.h"

namespace {

template <class Function>
void Find(void* library, const char* name, Function& function) {
  function = reinterpret_cast<Function>(dlsym(library, name));
  if (!function) throw std::runtime_error(name);
}

Api Start() {
  Api api;
  api.directory = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Vornask/";
  void* library = dlopen((api.directory + "libhostfxr.so").c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) throw std::runtime_error(dlerror());
  Find(library, "hostfxr_initialize_for_runtime_config", api.Initialize);
  Find(library, "hostfxr_get_runtime_delegate", api.GetDelegate);
  Find(library, "hostfxr_close", api.Close);
  Find(library, "local_engine_faults", api.Faults);
  Find(library, "local_engine_live_handles", api.LiveHandles);

  const char* directory = api.directory.c_str();
  const Api::InitializeParameters parameters{sizeof parameters, directory, directory};
  void* context = nullptr;
  void* load = nullptr;
  if (api.Initialize(api.ConfigurationFile().c_str(), &parameters, &context) < 0 ||
      api.GetDelegate(context, 5, &load) < 0 || api.Close(context) < 0)
    throw std::runtime_error("the engine doesn't start");
  api.Load = reinterpret_cast<Api::LoadFunction*>(load);

#define ENTRY(group, name, result, parameters)                               \
  if (api.LoadEntry(#group, #name, reinterpret_cast<void**>(&api.name)) < 0) \
    throw std::runtime_error(#name);
#include "engine/bridge/engine_entries.def"
  return api;
}

}  // namespace

std::string Api::ConfigurationFile() const {
  return directory + "Tarnel.Python.DynamicsEngine.runtimeconfig.json";
}

std::string Api::AssemblyFile() const { return directory + "Tarnel.Python.DynamicsEngine.dll"; }

std::int32_t Api::LoadEntry(std::string_view group, const std::string& name,
                            void** function) const {
  const std::string assembly = "Tarnel.Python.DynamicsEngine";
  const std::string type =
      (group == "DynamicsApi" ? assembly : "Tarnel.AdoNetWrapper") + "." + std::string(group);
  return Load(AssemblyFile().c_str(), (type + ", " + assembly).c_str(), name.c_str(),
              (type + "+" + name + "Delegate, " + assembly).c_str(), nullptr, function);
}

const Api& Engine() {
  static const Api api = Start();
  return api;
}

std::string Narrow(std::u16string_view text) { return vornask::Utf16ToUtf8(text); }
std::u16string Wide(std::string_view text) { return vornask::Utf8ToUtf16(text); }

std::string Text(Handle handle) {
  if (!handle) return {};
  std::int32_t length = 0;
  const char16_t* units = Engine().GetStringPtr(handle, &length);
  const std::string text = Narrow({units, static_cast<std::size_t>(length)});
  Engine().ReleaseString(handle);
  return text;
}

std::string Content(Handle handle) {
  if (!handle) return {};
  std::int32_t length = 0;
  const std::uint8_t* bytes = Engine().GetBufferPtr(handle, &length);
  const std::string content(bytes, bytes + length);
  Engine().ReleaseBuffer(handle);
  return content;
}

void EngineTest::SetUp() {
  Handle message = nullptr;
  factory_ = Keep(Engine().CreateFactory(&message), Engine().ReleaseFactory);
  connection_ = Connect("Server=:memory:");
}

void EngineTest::TearDown() {
  Engine().Faults("");
  for (auto kept = kept_.rbegin(); kept != kept_.rend(); ++kept) kept->second(kept->first);
  EXPECT_EQ(Engine().LiveHandles(), 0);
}

Handle EngineTest::Connect(std::string_view connectionString) {
  Handle connection = nullptr;
  EXPECT_EQ(Engine().CreateConnection(factory_, &connection), 0);
  Keep(connection, Engine().ReleaseConnection);
  const std::u16string text = Wide(connectionString);
  EXPECT_EQ(Engine().SetConnectionString(connection, TEXT(text)), 0) << Error(connection);
  EXPECT_EQ(Engine().OpenConnection(connection), 0) << Error(connection);
  return connection;
}

Handle EngineTest::Command(std::string_view sql, Handle connection) {
  Handle command = nullptr;
  EXPECT_EQ(Engine().CreateConnectionCommand(connection ? connection : connection_, &command), 0);
  const std::u16string text = Wide(sql);
  EXPECT_EQ(Engine().SetCommandText(command, TEXT(text)), 0);
  return Keep(command, Engine().ReleaseCommand);
}

Handle EngineTest::Parameter(Handle command, std::string_view name, std::int32_t type) {
  Handle parameter = nullptr;
  Handle parameters = nullptr;
  std::int32_t index = 0;
  EXPECT_EQ(Engine().CreateCommandParameter(command, &parameter), 0);
  EXPECT_EQ(Engine().GetCommandParameters(command, &parameters), 0);
  const std::u16string text = Wide(name);
  EXPECT_EQ(Engine().SetParameterName(parameter, TEXT(text)), 0);
  EXPECT_EQ(Engine().SetParameterDbType(parameter, type), 0);
  EXPECT_EQ(Engine().AddParameter(parameters, parameter, &index), 0);
  Engine().ReleaseParameterCollection(parameters);
  return Keep(parameter, Engine().ReleaseParameter);
}

Handle EngineTest::Query(std::string_view sql, Handle connection) {
  const Handle command = Command(sql, connection);
  Handle reader = nullptr;
  EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << sql << ": " << Error(command);
  return Keep(reader, Engine().ReleaseDataReader);
}

std::int32_t EngineTest::Run(std::string_view sql, Handle connection) {
  const Handle command = Command(sql, connection);
  std::int32_t affected = 0;
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), 0)
      << sql << ": " << Error(command);
  return affected;
}

std::string EngineTest::Rows(Handle reader) {
  std::string rows;
  std::int32_t columns = 0;
  Engine().GetDataReaderFieldCount(reader, &columns);
  for (std::int32_t more = 0; Engine().ReadDataReader(reader, &more) == 0 && more;) {
    if (!rows.empty()) rows += '\n';
    for (std::int32_t i = 0; i < columns; ++i) {
      std::int32_t null = 0;
      Handle text = nullptr;
      EXPECT_EQ(Engine().GetFieldIsDBNull(reader, i, &null), 0);
      EXPECT_EQ(Engine().GetFieldAsString(reader, i, &text), 0) << Error(reader);
      rows += (i ? "|" : "") + (null ? "NULL" : Text(text));
    }
  }
  return rows;
}
