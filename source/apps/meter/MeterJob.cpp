#include "meter/MeterJob.h"

#include "meter/firmware/FirmwareImage.h"
#include "platform/app/ZTDialogs.h"

#include <unistd.h>

MeterJob::MeterJob (const juce::StringArray& arguments, std::unique_ptr<ZTInstanceLink::Caller> caller)
    : launch (std::move (caller))
{
    const struct
    {
        const char* text;
        bool& flag;
        bool value = true;
    } switches[] = {
        { "-gsp", writesProfile },
        { "-fw", checksFirmware },
        { "-quit", quits },
        { "-q", asks, false },
        { "-u", installsPackages, false },
        { "-v", installsPackages, false },
        { "-b", startsHidden },
        { "-h", startsHidden },
        { "-i", showsSystemInfo },
        { "-n", wantsWindow, false },
    };
    constexpr struct
    {
        const char* text;
        int mode;
        const char* saying = nullptr;
    } firmwareSwitches[] = {
        { "-apply_to_any_compatible_device", FirmwareImage::anyCompatibleDevice },
        { "-convert_c16_into_vesk", FirmwareImage::convertC16IntoVesk, "Convert C16's to Vesk's\n" },
        { "-convert_vesk_into_c16", FirmwareImage::convertVeskIntoC16, "Convert Vesk's to C16's\n" },
    };

    for (const auto& argument : arguments)
    {
        for (const auto& row : switches)
            if (argument == row.text)
                row.flag = row.value;
        for (const auto& row : firmwareSwitches)
        {
            if (argument != row.text)
                continue;
            firmwareMode |= row.mode;
            if (row.saying != nullptr)
                print (row.saying);
        }
        if (argument.startsWithChar ('/'))
            files.add (argument);
    }
    if (checksFirmware || quits || ! files.isEmpty() || (writesProfile && ! ZTDialogs::hasDisplay()))
        wantsWindow = false;
}

void MeterJob::print (const juce::String& text) const { write (STDOUT_FILENO, text); }
void MeterJob::complain (const juce::String& line) const { write (STDERR_FILENO, line + "\n"); }

void MeterJob::write (int stream, const juce::String& text) const
{
    if (launch != nullptr)
        return launch->write (stream, text.toStdString());

    auto* const own = stream == STDOUT_FILENO ? stdout : stderr;
    std::fputs (text.toRawUTF8(), own);
    std::fflush (own);
}

void MeterJob::answer()
{
    if (launch != nullptr)
        launch->answer (exitCode);
    launch.reset();
}
