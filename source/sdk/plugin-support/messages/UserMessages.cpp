/*
 * Turns a message number and its parameters into the text, style and buttons that the user gets to
 * see. Most messages are rows of a table, whose placeholders are filled from the parameters in an
 * order that the row names. Messages 4 and 23 are handled before the table because their wording
 * depends on the parameters, and a number that has no row ends in a text that reports the number
 * itself. The functions keep no state, so each call depends on its arguments alone.
 */
#include "messages/UserMessages.h"

#include <iterator>

namespace
{
// Macros rather than constants, because the compiler joins neighbouring string literals and can't
// do that with pointers.
#define DISABLED "One or more ZTK plug-ins have been disabled.\r"
#define SEND "\r\rClick Send to transmit an issue report to ZT."
// Ends with SEND already, so a row that uses it must not add SEND again.
#define CONTACT "\r\rPlease contact Zentara Audio customer support if the issue persists." SEND

/** "%d" takes the next parameter of those that the digits name, "%s" the plug-in's name. */
struct Row
{
    QuilletUserMsg id;
    // One digit for each "%d" in the text, in the order of the text. A digit is an index into
    // msgParams and so must lie from 0 to 3. With fewer digits than placeholders, a zero would be
    // shown for the rest.
    const char* parameters;
    // Bits of MessageBoxFlags. In the table, texts that end with SEND go with the Send and Dismiss
    // buttons, the others with a single OK; a new row should keep the two in step.
    unsigned style, buttons;
    const char* text;
};

constexpr auto critical = kMessageCritical, info = kMessageInfo;
constexpr auto ok = kMessageOK, send = kMessageSendDismiss;
constexpr unsigned noIsDefault = kMessageYesNo | kMessageSecondIsDefault;

// These two have no row in the table, since a fixed text with placeholders can't express their
// variants.
constexpr QuilletUserMsg cannotLoad = 4, outOfDSP = 23;

// clang-format off
constexpr Row rows[] = {
    { 1, "01", critical, send,
      DISABLED "\rThe requested sample rate %d did not match the other ZTK plug-ins. The expected sample rate is %d."
               "\r\rThe sample rate must be the same for all ZTK Brannic Plug-Ins used in an application." SEND },
    { 2, "01", critical, send,
      DISABLED "\rThe requested buffer size %d did not match the other ZTK plug-ins. The expected buffer size is %d."
               "\r\rThe buffer size must be the same for all ZTK Brannic Plug-Ins used in an application." SEND },
    { 3, "", critical, send, DISABLED "\rThe ZTK device is already being used by another application." SEND },
    { 5, "", critical, send,
      DISABLED "\rA ZTK device is not responding. Please save your work and restart the computer as soon as possible, "
               "as the system may be in an unstable state." SEND },
    { 8, "", critical, ok, "%s: The new values will take effect only after the plug-in is stopped then restarted." },
    { 9, "10", critical, send,
      DISABLED "\rThe ZTK plug-ins are using %d sample buffers, and a new buffer size of %d samples has been detected."
               "\r\rIf audio interface settings were changed, you may need to close and reopen the session for these "
               "settings to take effect, or revert the audio interface settings to continue working." SEND },
    { 10, "10", info, send,
      "The ZTK plug-ins are using %d sample buffers, and a new buffer size of %d samples has been detected.\r\rIf audio "
      "interface settings were changed, you may need to close and reopen the session for the settings to take "
      "effect." SEND },
    { 16, "01", info, send,
      "The requested sample rate %d did not match the other plug-ins. The expected sample rate is %d.\r\rFor optimal "
      "performance, the sample rate should be the same for all ZTK plug-ins that are running simultaneously." SEND },
    { 17, "0", critical, send,
      DISABLED "\rThe requested sample rate %d is not supported (-31).\rThe supported sample rates are: 44.1, 48, 88.2, "
               "96, and 192 kHz." SEND },
    { 18, "01", info, send,
      "The requested buffer size %d did not match the other\rplug-ins. The expected buffer size is %d.\r\rFor optimal "
      "performance, the buffer size should be the same for all ZTK plug-ins that are running simultaneously." SEND },
    { 19, "0", critical, send, DISABLED "\rThe requested buffer size %d is not supported (-30)." SEND },
    { 20, "10", info, ok,
      "Enabling Tremlow mode will reduce latency, but the lowest latency is only possible with buffer sizes that are a "
      "multiple of %d samples. (-53)\r\rThe current buffer size is %d samples." },
    { 21, "", critical, send, DISABLED "A ZTK device is not responding (code -38)." CONTACT },
    { 24, "", critical, send, "Out of host memory.\r\rCheck to see if the hard drive is full." SEND },
    { 27, "0", critical, send, DISABLED "\rThe plug-in was unable to load or run (%d)." CONTACT },
    { 29, "0", critical, send, DISABLED "\rDevice code %d." CONTACT },
    { 30, "0", critical, ok, DISABLED "\rA ZTK device has been removed from the system. (%d)" },
    { 31, "", critical, ok, "No more than four ZTK devices can be installed in a system. (-23)" },
    { 32, "", critical, ok, DISABLED "\rNo ZTK devices are enabled.\r" },
    { 33, "", critical, ok,
      DISABLED "\rThe \"Extra buffering\" setting must be enabled when using this host. This setting is in the "
               "Configuration panel of the ZTK Meter & Control Panel application." },
    { 34, "", critical, send,
      DISABLED "\rDevice code -74. Please completely power down the system, then restart the computer." CONTACT },
    { 35, "", critical, ok, "ZTK driver or ZTK hardware not found. (-9)" },
    { 36, "", info, ok,
      "There appears to be a non-ZTK plug-in in the middle of a ZTK chain. This will result in additional latency on "
      "this track. (-21)" },
    { 37, "", info, ok,
      DISABLED "\rThe ZTK Bandwidth Allocation is exceeded.\r\rIncrease this value in the FireWire panel of the ZTK "
               "Meter & Control Panel, or reduce ZTK plug-in usage. (-85)" },
    { 38, "0", critical, send,
      DISABLED "\rDevice code %d. Try power-cycling the ZTK FireWire device(s), then reloading the session." CONTACT },
    { 39, "0", info, ok, DISABLED "\rA ZTK device was powered off or disconnected. (%d)" },
    { 40, "", info, ok,
      "One or more ZTK plug-ins have been disabled because the ZTK connection was interrupted. To re-enable all disabled "
      "ZTK plug-ins, reload the session.\r\rIf a ZTK device was not intentionally added or removed, the ZTK connection "
      "may be intermittent. Check connections and/or try a different cable." },
    { 41, "", critical, ok,
      "The computer was in sleep mode while a ZTK FireWire device was attached. System sleep is not compatible with ZTK "
      "FireWire devices.\r\rBefore resuming operation, power off then power on all external ZTK devices." },
    { 42, "", critical, send,
      "A DSP on a FireWire device is not responding.\r\rBefore resuming operation, power off then power on all ZTK "
      "FireWire devices." SEND },
    { 43, "", critical, send,
      "One or more ZTK plug-ins has been disabled.\r\rNot enough computer CPU resources were available to maintain "
      "consistent DAW playback. CPU usage may be reduced by quitting other applications." SEND },
    { 44, "", info, ok, "Tremlow mode is not available with ZTK FireWire devices. (-53)" },
    { 45, "0", info, send, "There was an issue communicating with a ZTK device. (%d)" SEND },
};

// Filled like a row, but its "%d" takes the message number instead of a parameter.
constexpr const char* unknownMessage =
    "%s error: Unknown message %d requested.\r\rPlease make sure the ZTK software is current and contact customer "
    "support if this message reappears." SEND;
// clang-format on

struct DeviceError
{
    int32_t code;
    const char* text;
};

// Several codes share a text on purpose of the lookup: what tells them apart for the user is the
// number that CannotLoadText prints beside it. Each code occurs once, so the order of the rows
// doesn't matter.
constexpr DeviceError deviceErrors[] = {
    { 1, "Out of processing resources." },
    { 4, "Out of processing resources." },
    { 19, "Out of processing resources." },
    { 27, "Out of processing resources." },
    { 31, "Out of processing resources." },
    { 3, "Out of memory." },
    { 6, "Not supported." },
    { 21, "Device not responding." },
    { 26, "DSP load limit exceeded." },
    { 28, "Device can't be shared by two applications." },
    { 30, "Plug-in buffer size mismatch." },
};

// A code that isn't in the table gets a general text, so the result is never null and can be put
// into a std::string directly.
const char* DeviceErrorText (int32_t code)
{
    for (const auto& error : deviceErrors)
        if (error.code == code)
            return error.text;
    return "Device error.";
}

/** Fills a text in once: what a name or number brings is never looked at again. */
std::string Filled (const char* text, const std::string& name, const int32_t* numbers)
{
    // Each "%d" moves on to the next number, so the caller must pass at least as many numbers as
    // the text has "%d". "%s" can be repeated, as it takes the same name each time. A "%" before
    // anything else is copied as it is, and looking at c[1] stays within the text because at worst
    // it is the terminating zero.
    std::string filled;
    for (const char* c = text; *c != 0; ++c)
        if (c[0] == '%' && c[1] == 'd')
        {
            filled += std::to_string (*numbers++);
            ++c;
        }
        else if (c[0] == '%' && c[1] == 's')
        {
            filled += name;
            ++c;
        }
        else
            filled += *c;
    return filled;
}

// Here the "%s" of the texts takes the description of the error, not the plug-in's name. The first
// parameter is the error code; the second is used only with code 1, where a value other than 0 is
// printed instead of the code.
std::string CannotLoadText (const int32_t* p)
{
    const std::string error = DeviceErrorText (p[0]);
    constexpr int32_t loadLimit = 26, noResources = 1;
    // The text for this code has no "%d", so the parameters are passed but not read.
    if (p[0] == loadLimit)
        return Filled (DISABLED "\rThe plug-in was unable to load. (%s)", error, p);
    // Starting at p + 1 makes the second parameter the first number. Parameters 1 and 7 give "Out
    // of processing resources. (7)", while 1 and 0 fall through to the last text and give "(1)"
    // there.
    if (p[0] == noResources && p[1] != 0)
        return Filled (DISABLED "\rThe plug-in was unable to load.\r%s (%d)", error, p + 1);
    return Filled (DISABLED "\rThe plug-in was unable to load.\r%s (%d)" SEND, error, p);
}

// Both variants of message 23 end with this question, which is why they get Yes and No as buttons
// and have a link.
constexpr const char* learnAboutDSP = "\r\rLearn about managing DSP resources?";
} // namespace

// The plug-in's name is read up to its terminating zero, so plugName has to contain one.
UserMessageText FormatUserMessage (QuilletUserMsg id, const CQuilletUserMsg& message)
{
    const auto* p = message.msgParams;
    if (id == cannotLoad)
        return { CannotLoadText (p), critical, send };
    // A first parameter other than 0 means that plug-ins were disabled, 0 that only a feature
    // wasn't enabled. No is the default button, so that the page isn't opened by a hasty key
    // press.
    if (id == outOfDSP)
        return { (p[0] != 0 ? "One or more ZTK plug-ins are disabled\rbecause DSP resources were exceeded."
                            : "The feature was not enabled because\rDSP resources would be exceeded.")
                     + std::string (learnAboutDSP),
                 info, noIsDefault, true };

    for (const auto& row : rows)
        if (row.id == id)
        {
            int32_t numbers[4] = {};
            // Puts the parameters into the order in which the text needs them. Message 9 names
            // "10": parameters 512 and 256 become 256 and 512, so the text speaks of 256 sample
            // buffers in use and a new buffer size of 512.
            for (int i = 0; row.parameters[i] != 0; ++i)
                numbers[i] = p[row.parameters[i] - '0'];
            return { Filled (row.text, message.plugName, numbers), row.style, row.buttons };
        }
    // Filled wants the address of an int32_t, so the number gets a variable of that type. This is
    // reached for numbers outside the range and also for those between the rows, such as 6 or 22.
    const int32_t number = id;
    return { Filled (unknownMessage, message.plugName, &number), critical, send };
}
