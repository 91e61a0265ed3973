// Only in the build with sanitizers. Graphics drivers never free some of their memory: the report
// knows it by their names as long as they stay loaded.

extern "C" {

int dlclose(void*) { return 0; }
const char* __lsan_default_suppressions() { return "leak:_dri.so\nleak:libgallium"; }

/// The search for leaks gets lost in the thread-local memory of drivers. What is freed is watched
/// until 16 MB more are, not 256: memory that is always new takes a third of the time.
const char* __asan_default_options() { return "intercept_tls_get_addr=0:quarantine_size_mb=16"; }

}  // extern "C"
