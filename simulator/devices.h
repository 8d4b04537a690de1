// The devices that the program `simulator` can play, and what an operator may tell them.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "simulator/plug.h"
#include "simulator/usb_endpoint.h"

class SimulatedDevice {
 public:
  using Words = std::vector<std::string>;
  // What only this machine understands: the answer, or nothing for unknown words.
  using Hands = std::function<std::optional<std::string>(const Words& words)>;

  SimulatedDevice(std::vector<std::string> names, std::unique_ptr<Machine> machine, Hands hands,
                  const Framing& framing = kCommonFraming, std::unique_ptr<Envelope> envelope = nullptr);
  virtual ~SimulatedDevice() = default;

  // "Marsk" ("Marsk-40" with lists of 40 codes, "Marsk-secure"), "Ferow", an outer shutter, the word of a sheet, or any
  // other name for a device that learns its answers.
  static std::unique_ptr<SimulatedDevice> named(const std::string& name);

  const std::vector<std::string>& names() const { return names_; }
  UsbEndpoint& endpoint() { return endpoint_; }  // for a host in the same process
  virtual void plugInto(const std::filesystem::path& bus) { plug_ = std::make_unique<Plug>(endpoint_, bus, names_); }
  virtual void unplug() { plug_.reset(); }
  // If `other` is the checker that restarts with this unit, it does from now on; if it is an outer shutter, it stands
  // in front of this recycler, and a Ferow becomes its bill checker. Unplug both before either ends.
  void takeAlong(SimulatedDevice& other);
  virtual std::string tell(std::string_view line);  // one line back

 protected:
  static Words wordsOf(std::string_view line);

 private:
  const std::vector<std::string> names_;
  const std::unique_ptr<Machine> machine_;
  const Hands hands_;
  const std::unique_ptr<Envelope> envelope_;
  UsbEndpoint endpoint_;
  std::unique_ptr<Plug> plug_;
};

// Of what an operator says. Behind the last word there are empty ones.
std::string wordOf(const SimulatedDevice::Words& words, std::size_t place);
int numberOf(const SimulatedDevice::Words& words, std::size_t place);  // 0 for a word without digits
