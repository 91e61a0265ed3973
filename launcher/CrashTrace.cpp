#include "launcher/CrashTrace.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <csignal>

namespace {

std::string* file;

/// Nothing in here may ask for memory: that may be what is broken.
void Tell(int signal) {
  void* calls[64];
  const int count = backtrace(calls, std::size(calls));
  for (const int to : {STDERR_FILENO, open(file->c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644)})
    if (to >= 0) backtrace_symbols_fd(calls, count, to);
  raise(signal);  // which ends it, as it would have without this
}

}  // namespace

void KeepCrashTrace(const std::string& path) {
  file = new std::string(path);  // statics may crash as they die
  void* call;
  backtrace(&call, 1);  // the first time it loads a library

  static char stack[1 << 16];  // the usual one may be full
  const stack_t own{.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
  sigaltstack(&own, nullptr);
  struct sigaction tell {};
  tell.sa_handler = Tell;
  tell.sa_flags = SA_ONSTACK | SA_RESETHAND;
  for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) {
    struct sigaction before {};
    sigaction(signal, nullptr, &before);
    if (before.sa_handler == SIG_DFL) sigaction(signal, &tell, nullptr);  // or a sanitizer has it
  }
}
