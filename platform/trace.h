// The line trace that technicians read: one file a day under Oscavel/Trace of the installation root.
// A line is the time and five fields, separated by tabs.
#pragma once

#include <string>
#include <string_view>

// One write on a file opened for append, so processes share it without torn lines. Never throws, never waits;
// a line that can't be written is lost. Files older than 30 days go with the first line of a day.
void traceLine(std::string_view component, std::string_view subComponent, std::string_view level, std::string_view tag,
               std::string_view text) noexcept;

// By the days that have a trace: for whoever else deletes what is old.
bool clockMayHaveLeapt();
