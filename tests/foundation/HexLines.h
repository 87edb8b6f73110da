// Reading the case files of tests/data: one case a line, fields separated by single blanks, bytes
// as hex digits. A field may be empty.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <string_view>
#include <vector>

namespace vornask::test {

inline std::vector<std::vector<std::string>> ReadCases(const std::string& name) {
  std::ifstream file(std::string(TEST_DATA) + "/" + name);
  std::vector<std::vector<std::string>> cases;
  for (std::string line; std::getline(file, line);) {
    std::vector<std::string>& fields = cases.emplace_back(1);
    for (const char c : line) {
      if (c == ' ')
        fields.emplace_back();
      else
        fields.back() += c;
    }
  }
  EXPECT_FALSE(cases.empty()) << name;
  return cases;
}

inline std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (std::size_t i = 0; i + 1 < hex.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

inline std::u16string FromHex16(std::string_view hex) {  // low byte first
  const std::string bytes = FromHex(hex);
  std::u16string text;
  for (std::size_t i = 0; i + 1 < bytes.size(); i += 2)
    text += static_cast<char16_t>(static_cast<unsigned char>(bytes[i]) |
                                  static_cast<unsigned char>(bytes[i + 1]) << 8);
  return text;
}

}  // namespace vornask::test
