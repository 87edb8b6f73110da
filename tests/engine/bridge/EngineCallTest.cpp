// What crosses the engine boundary, seen from the other side: a call table of a few entries that
// note what they were given and answer what a test wants.
#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <vector>

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/EngineCall.h"
#include "engine/bridge/IAdoNetConnection.h"
#include "engine/bridge/Messages.h"

namespace vornask {
namespace {

using Handle = TAdoNetApi::Handle;
using Status = TAdoNetApi::Status;

int object, text;  // their addresses serve as handles
int released;      // texts, buffers and objects given back
bool nullPointer;
std::u16string received;
std::u16string answer;
std::int32_t answerCount;
Status status;
Handle lastError;

Status Receive(Handle, const char16_t* value, std::int32_t count) {
  nullPointer = value == nullptr;
  received.assign(value, static_cast<std::size_t>(count));
  return status;
}

Status AnswerText(Handle, std::int32_t, Handle* value) {
  *value = &text;
  return status;
}

Status Release(Handle) {
  ++released;
  return -1;  // which nobody minds
}

TAdoNetApi MakeApi() {
  TAdoNetApi api;
  api.GetStringPtr = [](Handle, std::int32_t* count) -> const char16_t* {
    *count = answerCount;
    return nullPointer ? nullptr : answer.data();
  };
  api.GetBufferPtr = [](Handle, std::int32_t* count) {
    *count = answerCount;
    return nullPointer ? nullptr : reinterpret_cast<const std::uint8_t*>("bytes");
  };
  api.ReleaseString = api.ReleaseBuffer = [](Handle) { ++released; };
  api.ReleaseDataReader = api.ReleaseConnection = api.ReleaseCommand = Release;
  api.GetLastError = [](Handle) { return lastError; };
  api.SetConnectionString = Receive;
  api.GetFieldAsString = api.GetFieldAsBytes = AnswerText;
  return api;
}

class EngineCallTest : public testing::Test {
 protected:
  EngineCallTest() {
    released = 0;
    status = 0;
    nullPointer = false;
    lastError = nullptr;
    Answer(u"");
  }
  static void Answer(std::u16string units) {
    answer = std::move(units);
    answerCount = static_cast<std::int32_t>(answer.size());
  }

  TAdoNetApi api = MakeApi();
  IAdoNetDataReader reader{{api, &object}};
  IAdoNetConnection connection{{api, &object}};
};

TEST_F(EngineCallTest, TextGoesInAsUtf16) {
  connection.SetConnectionString("Zoë \U0001F600");
  EXPECT_EQ(received, u"Zoë \U0001F600");
  EXPECT_EQ(received.size(), 6u);  // a surrogate pair counts twice
}

TEST_F(EngineCallTest, AZeroFollowsATextOfAnyLength) {
  api.SetConnectionString = [](Handle, const char16_t* value, std::int32_t count) {
    received.assign(value, static_cast<std::size_t>(count) + 1);
    return status;
  };
  for (const std::size_t size : {1, 63, 64, 65, 1000}) {
    connection.SetConnectionString(std::string(size, 'a'));
    EXPECT_EQ(received, std::u16string(size, u'a') + u'\0');
  }
}

TEST_F(EngineCallTest, EmptyTextIsNoNullPointer) {
  connection.SetConnectionString({});
  EXPECT_FALSE(nullPointer);
  EXPECT_EQ(received, u"");
}

TEST_F(EngineCallTest, TextComesBackOnceAndIsReleased) {
  Answer(u"a\U0001F600" + std::u16string(1, 0xD800));
  EXPECT_EQ(reader.GetFieldAsString(0), "a\U0001F600\uFFFD");  // the lone surrogate is replaced
  EXPECT_EQ(released, 1);

  {
    const TEngineText held = reader.ReadFieldText(0);
    EXPECT_EQ(held.Get().data(), answer.data());  // the engine's own memory
    EXPECT_EQ(released, 1);
  }
  EXPECT_EQ(released, 2);
}

TEST_F(EngineCallTest, CountsAndPointersThatMeanNothingReadNothing) {
  Answer(u"text");
  for (const std::int32_t count : {0, -1, INT32_MIN}) {
    answerCount = count;
    EXPECT_EQ(reader.GetFieldAsString(0), "") << count;
    EXPECT_TRUE(reader.GetFieldAsBytes(0).empty()) << count;
  }
  answerCount = 4;
  EXPECT_EQ(reader.GetFieldAsBytes(0), (TBytes{'b', 'y', 't', 'e'}));
  nullPointer = true;
  EXPECT_EQ(reader.GetFieldAsString(0), "");
  EXPECT_TRUE(reader.GetFieldAsBytes(0).empty());
  EXPECT_EQ(released, 9);
}

TEST_F(EngineCallTest, OnlyTheLowHalfOfATruthValueCounts) {
  api.ReadDataReader = [](Handle, std::int32_t* value) {
    *value = 0x7F0000;
    return 0;
  };
  EXPECT_FALSE(reader.ReadDataReader());
}

TEST_F(EngineCallTest, BytesAndTruthValuesGoInAsTheEngineTakesThem) {
  api.ReleaseParameter = Release;
  api.SetParameterAsBytes = [](Handle, const std::uint8_t* value, std::int32_t count) {
    return (value == nullptr) == (count == 0) ? 0 : -1;
  };
  api.SetParameterAsBoolean = [](Handle, std::int32_t value) { return value == -1 ? 0 : -1; };
  IAdoNetParameter parameter({api, &object});
  const TBytes none, some{1, 2, 3};
  EXPECT_NO_THROW(parameter.SetParameterAsBytes(none));
  EXPECT_NO_THROW(parameter.SetParameterAsBytes(some));
  EXPECT_NO_THROW(parameter.SetParameterAsBoolean(true));
}

TEST_F(EngineCallTest, RestrictionsArePackedWithTheirLengths) {
  const std::vector<std::string> restrictions{"äbc", ""};
  EXPECT_EQ(PackSchemaRestrictions(restrictions),
            (TBytes{2, 0, 0, 0, 3, 0, 0, 0, 0xE4, 0, 'b', 0, 'c', 0, 0, 0, 0, 0}));
}

TEST_F(EngineCallTest, AFailureCarriesTheEnginesText) {
  const auto failure = [&] {
    try {
      connection.SetConnectionString("x");
    } catch (const EAdoNetError& error) {
      EXPECT_EQ(error.ErrorCode, 0);
      return error.Message();
    } catch (const Exception& error) {
      return "plain: " + error.Message();
    }
    return std::string("none");
  };
  status = 1;
  EXPECT_EQ(failure(), "none");
  status = -1;
  EXPECT_EQ(failure(), "Unknown error");
  lastError = &text;
  Answer(u"Anmeldung ungültig");
  EXPECT_EQ(failure(), "Anmeldung ungültig");
  EXPECT_EQ(released, 1);
  status = -100;
  EXPECT_EQ(failure(), "plain: Invlid handle");
}

TEST_F(EngineCallTest, EachObjectIsReleasedOnceAndNoneWithoutAHandle) {
  api.CreateConnectionCommand = [](Handle, Handle* command) {
    *command = status == 0 ? &text : nullptr;
    return 0;
  };
  connection.CreateConnectionCommand();
  EXPECT_EQ(released, 1);
  status = 1;
  EXPECT_THROW(connection.CreateConnectionCommand(), Exception);
  EXPECT_EQ(released, 1);
}

TEST_F(EngineCallTest, TheEngineIsLeftAloneOnceTheProcessEnds) {
  EngineStopped = adonetconsts::sEngineStopped;
  { const IAdoNetDataReader late({api, &object}); }
  EXPECT_THROW(connection.SetConnectionString("x"), EAdoNetError);
  EngineStopped = nullptr;
  EXPECT_EQ(released, 0);
}

}  // namespace
}  // namespace vornask
