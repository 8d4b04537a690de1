// For programs that play a film under the address sanitizer. The decoders' library loses a few bytes with each film,
// and Qt a few once, where it converts frames on a graphics card.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
  return "leak:libavutil.so\nleak:QOpenGLContextPrivate::setCurrentContext";
}
