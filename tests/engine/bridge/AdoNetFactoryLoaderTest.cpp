#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "LocalEngine.h"
#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/AdoNetFactoryLoader.h"

namespace vornask {
namespace {

namespace fs = std::filesystem;

constexpr const char* kNotLoaded = "\"Tarnel.Python.DynamicsEngine.dll\" can't be loaded";
constexpr const char* kNotFound = "\"Tarnel.Python.DynamicsEngine.dll\" can't be found";

std::string LoadFailure(TAdoNetFactoryLoader& loader) {
  return Failure<EInitializationError>([&] { loader.LoadEngine(); });
}

using FactoryLoader = LocalEngineTest;

TEST_F(FactoryLoader, AFailedStartCanBeTriedAgain) {
  for (const char* fault : {"initialize:fail", "delegate:fail", "resolve GetStringPtr:fail",
                            "resolve CreateFactory:fail", "resolve SetParameterAsBytes:fail"}) {
    TAdoNetFactoryLoader fresh(kAssembly, "Vornask");
    OrderFaults(fault);
    EXPECT_EQ(LoadFailure(fresh), kNotLoaded) << fault;
    EXPECT_EQ(LoadFailure(fresh), kNotLoaded) << fault;
    EXPECT_EQ(Failure<EInitializationError>([&] { fresh.GetProviderFactory(); }), kNotLoaded);
    OrderFaults("");
    EXPECT_EQ(LoadFailure(fresh), "") << fault;
    EXPECT_TRUE(fresh.GetProviderFactory()->CreateConnection()) << fault;
  }
  loader.LoadEngine();
}

TEST_F(FactoryLoader, TheFactoryGoesWithItsLastUser) {
  loader.LoadEngine();
  loader.LoadEngine();
  const std::weak_ptr<IAdoNetProviderFactory> factory = loader.GetProviderFactory();
  EXPECT_EQ(loader.GetProviderFactory(), factory.lock());
  loader.ReleaseEngine();
  EXPECT_FALSE(factory.expired());
  loader.ReleaseEngine();
  EXPECT_TRUE(factory.expired());
  EXPECT_EQ(LiveHandles(), 0);
  EXPECT_TRUE(loader.GetProviderFactory());  // the runtime is still there
  loader.LoadEngine();
}

TEST_F(FactoryLoader, AMissingFactoryGivesTheEnginesReason) {
  loader.LoadEngine();
  const auto failure = [&] {
    return Failure<EInitializationError>([&] { loader.GetProviderFactory(); });
  };
  OrderFaults("CreateFactory:fail=No licence");
  EXPECT_EQ(failure(), "No licence");
  OrderFaults("CreateFactory:fail");
  EXPECT_EQ(failure(), "Initialization error");
  OrderFaults("");
  EXPECT_TRUE(loader.GetProviderFactory());
}

// Goes after everything that the process ends with, as a pool in a static may.
struct TLateObject {
  ~TLateObject() {
    connection.reset();
    _exit(LiveHandles() == handles ? 0 : 1);
  }
  std::shared_ptr<IAdoNetConnection> connection;
  std::int32_t handles = 0;
};

TEST(FactoryLoaderDeathTest, TheEngineIsNotCalledOnceTheProcessExits) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process in which no engine ran before
  EXPECT_EXIT(
      {
        static TLateObject late;
        TAdoNetFactoryLoader loader(kAssembly, "Vornask");
        loader.LoadEngine();
        late.connection = loader.GetProviderFactory()->CreateConnection();
        late.handles = LiveHandles();
        std::exit(0);
      },
      testing::ExitedWithCode(0), "");
}

TEST(EngineDirectory, IsNamedAfterTheAssemblyUnlessGiven) {
  EXPECT_EQ(TAdoNetFactoryLoader(kAssembly, "Vornask", "/opt/x/").EngineDirectory(),
            "/opt/x/Vornask/");
  EXPECT_EQ(TAdoNetFactoryLoader(kAssembly, "", "/opt/x/").EngineDirectory(), "/opt/x/Dynamics/");
}

TEST(EngineDirectory, TellsWhatIsMissingFromWhatDoesNotLoad) {
  const fs::path root = fs::path(testing::TempDir()) / ("engine-" + std::to_string(getpid()));
  const fs::path engine = root / "Vornask";
  TAdoNetFactoryLoader loader(kAssembly, "Vornask", root.string() + "/");
  EXPECT_EQ(LoadFailure(loader), kNotFound);

  fs::create_directories(engine);
  std::ofstream(engine / "libhostfxr.so") << "no library";
  EXPECT_EQ(LoadFailure(loader), kNotFound);

  std::ofstream(engine / "Tarnel.Python.DynamicsEngine.runtimeconfig.json") << "{}";
  EXPECT_EQ(LoadFailure(loader), kNotLoaded);

  // The runtime starts, but there is no assembly to find entries in.
  fs::remove(engine / "libhostfxr.so");
  fs::create_symlink(GetModuleDirectory() + "Vornask/libhostfxr.so", engine / "libhostfxr.so");
  EXPECT_EQ(LoadFailure(loader), kNotLoaded);
  std::ofstream(engine / kAssembly) << "an assembly";
  EXPECT_EQ(LoadFailure(loader), "");

  // Whoever can choose the current directory must not choose the engine.
  const fs::path current = fs::current_path();
  fs::current_path(root);
  TAdoNetFactoryLoader relative(kAssembly, "Vornask", "");
  EXPECT_EQ(LoadFailure(relative), kNotFound);
  fs::current_path(current);
  fs::remove_all(root);
}

}  // namespace
}  // namespace vornask
