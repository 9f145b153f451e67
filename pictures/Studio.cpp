/*
 * Builds the studio that the pictures show and keeps it alive. start() puts plug-ins in place,
 * starts the virtual driver and then the console, waits for the device, and turns the tables below
 * into requests for the mixer; after that a timer feeds levels to the driver so that the meters
 * move. Requests go through talk(), which speaks to the mixer from a second thread while this one
 * keeps the message loop running.
 */
#include "Studio.h"

#include "platform/ZTFolders.h"
#include "support/ToolkitLoop.h"

#include <future>

namespace
{
constexpr const char* unit = "00A1B2C3";

/** A channel of the take, as the mixer's tree counts them. */
struct Channel
{
    // The number in the mixer's path. A stereo channel takes the next input as well: "Overheads"
    // has 4 and 5, so the channel after it is 6.
    int input;
    const char* name;
    bool isStereo;
    double fader, pan; ///< in dB, from -1 to 1
    double gain;       ///< of the preamp, 0 where there is none
    // Without a gain just m and s have an effect, as the other letters belong to the preamp.
    const char* on;    ///< switches: 4 is 48 V, l low cut, p phase, d pad, m mute, s solo
    // The upper end of what timerCallback() sends, not a steady level.
    int signal;        ///< at the socket, in dB
    std::vector<const char*> plugIns;
};

const Channel channels[] = {
    { 0, "Kick In", false, -2.4, 0, 35, "ld", -16, { "Gate", "Channel EQ", "Bus Comp" } },
    { 1, "Snare Top", false, -10.5, 0, 39, "", 1, { "Channel EQ", "Bus Comp" } },
    { 2, "Lead Vocal", false, 0, 0, 41, "4l", -17, { "Channel EQ", "De-Esser", "Plate" } },
    { 3, "Room", false, -10.3, 0.2, 40, "4lp", -26, { "Tape" } },
    { 4, "Overheads", true, -6.5, -1, 0, "", -18, { "Channel EQ" } },
    { 6, "Bass DI", false, -1.2, 0, 0, "", -19, { "Valve Comp", "Tape" } },
    { 7, "Organ", false, -12, -0.3, 0, "", -30, {} },
    { 8, "Piano", true, -5, -1, 0, "m", -24, { "Channel EQ" } },
    { 10, "Gtr Left", false, -8.1, -0.7, 0, "", -17, { "Tape" } },
    { 11, "Gtr Right", false, -9, 0.7, 0, "", -21, { "Tape" } },
    { 12, "Backing 1", false, -10.3, -0.4, 0, "", -20, { "Channel EQ", "De-Esser" } },
    { 13, "Backing 2", false, -144, 0.4, 0, "m", -26, { "Channel EQ" } },
    { 14, "Strings", false, -14, 0.3, 0, "", -33, {} },
    { 15, "Click", false, -20, 0, 0, "", -12, {} },
};

/** The level of each channel in the sends: two auxes, two cue mixes. */
constexpr double sendLevels[][4] = {
    { -144, -144, -6, -12 }, { -24, -30, -18, -16 }, { -9, -6, 0, -3 }, { -20, -144, -18, -24 }
};

// Values are written as the request needs them: texts with their quotes, numbers without. They are
// sent after the channels.
constexpr std::pair<const char*, const char*> settings[] = {
    { "/devices/0/auxs/0/Name", "\"Room\"" },
    { "/devices/0/auxs/1/Name", "\"Plate\"" },
    { "/devices/0/auxs/0/FaderLevel", "-3.0" },
    { "/devices/0/auxs/1/FaderLevel", "-6.0" },
    { "/devices/0/auxs/0/effects/0/EffectName", "\"ZTK Spring\"" },
    { "/devices/0/auxs/1/effects/0/EffectName", "\"ZTK Plate\"" },
    { "/devices/0/auxs/1/effects/1/EffectName", "\"ZTK Channel EQ\"" },
    { "/devices/0/auxs/0/sends/0/Gain", "-12.0" },
    { "/devices/0/outputs/22/CRMonitorLevel", "-18.5" },
    { "/devices/0/outputs/18/MixInSource", "\"cue\"" },
    { "/devices/0/outputs/19/MixInSource", "\"cue\"" },
    { "/SampleRate", "48000" },
    { "/Tempo", "96.0" },
};

// Names stand without the "ZTK " that installPlugIns() and start() put in front. A plug-in named
// in a channel has to be here too, or there is no file for it; one named in the settings above
// needs the same, but is written there in full.
constexpr std::pair<const char*, const char*> plugIns[] = {
    { "Gate", "Dynamics" },        { "Bus Comp", "Dynamics" },
    { "De-Esser", "Dynamics" },    { "Valve Comp", "Dynamics" },
    { "Channel EQ", "Equaliser" }, { "Tape", "Tape" },
    { "Plate", "Reverb" },         { "Spring", "Reverb,Guitar and Bass" },
};

// Escapes nothing, so a name must not contain quotes or backslashes.
std::string quoted (const std::string& text) { return '"' + text + '"'; }
} // namespace

// Copies one file under every name of the table and writes the list with their categories beside
// them. Has to run before the console starts, as start() does it.
void Studio::installPlugIns()
{
    // The sample strip under the names that a studio would have.
    const auto folder = juce::File (ZTFolders::support()).getChildFile ("Corvane/Plugins");
    const auto sample =
        juce::File (ZTFolders::installedSupport()).getChildFile ("Corvane/Plugins/ZTK Sample Strip.vst");
    folder.createDirectory();
    juce::StringArray entries;
    for (const auto& [name, categories] : plugIns)
    {
        sample.copyFileTo (folder.getChildFile (juce::String ("ZTK ") + name + ".vst"));
        // For the first row: { "name": "ZTK Gate", "categories": "Dynamics" }. Several categories
        // stay in one text, separated by commas.
        entries.add ("{ \"name\": \"ZTK " + juce::String (name) + "\", \"categories\": \"" + categories
                     + "\" }");
    }
    folder.getChildFile ("Plug-Ins.json").replaceWithText ("[ " + entries.joinIntoString (",\n") + " ]");
}

Studio::~Studio()
{
    // There is no app if start() was never called or the driver failed.
    if (app != nullptr)
        app->shutdown();
}

// Returns when the conversation is over, so the lambda may use the caller's variables by
// reference. Even if the loop gives up after 120 seconds, the future of std::async waits in its
// destructor for the thread to end.
void Studio::talk (const std::function<void (MixerClient&)>& conversation)
{
    const auto client = std::async (std::launch::async,
                                    [&]
                                    {
                                        MixerClient mixer (port);
                                        conversation (mixer);
                                    });
    runUntil ([&] { return client.wait_for (std::chrono::seconds (0)) == std::future_status::ready; },
              120000);
}

void Studio::ask (const std::vector<std::string>& requests)
{
    talk (
        [&] (MixerClient& mixer)
        {
            // All requests share one connection and go in order. An answer that is empty or begins
            // with U is reported, and the rest are still sent.
            for (const auto& request : requests)
                if (const auto answer = mixer.ask (request); answer.empty() || answer[0] == 'U')
                    std::fprintf (stderr, "%s: %s\n", request.c_str(), answer.c_str());
        });
}

bool Studio::start()
{
    installPlugIns();
    // Comes before the app, and on failure leaves it unmade.
    if (! driver.start())
    {
        std::fprintf (stderr, "The driver doesn't start.\n");
        return false;
    }
    app = std::make_unique<ZTKVidurevApp>();
    app->initialise ({});
    // The requests below address device 0, so they are held back until the mixer calls it online.
    talk ([] (MixerClient& mixer)
          { eventually ([&] { return mixer.get ("/devices/0/DeviceOnline") == "true"; }); });

    std::vector<std::string> requests;
    // Fills the list without sending anything yet. The fader of "Kick In" becomes "set
    // /devices/0/inputs/0/FaderLevel/value -2.400000".
    const auto set = [&] (const std::string& path, const std::string& value)
    { requests.push_back ("set " + path + "/value " + value); };
    for (const auto& channel : channels)
    {
        const auto input = "/devices/0/inputs/" + std::to_string (channel.input);
        // Answers the text that a request needs. Switches that are off are sent as well, so none
        // depends on what the mixer had before.
        const auto isOn = [&] (char letter)
        { return std::string (channel.on).find (letter) != std::string::npos ? "true" : "false"; };

        set (input + "/Stereo", channel.isStereo ? "true" : "false");
        // A stereo channel has a name of its own, apart from that of its input.
        set (input + (channel.isStereo ? "/StereoName" : "/Name"), quoted (channel.name));
        set (input + "/FaderLevel", std::to_string (channel.fader));
        set (input + "/Pan", std::to_string (channel.pan));
        set (input + "/Mute", isOn ('m'));
        set (input + "/Solo", isOn ('s'));
        if (channel.gain > 0)
        {
            const auto preamp = input + "/preamps/0";
            set (preamp + "/Gain", std::to_string (channel.gain));
            set (preamp + "/48V", isOn ('4'));
            set (preamp + "/LowCut", isOn ('l'));
            set (preamp + "/Phase", isOn ('p'));
            set (preamp + "/Pad", isOn ('d'));
        }
        // The place in the list is the slot, so the order in the table is the order of the
        // effects.
        for (size_t slot = 0; slot < channel.plugIns.size(); ++slot)
            set (input + "/effects/" + std::to_string (slot) + "/EffectName",
                 quoted (std::string ("ZTK ") + channel.plugIns[slot]));
        // Four rows serve all channels in turn: input 6 gives 6 % 4 = 2, so "Bass DI" gets the
        // levels -9, -6, 0 and -3.
        for (size_t send = 0; send < 4; ++send)
            set (input + "/sends/" + std::to_string (send) + "/Gain",
                 std::to_string (sendLevels[channel.input % 4][send]));
    }
    for (const auto& [path, value] : settings)
        set (path, value);
    // Last in the list, so that the session is saved with everything set before.
    requests.push_back ("post /SaveSessionAs {\"name\": \"Night Session 04.ztkmix\"}");
    ask (requests);
    startTimer (150);
    return true;
}

// Each side of a stereo channel gets its own random level, so the two meters differ. nextInt (7)
// takes off 0 to 6 dB: "Overheads" at -18 moves between -18 and -24 on inputs 4 and 5. Above 0
// nothing is taken off, as nextInt (1) is 0, and "Snare Top" stays at 1.
void Studio::timerCallback()
{
    for (const auto& channel : channels)
        for (int side = 0; side <= int (channel.isStereo); ++side)
            driver.control ("level " + std::string (unit) + " " + std::to_string (channel.input + side) + " "
                            + std::to_string (channel.signal - random.nextInt (channel.signal > 0 ? 1 : 7)));
}
