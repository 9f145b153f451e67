#pragma once

#include "platform/ZTTurn.h"
#include "usage/UsageStatus.h"

#include <memory>
#include <string>
#include <vector>

/** Reports that could not be sent, in a file that all programs of this user share. Each is a JSON object. */
class UsageCache
{
public:
    using Records = std::vector<std::string>;

    /** What the file "ZTXtraconfig.xml" in the support folder can change. */
    struct Settings
    {
        std::string cacheFileName = ".ZTK-user-metrics-cache";
        int64_t cacheFileMaxSize = 4 << 20;
        int64_t cacheFilePurgeSize = 1 << 20; ///< what goes when there is more than that
        bool cacheSendAsBatch = true;
    };

    /** False when there is no such file, or another one of that name. A value that makes no sense changes nothing. */
    bool loadXtraConfigFile();
    const Settings& getSettings() const { return settings; }

    /** Adds records; the oldest ones make room for them. */
    ZTK2Status append (const Records& records) const;

    /** Takes all records out, to be sent. Whatever fails meanwhile goes into a new file. There are none while another
        program is sending them. A damaged file is kept as ".bad" and gives none. */
    Records beginPass();

    /** Forgets what was taken out, but for what could not be sent. */
    ZTK2Status endPass (const Records& unsent);

    std::string getFullPath() const;

private:
    std::string passPath() const { return getFullPath() + ".sending"; }
    std::string trimmed (const std::string& content) const;

    Settings settings;
    std::unique_ptr<ZTTurn> pass;
};
