#include "commands/CommandsTest.h"
#include "engine/channels/St48VPower.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/EngineLife.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/SessionTree.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/app/ZTDialogs.h"
#include "support/HiddenDisplay.h"
#include "support/Questions.h"
#include "support/RecordingDriver.h"

namespace
{
/** Whoever sits at the mixer's screen: sees one question after another, and answers when the test says so. */
struct Sitter
{
    struct Screen : ZTDialogs::Windows
    {
        explicit Screen (Sitter& s) : sitter (s) {}

        std::unique_ptr<juce::Component> makePanel (const ZTQuestion& question,
                                                    ZTDialogs::Answered answered) const override
        {
            sitter.text = question.text;
            sitter.isOfSomebodyElse = question.isOfSomebodyElse;
            sitter.press = std::move (answered);
            return makeWindow();
        }
        std::unique_ptr<juce::Component> makeFileList (const ZTFileQuestion& question,
                                                       ZTDialogs::Chosen chosen) const override
        {
            sitter.text = question.title;
            sitter.isOfSomebodyElse = question.isOfSomebodyElse;
            sitter.choose = std::move (chosen);
            return makeWindow();
        }

        std::shared_ptr<void> dress (juce::Component&, bool) const override { return {}; }

        std::unique_ptr<juce::Component> makeWindow() const
        {
            ++sitter.numOpened;
            auto window = std::make_unique<juce::Component>();
            window->setSize (100, 100);
            return window;
        }

        Sitter& sitter;
    };

    Sitter() { ZTDialogs::setWindows (std::make_unique<Screen> (*this)); }
    ~Sitter() { ZTDialogs::setWindows (nullptr); }

    juce::String text;
    int numOpened = 0;
    bool isOfSomebodyElse = false;
    ZTDialogs::Answered press;
    ZTDialogs::Chosen choose;
};

class QuestionTest : public CommandsTest
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
        sitter = std::make_unique<Sitter>();
        DMixer::GetGlobalSettings()->Init();
        setFader (-7);
        sessions.Save (show);
        setFader (-20);
    }

    void setFader (float dB) { fader().SetFloat (kPropFaderLevel, dB); }
    float level() { return fader().GetFloat (kPropFaderLevel); }
    CMxBase& fader() { return *Root().FindChild (kMixer, 0)->FindChild (kInput, 0); }

    DMixer::Status ask (const char* command)
    {
        const ZTSrv_Client::StRequest request (client);
        return post (command);
    }

    /** The first channel is off, and a session that has it on is opened. */
    void openWithPower()
    {
        DMixer::SetHaveLoadedSession();
        fader().SetBool (kProp48VEnable, true);
        sessions.Save (other);
        fader().SetBool (kProp48VEnable, false);
        const ZTSrv_Client::StRequest request (client);
        EXPECT_EQ (sessions.Open (other, false), 0);
    }

    bool isOpen()
    {
        runFor (400);
        return Root().GetString (kPropQuestion).isNotEmpty() && haveReadQuestions();
    }

    std::unique_ptr<Sitter> sitter;
    ZTSrv_Client::Ptr client = std::make_shared<ZTSrv_Client>();
    const juce::File show = documents ("Sessions/Show.ztkmix"), other = documents ("Sessions/Other.ztkmix");
};

enum
{
    dontSave,
    cancel,
    save
};
} // namespace

TEST_F (QuestionTest, HoldsUpNobodyAndItsAnswerLooksAtEverythingAnew)
{
    EXPECT_EQ (ask ("NewSession"), 0);
    ASSERT_TRUE (isOpen());
    EXPECT_TRUE (Root().GetString (kPropQuestion).contains ("Show"));
    EXPECT_FALSE (ZTDialogs::isOpen()) << "nothing is put off";

    setFader (-30);
    EXPECT_EQ (post ("CopyChannel", { { "channelPath", pathOf (fader()) } }), 0) << "others go on";

    sitter->press (save);
    EXPECT_FALSE (isOpen());
    EXPECT_EQ (sessions.GetCurSession(), juce::File());
    EXPECT_NE (level(), -30);
    EXPECT_EQ (sessions.Open (show, false), 0);
    EXPECT_EQ (level(), -30) << "with what has changed while the question was open";
}

TEST_F (QuestionTest, OnlyWhoHasCausedItIsHeldUp)
{
    sessions.ClearCurSession();
    for (const bool isThisUser : { true, false })
    {
        client->isThisUser = isThisUser;
        setFader (-20);
        ask ("NewSession");
        ASSERT_TRUE (isOpen());
        EXPECT_EQ (sitter->isOfSomebodyElse, ! isThisUser);
        sitter->isOfSomebodyElse = isThisUser;
        sitter->press (save);
        ASSERT_TRUE (isOpen());
        EXPECT_EQ (sitter->isOfSomebodyElse, ! isThisUser) << "the list of files that comes of it";
        ask ("CloseModalDialog");
        EXPECT_FALSE (isOpen());
    }
}

TEST_F (QuestionTest, ClosesByItselfWithWhatItIsAbout)
{
    const struct
    {
        const char* what;
        std::function<void()> act;
        float level;
    } cases[] = {
        { "cancelled by the client", [this] { ask ("CloseModalDialog"); }, -20 },
        { "the client has gone", [this] { client = std::make_shared<ZTSrv_Client>(); }, -20 },
        { "the session has gone", [this] { sessions.Open (show, false); }, -7 },
    };

    for (const auto& [what, act, after] : cases)
    {
        setFader (-20);
        ask ("NewSession");
        ASSERT_TRUE (isOpen()) << what;
        act();
        EXPECT_FALSE (isOpen()) << what;
        EXPECT_EQ (level(), after) << what;
    }
}

TEST_F (QuestionTest, AFileIsChosenWhileTheMixerGoesOn)
{
    sessions.ClearCurSession();
    EXPECT_EQ (ask ("NewSession"), 0);
    ASSERT_TRUE (isOpen());
    sitter->press (save);
    ASSERT_TRUE (isOpen());
    EXPECT_EQ (level(), -20) << "it isn't saved yet";

    sitter->choose (other);
    EXPECT_FALSE (isOpen());
    EXPECT_NE (level(), -20);
    EXPECT_EQ (sessions.Open (other, false), 0);
    EXPECT_EQ (level(), -20);
}

TEST_F (QuestionTest, OneListOfFilesServesAllOthersAndOneTheUser)
{
    const auto import = [this]
    {
        const ZTSrv_Client::StRequest request (client);
        EXPECT_EQ (post ("Import", { { "type", "IOMapPreset" } }), 0);
    };
    const auto change = [this] (const ZTSrv_Client::Ptr& to) { return std::exchange (client, to); };
    for (int i = 0; i < 100; ++i)
        import();
    auto first = change (std::make_shared<ZTSrv_Client>());
    import();
    EXPECT_TRUE (isOpen());
    EXPECT_EQ (sitter->numOpened, 1);

    first = nullptr;
    EXPECT_TRUE (isOpen()) << "somebody else still wants it";
    const auto second = change (std::make_shared<ZTSrv_Client>());
    client->isThisUser = true;
    import();
    import();
    EXPECT_TRUE (isOpen());
    EXPECT_EQ (sitter->numOpened, 2);
    ask ("CloseModalDialog");
    EXPECT_TRUE (isOpen());

    change (second);
    ask ("CloseModalDialog");
    EXPECT_FALSE (isOpen());
}

TEST_F (QuestionTest, UnsavedChangesAreAskedAboutOneAfterTheOther)
{
    std::vector<ZTSrv_Client::Ptr> others;
    for (int i = 0; i < 20; ++i)
    {
        others.push_back (std::exchange (client, std::make_shared<ZTSrv_Client>()));
        EXPECT_EQ (ask ("NewSession"), 0);
        EXPECT_EQ (ask ("NewSession"), 0);
    }
    ask ("CloseModalDialog"); // its own waits
    EXPECT_TRUE (isOpen());
    EXPECT_EQ (sitter->numOpened, 1);
    sitter->press (cancel);
    EXPECT_TRUE (isOpen());
    EXPECT_EQ (sitter->numOpened, 2);
    EXPECT_EQ (level(), -20);
    sitter->press (dontSave);
    EXPECT_FALSE (isOpen()) << "the others asked about a mix that has gone";
    EXPECT_EQ (sitter->numOpened, 2);
}

TEST_F (QuestionTest, ANewerSessionIsAskedAboutBeforeAnythingChanges)
{
    auto document = juce::parseXML (show);
    document->getChildByName ("mixer_tree")->getChildByName ("mixer_object")->setAttribute ("version", 99);
    ASSERT_TRUE (document->writeTo (other));

    for (const bool agrees : { false, true })
    {
        setFader (-20);
        EXPECT_EQ (sessions.Open (other, false), DMixer::kStatusSilentlyRefused);
        ASSERT_TRUE (isOpen());
        EXPECT_EQ (level(), -20);
        sitter->press (agrees ? 0 : 1);
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (level(), agrees ? -7 : -20);
    }
}

TEST_F (QuestionTest, PhantomPowerIsForTheSessionThatWantsIt)
{
    DMixer::SetHaveLoadedSession();
    const auto power = [this] { return fader().GetBool (kProp48VEnable) != 0; };
    fader().SetBool (kProp48VEnable, true);
    sessions.Save (other);
    const auto open = [this] (const juce::File& session)
    {
        const ZTSrv_Client::StRequest request (client);
        EXPECT_EQ (sessions.Open (session, false), 0);
    };

    open (show);
    open (other);
    client = nullptr; // a script that opens a session and leaves
    ASSERT_TRUE (isOpen()) << "whoever works elsewhere is told";
    EXPECT_TRUE (sitter->isOfSomebodyElse);
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    EXPECT_TRUE (power());

    open (show);
    open (other);
    ASSERT_TRUE (isOpen());
    open (show);
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    EXPECT_FALSE (power()) << "the answer was meant for another session";
}

TEST_F (QuestionTest, PhantomPowerIsForTheUnitThatTheQuestionWasAbout)
{
    DMixer::SetHaveLoadedSession();
    fader().SetBool (kProp48VEnable, true);
    sessions.Save (other);
    for (const auto& session : { show, other })
        EXPECT_EQ (sessions.Open (session, false), 0);
    ASSERT_TRUE (isOpen());

    auto& unit = *Root().FindChild (kMixer, 0); // another one takes the mix over
    unit.SetInt64 (kPropDeviceHwID, unit.GetInt64 (kPropDeviceHwID) + 1);
    sitter->press (0);
    ASSERT_TRUE (isOpen()) << "it is asked again";
    EXPECT_FALSE (fader().GetBool (kProp48VEnable)) << "nobody has seen what hangs there now";
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    EXPECT_TRUE (fader().GetBool (kProp48VEnable));
}

TEST_F (QuestionTest, PhantomPowerIsForNoUnitThatHasGoneMeanwhile)
{
    constexpr std::uint64_t id = 0xa1b2c3;
    RecordingDriver driver;
    driver.AddUnit (id, 18, 2).info.firmwareVersion = 0x09000000;
    DMixer::OpenDeviceServices();
    bool changed, modeChanged;
    DMixer::GetDeviceList()->UpdateDeviceList (changed, modeChanged);
    const auto unit = []() -> CMxBase& { return *Root().FindChild (kMixer, 0); };
    const auto comes = [&] (bool isThere)
    {
        unit().SetBool (kPropDeviceOnline, isThere);
        St48VPower::askWhatWaits();
    };
    DMixer::SetHaveLoadedSession();
    unit().SetInt64 (kPropDeviceHwID, id);
    fader().SetBool (kProp48VEnable, true);
    sessions.Save (other);
    for (const auto& session : { show, other })
        EXPECT_EQ (sessions.Open (session, false), 0);
    comes (true);
    ASSERT_TRUE (isOpen());

    comes (false);
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    comes (true);
    EXPECT_TRUE (isOpen()) << "nobody has seen what hangs there now";
    EXPECT_FALSE (fader().GetBool (kProp48VEnable));
    sitter->press (1);
    EXPECT_FALSE (isOpen());
    CMxMixerTree::get().Cleanup();
    DMixer::CloseDeviceServices();
}

/** A recording program has started the mixer, and opened a project with it. */
TEST_F (QuestionTest, PhantomPowerIsAskedForWhenAConsoleComes)
{
    DMixer::SetHaveLoadedSession();
    const auto power = [this] { return fader().GetBool (kProp48VEnable); };
    const auto saved = []
    {
        const auto session = DMixer::SaveToXml();
        const auto* input = SessionMixers::findInput (*SessionMixers::list (*session)[0].element, 0);
        return FindPropertyElement (*input, kProp48VEnable)->getAllSubText().getIntValue();
    };
    fader().SetBool (kProp48VEnable, true);
    sessions.Save (other);

    for (const bool isWanted : { true, false })
    {
        ZTDialogs::setSilent (true);
        for (const auto& session : { show, other })
            EXPECT_EQ (sessions.Open (session, false), 0);
        St48VPower::askWhatWaits();
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (power(), 0);
        EXPECT_EQ (saved(), 1);

        const auto state = DMixer::SaveToXml();
        DMixer::SetHaveLoadedSession (false);
        EXPECT_EQ (DMixer::BuildMixerTreeFromXMLElement (*state), 0);
        EXPECT_EQ (power(), 0) << "after the program's next start";

        ZTDialogs::setSilent (false);
        St48VPower::askWhatWaits();
        ASSERT_TRUE (isOpen());
        EXPECT_EQ (saved(), 1);
        sitter->press (isWanted ? 0 : 1);
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (power(), isWanted);
        EXPECT_EQ (saved(), isWanted);
    }
}

TEST_F (QuestionTest, PhantomPowerAsTheSessionSaysIsNoChangeAndWaitsForItsUnit)
{
    DMixer::SetHaveLoadedSession();
    auto& unit = *Root().FindChild (kMixer, 0);
    for (const bool isThere : { true, false })
    {
        if (! isThere)
        {
            unit.SetInt64 (kPropDeviceHwID, 0xa1b2c3);
            unit.SetBool (kPropDeviceOnline, false);
        }
        fader().SetBool (kProp48VEnable, true);
        sessions.Save (other);
        fader().SetBool (kProp48VEnable, false);
        Root().MixerTreeHasBeenModified (false);
        EXPECT_EQ (sessions.Open (other, false), 0);
        EXPECT_EQ (isOpen(), isThere);
        if (isThere)
            sitter->press (0);
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (fader().GetBool (kProp48VEnable), isThere);
        EXPECT_FALSE (Root().HasMixerTreeBeenModified());
    }
}

TEST_F (QuestionTest, PhantomPowerOfAPairIsForBothMicrophones)
{
    DMixer::SetHaveLoadedSession();
    auto &left = fader(), &right = *Root().FindChild (kMixer, 0)->FindChild (kInput, 1);
    const auto power = [&]
    { return std::pair (left.GetBool (kProp48VEnable), right.GetBool (kProp48VEnable)); };
    const std::pair none (0, 0), leftAlone (1, 0), both (1, 1);
    left.SetBool (kPropStereo, true);
    left.SetBool (kProp48VEnable, true);
    sessions.Save (other);
    EXPECT_EQ (sessions.Open (other, false), 0);
    EXPECT_FALSE (isOpen()) << "both have it";
    EXPECT_EQ (power(), both);

    for (const bool apartMeanwhile : { true, false })
    {
        left.SetBool (kPropStereo, false);
        left.SetBool (kProp48VEnable, true);
        EXPECT_EQ (power(), leftAlone);
        EXPECT_EQ (sessions.Open (other, false), 0);
        ASSERT_TRUE (isOpen());
        EXPECT_TRUE (sitter->text.contains ("Channel " + left.GetString (kPropStereoName) + " "));
        EXPECT_EQ (power(), none);

        if (apartMeanwhile)
            left.SetBool (kPropStereo, false);
        sitter->press (0);
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (power(), apartMeanwhile ? none : both);
    }
}

TEST_F (QuestionTest, PhantomPowerOfAChannelThatIsLinkedMeanwhileIsAskedForNoMore)
{
    openWithPower();
    ASSERT_TRUE (isOpen());
    for (const bool isLinked : { true, false })
    {
        fader().SetBool (kPropStereo, isLinked);
        EXPECT_FALSE (isOpen());
        St48VPower::askWhatWaits();
        EXPECT_FALSE (isOpen()) << isLinked;
    }
}

/** Channels are called after their units, and these after their places. */
TEST_F (QuestionTest, AnAnswerMeansTheChannelThatItsUserHasReadAbout)
{
    client->isThisUser = true;
    openWithPower();
    ASSERT_TRUE (isOpen());
    const auto nameless = sitter->text;
    const auto pressOld = sitter->press;

    DMixer::AddMixer (kMixerTypeKelmoor);
    pressOld (0); // before anybody has looked
    EXPECT_FALSE (fader().GetBool (kProp48VEnable));
    ASSERT_TRUE (isOpen());
    EXPECT_TRUE (sitter->text.contains (" - 1 currently")) << sitter->text;
    EXPECT_FALSE (sitter->isOfSomebodyElse) << "it is the same client's";

    DMixer::DeleteMixer (Root().FindChild (kMixer, 1));
    ASSERT_TRUE (isOpen());
    EXPECT_EQ (sitter->text, nameless);
    EXPECT_EQ (sitter->numOpened, 3);
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    EXPECT_TRUE (fader().GetBool (kProp48VEnable));
}

TEST_F (QuestionTest, PhantomPowerThatAScriptSwitchesOffIsAskedForNoMore)
{
    openWithPower();
    ASSERT_TRUE (isOpen());
    fader().SetBool (kProp48VEnable, false);
    EXPECT_FALSE (isOpen());
    const auto session = DMixer::SaveToXml();
    const auto* input = SessionMixers::findInput (*SessionMixers::list (*session)[0].element, 0);
    EXPECT_EQ (FindPropertyElement (*input, kProp48VEnable)->getAllSubText(), "0");
}

TEST_F (QuestionTest, PhantomPowerOfAnotherStripsStateIsAskedFor)
{
    DMixer::SetHaveLoadedSession();
    auto& target = *Root().FindChild (kMixer, 0)->FindChild (kInput, 1);
    fader().SetBool (kProp48VEnable, true);
    post ("ToXML", { { "path", pathOf (fader()) } });
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (target) }, { "xml", result["xml"] } }), 0);
    EXPECT_FALSE (target.GetBool (kProp48VEnable));
    ASSERT_TRUE (isOpen());
    sitter->press (0);
    EXPECT_FALSE (isOpen());
    EXPECT_TRUE (target.GetBool (kProp48VEnable));
    EXPECT_TRUE (fader().GetBool (kProp48VEnable));
}
