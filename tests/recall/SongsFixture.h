#pragma once

#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/HostProgram.h"

/** Recording programs with songs. A song has its name as its mix, which is the name of a channel. */
class Songs : public RunningSystem
{
protected:
    void TearDown() override { ::unsetenv ("ZT_HOST_PROCESS"); }

    /** A mix is the name of a channel. */
    void mix (const std::string& name)
    {
        MixerClient (engine.getPort()).set (input + "/Name", "\"" + name + "\"");
    }
    std::string heard() { return MixerClient (engine.getPort()).get (input + "/Name"); }
    bool hears (const std::string& name)
    {
        return eventually ([&] { return heard() == "\"" + name + "\""; }, std::chrono::seconds (20));
    }

    std::string fileOf (const std::string& song) const { return std::getenv ("HOME") + ("/" + song); }
    bool isIn (const std::string& song, const std::string& mix) const
    {
        return PlugInHost::textOf (fileOf (song)).find (">" + mix + "<") != std::string::npos;
    }

    /** One that was mixed, saved and closed. It has its name as its mix. */
    void make (const std::string& song, bool hasSync = true)
    {
        mix (song);
        auto state = PlugInHost().save();
        if (hasSync)
            state = PlugInHost::withSync (state);
        ASSERT_TRUE (juce::File (fileOf (song)).replaceWithData (state.getData(), state.getSize()));
    }
    bool open (HostProgram& program, const std::string& song)
    {
        return program.tell ("open 1 " + fileOf (song)) && hears (song);
    }
    bool save (HostProgram& program, const std::string& song)
    {
        return program.tell ("save 1 " + fileOf (song));
    }

    static bool isModifiedSession (const std::string& mix)
    {
        const auto hasMix = [&] (const std::string& session)
        { return session.find (">" + mix + "<") != std::string::npos; };
        return eventually ([&] { return PlugInHost::isModifiedSession (hasMix); }, std::chrono::seconds (20));
    }

    /** The mixer ends before the song that waits with this mix has it again. */
    bool closeOtherAndStop (HostProgram& program, const std::string& unsaved)
    {
        make ("other");
        make ("song");
        if (! open (program, "song"))
            return false;
        mix (unsaved);
        return program.tell ("open 2 " + fileOf ("other")) && hears ("other") && program.tell ("close 2")
               && engine.stop();
    }
};
