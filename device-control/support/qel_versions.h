// For the other service-provider programs; nothing here uses them.
//
// Versions in texts and in file names. The last 7 characters of a name without its extension are its version when they
// are T, V, D or v and six digits, as in "FW_V030009.bin". The long form has any character and seven digits.
#pragma once

#include <filesystem>
#include <source_location>
#include <string>
#include <string_view>

bool Qel_IsVersionFileName(std::string_view name, bool longForm = false);
// False also when one of the two has no version.
bool Qel_IsNewerVersion(std::string_view fileName, std::string_view version, bool longForm = false);
bool Qel_IsSameVersion(std::string_view fileName, std::string_view version, bool longForm = false);
bool Qel_IsNewerVersionFile(std::string_view fileName, std::string_view other, bool longForm = false);

// The newest of the version files that match; empty when there is none. `deleteOthers` leaves only that one.
std::filesystem::path Qel_FindNewestVersionFile(const std::filesystem::path& folder, std::string_view pattern,
                                                std::string_view extension, bool deleteOthers, bool longForm = false);
int Qel_DeleteVersionFiles(const std::filesystem::path& folder, std::string_view pattern, std::string_view extension,
                           bool longForm = false);  // 0: some could not be deleted

// Notes the versions of service provider and device firmware in the settings.
void Qel_SetVersionInfo(std::string_view name, std::string_view spVersion, std::string_view epVersion,
                        std::source_location caller = std::source_location::current());
std::string Qel_FormatVersion(std::string_view version);  // "V030009" is "V 03.00.09"
