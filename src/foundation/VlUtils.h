// Small text and file helpers of the secure library.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vornask {

// The parts between the delimiters that aren't empty, with `trim` without blanks, tabs and line
// ends around them.
std::vector<std::string> SplitString(std::string_view text, char delimiter, bool trim);

std::string RemoveBlanks(std::string_view text);
std::string EnsureAngleBrackets(std::string_view text);  // <text>; an empty text stays empty

// What stands between the first two double quotes of a text that starts with one.
std::string UnquoteString(std::string_view text);

// Every byte that RFC 3986 doesn't leave unreserved becomes "%" and two upper-case digits.
std::string PercentEncode(std::string_view text);

int GetLastSystemError();        // of the calling thread: errno
std::string GetHomeDirectory();  // empty when the environment names none

// Creates an empty file that nobody else can open or foresee and answers its name. The directory
// is the system's for temporary files unless one is given. EStreamError if it can't be created.
std::string CreateTempFileName(std::string_view directory = {});

}  // namespace vornask
