// Stands in for the library of an outer shutter. It writes a letter for each call into the file "shutter-calls" of the
// installation root, and plays the trouble that the file "shutter-trouble" there names:
//
//   stays-shut   an open answers 0 and moves nothing
//   unplugged    the connection is gone, and none can be opened
//   hiccup       the next open finds the connection gone
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

constexpr int kNotConnected = -39;
bool isConnected = false, isOpen = false;

std::filesystem::path file(const char* name) { return std::filesystem::path(std::getenv("QEL_ROOT")) / name; }

std::string trouble() {
  std::string word;
  std::ifstream(file("shutter-trouble")) >> word;
  return word;
}

int call(char letter) {
  std::ofstream(file("shutter-calls"), std::ios::app) << letter;
  if (trouble() == "unplugged") isConnected = false;
  return isConnected ? 0 : kNotConnected;
}

}  // namespace

extern "C" {

int SHUTTER_OpenConnection(int, int) { return isConnected = true, call('('); }
int SHUTTER_CloseConnection() { return isConnected = false, call(')'), 0; }
int SHUTTER_Initialize() { return call('I'); }
int SHUTTER_GetDllVersion(char*) { return 0; }
int SHUTTER_GetFirmwareVersion(char* version) { return std::strcpy(version, "1.2"), call('V'); }
int SHUTTER_GetStatus(int* status) { return *status = isOpen, call('s'); }

int SHUTTER_OpenShutter() {
  if (trouble() == "hiccup") isConnected = !std::filesystem::remove(file("shutter-trouble"));
  const int result = call('O');
  if (result == 0) isOpen = trouble() != "stays-shut";
  return result;
}

int SHUTTER_CloseShutter() {
  const int result = call('C');
  if (result == 0) isOpen = false;
  return result;
}
}
