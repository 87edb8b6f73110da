// Messages for whoever wants to hear them, and an append-only log file.
#pragma once

#include <exception>
#include <mutex>
#include <string>
#include <string_view>

#include "foundation/Format.h"
#include "foundation/Handler.h"

namespace vornask {

// Hands messages of three kinds and errors to the handlers that its owner sets before use. Handlers
// of one logger never run at the same time; they may log themselves.
class TVlLogger {
 public:
  using TMessageEvent = THandler<void(TVlLogger&, std::string_view text)>;
  using TErrorEvent =
      THandler<void(TVlLogger&, std::string_view text, const std::exception* error)>;

  TMessageEvent OnMessage1, OnMessage2, OnMessage3;
  TErrorEvent OnError;

  virtual ~TVlLogger() = default;
  virtual void LogMessage1(std::string_view text) { Call(OnMessage1, text); }
  virtual void LogMessage2(std::string_view text) { Call(OnMessage2, text); }
  virtual void LogMessage3(std::string_view text) { Call(OnMessage3, text); }
  virtual void LogError(std::string_view text, const std::exception* error) {
    Call(OnError, text, error);
  }

 private:
  template <class Event, class... Args>
  void Call(const Event& event, const Args&... arguments) {
    const std::lock_guard guard(lock_);
    event(*this, arguments...);
  }

  std::recursive_mutex lock_;
};

// The same for a logger that may be missing: then nothing happens, nor is any text put together.
class Log {
 public:
  static void Message1(TVlLogger* logger, std::string_view text) {
    if (logger) logger->LogMessage1(text);
  }
  static void Message2(TVlLogger* logger, std::string_view text) {
    if (logger) logger->LogMessage2(text);
  }
  static void Message3(TVlLogger* logger, std::string_view text) {
    if (logger) logger->LogMessage3(text);
  }
  template <class... Args>
  static void Message1Fmt(TVlLogger* logger, std::string_view format, const Args&... arguments) {
    if (logger) logger->LogMessage1(Format(format, arguments...));
  }
  template <class... Args>
  static void Message2Fmt(TVlLogger* logger, std::string_view format, const Args&... arguments) {
    if (logger) logger->LogMessage2(Format(format, arguments...));
  }
  template <class... Args>
  static void Message3Fmt(TVlLogger* logger, std::string_view format, const Args&... arguments) {
    if (logger) logger->LogMessage3(Format(format, arguments...));
  }
  // The text and, on a line of its own, what the error says.
  static void Error(TVlLogger* logger, std::string_view text, const std::exception* error) {
    if (!logger) return;
    logger->LogError(error ? std::string(text) + "\r\n" + error->what() : std::string(text), error);
  }
  template <class... Args>
  static void ErrorFmt(TVlLogger* logger, const std::exception* error, std::string_view format,
                       const Args&... arguments) {
    if (logger) Error(logger, Format(format, arguments...), error);
  }
};

// A name in the current directory, backslash included.
constexpr const char* LogFileName = ".\\log.log";

// Appends "date time, tab, text" as one line. Lines of several threads never mix. EStreamError when
// the file can't be written.
void WriteLogFile(std::string_view text);

}  // namespace vornask
