// What a status means to the user.

#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Ref.h"
#include "messages/AsyncMessageDisplay.h"
#include "plug/CZTKPlug.h"
#include "shared/WebDomain.h"

namespace
{
/** Names a place among the values that DisplayMessage() collects. */
enum Argument
{
    kNothing,
    kStatus,
    kBlockSize,
    kSampleRate,
    kDriverBlockSize,
    kDriverSampleRate,
    kTickSize,
    kWentWrongByItself
};

struct Row
{
    ZTK2Status status;
    int message;
    Argument arguments[2];
};

constexpr int kNone = 0;
constexpr int kOutOfDSP = 23;
constexpr int kUnknownStatus = 29;
constexpr int kChainIsBroken = 36;
constexpr int32_t kZeroLatencyTick = 64; // samples

constexpr Row kMessages[] = {
    { -123, 43, { kStatus } },
    { -122, 42, { kStatus } },
    { -121, 41, { kStatus } },
    { -99, 20, { kBlockSize, kTickSize } },
    { -98, 38, { kStatus } },
    { -97, 40, { kStatus } },
    { -96, 45, { kStatus } },
    { -95, 38, { kStatus } },
    { -94, 38, { kStatus } },
    { -93, 38, { kStatus } },
    { -92, 40, { kStatus } },
    { -91, 39, { kStatus } },
    { -89, 38, { kStatus } },
    { -88, 38, { kStatus } },
    { -87, 38, { kStatus } },
    { -86, 38, { kStatus } },
    { -85, 37, { kStatus } },
    { -84, 38, { kStatus } },
    { -81, kChainIsBroken, {} },
    { -76, 15, {} },
    { -75, 28, { kStatus } },
    { -74, 34, {} },
    { -71, 33, {} },
    { -65, 30, { kStatus } },
    { -62, 23, { kWentWrongByItself } },
    { -60, 28, { kStatus } },
    { -59, 28, { kStatus } },
    { -56, 28, { kStatus } },
    { -55, 28, { kStatus } },
    { -54, 32, {} },
    { -53, 44, {} },
    { -49, 28, { kStatus } },
    { -40, 27, { kStatus } },
    { -38, 21, {} },
    { -33, 27, { kStatus } },
    { -31, 17, { kSampleRate } },
    { -30, 19, { kBlockSize } },
    { -29, 28, { kStatus } },
    { -25, 23, { kWentWrongByItself } },
    { -23, 31, {} },
    { -16, 30, { kStatus } },
    { -13, 30, { kStatus } },
    { -12, 23, { kWentWrongByItself } },
    { -10, 15, {} },
    { -9, 35, {} },
    { -1, 24, {} },
    { 0, kNone, {} },
    { 6, 18, { kBlockSize, kDriverBlockSize } },
    { 7, 16, { kSampleRate, kDriverSampleRate } },
};

Row rowOf (ZTK2Status status)
{
    for (const Row& row : kMessages)
        if (row.status == status)
            return row;
    return { status, kUnknownStatus, { kStatus } };
}

ZTK2Ref<IZTK2Driver> openDriver()
{
    return ZTK2Ref<IZTK2Driver>::adopt (
        static_cast<IZTK2Driver*> (OpenZTK2Driver ("ZTK Brannic Plug-Ins", 8)));
}

/** What the driver and the settings have to add to a message. It takes time, so the audio thread leaves it to others. */
AsyncMessageDisplay::Completion completionOf (const Row& row)
{
    if (row.arguments[1] == kDriverBlockSize)
        return [] (CQuilletUserMsg& message)
        {
            if (const auto driver = openDriver())
                message.msgParams[1] = int32_t (driver->BlockSize());
        };
    if (row.arguments[1] == kDriverSampleRate)
        return [] (CQuilletUserMsg& message)
        {
            if (const auto driver = openDriver())
                message.msgParams[1] = int32_t (driver->SampleRate());
        };
    if (row.message == kOutOfDSP)
        return [] (CQuilletUserMsg& message)
        {
            const auto page = "https://" + GetWebDomain() + "/info/en/DSP_Resources.html";
            page.copyToUTF8 (message.linkAddress, sizeof (message.linkAddress));
        };
    return nullptr;
}

template <size_t size>
bool isOneOf (ZTK2Status status, const ZTK2Status (&list)[size])
{
    return std::find (std::begin (list), std::end (list), status) != std::end (list);
}
} // namespace

/** In the console inserts come and go with the units; it shows by itself which ones run. */
bool CZTKPlug::isExpectedSynchronousError (ZTK2Status status) const
{
    constexpr ZTK2Status withoutUnit[] = { -9, -13, -16, -54, -65, -91, -107 };
    constexpr ZTK2Status overload[] = { -12, -25, -62 };
    return isConsoleInsert
           && (isOneOf (status, withoutUnit) || (suppressesOverloadMessages && isOneOf (status, overload)));
}

bool CZTKPlug::isExpectedAsynchronousError (ZTK2Status status) const
{
    return status == kZTK2BlockSizeMismatch && ! isConsoleInsert && isTriumph;
}

void CZTKPlug::DisplayMessage (ZTK2Status status, int isSynchronous)
{
    const Row row = rowOf (status);
    if (row.message == kNone || (row.message == kChainIsBroken && isConsoleHost))
        return;

    const int32_t values[] = {
        0, status,           int32_t (topology.blockSize), int32_t (topology.sampleRate),
        0, // the driver's own are filled in later
        0, kZeroLatencyTick, isSynchronous == 0 ? 1 : 0
    };
    const int32_t first = values[row.arguments[0]], second = values[row.arguments[1]];
    if (! host.IsZTSmokeTestHost())
    {
        AsyncMessageDisplay::getInstance().DisplayMessage (GetName(), nullptr, row.message, first, second, 0,
                                                           0, completionOf (row));
        return;
    }

    // The maker's own test program wants no windows.
    constexpr int showText = 400;
    char text[512];
    CQuilletUserMsg message{ {}, { first, second }, {} };
    juce::String::fromUTF8 (GetName()).copyToUTF8 (message.plugName, sizeof (message.plugName));
    if (const auto complete = completionOf (row))
        complete (message);
    juce::String::fromUTF8 (FormatUserMessage (row.message, message).text.c_str())
        .copyToUTF8 (text, sizeof (text));
    host.DispatchHostMessage (ZTVst2::kHostVendorSpecific, showText, 0, text);
}

// ---- a look at the messages themselves ----

namespace
{
void showSample (int message)
{
    struct Sample
    {
        int message;
        int32_t values[4];
    };
    constexpr Sample samples[] = {
        { 1, { 44100, 48000 } }, { 2, { 1024, 512 } },     { 4, { 28 } },      { 12, { 14 } },
        { 14, { 3, 2, 7, 5 } },  { 16, { 44100, 48000 } }, { 17, { 256000 } }, { 18, { 1024, 512 } },
        { 20, { 1040, 64 } },    { 27, { -75 } },          { 28, { -75 } },    { 29, { -75 } },
    };
    int32_t values[4] = {};
    for (const Sample& sample : samples)
        if (sample.message == message)
            std::copy_n (sample.values, 4, values);
    AsyncMessageDisplay::getInstance().DisplayMessage ("Message Test", nullptr, message, values[0], values[1],
                                                       values[2], values[3]);
}

constexpr bool hasSample (int message)
{
    return message != 6 && message != 7 && message != 9 && message != 10;
}
constexpr int kLastMessage = 45;
} // namespace

void testMessages()
{
    for (int message = 0; message <= kLastMessage; ++message)
        if (hasSample (message))
            showSample (message);
}

void testRandomMessage()
{
    juce::Random random (juce::Time::currentTimeMillis());
    int message = 6;
    while (! hasSample (message))
        message = random.nextInt (kLastMessage + 1);
    showSample (message);
}
