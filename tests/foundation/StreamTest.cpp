/*
 * Checks that memory, file and buffered file streams behave alike, and that whole files are read
 * and replaced properly. One scripted walk runs on all three kinds, then a long random one
 * compares a buffered file with a memory stream as its model. The remaining tests cover open
 * modes, error reports and the atomic replacement of a file.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "foundation/BufferedFileStream.h"
#include "foundation/Bytes.h"
#include "foundation/Exceptions.h"
#include "foundation/Stream.h"

namespace vornask {
namespace {

// The process number keeps test processes running at the same time off each other's file. Tests
// within one process share the name, so TearDown removes the file; removing one that isn't there
// is no error.
class Stream : public testing::Test {
 protected:
  const std::string fileName_ = testing::TempDir() + "vornask_stream_" + std::to_string(::getpid());
  void TearDown() override { std::filesystem::remove(fileName_); }
};

// Leaves the position at the end of the stream, which later checks rely on.
TBytes ReadAll(TStream& stream) {
  TBytes bytes(static_cast<std::size_t>(stream.GetSize()));
  stream.Seek(0, TSeekOrigin::soBeginning);
  stream.ReadBuffer(bytes);
  return bytes;
}

void WritesSeeksAndResizes(TStream& stream) {
  stream.WriteBuffer(TBytes{1, 2, 3, 4});
  EXPECT_EQ(stream.Seek(-3, TSeekOrigin::soEnd), 1);
  stream.WriteBuffer(TBytes{9});
  EXPECT_EQ(stream.Seek(2, TSeekOrigin::soCurrent), 4);
  // Seeking past the end is allowed and doesn't grow the stream: a read there gets nothing, and
  // the next write fills the gap at 4 and 5.
  EXPECT_EQ(stream.Seek(6, TSeekOrigin::soBeginning), 6);
  TBytes one(1);
  EXPECT_EQ(stream.Read(one), 0u);
  stream.WriteBuffer(TBytes{7});
  EXPECT_EQ(ReadAll(stream), (TBytes{1, 9, 3, 4, 0, 0, 7}));  // the gap is zeros
  stream.SetSize(2);
  EXPECT_EQ(ReadAll(stream), (TBytes{1, 9}));

  EXPECT_THROW(stream.Seek(-1, TSeekOrigin::soBeginning), EStreamError);
  EXPECT_THROW(stream.ReadBuffer(one), EStreamError);
  // The failed seek and the failed read have left the position where ReadAll put it.
  EXPECT_EQ(stream.GetPosition(), 2);
}

TEST_F(Stream, MemoryAndFileBehaveAlike) {
  TMemoryStream memory;
  WritesSeeksAndResizes(memory);
  TFileStream file(fileName_, TFileMode::fmCreate);
  WritesSeeksAndResizes(file);
  // A buffer of 3 bytes is smaller than the 7 written, so the walk crosses its borders.
  TBufferedFileStream buffered(fileName_, TFileMode::fmCreate, 3);
  WritesSeeksAndResizes(buffered);
}

TEST_F(Stream, ABufferedFileHoldsWhatAPlainOneWould) {
  std::mt19937 random(7);
  TMemoryStream model;
  {
    TBufferedFileStream file(fileName_, TFileMode::fmCreate, 16);
    for (int step = 0; step < 5000; ++step) {
      const auto position = static_cast<std::int64_t>(random() % 200);
      // Up to 19 bytes against a buffer of 16, so some transfers are larger than the buffer.
      TBytes bytes(random() % 20, static_cast<std::uint8_t>(step));
      if (random() % 4 == 0) {  // otherwise go on where the last transfer ended
        model.Seek(position, TSeekOrigin::soBeginning);
        file.Seek(position, TSeekOrigin::soBeginning);
      }
      if (random() % 2 == 0) {
        model.WriteBuffer(bytes);
        file.WriteBuffer(bytes);
      } else {
        // Both start with the same bytes, so the part that a short read leaves untouched compares
        // equal too.
        TBytes expected = bytes;
        ASSERT_EQ(file.Read(bytes), model.Read(expected));
        ASSERT_EQ(bytes, expected);
      }
      if (random() % 50 == 0) {
        model.SetSize(position);
        file.SetSize(position);
      }
      ASSERT_EQ(file.GetSize(), model.GetSize());
    }
  }
  // The buffered stream has gone out of scope by now, so what it still held must have reached the
  // file.
  TFileStream file(fileName_, TFileMode::fmOpenRead);
  EXPECT_EQ(ReadAll(file), ReadAll(model));
}

TEST_F(Stream, AFailureToWriteTheBufferBackIsReported) {
  TBufferedFileStream full("/dev/full", TFileMode::fmOpenReadWrite, 16);
  // One byte fits the buffer, so the write succeeds; the device that is always full refuses it at
  // the flush.
  full.WriteBuffer(TBytes{1});
  EXPECT_THROW(full.Flush(), EStreamError);
}

TEST_F(Stream, OpensAFileInItsMode) {
  std::ofstream(fileName_) << "abc";
  {
    TFileStream file(fileName_, TFileMode::fmOpenRead);
    EXPECT_EQ(ReadAll(file), (TBytes{'a', 'b', 'c'}));
    EXPECT_THROW(file.WriteBuffer(TBytes{1}), EStreamError);
  }
  // Opening to read and write keeps the three bytes, creating empties the file.
  EXPECT_EQ(TFileStream(fileName_, TFileMode::fmOpenReadWrite).GetSize(), 3);
  EXPECT_EQ(TFileStream(fileName_, TFileMode::fmCreate).GetSize(), 0);
}

TEST_F(Stream, NamesTheFileThatItCannotOpen) {
  try {
    TFileStream("/nowhere/file.bin", TFileMode::fmOpenRead);
    FAIL();
  } catch (const EStreamError& error) {
    EXPECT_EQ(error.Message(), "Cannot open file \"/nowhere/file.bin\": No such file or directory");
  }
}

// POSIX lets a directory be opened for reading, so success in opening isn't enough.
TEST_F(Stream, ADirectoryIsNoFileToRead) { EXPECT_THROW(ReadWholeFile("/"), EStreamError); }

TEST_F(Stream, ReplacesAFileAsAWhole) {
  // The old content is longer, so any rest of it would show.
  std::ofstream(fileName_) << "a longer text";
  WriteFileAtomically(fileName_, TBytes{'a', 'b'}, 0600);
  TFileStream file(fileName_, TFileMode::fmOpenRead);
  EXPECT_EQ(ReadAll(file), (TBytes{'a', 'b'}));
  using std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(fileName_).permissions(),
            perms::owner_read | perms::owner_write);
}

TEST_F(Stream, LeavesNothingBehindWhenAFileCantBeReplaced) {
  const std::filesystem::path folder = fileName_ + ".d";
  std::filesystem::create_directories(folder / "taken" / "child");
  // A directory that isn't empty can't be replaced by a file, so the last step of the replacement
  // fails.
  EXPECT_THROW(WriteFileAtomically(folder / "taken", TBytes{1}, 0600), EStreamError);
  // The one entry is "taken" itself; a temporary file left over would make it two.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace vornask
