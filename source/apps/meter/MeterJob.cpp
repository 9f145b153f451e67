#include "meter/MeterJob.h"

#include "meter/firmware/FirmwareImage.h"
#include "platform/app/ZTDialogs.h"

#include <unistd.h>

struct MeterJob::Switch
{
    ZTOptions::Option option;
    void (*choose) (MeterJob&);
};

const MeterJob::Switch MeterJob::switches[] = {
    { { "-fw", "load the firmware that the units need, and end" },
      [] (MeterJob& j) { j.checksFirmware = true; } },
    { { "-q", "ask nothing about what else is on this line: every answer is OK" },
      [] (MeterJob& j) { j.asks = false; } },
    { { "-gsp", "write the system profile to the desktop and open it; with -n, end afterwards" },
      [] (MeterJob& j) { j.writesProfile = true; } },
    { { "-n", "show no window" }, [] (MeterJob& j) { j.wantsWindow = false; } },
    { { "-b", "start with the window hidden" }, [] (MeterJob& j) { j.startsHidden = true; } },
    { { "-h", "the same: this one doesn't ask for help" }, [] (MeterJob& j) { j.startsHidden = true; } },
    { { "-i", "start with the system information" }, [] (MeterJob& j) { j.showsSystemInfo = true; } },
    { { "-clicked", "its user has just clicked this, as in a menu: the windows may take his keyboard" },
      [] (MeterJob& j) { j.isClicked = true; } },
    { { "-quit", "end the meter that runs" }, [] (MeterJob& j) { j.quits = true; } },
    { { "-u", "don't install the packages on this line" }, [] (MeterJob& j) { j.installsPackages = false; } },
    { { "-v", "the same" }, [] (MeterJob& j) { j.installsPackages = false; } },
    { { "-convert_c16_into_vesk", "firmware on this line may turn this model into the other one" },
      [] (MeterJob& j)
      {
          j.firmwareMode |= FirmwareImage::convertC16IntoVesk;
          j.print ("Convert C16's to Vesk's\n");
      } },
    { { "-convert_vesk_into_c16", "and back" },
      [] (MeterJob& j)
      {
          j.firmwareMode |= FirmwareImage::convertVeskIntoC16;
          j.print ("Convert Vesk's to C16's\n");
      } },
    { { "-apply_to_any_compatible_device",
        "firmware on this line may turn any model into one that is built alike" },
      [] (MeterJob& j) { j.firmwareMode |= FirmwareImage::anyCompatibleDevice; } },
};

ZTOptions MeterJob::describe()
{
    ZTOptions program{ "ztk-meter",
                       "ZTK Meter",
                       "[option ...] [/full/path/of/a/file ...]",
                       "Shows how full the interfaces' DSPs are. It also opens plug-in packages (.ztk), "
                       "settings (.reg), firmware "
                       "(.bin)\nand archives (.zip). Where it runs already, that one does the work, and this "
                       "one waits for it.",
                       {},
                       "The exit code is 0 when all went well. Anything else on the line is ignored." };
    for (const auto& each : switches)
        program.options.push_back (each.option);
    return program;
}

MeterJob::MeterJob (const juce::StringArray& arguments, std::unique_ptr<ZTInstanceLink::Caller> caller)
    : launch (std::move (caller))
{
    for (const auto& argument : arguments)
    {
        for (const auto& each : switches)
            if (argument == each.option.name)
                each.choose (*this);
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
