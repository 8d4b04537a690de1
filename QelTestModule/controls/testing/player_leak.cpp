// For programs that play a film under the address sanitizer: the decoders' library loses a few bytes with each one.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() { return "leak:libavutil.so"; }
