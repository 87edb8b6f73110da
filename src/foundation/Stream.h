// Bytes that are read, written and positioned, wherever they lie.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vornask {

enum class TSeekOrigin { soBeginning, soCurrent, soEnd };

class TStream {
 public:
  virtual ~TStream() = default;

  // One transfer: the count may be short, and 0 means the end.
  virtual std::size_t Read(std::span<std::uint8_t> target) = 0;
  virtual std::size_t Write(std::span<const std::uint8_t> source) = 0;
  // The new position. One before the start throws EStreamError; one past the end is allowed.
  virtual std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) = 0;
  virtual void SetSize(std::int64_t size) = 0;
  virtual std::int64_t GetSize();

  std::int64_t GetPosition() { return Seek(0, TSeekOrigin::soCurrent); }
  // All of it, or EStreamError.
  void ReadBuffer(std::span<std::uint8_t> target);
  void WriteBuffer(std::span<const std::uint8_t> source);

 protected:
  // The position `offset` away from `base`, or EStreamError when it lies before the start.
  static std::int64_t PositionFrom(std::int64_t base, std::int64_t offset);
};

class TMemoryStream : public TStream {
 public:
  TMemoryStream() = default;
  explicit TMemoryStream(std::vector<std::uint8_t> bytes) : bytes_(std::move(bytes)) {}

  std::size_t Read(std::span<std::uint8_t> target) override;
  std::size_t Write(std::span<const std::uint8_t> source) override;
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;
  void SetSize(std::int64_t size) override;

  std::span<const std::uint8_t> Bytes() const& { return bytes_; }
  std::vector<std::uint8_t> Bytes() && { return std::move(bytes_); }

 private:
  std::vector<std::uint8_t> bytes_;
  std::size_t position_ = 0;
};

enum class TFileMode { fmOpenRead, fmOpenReadWrite, fmCreate };

class TFileStream : public TStream {
 public:
  // `rights` are those of a file that is created, less the process's mask. EStreamError names the
  // file.
  TFileStream(const std::string& fileName, TFileMode mode, unsigned rights = 0666);
  explicit TFileStream(int file) : file_(file) {}  // takes over an open file
  ~TFileStream() override;
  TFileStream(const TFileStream&) = delete;
  TFileStream& operator=(const TFileStream&) = delete;

  std::size_t Read(std::span<std::uint8_t> target) override;
  std::size_t Write(std::span<const std::uint8_t> source) override;
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;
  void SetSize(std::int64_t size) override;
  std::int64_t GetSize() override;

 private:
  int file_ = -1;
};

std::vector<std::uint8_t> ReadToEnd(TStream& stream);
std::vector<std::uint8_t> ReadWholeFile(const std::string& fileName);  // EStreamError
// Replaces the file as a whole: whoever reads it, also after a crash, finds the old bytes or the
// new ones. The access rights are `mode`, from the first byte on never more.
void WriteFileAtomically(const std::string& fileName, std::span<const std::uint8_t> bytes,
                         unsigned mode);

}  // namespace vornask
