// Keys and other bytes from the folder of test data.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask::test {

inline TBytes ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  // A file that can't be opened fails the test without stopping it; the caller then gets no bytes.
  EXPECT_TRUE(file) << path;
  // These iterators take each byte as it is, where formatted reading would skip whitespace.
  return {std::istreambuf_iterator<char>(file), {}};
}

inline TBytes ReadData(const std::string& name) {
  return ReadFile(std::string(TEST_DATA) + "/" + name);
}

inline TVlKey ReadKey(const std::string& name, std::string_view password = {}) {
  return TVlKey::ImportFrom(ReadData(name), password);
}

}  // namespace vornask::test
