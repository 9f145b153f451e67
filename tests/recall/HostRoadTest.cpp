// The plug-in in a host, with an engine that is there, absent, starting, frozen or another one than before.

#include "platform/ZTFolders.h"
#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "shared/ZTPlugInEditor.h"
#include "support/HiddenDisplay.h"
#include "support/HostProgram.h"
#include "support/NumberFrom.h"
#include "support/Picture.h"
#include "support/SessionDamage.h"
#include "support/ToolkitLoop.h"

namespace
{
template <typename Work>
double secondsOf (Work&& work)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();
    work();
    return (juce::Time::getMillisecondCounterHiRes() - start) / 1000;
}

/** How many pipes the engine serves; each program has one. */
int countLinks()
{
    return juce::File (ZTFolders::runtime())
        .getNumberOfChildFiles (juce::File::findFiles, "ZTPipeClient-*_in");
}

// The engine is the judge in these tests: a fader is set through one client, a project is saved or
// opened by a host, and another client reads what the engine has then.
class RecallRoad : public RunningSystem
{
protected:
    std::string fader() { return MixerClient (engine.getPort()).get (input + "/FaderLevel"); }
    void setFader (const std::string& value)
    {
        // The answer must repeat the text, so levels are written as the engine writes them, "-3.0"
        // and not "-3".
        EXPECT_EQ (value, MixerClient (engine.getPort()).set (input + "/FaderLevel", value));
    }
    /** A song that was mixed, saved and closed. */
    juce::MemoryBlock projectWith (const std::string& fader)
    {
        setFader (fader);
        // The host is a temporary and gone when this returns, so no instance of this project
        // remains open.
        return PlugInHost::withSync (PlugInHost().save());
    }
    // Looks into a project by opening it, which replaces the mix in the engine. Whatever is to be
    // saved from there has to be saved before.
    std::string faderIn (const juce::MemoryBlock& project)
    {
        PlugInHost another;
        another.open (project);
        return fader();
    }
};
} // namespace

TEST (RecallWithoutEngine, AProjectPassesThroughUnharmedAndAtOnce)
{
    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    const auto xml =
        juce::parseXML ("<recall_plugin_settings version=\"2\" load_mixer_tree=\"1\"><mmu_mixer_trees>"
                        "<mixer_tree version=\"3\"><mixer_object type=\"kRoot\"/></mixer_tree>"
                        "</mmu_mixer_trees></recall_plugin_settings>");
    juce::MemoryBlock project;
    juce::AudioProcessor::copyXmlToBinary (*xml, project);

    PlugInHost host;
    // Hosts tell effects of this format apart by this number, so another one would leave saved
    // songs without their plug-in.
    EXPECT_EQ (host.plugIn->getEffect()->uniqueID, 0x5243545a);
    EXPECT_EQ (host.plugIn->getEffect()->numInputs, 2);
    EXPECT_EQ (host.plugIn->getEffect()->numOutputs, 2);
    EXPECT_LT (secondsOf ([&] { host.open (project); }), 1.0);
    juce::MemoryBlock saved;
    EXPECT_LT (secondsOf ([&] { saved = host.save(); }), 1.0);
    ASSERT_NE (host.read (saved), nullptr);
    // Attributes may come back in another order, but elements, values and texts must be the same.
    EXPECT_TRUE (host.read (saved)->isEquivalentTo (xml.get(), true));
}

TEST (RecallWithoutEngine, AHostOutlivesAMessageThatIsOpenWhenThePlugInGoes)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display can be had";

    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    const auto xml = juce::parseXML ("<recall_plugin_settings version=\"99\" load_mixer_tree=\"1\"/>");
    juce::MemoryBlock project;
    juce::AudioProcessor::copyXmlToBinary (*xml, project);

    // The host goes at the end of each round with the message still open. The second round shows
    // that the program can load the plug-in again after that.
    for (int round = 0; round < 2; ++round)
    {
        PlugInHost host;
        host.open (project);
        EXPECT_EQ (host.save(), project) << "the later version gets it back";
        runFor (3000); // the message appears
    }
}

/** The library keeps a lost display locked for a program that ends. */
TEST (RecallWithoutEngine, AHostClosesThePlugInAfterTheDisplayHasGone)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display can be had";

    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    // The plug-in is made while the display is there, then the display goes, and the event loop
    // gets half a second to notice before the plug-in is closed.
    auto host = std::make_unique<PlugInHost>();
    HiddenDisplay::get().kill();
    runFor (500);
    host = nullptr;
}

TEST_F (RecallRoad, EverySaveAsksTheEngineThatRuns)
{
    setFader ("-3.0");
    PlugInHost host;
    const auto first = host.withSync (host.save());

    setFader ("-9.0");
    host.open (first);
    EXPECT_EQ (fader(), "-3.0");

    // Opening a project is no change to it.
    const auto state = host.plugIn->getParameters()[0]->getValue();
    runFor (2500);
    EXPECT_EQ (host.plugIn->getParameters()[0]->getValue(), state);
    setFader ("-12.0");
    EXPECT_TRUE (runUntil ([&] { return host.plugIn->getParameters()[0]->getValue() > state; }));

    // The host stays open while the engine is replaced, so its next save has to reach the new
    // process and find -21.0 there.
    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (engine.start());
    setFader ("-21.0");
    const auto afterRestart = host.save();
    // Moves the fader away, or the following check would pass without anything being loaded.
    setFader ("0.0");
    host.open (afterRestart);
    EXPECT_EQ (fader(), "-21.0");

    // A frozen engine takes its time once, and the project keeps what it had.
    ::kill (engine.id(), SIGSTOP);
    juce::MemoryBlock kept;
    // The first save may wait for the engine, the second must not wait again. Both fall back on
    // the mixer known last, which the check after the freeze finds at -21.0.
    EXPECT_LT (secondsOf ([&] { kept = host.save(); }), 13.0);
    EXPECT_LT (secondsOf ([&] { host.save(); }), 1.0);
    ::kill (engine.id(), SIGCONT);
    EXPECT_EQ (faderIn (kept), "-21.0");
}

namespace
{
/** Cut off, with bits turned, huge, deeply nested or with anything anywhere. */
juce::MemoryBlock damagedProject (const juce::MemoryBlock& project, SessionDamage& damage)
{
    auto bytes = project;
    // Kind 0 cuts the bytes and kind 1 turns bits, both without regard to the format. The others
    // change the parsed tree and write it again with a correct header, so that the damage gets
    // past the reading of the text. What doesn't fit the chosen place, such as an attribute for a
    // text, ends in damage.Apply().
    const auto kind = damage.Pick (10);
    if (kind == 0)
    {
        bytes.setSize (damage.Pick (bytes.getSize()));
        return bytes;
    }
    if (kind == 1)
    {
        for (auto left = damage.Pick (8) + 1; left > 0; --left)
            bytes[damage.Pick (bytes.getSize())] ^= char (1 << damage.Pick (8));
        return bytes;
    }

    const auto xml = PlugInHost::read (project);
    auto* place = xml.get();
    // Goes one level down with a chance of five in six until it stops or finds no children, so
    // deep elements are reached as well as the root. The place may be a text, which can't take
    // children or attributes.
    while (place->getNumChildElements() > 0 && damage.Pick (6) != 0)
        place = place->getChildElement (int (damage.Pick (size_t (place->getNumChildElements()))));
    if (kind == 2)
        for (auto depth = damage.Pick (300); depth > 0 && ! place->isTextElement(); --depth)
            place = place->createNewChildElement (place->getTagName());
    else if (kind == 3 && ! place->isTextElement())
        place->setAttribute ("name", juce::String::repeatedString ("long ", int (damage.Pick (200000))));
    else if (kind == 4 && ! place->isTextElement())
    {
        // Copied before anything is added, or each new child would contain the ones before it and
        // the tree would double with every step.
        const auto copy = *place;
        // Limits the copies to about four times the project's size: with 100000 bytes and an
        // element of 1000 characters there are at most 400.
        const auto room = 4 * project.getSize() / size_t (copy.toString().length());
        for (auto left = damage.Pick (room + 1); left > 0; --left)
            place->addChildElement (new juce::XmlElement (copy));
    }
    else
        damage.Apply (*xml);

    // The toolkit's own way to write it doesn't survive elements beside texts.
    const auto text = xml->toString().toStdString();
    juce::MemoryOutputStream written;
    // The same layout as the toolkit's: its four leading bytes, taken from the sound project, then
    // the length of the text without its final null, then the text with it.
    written.write (project.getData(), 4);
    written.writeInt (int (text.size()));
    written.write (text.c_str(), text.size() + 1);
    return written.getMemoryBlock();
}
} // namespace

/** ZT_DAMAGED_PROJECTS=10000 ZT_DAMAGE_SEED=7 tries more, and others. */
TEST_F (RecallRoad, DamagedProjectsEndNeitherHostNorEngine)
{
    PlugInHost host;
    const auto sound = host.withSync (host.save());
    ASSERT_NE (host.read (sound), nullptr);
    // The same seed gives the same series of damage, so a failure can be repeated. The number
    // printed with it tells how many projects were left.
    SessionDamage damage (unsigned (numberFrom ("ZT_DAMAGE_SEED", 1)));
    for (int left = numberFrom ("ZT_DAMAGED_PROJECTS", 40); left > 0; --left)
    {
        host.open (damagedProject (sound, damage));
        if (left % 4 == 0)
            host.save();
        ASSERT_TRUE (engine.isRunning()) << left;
    }
    // After all the damage the same host and engine must still save and open a sound project.
    setFader ("-3.0");
    host.open (host.withSync (host.save()));
    EXPECT_EQ (fader(), "-3.0");
    EXPECT_TRUE (engine.stop());
}

TEST_F (RecallRoad, AProjectComesBackRightAfterAnotherSession)
{
    const auto open = [this] (const char* session)
    { MixerClient (engine.getPort()).set ("/Session", session); };
    setFader ("-20.0");
    // Stores the mix at -20.0 under another name; an empty object is the answer when that worked.
    EXPECT_EQ ("{}", MixerClient (engine.getPort()).ask ("post /SaveSessionAs {\"name\": \"Other.ztkmix\"}"));
    PlugInHost host;
    const auto project = projectWith ("-3.0");
    // The second pass opens a project that this host had open already. It must be loaded all the
    // same, because the other session has replaced the mixer since.
    for (int times = 0; times < 2; ++times)
    {
        host.open (project);
        EXPECT_EQ (fader(), "-3.0");
        open ("\"Other\"");
        EXPECT_EQ (fader(), "-20.0");
    }
}

TEST_F (RecallRoad, AProjectOfNewerSoftwareKeepsItsMixerHoweverOftenItIsSaved)
{
    const auto xml =
        juce::parseXML ("<recall_plugin_settings version=\"3\" load_mixer_tree=\"1\" more=\"x\"/>");
    juce::MemoryBlock project;
    juce::AudioProcessor::copyXmlToBinary (*xml, project);
    // Each round opens what the last one saved, in a new host, so even a small loss would show in
    // the end. Here the order of the attributes counts too.
    for (int i = 0; i < 10; ++i)
    {
        PlugInHost host;
        host.open (project);
        project = host.save();
    }
    EXPECT_TRUE (PlugInHost::read (project)->isEquivalentTo (xml.get(), false));
}

TEST_F (RecallRoad, TwoOpenProjectsKeepEachTheirOwnMixer)
{
    const auto one = projectWith ("-3.0"), two = projectWith ("-9.0");
    PlugInHost first, second;

    first.open (one);
    setFader ("-4.0");
    // Saved while the first project still has the mixer. The save further down comes after the
    // second project took it over, and must give the same -4.0 and not the -9.0 that the engine
    // has by then.
    const auto changed = first.save();
    second.open (two);
    // Gives the session another name meanwhile, which must not confuse whose mixer it is.
    MixerClient (engine.getPort()).ask ("post /SaveSessionAs {\"name\": \"Also here.ztkmix\"}");
    const auto saved = first.save(), others = second.save();
    EXPECT_EQ (faderIn (saved), "-4.0");
    EXPECT_EQ (faderIn (others), "-9.0");
    EXPECT_EQ (faderIn (changed), "-4.0");
}

/** Or it would cut the plug-ins of whoever copies a track while he mixes. */
TEST_F (RecallRoad, ACopiedTrackHasNothingBuiltAnew)
{
    // The engine's mark of a change serves as the witness: loading a project clears it, and moving
    // a fader sets it.
    const auto isUntouched = [this] { return MixerClient (engine.getPort()).get ("/Dirty") == "false"; };
    PlugInHost song, copy;
    song.open (projectWith ("-3.0"));
    EXPECT_TRUE (isUntouched());
    setFader ("-4.0");
    const auto track = song.save();
    // The copy brings the state that the engine already has. The mark stays set, which shows that
    // nothing was loaded.
    copy.open (track);
    EXPECT_FALSE (isUntouched());
    setFader ("-5.0");
    // The same instance opens the same state a second time, after a change. That is an undo, so
    // this time it must be loaded.
    copy.open (track);
    EXPECT_EQ (fader(), "-4.0") << "the host undoes something";
}

/** Also when the engine has started anew since. */
TEST_F (RecallRoad, AnEngineKnowsWhoseMixerItGoesOnWith)
{
    const auto one = projectWith ("-3.0"), two = projectWith ("-9.0");
    PlugInHost first, second;
    first.open (one);
    // Opened last, so the engine goes on with the second project's mixer after its restart. The
    // first one's save must still give -3.0 and not take over the other's -9.0.
    second.open (two);

    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (engine.start());
    const auto saved = first.save(), others = second.save();
    EXPECT_EQ (faderIn (saved), "-3.0");
    EXPECT_EQ (faderIn (others), "-9.0");
}

/** Also when only something small was changed in between. */
TEST_F (RecallRoad, AProjectThatIsOpenedAgainIsLoadedAgain)
{
    // Replaces the end of the input's path: /devices/0/inputs/0 gives /devices/0/auxs/0/MixToMono.
    const auto mono = input.substr (0, input.rfind ("/inputs")) + "/auxs/0/MixToMono";
    const auto project = PlugInHost::withSync (PlugInHost().save());
    const auto before = MixerClient (engine.getPort()).get (mono);
    // The opposite value is derived from this one, so it has to be one of the two words.
    ASSERT_TRUE (before == "true" || before == "false") << before;
    const std::string other = before == "true" ? "false" : "true";
    {
        PlugInHost same;
        same.open (project);
        MixerClient (engine.getPort()).set (mono, other);
        // The same instance opens the project again, after a change from outside that it didn't
        // make itself.
        same.open (project);
        EXPECT_EQ (MixerClient (engine.getPort()).get (mono), before);
    }
    // Now with a new instance in each round. The second finds the value that the first round left
    // changed, and has to load the project although the engine had it just before.
    for (int i = 0; i < 2; ++i)
    {
        PlugInHost host;
        host.open (project);
        EXPECT_EQ (MixerClient (engine.getPort()).get (mono), before);
        MixerClient (engine.getPort()).set (mono, other);
    }
}

TEST_F (RecallRoad, AnEngineThatWasQuitStaysAway)
{
    const auto mark = juce::File (std::getenv ("HOME")).getChildFile ("started");
    const auto starter = mark.getSiblingFile ("start-engine");
    // Stands in for the engine: it leaves a mark when it is started and ends at once.
    starter.replaceWithText ("#!/bin/sh\necho x >> '" + mark.getFullPathName() + "'\n", false, false, "\n");
    starter.setExecutePermission (true);
    ::setenv ("ZT_MIXER_ENGINE", starter.getFullPathName().toRawUTF8(), 1);

    PlugInHost host;
    host.open (host.withSync (host.save()));
    ASSERT_TRUE (engine.stop());
    // Losing the link must not start the engine again, however long the plug-in stays open.
    runFor (4000);
    EXPECT_FALSE (mark.exists());

    // Saving is a reason to start it. It runs beside this thread, as it may wait for an engine
    // that doesn't come, while the loop here looks for the mark.
    std::thread saver ([&] { host.save(); });
    EXPECT_TRUE (runUntil ([&] { return mark.exists(); }));
    saver.join();
}

/** As by somebody who works on and then gives up. */
TEST_F (RecallRoad, AFrozenEngineIsWaitedForOnce)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display can be had";
    const auto project = projectWith ("-3.0");
    PlugInHost other;
    other.open (project);
    {
        PlugInHost host;
        // The instance and the other one share a mixer, and its window is open too, so there are
        // several parts that might each wait for the frozen engine.
        host.open (other.save()); // a copy of the track
        juce::DocumentWindow window ("host", juce::Colours::black, 0);
        window.setContentOwned (host.plugIn->createEditor(), true);
        window.setVisible (true);
        runFor (2000);

        ::kill (engine.id(), SIGSTOP);
        // Two saves, an opening, the closing of the window and the end of the plug-in share one
        // limit, so a second full wait would exceed it. The editor goes before the plug-in that it
        // belongs to.
        EXPECT_LT (secondsOf (
                       [&]
                       {
                           host.save();
                           host.save();
                           host.open (project);
                           window.clearContentComponent();
                           host.plugIn = nullptr;
                       }),
                   18.0)
            << "ten seconds, once";
    }
    ::kill (engine.id(), SIGCONT);
    setFader ("-6.0");
    EXPECT_EQ (faderIn (other.save()), "-6.0");
}

/** In a program that was just started there is no link yet. */
TEST_F (RecallRoad, AFrozenEngineIsWaitedForOnceByANewProgram)
{
    const auto song = std::string (std::getenv ("HOME")) + "/song", saved = song + "-saved";
    const auto project = projectWith ("-3.0");
    ASSERT_TRUE (juce::File (song).replaceWithData (project.getData(), project.getSize()));
    // Differs from the file, so a save that took the engine's mix instead of the opened project
    // would show.
    setFader ("-6.0");
    ::kill (engine.id(), SIGSTOP);
    {
        // Started after the freeze, so this program can't have heard anything from the engine
        // before its first command.
        HostProgram program;
        EXPECT_LT (secondsOf (
                       [&]
                       {
                           // Both instances open the same song, and both save to the other file,
                           // where the second save replaces the first.
                           for (const auto* command : { "open 1 ", "open 2 ", "save 1 ", "save 2 " })
                               program.tell (command + (command[0] == 'o' ? song : saved));
                           program.tell ("close 1");
                           program.tell ("close 2");
                       }),
                   18.0)
            << "ten seconds, once";
    }
    ::kill (engine.id(), SIGCONT);
    // With no answer from the engine, a save has to give back the opened project byte for byte.
    juce::MemoryBlock kept;
    juce::File (saved).loadFileAsData (kept);
    EXPECT_EQ (kept, project);
    EXPECT_EQ (faderIn (kept), "-3.0");
}

TEST_F (RecallRoad, OpeningAProjectStartsTheEngine)
{
    setFader ("-6.0");
    const auto project = PlugInHost::withSync (PlugInHost().save());
    setFader ("0.0");
    ASSERT_TRUE (engine.stop());

    // A wrapper tells which process it became, and sees to it that the engine doesn't outlive this test.
    const auto home = juce::File (std::getenv ("HOME"));
    const auto starter = home.getChildFile ("start-engine"), number = home.getChildFile ("engine.pid");
    // The shell writes down its own process number and then becomes the engine through exec, which
    // keeps that number. The loop in the background looks once a second whether the test still
    // runs and otherwise ends the engine.
    starter.replaceWithText ("#!/bin/sh\necho $$ > '" + number.getFullPathName() + "'\n(while kill -0 "
                                 + juce::String (::getpid())
                                 + "; do sleep 1; done; kill -9 $$) </dev/null >/dev/null 2>&1 &\nexec '"
                                 + BinFolder() + "/zt-mixer-engine' \"$@\"\n",
                             false, false, "\n");
    starter.setExecutePermission (true);
    ::setenv ("ZT_MIXER_ENGINE", starter.getFullPathName().toRawUTF8(), 1);

    PlugInHost host;
    host.open (project);
    EXPECT_EQ (fader(), "-6.0");
    // The fixture didn't start this engine, so it is ended here. Without a number in the file the
    // result is zero, and a signal to process zero would go to the test's own group.
    if (const int started = number.loadFileAsString().getIntValue())
        ::kill (started, SIGTERM);
}

TEST_F (RecallRoad, ManyInstancesShareOneLinkAndSaveWhileTheWindowThreadWaits)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display can be had";

    std::vector<std::unique_ptr<PlugInHost>> hosts;
    for (int i = 0; i < 20; ++i)
    {
        hosts.push_back (std::make_unique<PlugInHost>());
        // Each instance saves once, so each has asked the engine before the links are counted.
        EXPECT_NE (hosts.back()->read (hosts.back()->save()), nullptr);
    }
    EXPECT_EQ (countLinks(), 1);

    // All of them bring the mixer back; the first one's load is enough, until somebody changes something.
    const auto project = PlugInHost::withSync (hosts[0]->save());
    for (int round = 0; round < 2; ++round)
    {
        setFader ("-9.0");
        // Twenty instances open the same project. The fader must be back at 0.0 afterwards, and
        // the second round shows that a change in between makes it load again.
        for (auto& host : hosts)
            host->open (project);
        EXPECT_EQ (fader(), "0.0");
    }

    juce::DocumentWindow window ("host", juce::Colours::black, 0);
    window.setContentOwned (hosts[0]->plugIn->createEditor(), true);
    window.setVisible (true);
    runFor (3000);
    const auto picture = dynamic_cast<ZTPlugInEditor*> (window.getContentComponent())->getPicture();
    EXPECT_EQ (picture.getWidth(), 461);
    EXPECT_EQ (picture.getHeight(), 110);

    juce::MemoryBlock saved;
    std::thread saver ([&] { saved = hosts[0]->save(); });
    // This thread handles the window's events and stands still during the join. A save that needed
    // it for anything would wait forever.
    saver.join();
    EXPECT_NE (hosts[0]->read (saved)->getChildByName ("mmu_mixer_trees"), nullptr);

    // The editor has to go before the instance that made it, and the link goes after the last
    // instance, not necessarily at once.
    window.clearContentComponent();
    hosts.clear();
    EXPECT_TRUE (runUntil ([] { return countLinks() == 0; }));
}
