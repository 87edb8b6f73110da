// Notifications from a database, for a provider that has them to derive from: it listens for the
// named events between Start and Stop.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vornask {

class TQXConnection;

class TQXAlerter {
 public:
  explicit TQXAlerter(TQXConnection& connection) : connection_(connection) {}
  virtual ~TQXAlerter() = default;
  TQXAlerter(const TQXAlerter&) = delete;
  TQXAlerter& operator=(const TQXAlerter&) = delete;

  std::vector<std::string> EventNames;

  virtual void Start() = 0;
  virtual void Stop() = 0;
  virtual void SendEvent(std::string_view name, std::string_view message) = 0;
  bool GetActive() const { return active_; }

 protected:
  TQXConnection& connection_;
  bool active_ = false;
};

}  // namespace vornask
