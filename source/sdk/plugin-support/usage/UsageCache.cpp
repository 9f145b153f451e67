#include "usage/UsageCache.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"
#include "platform/ZTTurn.h"
#include "usage/https/XtraConfig.h"

#include <fstream>
#include <iterator>
#include <optional>
#include <unistd.h>

namespace
{
constexpr std::chrono::milliseconds patience{ 2000 };

/** What follows each record. */
const std::string recordEnd ("\0\n", 2);

std::string Read (const std::string& path)
{
    std::ifstream file (path, std::ios::binary);
    return { std::istreambuf_iterator<char> (file), {} };
}

std::string Joined (const UsageCache::Records& records)
{
    std::string content;
    for (const auto& record : records)
        content += record + recordEnd;
    return content;
}

/** Nothing when one of them is damaged. */
std::optional<UsageCache::Records> Split (const std::string& content)
{
    UsageCache::Records records;
    for (size_t start = content.find_first_not_of ("\r\n\t "); start != std::string::npos;
         start = content.find_first_not_of ("\r\n\t ", start))
    {
        const auto end = content.find ('\0', start);
        const auto record = content.substr (start, end - start);
        if (end == std::string::npos
            || ! ZTSafeParser::parseJson (juce::String::fromUTF8 (record.c_str())).isObject())
            return {};
        records.push_back (record);
        start = end + 1;
    }
    return records;
}

template <class Take>
void TakeNumber (const juce::XmlElement& values, const char* name, Take take)
{
    if (const auto* element = values.getChildByName (name))
        take (element->getAllSubText().getLargeIntValue());
}
} // namespace

bool UsageCache::loadXtraConfigFile()
{
    if (pass != nullptr)
        return true; // what was taken out of a file belongs back there
    const auto root = XtraConfig::load();
    if (root == nullptr)
        return false;

    auto next = settings;
    for (const auto* group : root->getChildWithTagNameIterator ("xtraconfig"))
        if (const auto* values = group->getChildByName ("userMetrics"))
        {
            if (const auto* name = values->getChildByName ("cacheFileName"))
                next.cacheFileName = name->getAllSubText().toStdString();
            TakeNumber (*values, "cacheFileMaxSize", [&] (int64_t size) { next.cacheFileMaxSize = size; });
            TakeNumber (*values, "cacheFilePurgeSize",
                        [&] (int64_t size) { next.cacheFilePurgeSize = size; });
            TakeNumber (*values, "cacheSendAsBatch",
                        [&] (int64_t value) { next.cacheSendAsBatch = value > 0; });
        }

    settings.cacheSendAsBatch = next.cacheSendAsBatch;
    if (ZTSafeName::isSafePart (next.cacheFileName))
        settings.cacheFileName = next.cacheFileName;
    if (next.cacheFilePurgeSize > 0 && next.cacheFilePurgeSize < next.cacheFileMaxSize)
    {
        settings.cacheFileMaxSize = next.cacheFileMaxSize;
        settings.cacheFilePurgeSize = next.cacheFilePurgeSize;
    }
    return true;
}

std::string UsageCache::getFullPath() const
{
    return ZTFolders::preferences() + "/" + settings.cacheFileName;
}

/** The newest records that fit after a purge. */
std::string UsageCache::trimmed (const std::string& content) const
{
    if (int64_t (content.size()) <= settings.cacheFileMaxSize)
        return content;
    const auto end = content.find (
        '\0', content.size() - size_t (settings.cacheFileMaxSize - settings.cacheFilePurgeSize));
    return end == std::string::npos ? std::string() : content.substr (end + 1);
}

ZTK2Status UsageCache::append (const Records& records) const
{
    const ZTTurn lock (ZTFolders::runtime(), "UsageCache.lock", patience);
    if (! lock.isOurs())
        return kZTK2ErrTimedOut;
    const auto isWritten =
        records.empty()
        || ZTFileOps::writeWhole (getFullPath(), trimmed (Read (getFullPath()) + Joined (records)));
    return isWritten ? kZTK2OK : kZTK2ErrFile;
}

UsageCache::Records UsageCache::beginPass()
{
    auto mine = std::make_unique<ZTTurn> (ZTFolders::runtime(), "UsageCachePass.lock");
    const ZTTurn lock (ZTFolders::runtime(), "UsageCache.lock", patience);
    if (! mine->isOurs() || ! lock.isOurs())
        return {};

    // A program that was killed has left what it was sending.
    Records all;
    for (const auto& path : { passPath(), getFullPath() })
        if (auto records = Split (Read (path)))
            all.insert (all.end(), records->begin(), records->end());
        else
            ZTFileOps::keepDamaged (path);

    if (all.empty() || ! ZTFileOps::writeWhole (passPath(), Joined (all)))
        return {};
    ::unlink (getFullPath().c_str());
    pass = std::move (mine);
    return all;
}

ZTK2Status UsageCache::endPass (const Records& unsent)
{
    const auto status = append (unsent);
    if (ZTSUCCEEDED (status))
        ::unlink (passPath().c_str());
    pass.reset();
    return status;
}
