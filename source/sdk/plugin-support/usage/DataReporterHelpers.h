#pragma once

#include <string>
#include <vector>

/** Reads and changes JSON as text. A report goes out as it was composed, so only the few values that matter are looked
    at. Texts are UTF-8; what stands between quotes is never taken for a bracket. */
namespace DataReporterHelpers
{
/** The value of the first member of that name, without white space and the quotes around it; empty when there is none.
    Between name and colon there may be no blank. */
std::string jsonGetValueForKey (const std::string& json, const std::string& key);

/** Where the value that starts there ends, or npos when it doesn't. */
size_t jsonGetValueEndIndex (const std::string& json, size_t start);

/** Of a text, an array or an object. */
bool jsonIsStartDelimiter (char c);

/** Replaces the text that is the value of that member. Without one nothing changes. */
void jsonUpdateValueForKey (std::string& json, const std::string& key, const std::string& value);

/** All that stands between quotes. */
std::vector<std::string> jsonToStringArray (const std::string& text);

/** A text as it may stand between quotes. */
std::string jsonEscaped (const std::string& text);

/** The unit that a report tells of, the first if there are more. */
std::string jsonGetDeviceUuid (const std::string& record);

/** What stands for a user that nobody knows. */
constexpr auto unknownUserID = "__unknown__user_id__";
bool isValidUserID (const std::string& userID);

/** The program that this process runs, and its version; empty when it doesn't tell. */
std::string getHostAppFullPath();
std::string getAppVersion();
} // namespace DataReporterHelpers
