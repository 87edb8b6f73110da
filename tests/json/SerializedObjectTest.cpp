/*
 * Checks how objects with described properties are written to JSON and read back, alone, in lists
 * and as variants. Two small classes serve as samples: each lists its properties in a static
 * description, the derived one links to that of its base, and writing and reading follow these
 * descriptions. Values that don't fit the type of a property have to raise an exception instead of
 * being converted.
 */
#include <gtest/gtest.h>

#include "foundation/OperationExceptions.h"
#include "json/JSONTextWriter.h"
#include "json/SerializedObject.h"
#include "json/SerializedProperty.h"

namespace vornask {
namespace {

// Written as its number; the underlying byte sets the range, so 256 is refused on reading.
enum class TColor : std::uint8_t { Red, Green };

class TBase : public TSerializedObject {
 public:
  std::uint32_t Id = 0;
  // The description is built on the first call, so a derived class can refer to it without
  // depending on the order in which statics are initialised.
  static const TObjectClass& Class() {
    static const TObjectClass description =
        TObjectClass::Of<TBase>("TBase", nullptr, {Property<&TBase::Id>("Id")});
    return description;
  }
  // Lets an object reached through a base reference still be written with the properties of its
  // real class.
  const TObjectClass& GetClass() const override { return Class(); }
};

// Has a property of each supported kind, among them a list of its own type, so that nesting is
// covered as well.
class TPerson : public TBase {
 public:
  std::string Name;
  bool Flag = false;
  TColor Color = TColor::Red;
  TDateTime Born;
  IntegerNullable Score;
  std::vector<std::int16_t> Numbers;
  std::vector<std::string> Texts;
  TIntArrNullable Codes;
  TSerializedList<TPerson> Children;
  Ref<TBase> Owner;

  static const TObjectClass& Class() {
    // The order of this list is the order in the text, with the properties of the base in front:
    // Id comes before Name.
    static const TObjectClass description = TObjectClass::Of<TPerson>(
        "TPerson", &TBase::Class(),
        {Property<&TPerson::Name>("Name"), Property<&TPerson::Flag>("Flag"),
         Property<&TPerson::Color>("Color"), Property<&TPerson::Born>("Born"),
         Property<&TPerson::Score>("Score"), Property<&TPerson::Numbers>("Numbers"),
         Property<&TPerson::Texts>("Texts"), Property<&TPerson::Codes>("Codes"),
         Property<&TPerson::Children>("Children"), Property<&TPerson::Owner>("Owner")});
    return description;
  }
  const TObjectClass& GetClass() const override { return Class(); }
};

Ref<TPerson> ReadPerson(std::string_view text) {
  // The cast isn't checked at run time; it holds because the class handed over is that of TPerson.
  return Ref<TPerson>(static_cast<TPerson*>(DeserializeObject(text, TPerson::Class()).get()));
}

TEST(SerializedObject, WritesPropertiesInTheirOrder) {
  const auto person = MakeRef<TPerson>();
  // Above the largest signed 32-bit number, so it would come out negative if the sign were mixed
  // up.
  person->Id = 4'000'000'000;
  person->Name = "a\"b";
  person->Color = TColor::Green;
  // The 789 milliseconds are lost in writing; the text expected below ends in .000.
  person->Born = EncodeDateTime({2024, 1, 31}, {12, 34, 56, 789});
  person->Numbers = {7, -8};
  person->Codes = {9};
  person->Children.push_back(MakeRef<TPerson>());
  person->Children[0]->Codes.emplace();  // an empty one is null
  person->Owner = MakeRef<TBase>();
  // The defaults of each property: an unset date is 1899-12-30, and an unset Score or Owner is
  // null, while empty lists stay [].
  const std::string child =
      R"({"Id":0,"Name":"","Flag":false,"Color":0,"Born":"1899-12-30T00:00:00.000","Score":null,)"
      R"("Numbers":[],"Texts":[],"Codes":null,"Children":[],"Owner":null})";
  const std::string text =
      R"({"Id":4000000000,"Name":"a\"b","Flag":false,"Color":1,"Born":"2024-01-31T12:34:56.000",)"
      R"("Score":null,"Numbers":[7,-8],"Texts":[],"Codes":[9],"Children":[)" +
      child + R"(],"Owner":{"Id":0}})";
  EXPECT_EQ(SerializeObject(person.get()), text);
  // Reading and writing again must give the same text, which covers the reading of every property
  // at once.
  EXPECT_EQ(SerializeObject(ReadPerson(text).get()), text);
  EXPECT_EQ(SerializeObject(nullptr), "{}");
}

// A member without a property, like "other", is skipped along with its content. Milliseconds are
// cut in reading too, so .789 becomes 0.
TEST(SerializedObject, ReadsMembersInAnyCase) {
  const auto person =
      ReadPerson(R"({"other":[{}],"SCORE":5,"born":"2024-01-31T12:34:56.789Z","texts":["a"]})");
  EXPECT_EQ(person->Score, 5);
  EXPECT_EQ(person->Born, EncodeDateTime({2024, 1, 31}, {12, 34, 56, 0}));
  EXPECT_EQ(person->Texts, std::vector<std::string>{"a"});
}

TEST(SerializedObject, RefusesWhatDoesNotFit) {
  // Several numbers are the first ones past their type: 4294967296 for Id, 256 for Color and 32768
  // for an element of Numbers. Null suits neither a string nor an element.
  for (const char* text :
       {R"({"Id":"5"})", R"({"Id":-1})", R"({"Id":4294967296})", R"({"Color":256})",
        R"({"Numbers":[1,32768]})", R"({"Numbers":[1,null]})", R"({"Numbers":1})", R"({"Name":5})",
        R"({"Name":null})", R"({"Flag":1})", R"({"Born":"x"})", R"({"Owner":[]})", R"([])"})
    EXPECT_THROW(ReadPerson(text), JSONException) << text;
  try {
    ReadPerson(R"({"id":"5"})");
    FAIL();
  } catch (const JSONException& error) {
    // The message takes the spelling of the property, not that of the text, and names the class
    // being read although Id belongs to its base.
    EXPECT_EQ(error.Message(), "Data mismatch for property TPerson.Id");
  }
}

TEST(SerializedObject, ExchangesLists) {
  const std::string text = R"([{"Id":1},{"Id":2}])";
  EXPECT_EQ(SerializeList(DeserializeList(text, TBase::Class())), text);
  EXPECT_EQ(SerializeList(TSerializedList<TPerson>()), "[]");
  EXPECT_TRUE(DeserializeList("[]", TPerson::Class()).empty());
  EXPECT_THROW(DeserializeList("[1]", TPerson::Class()), JSONException);
  EXPECT_THROW(DeserializeList("{}", TPerson::Class()), JSONException);
}

TEST(SerializedObject, WritesVariants) {
  const auto object = MakeRef<TBase>();
  // A currency counts ten-thousandths in 64 bits, so its largest value must show all 19 digits,
  // which a double couldn't hold. An empty variant and a null one look the same in JSON.
  const std::pair<TVariant, const char*> cases[] = {
      {TVariant(), "null"},
      {TVariant::Null(), "null"},
      {std::int8_t{-5}, "-5"},
      {std::int64_t{5'000'000'000}, "5000000000"},
      {~std::uint64_t{0}, "18446744073709551615"},
      {0.1, "0.1"},
      {TCurrency{9'223'372'036'854'775'807}, "922337203685477.5807"},
      {EncodeDate(2024, 1, 31), R"("2024-01-31T00:00:00.000")"},
      {true, "true"},
      {u"a\\b", R"("a\\b")"},
      {TVariant::Object(object), R"({"Id":0})"},
  };
  for (const auto& [value, text] : cases) {
    TJSONTextWriter writer;
    WriteVariant(writer, value);
    EXPECT_EQ(writer.GetAsString(), text);
  }
}

TEST(SerializedObject, ConvertsValuesToVariants) {
  using enum TVarType;
  // Null stays null whatever type is asked for. Numbers too small for a double become zero, and
  // integers too long for one are rounded: near 1.2e17 doubles lie 16 apart. A value asked for as
  // varString may be an array, which gives its text.
  const struct {
    std::string Json;
    TVarType Type;
    TVariant Value;
  } kCases[] = {
      {"null", varInteger, TVariant::Null()},
      {"12", varInteger, 12},
      {"12", varInt64, std::int64_t{12}},
      {"4294967295", varUInt32, std::uint32_t{4294967295}},
      {"1.5", varDouble, 1.5},
      {"123456789012345678", varDouble, 123456789012345680.0},  // the nearest one
      {"1e-400", varDouble, 0.0},
      {"-0." + std::string(400, '0') + "1", varDouble, -0.0},
      {R"({"$numberDecimal":"1.5"})", varCurrency, 1.5},
      {R"("2024-01-31T12:34:56.789Z")", varDate, EncodeDateTime({2024, 1, 31}, {12, 34, 56, 0})},
      {R"("2024/01/31T12.34.56Z")", varDate, EncodeDateTime({2024, 1, 31}, {12, 34, 56, 0})},
      {"true", varBoolean, true},
      {"[1]", varString, "[1]"},
      {"12", varString, "12"},
      {R"("a")", varUString, "a"},
  };
  for (const auto& [json, type, value] : kCases)
    EXPECT_EQ(JSONValueToVariant(*DeserializeText(json), type), value) << json;
  // Too large is an error where too small isn't: 1e400 is refused. The exponent
  // 9223372036854775807 is itself at the limit of 64 bits and must not wrap around.
  for (const auto& [json, type] :
       {std::pair("12", varBoolean), std::pair("4294967296", varInteger),
        std::pair("1e400", varDouble), std::pair("1e9223372036854775807", varDouble),
        std::pair("\"a\"", varDate), std::pair("[]", varUString), std::pair("1", varNull),
        std::pair("[]", varObject)})
    EXPECT_THROW(JSONValueToVariant(*DeserializeText(json), type), InvalidDataException) << json;
  const TVariant object =
      JSONValueToVariant(*DeserializeText(R"({"Id":3})"), varObject, &TBase::Class());
  EXPECT_EQ(static_cast<TBase*>(object.GetIf<TVariant::Object>()->get())->Id, 3u);
}

}  // namespace
}  // namespace vornask
