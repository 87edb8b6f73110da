#include "pubkey/BcryptKdf.h"

#include <array>
#include <cstring>
#include <span>
#include <utility>
#include <vector>

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

constexpr std::size_t kSubkeyCount = 18, kBoxCount = 4, kBoxSize = 256, kHashSize = 32;

// Blowfish's own cipher object has no way in for the salt, which bcrypt mixes into its tables.
struct TBlowfishTables {
  std::array<std::uint32_t, kSubkeyCount> Subkeys;
  std::array<std::array<std::uint32_t, kBoxSize>, kBoxCount> Boxes;
};

// A number as 32-bit digits, the first before the point and all others behind it.
using TFraction = std::vector<std::uint32_t>;

void Divide(std::span<std::uint32_t> number, std::uint32_t divisor) {
  std::uint64_t rest = 0;
  for (std::uint32_t& digit : number) {
    rest = rest << 32 | digit;
    digit = static_cast<std::uint32_t>(rest / divisor);
    rest %= divisor;
  }
}

// sum += factor * number; the factor may be negative as long as the sum isn't.
void AddMultiple(TFraction& sum, const TFraction& number, int factor) {
  std::int64_t carry = 0;
  for (std::size_t i = sum.size(); i-- > 0; carry >>= 32) {
    carry += std::int64_t{sum[i]} + std::int64_t{number[i]} * factor;
    sum[i] = static_cast<std::uint32_t>(carry);
  }
}

// sum += factor * arctan(1 / n), by its series
void AddArcTangent(TFraction& sum, std::uint32_t n, int factor) {
  TFraction power(sum.size());
  power[0] = 1;
  Divide(power, n);
  std::size_t zeros = 0;  // more and more of them, which needn't be divided
  for (std::uint32_t k = 1;; k += 2, factor = -factor) {
    while (zeros < power.size() && power[zeros] == 0) ++zeros;
    if (zeros == power.size()) return;
    TFraction term = power;
    Divide(std::span(term).subspan(zeros), k);
    AddMultiple(sum, term, factor);
    Divide(std::span(power).subspan(zeros), n * n);
  }
}

// Blowfish starts from the digits of pi behind the point.
TBlowfishTables ComputeInitialTables() {
  constexpr std::size_t kWordCount = kSubkeyCount + kBoxCount * kBoxSize;
  TFraction pi(1 + kWordCount + 2);  // two more for what the divisions cut off
  AddArcTangent(pi, 5, 16);          // Machin's formula
  AddArcTangent(pi, 239, -4);
  TBlowfishTables tables;
  static_assert(sizeof(tables) == kWordCount * sizeof(std::uint32_t));
  std::memcpy(&tables, &pi[1], sizeof(tables));
  return tables;
}

class TBcryptState {
 public:
  TBcryptState() : tables_(InitialTables()) {}
  ~TBcryptState() { CleanseMemory(&tables_, sizeof(tables_)); }

  // Mixes the key into the subkeys, and the salt into each block that fills the tables anew.
  void Expand(TByteView key, TByteView salt) {
    std::size_t keyPosition = 0, saltPosition = 0;
    for (std::uint32_t& subkey : tables_.Subkeys) subkey ^= NextWord(key, keyPosition);
    std::uint32_t left = 0, right = 0;
    const auto fill = [&](auto& words) {
      for (std::size_t i = 0; i < words.size(); i += 2) {
        if (!salt.empty()) {
          left ^= NextWord(salt, saltPosition);
          right ^= NextWord(salt, saltPosition);
        }
        Encrypt(left, right);
        words[i] = left;
        words[i + 1] = right;
      }
    };
    fill(tables_.Subkeys);
    for (auto& box : tables_.Boxes) fill(box);
  }

  void Encrypt(std::uint32_t& left, std::uint32_t& right) const {
    std::uint32_t a = left, b = right;
    for (std::size_t round = 0; round < kSubkeyCount - 2; ++round) {
      a ^= tables_.Subkeys[round];
      b ^= Mix(a);
      std::swap(a, b);
    }
    left = b ^ tables_.Subkeys[kSubkeyCount - 1];
    right = a ^ tables_.Subkeys[kSubkeyCount - 2];
  }

 private:
  static const TBlowfishTables& InitialTables() {
    static const TBlowfishTables tables = ComputeInitialTables();
    return tables;
  }

  static std::uint32_t NextWord(TByteView bytes, std::size_t& position) {
    std::uint32_t word = 0;
    for (int i = 0; i < 4; ++i, position = (position + 1) % bytes.size())
      word = word << 8 | bytes[position];
    return word;
  }

  std::uint32_t Mix(std::uint32_t x) const {
    const auto& [a, b, c, d] = tables_.Boxes;
    return ((a[x >> 24] + b[x >> 16 & 0xFF]) ^ c[x >> 8 & 0xFF]) + d[x & 0xFF];
  }

  TBlowfishTables tables_;
};

TSecretArray<kHashSize> ComputeBcryptHash(TByteView password, TByteView salt) {
  constexpr int kExpansions = 64, kEncryptions = 64;
  TBcryptState state;
  state.Expand(password, salt);
  for (int i = 0; i < kExpansions; ++i) {
    state.Expand(salt, {});
    state.Expand(password, {});
  }
  const TByteView text = AsBytes("OxychromaticBlowfishSwatDynamite");
  TSecretArray<kHashSize> hash;
  for (std::size_t block = 0; block < kHashSize; block += 8) {
    std::uint32_t words[2] = {};
    for (std::size_t i = 0; i < 8; ++i) words[i / 4] = words[i / 4] << 8 | text[block + i];
    for (int i = 0; i < kEncryptions; ++i) state.Encrypt(words[0], words[1]);
    for (std::size_t i = 0; i < 8; ++i)  // lowest byte first
      hash[block + i] = static_cast<std::uint8_t>(words[i / 4] >> (8 * (i % 4)));
  }
  return hash;
}

}  // namespace

TSecretBytes DeriveKeyWithBcrypt(std::string_view password, TByteView salt, std::uint32_t rounds,
                                 std::size_t size) {
  if (password.empty() || salt.empty() || rounds == 0 || size == 0)
    throw EVlError(TVlErrorCode::seInvalidInputArgs);
  const auto sha512 = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_512);
  const TBytes passwordHash = sha512->ComputeHash(AsBytes(password));
  TSecretBytes key(size);
  // The blocks are not put one behind the other, but spread over the whole key.
  const std::size_t blockCount = (size + kHashSize - 1) / kHashSize;
  for (std::size_t block = 0; block < blockCount; ++block) {
    const auto number = static_cast<std::uint32_t>(block + 1);
    TBytes numbered(salt.begin(), salt.end());
    for (int shift = 24; shift >= 0; shift -= 8)
      numbered.push_back(static_cast<std::uint8_t>(number >> shift));

    auto hash = ComputeBcryptHash(passwordHash, sha512->ComputeHash(numbered));
    auto sum = hash;
    for (std::uint32_t round = 1; round < rounds; ++round) {
      hash = ComputeBcryptHash(passwordHash, sha512->ComputeHash(hash));
      for (std::size_t i = 0; i < kHashSize; ++i) sum[i] ^= hash[i];
    }
    for (std::size_t i = 0; block + i * blockCount < size; ++i)
      key[block + i * blockCount] = sum[i];
  }
  return key;
}

}  // namespace vornask
