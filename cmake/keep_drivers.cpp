// What the search for leaks has to know about graphics drivers. It takes whatever a driver still holds for lost once
// the driver is unloaded: so none is. And it misreads where the threads of some drivers keep their own memory, and
// crashes: so it doesn't look there.
extern "C" int dlclose(void*) { return 0; }
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
