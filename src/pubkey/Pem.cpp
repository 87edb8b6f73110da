/*
 * Cuts PEM blocks out of text and writes them, with further helpers that wipe the ordinary buffers
 * which the Base64 of private keys passes through.
 */
#include "pubkey/Pem.h"

#include "foundation/Base64.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

std::string Boundary(std::string_view kind, std::string_view label) {
  return "-----" + std::string(kind) + " " + std::string(label) + "-----";
}

}  // namespace

// The body is a view of `text`. `End` lets a caller go on behind this block to find the next.
std::optional<TPemBlock> ExtractPEMBlock(std::string_view text, std::string_view label) {
  const std::string header = Boundary("BEGIN", label), footer = Boundary("END", label);
  const std::size_t start = text.find(header);
  if (start == text.npos) return std::nullopt;
  const std::size_t bodyStart = start + header.size();
  const std::size_t bodyEnd = text.find(footer, bodyStart);
  if (bodyEnd == text.npos) throw EVlError(TVlErrorCode::seUnexpectedEndStorageContent);
  return TPemBlock{Trim(text.substr(bodyStart, bodyEnd - bodyStart)), bodyEnd + footer.size()};
}

std::string WritePEMBlock(std::string_view label, TByteView der) {
  return Boundary("BEGIN", label) + "\n" + WriteLines(TBase64::Encode(der), kPemLineWidth) +
         Boundary("END", label) + "\n";
}

std::string WriteLines(std::string_view text, std::size_t width, bool continuation) {
  std::string lines;
  // Enough without continuation: 100 characters in lines of 64 need 102. So the string doesn't
  // move to a larger buffer and leave key text behind that AppendBase64Lines can't wipe.
  lines.reserve(text.size() + text.size() / width + 1);
  while (!text.empty()) {
    const bool goesOn = continuation && text.size() >= width;
    const std::string_view line = text.substr(0, goesOn ? width - 1 : width);
    lines += line;
    lines += goesOn ? "\\\n" : "\n";
    text.remove_prefix(line.size());
  }
  return lines;
}

void AppendText(TSecretBytes& file, std::string_view text) {
  file.insert(file.end(), text.begin(), text.end());
}

void AppendBase64Lines(TSecretBytes& file, TByteView bytes, std::size_t width) {
  std::string text = TBase64::Encode(bytes);
  std::string lines = WriteLines(text, width);
  AppendText(file, lines);
  CleanseMemory(text.data(), text.size());
  CleanseMemory(lines.data(), lines.size());
}

TSecretBytes DecodeSecretBase64(std::string_view text) {
  TBytes bytes = TBase64::Decode(text);
  TSecretBytes result(bytes.begin(), bytes.end());
  CleanseMemory(bytes.data(), bytes.size());
  return result;
}

}  // namespace vornask
