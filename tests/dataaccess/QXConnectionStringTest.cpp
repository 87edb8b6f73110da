/*
 * Checks how a connection string is read into an owner's options and written back. The builder
 * holds no settings itself: it reads and writes TOwner through two callbacks, and passes names it
 * does not know to a nested builder. Setting a string gives unnamed options their defaults, and a
 * refused string must leave the earlier settings as they were. Tables cover the parsing, error and
 * quoting rules, and two loops with random text look for values that do not survive the round trip
 * and for errors that change settings.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "dataaccess/QXConnectionString.h"

namespace vornask {
namespace {

using enum TConnectionStringParamType;

// A name's index is its option value, so atOAuth is 1. The "at" prefix may be left out when
// reading and is dropped when writing.
constexpr std::string_view kAuthentication[] = {"atLogin", "atOAuth"};

// The owner of a builder: options by code, with the order in which they were set.
struct TOwner {
  std::map<TOption, TVariant> Options;
  std::vector<TOption> Order;

  // An option that was not set yet reads as null, without being added to the map.
  TVariant Get(TOption code) { return Options.contains(code) ? Options[code] : TVariant::Null{}; }
  void Set(TOption code, const TVariant& value) {
    // Both refusals throw before anything is stored, so the owner keeps its old value. They let
    // the tests check restoring and the hiding of a password.
    if (code == prPort && value == TVariant(13)) throw Exception("Unlucky port");
    if (code == prPassword && value == TVariant("refused")) throw Exception("Refused");
    Options[code] = value;
    Order.push_back(code);
  }
};

// Keeps the names it doesn't know, as text.
class TNestedBuilder : public TConnectionStringBuilder {
 public:
  TNestedBuilder(TGetPropProc getProp, TSetPropProc setProp)
      : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
    // Static, so the table is built once for all builders. Authentication has the higher priority
    // and is written before UTC Dates although it is listed after it.
    static const TConnectionStringParams params = {
        {.Name = "UTC Dates", .Code = prUTCDates, .DataType = ptBoolean, .DefaultValue = false},
        {.Priority = ppHighest,
         .Name = "Authentication",
         .Synonyms = {"Auth"},
         .Code = prAuthentication,
         .DataType = ptEnumeration,
         .DefaultValue = 0,
         .EnumNames = kAuthentication,
         .EnumPrefix = "at"},
    };
    AddParams(params);
  }

 protected:
  // DSN is skipped silently; other unknown names, such as User, are an error.
  bool IgnoreUnknownParam(const TPair& pair) const override { return pair.Name == "DSN"; }
};

class TBuilder : public TConnectionStringBuilder {
 public:
  // The callbacks keep a reference to the owner, so it must outlive the builder; the fixture
  // declares it first for that reason.
  explicit TBuilder(TOwner& owner)
      : TConnectionStringBuilder(
            [&owner](TOption code) { return owner.Get(code); },
            [&owner](TOption code, const TVariant& value) { owner.Set(code, value); }) {
    static const TConnectionStringParams params = {
        {.Name = "Data Source",
         .Synonyms = {"Server", "Host"},
         .Code = prServer,
         .DefaultValue = ""},
        {.Name = "Password",
         .Synonyms = {"PWD"},
         .Code = prPassword,
         .DefaultValue = "",
         .IsSecret = true},
        {.Name = "Gone", .Code = prDatabase, .DefaultValue = ""},
        {.Name = "Port",
         .Code = prPort,
         .DataType = ptInteger,
         .DefaultValue = 0,
         .AlternativeDefaults = {80, 443}},
        {.Name = "Database", .Code = prDatabase, .DefaultValue = ""},  // takes Gone's place
    };
    AddParams(params);
    SetNestedBuilder<TNestedBuilder>();
  }
};

class ConnectionString : public testing::Test {
 protected:
  // Starts from a setting that is not a default, so a refused string can be shown to have kept it.
  ConnectionString() { Builder.SetConnectionString("Port=1"); }

  // An empty result means that the text was accepted.
  std::string ErrorOf(std::string_view text) {
    try {
      Builder.SetConnectionString(text);
    } catch (const std::exception& error) {
      return error.what();
    }
    return {};
  }

  TOwner Owner;
  TBuilder Builder{Owner};
};

TEST_F(ConnectionString, IsReadIntoPairs) {
  struct {
    std::string_view Text, Pairs;
  } const cases[] = {
      {"", ""},
      {" ; ;\n;", ""},
      {"a=1;b = x y ;c=", "[a|1][b|x y][c|]"},
      {"a==b;c", "[a|=b][c|]"},
      {"abc;def=1", "[abc|def=1]"},
      {"a=\"x;y=\"\"z\"\"\";b=\" q \"", "[a|x;y=\"z\"][b|q]"},
      {"a=\"open;b=1", "[a|\"open;b=1]"},
      {"a='x;b=y'", "[a|'x][b|y']"},
      {"a=bread and butter or Not", "[a|bread and butter or Not]"},
      {"a=http://host//x", "[a|http://host//x]"},
      {"a=/*;*/B;b=1", "[a|/*;*/B][b|1]"},
  };
  for (const auto& test : cases) {
    std::string pairs;
    for (const auto& pair : TConnectionStringBuilder::ParseConnectionString(test.Text))
      pairs += "[" + pair.Name + "|" + pair.Value + "]";
    EXPECT_EQ(pairs, test.Pairs) << test.Text;
  }
}

TEST_F(ConnectionString, SetsTheOwnersOptions) {
  Owner.Order.clear();
  // Names and enumeration values ignore case, and synonyms lead to the same option. The number 2.5
  // counts as true for a boolean, and "+8080" is read as 8080.
  Builder.SetConnectionString(
      "host=one;PWD=p;UTC Dates=2.5;Auth=oauth;Server=two;Database=d;DSN=ignored;port=+8080");
  EXPECT_EQ(Owner.Get(prServer), TVariant("two"));  // of two synonyms, the later one
  EXPECT_EQ(Owner.Get(prPassword), TVariant("p"));
  EXPECT_EQ(Owner.Get(prUTCDates), TVariant(true));
  EXPECT_EQ(Owner.Get(prAuthentication), TVariant(1));
  EXPECT_EQ(Owner.Get(prDatabase), TVariant("d"));
  EXPECT_EQ(Owner.Get(prPort), TVariant(8080));

  // What isn't named returns to its default, and so does an enumeration with an unknown name.
  Builder.SetConnectionString("Authentication=Kerberos");
  EXPECT_EQ(Owner.Get(prServer), TVariant(""));
  EXPECT_EQ(Owner.Get(prAuthentication), TVariant(0));
}

TEST_F(ConnectionString, IsWrittenWithoutDefaults) {
  EXPECT_EQ(Builder.GetConnectionString(), "Port=1");
  // Port vanishes from the result because 443 is one of its alternative defaults. The password
  // needs its quotes for the semicolon, and synonyms come back as the main names.
  Builder.SetConnectionString("auth=atOAuth;utc dates=TRUE;Port=443;Password=\"a;b\";Server=s");
  EXPECT_EQ(Builder.GetConnectionString(),
            "Data Source=s;Password=\"a;b\";Authentication=OAuth;UTC Dates=True");
  Owner.Order.clear();
  Builder.SetConnectionString(Builder.GetConnectionString());
  // Only values that differ reach the owner, so applying the current text again sets nothing.
  EXPECT_TRUE(Owner.Order.empty());
}

TEST_F(ConnectionString, RefusesWhatItCannotApplyAndKeepsTheSettings) {
  // Duplicates are found whatever their case. A wrong password is reported under its main name and
  // as ***, because the parameter is marked secret.
  struct {
    std::string_view Text, Error;
  } const cases[] = {
      {"=1", "Connection parameter name missing"},
      {"Port=1;Server=a;PORT=2", "Connection parameter can't be added twice: PORT"},
      {"User=x;Port=2", "Connection parameter name is unknown: User"},
      {"Port=x",
       "Invalid connection parameter or value:\r\n  Port=x\r\n"
       "'x' is not a valid integer value"},
      {"UTC Dates=maybe",
       "Invalid connection parameter or value:\r\n  UTC Dates=maybe\r\n"
       "'maybe' is not a valid boolean value"},
      {"Port=13", "Invalid connection parameter or value:\r\n  Port=13\r\nUnlucky port"},
      {"PWD=refused", "Invalid connection parameter or value:\r\n  Password=***\r\nRefused"},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(ErrorOf(test.Text), test.Error);
    // Holds even where a valid pair stands beside the bad one, as in "User=x;Port=2": the port is
    // still 1.
    EXPECT_EQ(Builder.GetConnectionString(), "Port=1") << test.Text;
  }
}

TEST_F(ConnectionString, NamesTheSettingThatCannotBeWritten) {
  // Stored directly, past Set. The new text is valid; what fails is turning the 1.5 already held
  // into an integer, and the message names that parameter.
  Owner.Options[prPort] = 1.5;
  EXPECT_EQ(ErrorOf("Port=2"),
            "Internal error\r\nConnection parameter: Port\r\n"
            "Could not convert into ordinal value");
}

TEST_F(ConnectionString, ItsOwnerMayHaveOtherTextsAndDefaults) {
  // The first hook translates text before it is converted, the second after a value was written,
  // so "ja" goes in and comes out while the owner holds true.
  auto& hooks = Builder.GetHooks();
  hooks.OnBeforeStringToValue = [](TOption, std::string_view text) {
    return text == "ja" ? "true" : std::string(text);
  };
  hooks.OnAfterValueToString = [](TOption, std::string_view text) {
    return text == "True" ? "ja" : std::string(text);
  };
  hooks.OnGetParamDefault = [](TOption code, TVariant& value) {
    if (code == prServer) value = "localhost";
  };
  Builder.SetConnectionString("UTC Dates=ja;Port=5");
  EXPECT_EQ(Owner.Options[prUTCDates], TVariant(true));
  EXPECT_EQ(Owner.Options[prServer], TVariant("localhost"));
  // The server was not named, so it received the hook's default, and a value equal to its default
  // is not written.
  EXPECT_EQ(Builder.GetConnectionString(), "Port=5;UTC Dates=ja");
  // Four from the outer builder and two from the nested one; Database replaced Gone and does not
  // add to the count.
  EXPECT_EQ(Builder.GetAllParams().size(), 6U);
}

TEST_F(ConnectionString, QuotesValuesThatWouldBreakOut) {
  // A value that is already properly quoted is left alone. One that merely begins and ends with
  // quotes is quoted again with its inner quotes doubled, or its Server part would be read as a
  // pair of its own.
  struct {
    std::string_view Value, Text;
  } const cases[] = {
      {"plain text", "plain text"},
      {"a=b", "\"a=b\""},
      {"it's", "it's"},
      {"say \"hi\"", "\"say \"\"hi\"\"\""},
      {"\"quoted; already\"", "\"quoted; already\""},
      {"\"x\";Server=evil;B=\"y\"", "\"\"\"x\"\";Server=evil;B=\"\"y\"\"\""},
      {"a/*b", "\"a/*b\""},
  };
  for (const auto& test : cases)
    EXPECT_EQ(TConnectionStringBuilder::QuoteValue(test.Value), test.Text);
  // The second argument lists the characters that call for quotes; here it includes the single
  // quote.
  EXPECT_EQ(TConnectionStringBuilder::QuoteValue("it's", "\";='"), "\"it's\"");
}

// Any value comes back as itself and changes no other; only blanks at its ends are lost, and the
// quotes of a value that was quoted already.
TEST_F(ConnectionString, CarriesAnyValue) {
  constexpr std::string_view kPieces = "ab;=\"\"'/*-# \t\n\x01\xC3\xA9";
  // The fixed seed gives the same sequence in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    // The marks at both ends keep blanks inside, where they must survive, and the first one stops
    // the value from looking quoted already.
    std::string value = "<";
    for (auto length = random() % 12; length > 0; --length)
      value += kPieces[random() % kPieces.size()];
    value += random() % 2 ? ">" : "\"";
    Owner.Set(prPassword, value);
    Owner.Set(prDatabase, "d");
    const std::string text = Builder.GetConnectionString();
    // Resets the options first. Otherwise the owner would still hold the values and the next call
    // would have nothing to restore.
    Builder.SetConnectionString("");
    Builder.SetConnectionString(text);
    ASSERT_EQ(Owner.Get(prPassword), TVariant(value)) << text;
    // Also covers the database set beside the password, which would change if the password broke
    // out of its quotes.
    ASSERT_EQ(Builder.GetConnectionString(), text);
  }
}

TEST_F(ConnectionString, SurvivesAnyText) {
  constexpr std::string_view kWords[] = {"Port", "Password", "Auth", "=", ";",    "\"",   "1",
                                         " ",    "/*",       "*/",   "'", "\x01", "\xFF", "x"};
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    std::string text;
    // 14 is the number of entries in kWords and must change with it.
    for (auto length = random() % 16; length > 0; --length) text += kWords[random() % 14];
    const std::string before = Builder.GetConnectionString();
    // Accepted text may change the settings, so only refused text is compared with the state
    // before it.
    if (ErrorOf(text).empty()) continue;
    EXPECT_EQ(Builder.GetConnectionString(), before) << text;
  }
}

}  // namespace
}  // namespace vornask
