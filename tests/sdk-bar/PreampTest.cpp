/*
 * Tests the link between a preamp plug-in and the mixer channel it sits in. Model plays the
 * plug-in and records what it hears; the channel is either a real one from the test engine or
 * FakeChannel, which counts listeners and stores values. Connecting means handing over a table of
 * callbacks and then installing them, after which changes run both ways without echoing back to
 * the side that made them. Further tests cover the rounding of impedances and the resources added
 * to a plug-in's DSP request.
 */
#include "preamp/ZTKTandor.h"

#include "mixer/TestEngine.h"
#include "support/PrivateHome.h"

using namespace DMixer;

namespace
{
/** A preamp plug-in that notes what it hears. */
struct Model
{
    // The address of this Model is handed over as the context for hear, so a Model has to stay
    // where it was created.
    std::unique_ptr<IZTKTandor> tandor{ ZTK_CreateIZTKTandor (hear, this, kZTKTandorInterface) };
    std::vector<std::pair<ZTKTandorProperty, float>> heard;
    std::function<void (ZTKTandorProperty, float)> answer;

    void connectTo (PreampCallbacks host)
    {
        // The table of callbacks has to be accepted before it is installed; the answer 1 means
        // that it was.
        EXPECT_EQ (tandor->vendorSpecific (ZTKFourLetters ('C', 'H', 'P', 'I'), 0, &host, 0), 1);
        tandor->InstallMixerServerCallbacks();
    }

private:
    static void hear (void* model, ZTKTandorProperty property, float value)
    {
        auto& self = *static_cast<Model*> (model);
        // Noted before the answer runs, so whatever is heard because of the answer comes later in
        // the list.
        self.heard.emplace_back (property, value);
        if (self.answer != nullptr)
            self.answer (property, value);
    }
};
using Heard = decltype (Model::heard);

/** A channel that only counts who listens to it, and keeps what it is told last. */
struct FakeChannel
{
    PreampCallbacks callbacks()
    {
        // The lambdas capture nothing and so can serve as plain function pointers; they get the
        // channel back through their first argument. Setting a value works, while getting one
        // fails with -7, so a plug-in learns no starting values from this channel.
        return { sizeof (PreampCallbacks),
                 0x00010001,
                 this,
                 [] (void* self, Property p, PropValue& value)
                 {
                     static_cast<FakeChannel*> (self)->values[p] = value;
                     return 0;
                 },
                 [] (void*, Property, PropValue&) { return -7; },
                 [] (void* self, Property, PreampCallbacks::Changed, void*, std::uint64_t& id)
                 {
                     // Identifiers start at 1, since the count is raised before it is handed out.
                     // That leaves 0 to mean no listener, and removing 0 doesn't change the count.
                     id = (std::uint64_t)++ static_cast<FakeChannel*> (self)->listeners;
                     return 0;
                 },
                 [] (void* self, Property, std::uint64_t id)
                 {
                     static_cast<FakeChannel*> (self)->listeners -= id != 0;
                     return 0;
                 } };
    }

    std::map<Property, PropValue> values;
    int listeners = 0;
};
} // namespace

TEST (Preamps, MoveWithTheirChannelAndTheChannelWithThem)
{
    PrivateHome home;
    struct Engine : TestEngine
    {
        // GoogleTest leaves TestBody pure virtual. The empty override allows the engine to be
        // created as a local object inside another test.
        void TestBody() override {}
        CMxMixer& mixer = AddMixer (kMixerTypeKelmoor);
    } engine;
    auto& channel = TestEngine::Input (engine.mixer, 0);
    // Set before the plug-in is connected, so hearing it afterwards shows that connecting passes
    // on the channel's present state.
    channel.SetBool (kPropLowCut, true);

    Model model;
    model.connectTo (PreampCallbacks::For (channel));
    ASSERT_EQ (model.heard.size(), 7u); // the switches
    EXPECT_EQ (model.heard[4], std::make_pair (kZTKTandorLowCut, 1.0f));

    model.heard.clear();
    model.tandor->SetCutFilter (false);
    model.tandor->SetGainKnob (kZTKTandorGain, 0.25f, 0.3f, "+20");
    ZTK_SetTandorPhase (model.tandor.get(), true);
    EXPECT_FALSE (channel.GetBool (kPropLowCut));
    EXPECT_TRUE (channel.GetBool (kPropPhaseInvert));
    EXPECT_EQ (channel.GetFloat (kPropGainTapered), 0.25f);
    // All three changes came from the plug-in, so it must not hear them again.
    EXPECT_EQ (model.heard, Heard());

    // The plug-in's knob answers with its display; what it sets meanwhile doesn't turn that into a new position.
    model.answer = [&] (ZTKTandorProperty property, float value)
    {
        if (property != kZTKTandorGain)
            return;
        model.tandor->SetCutFilter (true);
        // While 0.75 is being delivered, this call sends 0.375 as the position and 0.9 as the
        // display. Only the display may be taken over; otherwise the knob would move itself with
        // each answer.
        model.tandor->SetGainKnob (property, value / 2, 0.9f, "");
    };
    channel.SetFloat (kPropGainTapered, 0.75f);
    EXPECT_EQ (channel.GetFloat (kPropGainTapered), 0.75f);
    EXPECT_EQ (channel.GetFloat (kPropPreampGainDisplay), 0.9f);
    EXPECT_EQ (model.heard, (Heard{ { kZTKTandorGain, 0.75f } }));

    model.tandor.reset();
    // With the plug-in gone, the channel must have no listener left to call; the one entry is from
    // the gain change before.
    channel.SetBool (kPropLowCut, false);
    EXPECT_EQ (model.heard.size(), 1u);
}

TEST (Preamps, LeaveTheirOldHostForANewOne)
{
    // The channels are declared before the model and so are destroyed after it. The plug-in signs
    // off from its channel when it goes, and needs it to be there still.
    FakeChannel first, second;
    Model model;
    model.tandor->SetPad (true); // in no channel yet
    model.connectTo (first.callbacks());
    model.connectTo (second.callbacks());
    // Connecting to the second channel has to remove each listener from the first; the second then
    // has one for each property.
    EXPECT_EQ (first.listeners, 0);
    EXPECT_EQ (second.listeners, (int) kZTKNumTandorProperties);
    EXPECT_TRUE (model.tandor->IsTandorMode());
    model.tandor.reset();
    EXPECT_EQ (second.listeners, 0);
    EXPECT_EQ (ZTK_CreateIZTKTandor (nullptr, nullptr, 199), nullptr);
}

TEST (Preamps, SnapTheImpedanceOfInstruments)
{
    FakeChannel channel;
    Model model;
    model.connectTo (channel.callbacks());
    // Requests go to the nearest step, and the ends of the range catch what lies outside. Halfway
    // between 47000 and 70000 is 58500, which already goes up, while 58499 still goes down.
    for (const auto& [asked, set] : std::map<int, int>{ { 0, 22000 },
                                                        { 22000, 22000 },
                                                        { 47000, 47000 },
                                                        { 58499, 47000 },
                                                        { 58500, 70000 },
                                                        { 5000000, 2200000 } })
    {
        model.tandor->SetHiZImpedance (asked);
        EXPECT_EQ (channel.values[kPropHiZImpedance].GetInt(), set) << asked;
    }
}

TEST (Preamps, AddTheirCodeToThePlugInsRequest)
{
    Model model;
    const struct
    {
        float rate;
        uint32_t mono, stereo;
    } loads[] = { { 44100, 121, 150 }, { 48000, 131, 164 },  { 88200, 241, 300 },
                  { 96000, 262, 327 }, { 176400, 265, 335 }, { 192000, 288, 365 } };
    for (const auto& row : loads)
        for (const uint32_t inputs : { 1u, 2u })
        {
            // The call adds to what it finds, so each combination starts with a fresh request.
            ZTK2PluginAllocInfo info{};
            info.numInputs = inputs;
            info.numBlocks = 3;
            info.scratchDM = 1000;
            // A load that isn't zero shows that the cost is added and not stored: at 48000 with
            // two inputs, 10 becomes 174.
            info.load = 10;
            model.tandor->AdjustZTK2PluginAllocInfo (&info, row.rate, 77);
            EXPECT_EQ (info.load - 10, inputs == 2 ? row.stereo : row.mono) << row.rate;
            EXPECT_EQ (info.numResources, 5u);
            EXPECT_EQ (info.numBlocks, 8u);
            // The five new blocks follow the three that were there, at indices 3 to 7. The first
            // of them gets the location passed as the last argument.
            EXPECT_EQ (info.blocks[3].location, 77u);
            EXPECT_EQ (info.blocks[7].location, 0x0300001Cu);
            EXPECT_EQ (info.scratchDM, 1000u);
            EXPECT_EQ (info.scratchPM, 128u);
        }

    ZTK2PluginAllocInfo full{};
    // Room for four blocks is one too few for the five that are needed. The request must then stay
    // as it was down to the last byte, not be filled in part.
    full.numBlocks = kZTK2MaxMemoryBlocks - 4;
    const auto before = full;
    model.tandor->AdjustZTK2PluginAllocInfo (&full, 48000, 0);
    EXPECT_EQ (std::memcmp (&full, &before, sizeof (full)), 0);
}
