// Exchanges texts and documents with other people's libraries, if they are there.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "Documents.h"
#include "foundation/OperationExceptions.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

// A file for the time of a test.
class TTemporaryFile {
 public:
  // The process id keeps test processes that run at the same time from sharing a file.
  explicit TTemporaryFile(std::string_view name)
      : Name(testing::TempDir() + std::to_string(::getpid()) + std::string(name)) {}
  ~TTemporaryFile() { std::remove(Name.c_str()); }
  // A copy would remove the file while the other object still names it.
  TTemporaryFile(const TTemporaryFile&) = delete;
  TTemporaryFile& operator=(const TTemporaryFile&) = delete;

  const std::string Name;
};

// The command goes through the shell, so a program that isn't there gives a status other than 0,
// just like one that fails.
bool Succeeds(const std::string& command) { return std::system(command.c_str()) == 0; }

// A refusal becomes an ordinary answer, which keeps the answers at two lines for each text.
std::string ThroughBson(const TJSONValue& value) {
  try {
    return DeserializeBson(SerializeToBson(value))->AsString();
  } catch (const JSONException&) {
    return "refused";
  }
}

TEST(JSONPeers, Python) {
  if (!Succeeds("command -v python3 >/dev/null")) GTEST_SKIP() << "python3 isn't there";
  // The literals are joined by the compiler, so TEST_DATA has to be a string literal itself.
  const std::string script = "python3 " TEST_DATA "/texts.py ";
  const TTemporaryFile texts("texts"), answers("answers");
  ASSERT_TRUE(Succeeds(script + "make " + texts.Name));
  std::ifstream input(texts.Name);
  std::ofstream output(answers.Name, std::ios::binary);
  for (std::string text; std::getline(input, text);) {
    const TJSONValuePtr value = DeserializeText(text);
    output << value->AsString() << '\n' << ThroughBson(*value) << '\n';
  }
  // Closing writes out what is still buffered; the script would otherwise see a file cut short.
  output.close();
  EXPECT_TRUE(Succeeds(script + "check " + texts.Name + " " + answers.Name));
}

TEST(JSONPeers, Node) {
  // Node doesn't search its global packages by itself, so their directory beside the binary is
  // added to the path.
  const std::string node =
      "NODE_PATH=$NODE_PATH:$(dirname $(command -v node))/../lib/node_modules node ";
  // Fails both without node and without the package, so one check covers the two.
  if (!Succeeds(node + "-e 'require(\"bson\")' 2>/dev/null"))
    GTEST_SKIP() << "npm's bson isn't there";
  const TTemporaryFile documents("documents");
  std::ofstream output(documents.Name, std::ios::binary);
  for (const auto& [bson, text] : test::ReadDocuments())
    output << BytesToHex(bson) << ' ' << DeserializeBson(bson)->AsString() << '\n';
  // The other process needs the complete file, so it is closed before the command runs.
  output.close();
  EXPECT_TRUE(Succeeds(node + TEST_DATA "/documents.js " + documents.Name));
}

}  // namespace
}  // namespace vornask
