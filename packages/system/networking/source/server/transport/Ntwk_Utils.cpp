#include "server/transport/Ntwk_Utils.h"

#include "platform/ZTFolders.h"
#include "server/transport/Ntwk_Socket.h"

#include <charconv>
#include <cstring>
#include <iostream>
#include <zlib.h>

const juce::String& Ntwk_Utils::getProcessID()
{
    static const auto id = juce::Uuid().toString();
    return id;
}

int Ntwk_Utils::getMixerPort()
{
    constexpr int usual = 4710, last = 65535;
    const auto text = juce::SystemStats::getEnvironmentVariable ("ZT_MIXER_PORT", {});
    const auto port = text.containsOnly ("0123456789") && text.length() <= 5 ? text.getIntValue() : 0;

    if (port > 0 && port <= last)
        return port;

    if (text.isNotEmpty())
        std::fprintf (stderr, "ZT_MIXER_PORT=%s is no port; it is %d as usual.\n", text.toRawUTF8(), usual);

    return usual;
}

unsigned int Ntwk_Utils::checksum (const void* data, unsigned int length)
{
    return static_cast<unsigned int> (::crc32 (0, static_cast<const Bytef*> (data), length));
}

void Ntwk_Utils::fixPath (juce::String& path)
{
    if (path.length() >= 2 && path.endsWithChar ('/'))
        path = path.dropLastCharacters (1);
}

juce::String Ntwk_Utils::getPath (const juce::URL& url)
{
    auto path = url.toString (false);
    fixPath (path);
    return path;
}

std::string Ntwk_Utils::FloatToHex (float value)
{
    uint32_t bits = 0;
    std::memcpy (&bits, &value, sizeof (bits));

    char text[8];
    return { text, std::to_chars (text, text + sizeof (text), bits, 16).ptr };
}

float Ntwk_Utils::HexToFloat (const std::string& text)
{
    uint32_t bits = 0;
    float value = 0;

    if (std::from_chars (text.data(), text.data() + text.size(), bits, 16).ec == std::errc())
        std::memcpy (&value, &bits, sizeof (value));

    return value;
}

bool Ntwk_Utils::isUTF8 (const char* data, size_t size)
{
    const auto* bytes = reinterpret_cast<const juce::uint8*> (data);

    for (const auto* end = bytes + size; bytes != end;)
    {
        const auto first = *bytes++;

        if (first < 0x80)
            continue;

        const int numMore = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : 1;
        const juce::uint32 smallest[] = { 0, 0x80, 0x800, 0x10000 };
        juce::uint32 character = first & (0x3fu >> numMore);

        if (first < 0xc2 || first > 0xf4 || end - bytes < numMore)
            return false;

        for (int i = 0; i < numMore; ++i, ++bytes)
        {
            if ((*bytes & 0xc0) != 0x80)
                return false;

            character = (character << 6) | (*bytes & 0x3fu);
        }

        if (character < smallest[numMore] || character > 0x10ffff
            || (character >= 0xd800 && character < 0xe000))
            return false;
    }

    return true;
}

void Ntwk_Utils::createJSONArray (juce::var& value) { value = juce::Array<juce::var>(); }

void Ntwk_Utils::printServerInfo (const juce::String& title, const Ntwk_Socket& socket)
{
    const auto& info = socket.getServerInfo();
    std::cout << title << "\n    Domain: " << info.mDomain << "\n    Type: " << info.mType
              << "\n    Name: " << info.mName << "\n    Host Name: " << info.mHostName
              << "\n    IP Address: " << info.mIPAddress << "\n    Port: " << info.mPort << std::endl;
}

juce::File Ntwk_Utils::getPropertiesFile (const juce::String& name)
{
    return juce::File (ZTFolders::preferences()).getChildFile (name + ".ini");
}
