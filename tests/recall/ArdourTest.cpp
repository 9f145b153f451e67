// A whole recording program: the plug-in on a track, the project saved, and opened again.

#include "PlugInHost.h"
#include "road/RunningSystem.h"

namespace
{
constexpr auto program = "/usr/bin/ardour7-lua", scanner = "/usr/lib/ardour7/ardour-vst-scanner";

/** Makes a project, or opens and saves it again. In between "mix" mixes and saves it twice, and "copy" does so with and without
    a copy of its track. */
constexpr auto script = R"lua(
AudioEngine:set_backend ("None (Dummy)", "", "")
local home = os.getenv ("HOME")
local folder = home .. "/song"
local task = os.getenv ("ZT_SONG")

local function mix (level)
  local request = "set /devices/0/inputs/0/FaderLevel/value " .. level .. "\\0"
  assert (os.execute ("bash -c 'exec 3<>/dev/tcp/127.0.0.1/" .. os.getenv ("ZT_MIXER_PORT") .. "; printf \"" .. request
                      .. "\" >&3; read -r -d \"\" -t 9 -u 3'"))
end

local song
if task == "new" then
  song = create_session (folder, "song", 48000)
  local channels = tonumber (os.getenv ("ZT_CHANNELS"))
  local track = song:new_audio_track (channels, channels, nil, 1, "guitar", ARDOUR.PresentationInfo.max_order,
                                      ARDOUR.TrackMode.Normal, true):front()
  local recall = ARDOUR.LuaAPI.new_plugin (song, "Vidurev Tessary", ARDOUR.PluginType.LXVST, "")
  assert (not recall:isnil())
  track:add_processor_by_index (recall, 0, nil, true)
else
  song = load_session (folder, "song")
  assert (song)
end
if task == "mix" then
  mix ("-6.0")
  song:save_state ("")
  mix ("-9.0")
end
if task == "copy" then
  mix ("-6.0")
  song:save_state ("")
  local saved = io.open (folder .. "/song.ardour"):read ("a")
  local template = io.open (home .. "/guitar.template", "w")
  template:write (saved:match ('<Route [^>]*name="guitar".-</Route>'))
  template:close()
  local copy = song:new_route_from_template (1, ARDOUR.PresentationInfo.max_order, home .. "/guitar.template", "copy",
                                             ARDOUR.PlaylistDisposition.NewPlaylist):front()
  assert (not copy:nth_plugin (0):isnil())
  mix ("-9.0")
  song:save_state ("")
  copy:remove_processor (copy:nth_plugin (0), nil, true)
  mix ("-12.0")
end
song:save_state ("")
close_session()
quit()
)lua";

// The fixture copies the plug-in into its own folder, names that folder in the program's settings
// and has it scanned, so that a script can load it by name. Each test then moves the fader from
// outside and runs one script after another, with the engine as the witness of what was brought
// back.
class Ardour : public RunningSystem
{
protected:
    void SetUp() override
    {
        const juce::File built (ZT_USABLE_PLUG_IN);
        // Checked before the base class sets anything up, so a machine without the program skips
        // the test without starting an engine.
        if (! juce::File (program).existsAsFile() || ! built.existsAsFile())
            GTEST_SKIP() << "there is no recording program, or no plug-in that it can load";
        RunningSystem::SetUp();

        // In the script, mix() talks to the engine through bash: printf turns the backslash and
        // zero into a null byte that ends the request, and read waits up to nine seconds for an
        // answer that ends in the same way. Saving before that answer could catch the old level.
        home.getChildFile ("script.lua").replaceWithText (script);
        const auto plugIn = home.getChildFile ("plug-ins").getChildFile (built.getFileName());
        plugIn.getParentDirectory().createDirectory();
        ASSERT_TRUE (built.copyFileTo (plugIn));
        plugIn.setLastModificationTime ({ 2020, 1, 1, 0, 0 }); // what it knows of a plug-in must be newer

        const auto settings = juce::File (std::getenv ("XDG_CONFIG_HOME")).getChildFile ("ardour7/config");
        settings.getParentDirectory().createDirectory();
        settings.replaceWithText ("<Ardour><Config><Option name=\"use-lxvst\" value=\"1\"/><Option "
                                  "name=\"plugin-path-lxvst\" value=\""
                                  + plugIn.getParentDirectory().getFullPathName() + "\"/></Config></Ardour>");

        ::unsetenv ("DISPLAY");
        ::setenv ("ZT_HOST_PROCESS", "ardour;org.ardour.Ardour;7.3.0",
                  1); // its scripts run in a program of another name
        ::setenv ("LD_LIBRARY_PATH", "/usr/lib/ardour7", 1);
        // Scanning comes last, since it needs the copy with its old date and the library path set
        // above. If it fails, the test body doesn't run.
        ASSERT_TRUE (run (scanner, { "-f", plugIn.getFullPathName().toStdString() }));
    }

    static bool run (const std::string& name, const std::vector<std::string>& arguments)
    {
        ChildProgram child;
        child.start (name, arguments);
        return child.endsWell();
    }

    // The task and the number of channels reach the script through the environment. The number
    // matters to "new" alone, because the other tasks open the track as it was saved.
    bool runScript (const char* task, int channels = 2)
    {
        // The folder of an earlier round has to go, as the loop over several channel counts makes
        // the same song again.
        if (std::string (task) == "new")
            home.getChildFile ("song").deleteRecursively();
        ::setenv ("ZT_SONG", task, 1);
        ::setenv ("ZT_CHANNELS", std::to_string (channels).c_str(), 1);
        return run (program, { home.getChildFile ("script.lua").getFullPathName().toStdString() });
    }

    /** Clicks "Sync", so to speak. */
    void turnSyncOn()
    {
        const auto file = home.getChildFile ("song/song.ardour");
        const auto xml = juce::parseXML (file);
        ASSERT_NE (xml, nullptr);
        // A std::function, because the lambda has to call itself by name.
        std::function<void (juce::XmlElement&)> change = [&] (juce::XmlElement& element)
        {
            for (auto* child : element.getChildIterator())
                change (*child);
            if (! element.hasTagName ("chunk"))
                return;
            juce::MemoryOutputStream project;
            // Line breaks and blanks inside the text are no part of the encoding and are taken out
            // before it is decoded.
            juce::Base64::convertFromBase64 (project, element.getAllSubText().removeCharacters ("\r\n "));
            const auto synced = PlugInHost::withSync (project.getMemoryBlock());
            // Catches a chunk that was decoded to nothing or lost its mixer, which would otherwise
            // be written back unnoticed.
            EXPECT_GT (synced.getSize(), 10000u);
            element.deleteAllChildElements();
            element.addTextElement (juce::Base64::toBase64 (synced.getData(), synced.getSize()));
        };
        change (*xml);
        ASSERT_TRUE (xml->writeTo (file));
    }

    std::string fader() { return MixerClient (engine.getPort()).get (input + "/FaderLevel"); }
    void setFader (const std::string& value)
    {
        MixerClient (engine.getPort()).set (input + "/FaderLevel", value);
    }

    // Set when the fixture is constructed, which is before SetUp(), so HOME must have its final
    // value by then.
    const juce::File home{ std::getenv ("HOME") };
};
} // namespace

TEST_F (Ardour, BringsTheMixerBackWithItsProject)
{
    setFader ("-3.0");
    ASSERT_TRUE (runScript ("new"));
    turnSyncOn();
    // A level that differs from the saved one, so that -3.0 can come from nowhere but the project.
    setFader ("-30.0");
    ASSERT_TRUE (runScript ("open"));
    EXPECT_EQ (fader(), "-3.0");
}

TEST_F (Ardour, KeepsTheLastMixAfterATrackWasCopiedAndRemoved)
{
    setFader ("-3.0");
    ASSERT_TRUE (runScript ("new"));
    turnSyncOn();
    // This task saves at -6.0, copies the track with that state, saves both at -9.0, removes the
    // copy's plug-in and saves at -12.0. The plug-in that remains has to store the last level and
    // not one from the time of the copy.
    ASSERT_TRUE (runScript ("copy"));
    setFader ("-30.0");
    ASSERT_TRUE (runScript ("open"));
    EXPECT_EQ (fader(), "-12.0");
}

/** There it runs an effect for two channels several times, gives all of them one state, and asks only the first. */
TEST_F (Ardour, KeepsWhatIsMixedHoweverManyChannelsTheTrackHas)
{
    for (const int channels : { 2, 4, 6 })
    {
        setFader ("-3.0");
        ASSERT_TRUE (runScript ("new", channels));
        turnSyncOn();
        // Saves at -6.0 and again at -9.0. A host that was handed the older state at the second
        // save would bring back -6.0 below.
        ASSERT_TRUE (runScript ("mix"));
        setFader ("-30.0");
        ASSERT_TRUE (runScript ("open"));
        EXPECT_EQ (fader(), "-9.0") << channels;
    }
}
