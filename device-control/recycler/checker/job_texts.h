// What the trace says when a job beside the commands begins and ends, and when it was slow to stop.
#pragma once

#include <string_view>

#include "device-control/support/vorn_trace.h"

struct JobTexts {
  std::string_view tag;
  std::string_view kill = "";
  std::string_view start = "------------S T A R T------------", end = "------------E   N   D------------";
};

namespace jobs {

inline constexpr JobTexts kUnitLog{"CMarsk::VornLogThread", "Kill StopVornLogThread",
                                   "---------Vorn LOG START-----------", "---------Vorn LOG E N D-----------"};
inline constexpr JobTexts kCheckerLog{"CMarsk::BCLogThread", "Kill BC Log Thread"};
inline constexpr JobTexts kNoteImages{"CMarsk::LogImageThread", "Kill BC Image Thread"};
inline constexpr JobTexts kRejectImages{"CMarsk::RejectNoteImageThread", "Kill BC Image Reject Thread"};
inline constexpr JobTexts kUnknownNotes{"CMarsk::UnknownNoteThread", "Kill Unknown BC Image Thread"};
inline constexpr JobTexts kCleanUp{"CMarsk::DeleteLogFileThread"};
inline constexpr JobTexts kSerialList{"CMarsk::SerialListThread", "", "------------S T A R T LIST------------",
                                      "------------E   N   D LIST------------"};
inline constexpr JobTexts kSerialImages{"CMarsk::SerialImageThread", "", "------------S T A R T SERIAL------------",
                                        "------------E   N   D SERIAL------------"};
inline constexpr JobTexts kSerialBlock{"CMarsk::GsnImageThread", "", "------------S T A R T GSN------------",
                                       "------------E   N   D GSN------------"};
inline constexpr JobTexts kWholeNotes{"CMarsk::GsnImageThread", "", "------------S T A R T NOTE------------",
                                      "------------E   N   D NOTE------------"};

}  // namespace jobs

// Lives as long as the job runs.
class JobTrace {
 public:
  explicit JobTrace(const JobTexts& texts) : texts_(texts) { TraceNormal(texts_.tag, texts_.start); }
  ~JobTrace() { TraceNormal(texts_.tag, texts_.end); }
  JobTrace(const JobTrace&) = delete;
  JobTrace& operator=(const JobTrace&) = delete;

 private:
  const JobTexts& texts_;
};
