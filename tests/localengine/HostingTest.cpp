// Start-up as a host does it, and handles that are no longer, or never were, what a call needs.

#include <atomic>
#include <chrono>
#include <thread>
#include <tuple>

#include "EngineTest.h"

namespace {

constexpr std::int32_t Code(std::uint32_t number) { return static_cast<std::int32_t>(number); }

// Calls an entry with a null handle and nothing else. Entries without a status are tested below.
template <class... Args>
void ExpectBadHandle(const char* name, Status (*entry)(Args...)) {
  EXPECT_EQ(std::apply(entry, std::tuple<Args...>()), kBadHandle) << name;
}
template <class Other>
void ExpectBadHandle(const char*, Other) {}

TEST_F(EngineTest, EveryEntryAnswersANullHandle) {
  int entries = 0;
#define ENTRY(group, name, result, parameters) \
  ++entries;                                   \
  ExpectBadHandle(#name, Engine().name);
#include "engine/bridge/engine_entries.def"
  EXPECT_EQ(entries, 189);

  std::int32_t length = -1;
  EXPECT_EQ(Engine().GetStringPtr(nullptr, &length), nullptr);
  EXPECT_EQ(length, 0);
  EXPECT_EQ(Engine().GetBufferPtr(nullptr, &length), nullptr);
  EXPECT_EQ(Engine().GetLastError(nullptr), nullptr);
  Engine().ReleaseString(nullptr);
  Engine().ReleaseBuffer(nullptr);
}

TEST_F(EngineTest, AHandleServesOnlyItsOwnObjectAndOnlyOnce) {
  std::int32_t value = 0;
  EXPECT_EQ(Engine().GetConnectionState(factory_, &value), kBadHandle);
  EXPECT_EQ(Engine().ReleaseFactory(connection_), kBadHandle);
  EXPECT_EQ(Engine().GetConnectionState(reinterpret_cast<Handle>(0x7ffd12345678), &value),
            kBadHandle);

  Handle first = nullptr, second = nullptr;
  ASSERT_EQ(Engine().CreateConnectionCommand(connection_, &first), 0);
  EXPECT_EQ(Engine().ReleaseCommand(first), 0);
  EXPECT_EQ(Engine().ReleaseCommand(first), kBadHandle);
  ASSERT_EQ(Engine().CreateConnectionCommand(connection_, &second), 0);  // takes the freed place
  EXPECT_EQ(Engine().GetCommandTimeout(first, &value), kBadHandle);
  EXPECT_EQ(Engine().GetCommandTimeout(second, &value), 0);
  EXPECT_EQ(Engine().SetCommandConnection(second, factory_), kBadHandle);
  EXPECT_EQ(Engine().ReleaseCommand(second), 0);
}

TEST_F(EngineTest, ARunningCallKeepsItsObjectFromAReleaseByAnotherThread) {
  for (int round = 0; round < 100; ++round) {
    Handle command = nullptr;
    ASSERT_EQ(Engine().CreateConnectionCommand(connection_, &command), 0);
    const std::u16string sql = u"SELECT 1";
    ASSERT_EQ(Engine().SetCommandText(command, TEXT(sql)), 0);
    std::atomic<int> calls = 0, ended = 0;
    // Calls until the command is gone; each one works or finds a bad handle.
    const auto callOn = [&](auto entry) {
      Status status = 0;
      for (; status == 0; ++calls) status = entry();
      EXPECT_EQ(status, kBadHandle);
      ++ended;
    };
    std::thread run(callOn, [&] {
      std::int32_t affected = 0;
      return Engine().ExecuteCommandNonQuery(command, &affected);
    });
    std::thread ask(callOn, [&] {
      std::int32_t timeout = 0;
      return Engine().GetCommandTimeout(command, &timeout);
    });
    while (calls < 10 && ended < 2) std::this_thread::yield();
    EXPECT_EQ(Engine().ReleaseCommand(command), 0);
    run.join();
    ask.join();
  }
}

TEST_F(EngineTest, ObjectsLiveAsLongAsAnotherNeedsThem) {
  Handle connection = nullptr, command = nullptr, reader = nullptr, again = nullptr;
  ASSERT_EQ(Engine().CreateConnection(factory_, &connection), 0);
  const std::u16string address = u"Server=:memory:", sql = u"SELECT 'still here'";
  ASSERT_EQ(Engine().SetConnectionString(connection, TEXT(address)), 0);
  ASSERT_EQ(Engine().OpenConnection(connection), 0);
  ASSERT_EQ(Engine().CreateConnectionCommand(connection, &command), 0);
  ASSERT_EQ(Engine().SetCommandText(command, TEXT(sql)), 0);
  EXPECT_EQ(Engine().ReleaseConnection(connection), 0);
  ASSERT_EQ(Engine().GetCommandConnection(command, &again), 0);
  EXPECT_NE(again, connection);
  ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0);
  EXPECT_EQ(Engine().ReleaseCommand(command), 0);
  EXPECT_EQ(Rows(reader), "still here");
  EXPECT_EQ(Engine().ReleaseConnection(again), 0);
  EXPECT_EQ(Engine().ReleaseDataReader(reader), 0);
}

TEST_F(EngineTest, StartUpFailsWithTheNumbersOfTheHostingLibrary) {
  const Api& engine = Engine();
  const std::string configuration = engine.ConfigurationFile();
  void *context = nullptr, *delegate = nullptr, *entry = nullptr;
  EXPECT_EQ(engine.Initialize("/nowhere/x.runtimeconfig.json", nullptr, &context),
            Code(0x80008093));
  EXPECT_EQ(engine.Initialize(nullptr, nullptr, &context), Code(0x80008081));
  EXPECT_EQ(engine.GetDelegate(nullptr, 5, &delegate), Code(0x80008081));
  EXPECT_EQ(engine.Close(nullptr), Code(0x80008081));

  // The runtime runs already, and a host that doesn't finish its start blocks the next one.
  EXPECT_EQ(engine.Initialize(configuration.c_str(), nullptr, &context), 1);
  void* blocked = nullptr;
  EXPECT_EQ(engine.Initialize(configuration.c_str(), nullptr, &blocked), Code(0x800080a3));
  EXPECT_EQ(engine.GetDelegate(context, 4, &delegate), Code(0x80008081));
  EXPECT_EQ(engine.Close(context), 0);
  EXPECT_EQ(engine.Initialize(configuration.c_str(), nullptr, &context), 1);
  EXPECT_EQ(engine.Close(context), 0);

  EXPECT_EQ(engine.LoadEntry("BaseApi", "GetStringPtr", &entry), 0);
  EXPECT_EQ(engine.LoadEntry("ColumnApi", "GetStringPtr", &entry), Code(0x80131522));
  EXPECT_EQ(engine.LoadEntry("BaseApi", "GetStringLength", &entry), Code(0x80131513));
  EXPECT_EQ(engine.Load("/nowhere/engine.dll", "", "GetStringPtr", "", nullptr, &entry),
            Code(0x80070002));
}

TEST_F(EngineTest, StartUpMeetsOrderedFaults) {
  const Api& engine = Engine();
  void *context = nullptr, *delegate = nullptr, *entry = nullptr;
  ASSERT_TRUE(engine.Faults("initialize:fail;delegate:fail;resolve GetStringPtr:fail"));
  EXPECT_LT(engine.Initialize(engine.ConfigurationFile().c_str(), nullptr, &context), 0);
  EXPECT_LT(engine.LoadEntry("BaseApi", "GetStringPtr", &entry), 0);
  ASSERT_TRUE(engine.Faults("delegate@1:fail"));
  ASSERT_EQ(engine.Initialize(engine.ConfigurationFile().c_str(), nullptr, &context), 1);
  EXPECT_LT(engine.GetDelegate(context, 5, &delegate), 0);
  EXPECT_EQ(engine.GetDelegate(context, 5, &delegate), 0);
  EXPECT_EQ(engine.Close(context), 0);
}

TEST_F(EngineTest, CallsMeetOrderedFaults) {
  const Api& engine = Engine();
  const Handle command = Command("SELECT 'text'");
  Handle reader = nullptr, message = nullptr;

  ASSERT_TRUE(engine.Faults("ExecuteCommandReader:fail=line broke"));
  EXPECT_EQ(engine.ExecuteCommandReader(command, &reader), kFailure);
  EXPECT_EQ(Error(command), "line broke");
  ASSERT_TRUE(engine.Faults("ExecuteCommandReader:fail"));
  EXPECT_EQ(engine.ExecuteCommandReader(command, &reader), kFailure);
  EXPECT_EQ(engine.GetLastError(command), nullptr);
  ASSERT_TRUE(engine.Faults("ExecuteCommandReader:badhandle"));
  EXPECT_EQ(engine.ExecuteCommandReader(command, &reader), kBadHandle);

  ASSERT_TRUE(engine.Faults("ReadDataReader@3:fail=third row"));
  const Handle rows = Query("VALUES (1), (2), (3), (4)");
  EXPECT_EQ(Rows(rows), "1\n2");
  EXPECT_EQ(Error(rows), "third row");
  EXPECT_EQ(Rows(rows), "3\n4");  // only that one call failed

  ASSERT_TRUE(engine.Faults("CreateFactory:fail=no licence"));
  EXPECT_EQ(engine.CreateFactory(&message), nullptr);
  EXPECT_EQ(Text(message), "no licence");
  ASSERT_TRUE(engine.Faults("CreateFactory:badhandle"));
  EXPECT_EQ(engine.CreateFactory(&message), nullptr);
  Text(message);

  Handle text = nullptr;
  std::int32_t length = 0;
  ASSERT_TRUE(engine.Faults("GetStringPtr@1:len=-1;GetStringPtr:null"));
  ASSERT_EQ(engine.GetCommandText(command, &text), 0);
  EXPECT_NE(engine.GetStringPtr(text, &length), nullptr);
  EXPECT_EQ(length, -1);
  EXPECT_EQ(engine.GetStringPtr(text, &length), nullptr);
  EXPECT_EQ(length, 13);
  engine.ReleaseString(text);

  const auto start = std::chrono::steady_clock::now();
  ASSERT_TRUE(engine.Faults("PingConnection:sleep=50"));
  EXPECT_EQ(engine.PingConnection(connection_), 0);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));

  for (const char* malformed : {"X", "X:explode", "X@0:fail", "X:sleep=long", "X:fail;Y"})
    EXPECT_FALSE(engine.Faults(malformed)) << malformed;
}

}  // namespace
