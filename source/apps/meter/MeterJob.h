#pragma once

#include "platform/app/ZTInstanceLink.h"
#include "platform/ZTOptions.h"

/** One command line: its switches, its work, and what comes of it. The program's own start, each later launch and each
    dropped file have one, so what somebody switches holds for his own work alone.

    Menus, timers and the program's own checks go by an empty one: it asks before anything changes. */
class MeterJob
{
public:
    MeterJob() = default;

    /** What all that is called on a command line. */
    static ZTOptions describe();

    /** Unknown switches are ignored. Without a caller, text goes to this program's own output. */
    explicit MeterJob (const juce::StringArray& arguments,
                       std::unique_ptr<ZTInstanceLink::Caller> caller = nullptr);

    // What is to be done, in this order.
    juce::StringArray files;
    bool writesProfile = false, checksFirmware = false;
    bool quits = false;

    // How.
    bool asks = true;
    bool installsPackages = true;
    int firmwareMode = 0; ///< of FirmwareImage
    bool startsHidden = false, showsSystemInfo = false;
    bool isClicked = false; ///< the user has just done it by hand, not a script

    bool hasWork() const { return writesProfile || checksFirmware || ! files.isEmpty(); }

    /** True when the command line leaves the window to be shown. */
    bool isForWindow() const { return wantsWindow; }

    /** Text for whoever has given the command line. */
    void print (const juce::String&) const;
    void complain (const juce::String& line) const;

    /** Makes the command line end with a failure. */
    void fail() { exitCode = failure; }
    int getExitCode() const { return exitCode; }

    /** Lets the launch that has brought this end. One that never hears this ends with a failure. */
    void answer();

private:
    static constexpr int failure = 255;

    struct Switch;
    static const Switch switches[];

    void write (int stream, const juce::String&) const;

    std::unique_ptr<ZTInstanceLink::Caller> launch;
    bool wantsWindow = true;
    int exitCode = 0;
};
