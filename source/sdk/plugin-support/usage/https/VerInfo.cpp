/*
 * Reads the installed version from "ZT.xml", forms the user agent from it and looks up files in
 * the user's support folder. The user's folder is asked first; the installed one counts only if
 * the first yields no version.
 */
#include "usage/https/VerInfo.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"

#include <mutex>

namespace
{
juce::String ReadSoftwareVersion (const juce::String& folder)
{
    const auto root = ZTSafeParser::parseXmlFile (juce::File (folder).getChildFile ("ZT.xml"));
    const auto* info =
        root != nullptr && root->hasTagName ("ztkparams") ? root->getChildByName ("verinfo") : nullptr;
    const auto* version = info != nullptr ? info->getChildByName ("swVersionInfo") : nullptr;
    return version != nullptr ? version->getAllSubText().trim() : juce::String();
}
} // namespace

std::string VerInfo::getSoftwareVersion()
{
    for (const auto& folder : { ZTFolders::support(), ZTFolders::installedSupport() })
        if (const auto version = ReadSoftwareVersion (folder); version.isNotEmpty())
            return version.toStdString();
    return {};
}

const char* VerInfo::getUserAgent()
{
    constexpr size_t maxLength = 255;
    static std::mutex lock;
    static std::string agent;

    // Threads may ask at once. A found text is never changed again, so the returned pointer stays
    // good; an empty one is not kept, and the next call looks again.
    const std::lock_guard<std::mutex> guard (lock);
    if (agent.empty())
        if (const auto version = getSoftwareVersion(); ! version.empty())
            agent = ("ZTK Software/" + version.substr (0, version.find (' ')) + "."
                     + version.substr (version.rfind (' ') + 1))
                        .substr (0, maxLength);
    return agent.empty() ? "" : agent.c_str();
}

const char* VerInfo::getAppSupportDirPath()
{
    static const std::string path = ZTFolders::support();
    return path.c_str();
}

std::string VerInfo::findSupportFile (const std::string& name)
{
    // Looks at the folder itself, not at those inside it.
    for (const auto& entry : juce::RangedDirectoryIterator (juce::File (ZTFolders::support()), false))
        if (entry.getFile().getFileName().equalsIgnoreCase (juce::String (name)))
            return entry.getFile().getFullPathName().toStdString();
    return {};
}
