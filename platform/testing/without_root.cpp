// Part of each test program. A test that needs an installation root makes one; all others have none, so that nothing
// they trace stays behind.
#include <cstdlib>

[[maybe_unused]] static const int set = ::setenv("QEL_ROOT", "/dev/null/none", 0);
