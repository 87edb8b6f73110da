/*
 * Moves bytes to and from memory or a POSIX file descriptor, with one position shared by reading
 * and writing. Read and Write may transfer less than asked; ReadBuffer and WriteBuffer repeat them
 * until all is done. Failures, including those of system calls, come out as EStreamError. The
 * functions at the end handle whole files on top of these streams.
 */
#include "foundation/Stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <system_error>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

// Reads errno, which must still be that of the failed call.
[[noreturn]] void RaiseSystemError(std::string_view action) {
  throw EStreamError(Format("%s: %s", action, std::generic_category().message(errno)));
}

// Repeats a system call that a signal interrupted.
template <class Call>
auto Retry(Call call) {
  // The call must report failure as -1 and be fit to run again with the same arguments.
  auto result = call();
  while (result == -1 && errno == EINTR) result = call();
  return result;
}

}  // namespace

std::int64_t TStream::GetSize() {
  // Finds the size by seeking to the end and back, so it works only on streams that can seek.
  const std::int64_t position = GetPosition();
  const std::int64_t size = Seek(0, TSeekOrigin::soEnd);
  Seek(position, TSeekOrigin::soBeginning);
  return size;
}

void TStream::ReadBuffer(std::span<std::uint8_t> target) {
  while (!target.empty()) {
    const std::size_t count = Read(target);
    // Bytes read before the end was met stay in the target, and the position stays behind them.
    if (count == 0) throw EStreamError("Stream read error");
    target = target.subspan(count);
  }
}

void TStream::WriteBuffer(std::span<const std::uint8_t> source) {
  while (!source.empty()) {
    const std::size_t count = Write(source);
    if (count == 0) throw EStreamError("Stream write error");
    source = source.subspan(count);
  }
}

std::int64_t TStream::PositionFrom(std::int64_t base, std::int64_t offset) {
  std::int64_t position = 0;
  // Checks for overflow as well, since a plain signed sum that overflows is undefined.
  if (__builtin_add_overflow(base, offset, &position) || position < 0)
    throw EStreamError("Stream seek error");
  return position;
}

std::size_t TMemoryStream::Read(std::span<std::uint8_t> target) {
  // A seek or a smaller SetSize can leave the position past the end, where the subtraction below
  // would wrap around.
  if (position_ >= bytes_.size()) return 0;
  const std::size_t count = std::min(target.size(), bytes_.size() - position_);
  std::copy_n(bytes_.begin() + static_cast<std::ptrdiff_t>(position_), count, target.begin());
  position_ += count;
  return count;
}

std::size_t TMemoryStream::Write(std::span<const std::uint8_t> source) {
  // Without this, an empty write past the end would still enlarge the stream.
  if (source.empty()) return 0;
  // Also fills a gap left by a seek past the end with zeros.
  if (position_ + source.size() > bytes_.size()) bytes_.resize(position_ + source.size());
  std::copy(source.begin(), source.end(), bytes_.begin() + static_cast<std::ptrdiff_t>(position_));
  position_ += source.size();
  return source.size();
}

std::int64_t TMemoryStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  std::int64_t base = 0;
  if (origin == TSeekOrigin::soCurrent) base = static_cast<std::int64_t>(position_);
  if (origin == TSeekOrigin::soEnd) base = static_cast<std::int64_t>(bytes_.size());
  // Throws before position_ is assigned, so a failed seek moves nothing.
  const std::int64_t position = PositionFrom(base, offset);
  position_ = static_cast<std::size_t>(position);
  return position;
}

void TMemoryStream::SetSize(std::int64_t size) {
  if (size < 0) throw EStreamError("Stream size error");
  // The position stays where it is, even past a new, smaller end; added bytes are zero.
  bytes_.resize(static_cast<std::size_t>(size));
}

TFileStream::TFileStream(const std::string& fileName, TFileMode mode, unsigned rights) {
  int flags = O_CLOEXEC;
  if (mode == TFileMode::fmOpenRead) flags |= O_RDONLY;
  if (mode == TFileMode::fmOpenReadWrite) flags |= O_RDWR;
  // An existing file is emptied and keeps its access rights; the rights passed to open matter only
  // for a new one.
  if (mode == TFileMode::fmCreate) flags |= O_RDWR | O_CREAT | O_TRUNC;
  file_ = Retry([&] { return ::open(fileName.c_str(), flags, rights); });
  if (file_ == -1)
    RaiseSystemError(Format(
        mode == TFileMode::fmCreate ? "Cannot create file \"%s\"" : "Cannot open file \"%s\"",
        fileName));
}

// Not repeated after EINTR: on Linux the descriptor is already released then, and its number may
// be in use again.
TFileStream::~TFileStream() { ::close(file_); }

std::size_t TFileStream::Read(std::span<std::uint8_t> target) {
  const ssize_t count = Retry([&] { return ::read(file_, target.data(), target.size()); });
  if (count == -1) RaiseSystemError("Stream read error");
  return static_cast<std::size_t>(count);
}

std::size_t TFileStream::Write(std::span<const std::uint8_t> source) {
  const ssize_t count = Retry([&] { return ::write(file_, source.data(), source.size()); });
  if (count == -1) RaiseSystemError("Stream write error");
  return static_cast<std::size_t>(count);
}

std::int64_t TFileStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  // The order must match the enumerators of TSeekOrigin, which serve as indexes.
  constexpr int kWhence[] = {SEEK_SET, SEEK_CUR, SEEK_END};
  const off_t position = ::lseek(file_, offset, kWhence[static_cast<int>(origin)]);
  if (position == -1) RaiseSystemError("Stream seek error");
  return position;
}

void TFileStream::SetSize(std::int64_t size) {
  if (Retry([&] { return ::ftruncate(file_, size); }) == -1) RaiseSystemError("Stream size error");
}

std::int64_t TFileStream::GetSize() {
  // Without moving: other processes may write at the same position.
  struct stat state;
  const bool isFile = ::fstat(file_, &state) == 0 && S_ISREG(state.st_mode);
  // For anything but a regular file st_size needn't be the length of the contents, so the size is
  // found by seeking.
  return isFile ? state.st_size : TStream::GetSize();
}

std::vector<std::uint8_t> ReadToEnd(TStream& stream) {
  std::vector<std::uint8_t> bytes;
  std::array<std::uint8_t, 65536> part;
  // A short read doesn't end the loop, only a count of 0 does.
  while (const std::size_t count = stream.Read(part))
    bytes.insert(bytes.end(), part.begin(), part.begin() + count);
  return bytes;
}

std::vector<std::uint8_t> ReadWholeFile(const std::string& fileName) {
  TFileStream stream(fileName, TFileMode::fmOpenRead);
  return ReadToEnd(stream);  // not by its size: that of a directory is beyond any memory
}

void WriteFileAtomically(const std::string& fileName, std::span<const std::uint8_t> bytes,
                         unsigned mode) {
  // The temporary file lies in the same directory, because rename can't cross file systems.
  std::string temporary = fileName + ".XXXXXX";
  // Replaces the X's in the name and creates the file for its owner alone.
  const int file = ::mkostemp(temporary.data(), O_CLOEXEC);
  if (file == -1) RaiseSystemError(Format("Cannot create file \"%s\"", fileName));
  TFileStream stream(file);
  try {
    stream.WriteBuffer(bytes);
    // The order matters: rights and contents must be settled before rename makes the file visible
    // under its final name. fchmod ignores the process's mask, so the mode applies exactly.
    if (::fchmod(file, mode) == -1 || ::fsync(file) == -1 ||
        ::rename(temporary.c_str(), fileName.c_str()) == -1)
      RaiseSystemError(Format("Cannot write file \"%s\"", fileName));
  } catch (...) {
    ::unlink(temporary.c_str());
    // The old file is still in place here, as rename is the last step that can fail; the stream
    // closes the descriptor on either way out.
    throw;
  }
}

}  // namespace vornask
