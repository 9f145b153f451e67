#include "platform/HardwareIdText.h"

#include <cstdio>

namespace
{
constexpr int idBits = 48;
constexpr std::uint64_t mask = 0x5A17C3E90B6D48F2;

// 29 has no factor in common with 48, so every bit gets a place of its own.
constexpr int PermutedPlace (int bit) { return (bit * 29 + 11) % idBits; }

std::uint64_t Permuted (std::uint64_t id)
{
    std::uint64_t result = 0;
    for (int bit = 0; bit < idBits; ++bit)
        result |= ((id >> bit) & 1) << PermutedPlace (bit);
    return result;
}

/** CRC-16 with the reflected polynomial 0xA001, over the six bytes, the highest first. */
std::uint16_t Checksum (std::uint64_t sixBytes)
{
    std::uint16_t crc = 0;
    for (int byte = 5; byte >= 0; --byte)
    {
        crc ^= (std::uint16_t) ((sixBytes >> (8 * byte)) & 0xFF);
        for (int bit = 0; bit < 8; ++bit)
            crc = (std::uint16_t) ((crc >> 1) ^ ((crc & 1) != 0 ? 0xA001 : 0));
    }
    return crc;
}

/** Each digit, from the top down, has the next bit of all four 16-bit lanes, which begin with their lowest. */
std::uint64_t InterleavedLanes (std::uint64_t value)
{
    std::uint64_t result = 0;
    for (int bit = 0; bit < 16; ++bit)
        for (int lane = 3; lane >= 0; --lane)
            result = result << 1 | ((value >> (16 * lane + bit)) & 1);
    return result;
}

unsigned ByteSum (std::uint64_t r)
{
    unsigned sum = 0;
    for (int byte = 1; byte < 8; byte += 2)
        sum += (unsigned) (r >> (8 * byte)) & 0xFF;
    return sum & 0xFF;
}

unsigned WordSum (std::uint64_t r)
{
    unsigned sum = 0;
    for (int word = 0; word < 4; ++word)
        sum += (unsigned) (r >> (16 * word)) & 0xFFFF;
    return sum & 0xFF;
}
} // namespace

void FormatScrambledIdText (std::uint64_t r, char* text)
{
    std::snprintf (text, 27, "%05x-%05x-%05x-%01x%02x%02x", (unsigned) (r >> 44),
                   (unsigned) (r >> 24) & 0xFFFFF, (unsigned) (r >> 4) & 0xFFFFF, (unsigned) r & 0xF,
                   ByteSum (r), WordSum (r));
}

void FormatHardwareIdText (std::uint64_t hardwareId, char* text)
{
    const auto permuted = Permuted (hardwareId);
    const auto withChecksum = permuted | (std::uint64_t) Checksum (permuted) << idBits;
    FormatScrambledIdText (InterleavedLanes (withChecksum ^ mask), text);
}
