#pragma once

#include <sys/resource.h>

#include <csignal>

namespace halvorn {

/// While it lives, there is no room for anything that this process stores.
class FullDisk {
 public:
  FullDisk() {
    getrlimit(RLIMIT_FSIZE, &room_);
    const rlimit none{0, room_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &none);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &room_);
    std::signal(SIGXFSZ, handler_);
  }
  FullDisk(const FullDisk&) = delete;

 private:
  void (*const handler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
  rlimit room_;
};

}  // namespace halvorn
