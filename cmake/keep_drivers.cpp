// The search for leaks takes whatever a graphics driver still holds for lost once the driver is unloaded: so none is.
extern "C" int dlclose(void*) { return 0; }
