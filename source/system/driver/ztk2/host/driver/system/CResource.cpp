/*
 * Checks a host's resource image, keeps it as 32-bit words and hands out copies in the forms that
 * go to the DSP. Create() refuses an inconsistent image before the constructor copies anything, so
 * later arithmetic on the tail can rely on its bounds. Update() replaces only that tail, under the
 * lock that readers of the image also take.
 */
#include "driver/system/CResource.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t kHeaderWords = sizeof (PluginResourceHeader) / 4;
constexpr uint32_t kTypeWord = 2;
constexpr uint32_t kWordsBeforeTail = 13; // header, and what no host may replace
constexpr uint8_t kMaxArchitecture = 2;

PluginResourceHeader readHeader (const std::vector<uint8_t>& image)
{
    // An image shorter than a header leaves this all zero, and isValid() then refuses it by its
    // size.
    PluginResourceHeader header{};
    if (image.size() >= sizeof (header))
        std::memcpy (&header, image.data(), sizeof (header));
    return header;
}

uint32_t imageWords (const PluginResourceHeader& header)
{
    // Rounds up: 5 bytes of data take 2 words after the header. In 32 bits, a length near the
    // limit would wrap to a tiny size.
    return uint32_t ((uint64_t (header.length) + 3) / 4 + kHeaderWords);
}

/** Code is stored packed: three 32-bit words hold two words of the DSP. */
uint32_t dspWords (const PluginResourceHeader& header)
{
    const uint32_t m_type = header.type;
    const uint32_t m_functionalSize = header.functionalSize;
    ZTASSERT ((((m_type == kResourceCode) ? (m_functionalSize * 2 / 3) : m_functionalSize) & 0x1) == 0);
    return m_type == kResourceCode ? uint32_t (uint64_t (m_functionalSize) * 2 / 3) : m_functionalSize;
}

bool isValid (const PluginResourceHeader& header, size_t imageSize)
{
    // The tail must leave 13 words in front of it: a functional size of 100 needs an image of at
    // least 113 words.
    return (header.magic == kPluginResourceMagic || header.magic == kPluginResourceMagicHost)
           && sizeof (header) + uint64_t (header.length) <= imageSize
           && uint64_t (header.functionalSize) + kWordsBeforeTail <= imageWords (header)
           && header.type <= kResourceDMOverwritable && header.architecture <= kMaxArchitecture
           && (header.type != kResourceCode || header.version == 0);
}
} // namespace

CSharedResource* CSharedResource::Create (const std::vector<uint8_t>& image)
{
    const PluginResourceHeader header = readHeader (image);
    const bool rtn = isValid (header, image.size());
    return ZTASSERT (rtn) ? new (std::nothrow) CSharedResource (header, image) : nullptr;
}

CSharedResource::CSharedResource (const PluginResourceHeader& header, const std::vector<uint8_t>& image)
    : CResource (header.type, dspWords (header), header.id), m_architecture (header.architecture),
      m_tailWords (header.functionalSize), m_version (header.version), m_image (imageWords (header))
{
    // The vector starts as zeros, so a length that is no multiple of four leaves zero bytes in the
    // last word.
    std::memcpy (m_image.data(), image.data(), sizeof (header) + header.length);
    m_image[kTypeWord] = header.type;
}

bool CSharedResource::SupportsArchitecture (uint32_t dspArchitecture) const
{
    return m_architecture == 0 || m_architecture == dspArchitecture + 1;
}

bool CSharedResource::IsOverwritable() const
{
    const std::lock_guard<std::mutex> held (m_lock);
    return m_type != kResourceCode && (m_type == kResourceDMOverwritable || m_version != 0);
}

std::vector<uint32_t> CSharedResource::Data() const
{
    const std::lock_guard<std::mutex> held (m_lock);
    return m_image;
}

std::vector<uint32_t> CSharedResource::OverwritableData() const
{
    const std::lock_guard<std::mutex> held (m_lock);
    return std::vector<uint32_t> (m_image.end() - m_tailWords, m_image.end());
}

std::vector<uint32_t> CSharedResource::GetOverwritableResourceAlgorithmicData() const
{
    constexpr uint64_t multiplier = 48271, modulus = 0x7FFFFFFF;
    std::vector<uint32_t> data = Data();
    // For id 2 the sequence starts with 0xFFFFFFFD and goes on with 0x7FFF4370, each stored with
    // its bytes swapped. No lock is taken here: Data() has returned a copy, and id and tail size
    // are constant.
    uint64_t value = ~m_id;
    for (auto word = data.end() - m_tailWords; word != data.end(); ++word)
    {
        *word = __builtin_bswap32 (uint32_t (value));
        value = value * multiplier % modulus;
    }
    return data;
}

bool CSharedResource::Update (const std::vector<uint8_t>& image)
{
    const PluginResourceHeader header = readHeader (image);
    const std::lock_guard<std::mutex> held (m_lock);
    if (! ZTASSERT_MESSAGE (isValid (header, image.size()) && m_type != kResourceCode && header.type == m_type
                                && imageWords (header) == m_image.size()
                                && header.functionalSize == m_tailWords,
                            "A resource cannot be updated with another kind of data."))
        return false;
    // Any different version counts as new, even a lower one.
    if (header.version == m_version)
        return false;
    m_version = header.version;
    const size_t start = (m_image.size() - m_tailWords) * 4;
    const size_t end = std::min<size_t> (sizeof (header) + header.length, m_image.size() * 4);
    // The stored header and the other words before the tail stay as they were first loaded.
    std::memcpy (reinterpret_cast<uint8_t*> (m_image.data()) + start, image.data() + start, end - start);
    return true;
}
