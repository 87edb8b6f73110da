#include "pki/cms/EmbeddedPassword.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

constexpr std::int64_t kLeastSize = 46;
constexpr std::size_t kAesKeySize = 16, kAesTextSize = 16;
constexpr std::size_t kDesKeyDigits = 16, kDesTextDigits = 48;

[[noreturn]] void RaiseBroken() { throw EVlError(TVlErrorCode::sePKCS12DataBroken); }

TBytes Read(TStream& stream, std::size_t size) {
  TBytes bytes(size);
  stream.ReadBuffer(bytes);
  return bytes;
}
TBytes ReadHex(TStream& stream, std::size_t digits) {
  const TBytes text = Read(stream, digits);
  return HexToBytes(std::string(text.begin(), text.end()));
}

TBytes Decrypt(TCipherKind cipher, const TBytes& key, TBytes text) {
  const TBytes iv(cipher == TCipherKind::AES ? 16 : 8);
  CipherFactory::CreateCipher(cipher, TCipherMode::cmCBC, key, iv)->Decrypt(text);
  return text;
}

TBytes WithoutPadding(TBytes text) {
  constexpr std::size_t kBlockSize = 8;
  const std::size_t count = text.back();
  if (count > kBlockSize ||
      !std::ranges::all_of(TByteView(text).last(count), [&](auto byte) { return byte == count; }))
    RaiseBroken();
  text.resize(text.size() - count);
  return text;
}

}  // namespace

std::string ReadEmbeddedPassword(TStream& stream) {
  if (stream.GetSize() - stream.GetPosition() < kLeastSize) RaiseBroken();
  // A mark, the version "6" or "7", a mark, and how the password is encrypted.
  constexpr std::uint8_t kMark[] = {0xA1, 0xF8, 0x4E}, kSecondMark[] = {0, 0, 0, 6, 0, 0, 0};
  const TBytes header = Read(stream, 13);
  const TByteView view = header;
  if (!std::ranges::equal(view.first(3), kMark) || (view[3] != '6' && view[3] != '7') ||
      !std::ranges::equal(view.subspan(4, 7), kSecondMark))
    RaiseBroken();

  TBytes password;
  if (view[11] == '!' && view[12] == 6) {
    const TBytes key = Read(stream, kAesKeySize);
    password = Decrypt(TCipherKind::AES, key, Read(stream, kAesTextSize));
  } else if (view[11] == 'A' && view[12] == '5') {
    const TBytes key = ReadHex(stream, kDesKeyDigits);
    password = WithoutPadding(Decrypt(TCipherKind::DES, key, ReadHex(stream, kDesTextDigits)));
  } else {
    RaiseBroken();
  }
  if (stream.GetPosition() >= stream.GetSize()) RaiseBroken();  // no file follows
  return std::string(password.begin(), password.end());
}

}  // namespace vornask
