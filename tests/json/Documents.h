// Documents in both of their forms, made by another program.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <vector>

#include "foundation/Hex.h"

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

}  // namespace vornask::test
