// Documents in both of their forms, made by another program.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <vector>

#include "foundation/Hex.h"
#include "foundation/Stream.h"

namespace vornask::test {

struct TDocument {
  TBytes Bson;
  std::string Text;
};

inline std::vector<TDocument> ReadDocuments() {
  std::ifstream file(std::string(TEST_DATA) + "/documents.txt");
  std::vector<TDocument> documents;
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with('#')) continue;
    const std::size_t blank = line.find(' ');
    documents.push_back({HexToBytes(line.substr(0, blank)), line.substr(blank + 1)});
  }
  EXPECT_FALSE(documents.empty());
  return documents;
}

// As the slowest of connections gives them: a byte at a time.
class TTricklingStream : public TMemoryStream {
 public:
  explicit TTricklingStream(TByteView bytes) : TMemoryStream({bytes.begin(), bytes.end()}) {}
  std::size_t Read(std::span<std::uint8_t> target) override {
    return TMemoryStream::Read(target.first(std::min<std::size_t>(target.size(), 1)));
  }
};

}  // namespace vornask::test
