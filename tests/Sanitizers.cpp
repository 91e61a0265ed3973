// Only in the build with sanitizers: graphics drivers keep some memory until the end. They must
// stay loaded until then for the report to know them.

extern "C" {

int dlclose(void*) { return 0; }

const char* __lsan_default_suppressions() { return "leak:_dri.so"; }

}  // extern "C"
