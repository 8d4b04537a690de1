#include "device-control/recycler/link/device_link.h"

#include <gtest/gtest.h>

#include "device-control/recycler/data/host.h"
#include "device-control/support/xfs_codes.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"

namespace {

// What the library answers next, and which entry was asked.
int returned = 0;
DEV_RESP prepared;
std::string asked;

template <int entry>
std::int32_t execute(const char* name, const DEV_CMD*, std::int32_t, DEV_RESP* response) {
  asked = std::string(entry == 0 ? "plain " : "secure ") + name;
  *response = prepared;
  return returned;
}

struct Link {
  TestRoot root;
  ExtraValues extraValues;
  CQelVornProperty options;
  Host host{options, extraValues};
  DevCommEntries entries = [] {
    DevCommEntries all;
    all.ConnectDevice = [](const char* name, const char*) { return std::string_view(name) == "Tessly" ? 0 : 12; };
    all.DisconnectDevice = [](const char*) { return 0; };
    all.ExecuteCommand = execute<0>;
    all.SecureExecuteCommand = execute<1>;
    all.SecureExecuteCommandEx = [](const char* name, const DEV_CMD*, std::int32_t, std::int32_t, DEV_RESP* response) {
      asked = std::string("new ") + name;
      *response = prepared;
      return std::int32_t(returned);
    };
    return all;
  }();
  CQelDevCommWrapper wrapper{options, host.errors, extraValues, entries};

  int send(std::string_view device, DEV_RESP& response) {
    DEV_CMD command;
    command.bulkMi = '9';
    return wrapper.ExecuteCommand(device, command, response);
  }
};

TEST(DeviceLink, FailuresBecomeTheCodesThatTheTerminalSees) {
  Link link;
  const struct {
    std::string_view device;
    int returned, result;
    const char *code, *shown;
    int resultAfter;
  } kCases[] = {
      {"qel GVorn", 0, 2, "123456", "5123456", 2},  {"qel GVorn", 14, 3, "", "9513300", 8},
      {"qel GVorn", 31, 5, "", "9513400", 5},       {"qel GVorn", 31, 5, "SEC001", "5SEC001", 5},
      {"qel GVorn", 31, 7, "000000", "9513400", 7}, {"qel GVorn", 100, 8, "", "9513300", 8},
      {"qel Shutter", 14, 6, "", "9513500", 6},     {"qel Shutter", 0, 2, "FF0200", "5FF0200", 2},
  };
  for (const auto& each : kCases) {
    link.wrapper.ResetErrorCode();
    returned = each.returned;
    prepared = {.result = each.result, .errorCode = each.code, .data = {}, .declaredLength = 0};
    DEV_RESP response;
    EXPECT_EQ(link.send(each.device, response), each.returned);
    EXPECT_EQ(response.result, each.resultAfter) << each.shown;
    EXPECT_EQ(link.wrapper.GetErrorCode(), each.shown);
    EXPECT_EQ(link.host.errors.stored(), each.shown);
  }
  EXPECT_EQ(link.extraValues.of(xfs::kCdmStatus).at("RCErrorCode"), "5123456");
}

TEST(DeviceLink, TheSecureChannelOfTheMainUnitChoosesTheEntry) {
  Link link;
  prepared = {.result = 0, .errorCode = "", .data = {}, .declaredLength = 0};
  returned = 0;
  DEV_RESP response;
  const auto entry = [&](std::string_view device) { return link.send(device, response), asked; };
  EXPECT_EQ(entry("qel GVorn"), "plain qel GVorn");
  EXPECT_EQ(entry("qel Shutter"), "secure qel Shutter");
  EXPECT_EQ(entry("qel Pindrel"), "plain qel Pindrel");
  link.wrapper.setSecureChannel(SecureChannel::Old);
  EXPECT_EQ(entry("qel GVorn"), "secure qel GVorn");
  link.wrapper.setSecureChannel(SecureChannel::New);
  EXPECT_EQ(entry("qel GVorn"), "new qel GVorn");
}

TEST(DeviceLink, FindsTheOuterShutterThatIsThere) {
  Link link;
  link.wrapper.ConnectDevice();
  EXPECT_EQ(link.options.GetSysConfigValue("OutterShutter", 1), 3u);
  DEV_RESP response;
  link.send("Tessly", response);
  EXPECT_EQ(asked, "plain Tessly");  // its settings ask for no secure session
}

TEST(DeviceLink, TellsEachChangeOfTheBillCheckerAlsoAfterAnotherConnect) {
  Link link;
  prepared = {.result = 0, .errorCode = "", .data = {}, .declaredLength = 0};
  returned = 0;
  for (int connects = 1; connects <= 2; ++connects) {
    link.wrapper.ConnectDevice();
    EXPECT_EQ(link.extraValues.of(xfs::kCdmStatus).at("BCStatus"), "1");
    DEV_RESP response;
    link.send("qel Pindrel", response);
    EXPECT_EQ(link.extraValues.of(xfs::kCdmStatus).at("BCStatus"), "0") << connects;
  }
}

TEST(DeviceLink, WithoutTheLibraryEveryCommandFails) {
  Link link;
  CQelDevCommWrapper none(link.options, link.host.errors, link.extraValues, {});
  DEV_RESP response;
  EXPECT_EQ(none.ConnectDevice(), xfs::kInternalError);
  EXPECT_EQ(none.ExecuteCommand("qel GVorn", {}, response), xfs::kInternalError);
  EXPECT_EQ(response.result, kResultNone);
}

}  // namespace
