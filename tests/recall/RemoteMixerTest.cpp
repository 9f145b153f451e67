#include "remote/DMixerRemote.h"
#include "remote/PipeClient.h"
#include "road/RunningSystem.h"
#include "support/ToolkitLoop.h"
#include "vocabulary/PipeConnection.h"

namespace
{
struct Listener : DMixerRemote::TreeListener
{
    Listener() { DMixerRemote::AddTreeListener (*this); }
    ~Listener() override { DMixerRemote::RemoveTreeListener (*this); }
    void mixerTreeWillGo() override { isThere = false; }
    void mixerTreeHasCome (bool restarted) override
    {
        isThere = true;
        numRestarts += restarted ? 1 : 0;
    }

    bool isThere = false;
    int numRestarts = 0;
};

struct Changes
{
    static DMixer::Status note (DMixer::Property, const DMixer::PropValue& value, void* context,
                                DMixer::CMxObject*)
    {
        static_cast<Changes*> (context)->values.push_back (value.GetInt());
        return 0;
    }
    static DMixer::Status noteOrigin (DMixer::Property, const DMixer::PropValue&, void* context,
                                      DMixer::CMxObject*)
    {
        static_cast<Changes*> (context)->values.push_back (DMixerRemote::IsFromOwnLoad());
        return 0;
    }
    std::vector<int> values;
};

DMixer::CMxObject* findMonitor()
{
    auto* mixer = DMixer::GetRoot() != nullptr ? DMixer::GetRoot()->FindChild (kMixer, 0) : nullptr;
    for (unsigned i = 0; mixer != nullptr && i < (unsigned) mixer->NumChildrenOfType (kOutput); ++i)
        if (auto* output = mixer->FindChild (kOutput, i);
            output != nullptr && output->GetInt (kPropIOType) == 6)
            return output;
    return nullptr;
}

/** A program that asks for a pipe and gives up at once. */
class Impatient : public PipeConnection
{
public:
    explicit Impatient (const juce::String& name)
    {
        if (connect ("ZTPipeServerControlConnection") == kPipeOK)
            send (kPipeCommand, kPipeRequestCommunicationPipe, name.toRawUTF8(),
                  (juce::uint32) name.getNumBytesAsUTF8() + 1, 0, 0, 0);
    }
    ~Impatient() override { disconnect(); }

private:
    int getPatienceMs (PipeMessageCode) const override { return 1; }
    void dispatchMessage() override {}
    int dispatchResponse() override { return kPipeOK; }
};

using RemoteMixer = RunningSystem;
} // namespace

/** What these are answered is read by whoever asks next. */
TEST_F (RemoteMixer, GivesAProgramItsPipeAfterOthersHaveGivenUp)
{
    ::kill (engine.id(), SIGSTOP);
    for (int i = 0; i < 50; ++i)
        Impatient ("ZTPipeClient-" + juce::String::toHexString (0xabc000 + i));

    PipeClient client;
    int status = kPipeNotOpen;
    std::thread program ([&] { status = client.Init (5000); });
    std::this_thread::sleep_for (std::chrono::milliseconds (200));
    ::kill (engine.id(), SIGCONT);
    program.join();
    EXPECT_EQ (status, kPipeOK);
    EXPECT_TRUE (client.isConnected());
}

TEST_F (RemoteMixer, WorksLikeTheEnginesOwnObjectsAndOutlivesARestart)
{
    for (int type = 0; type < DMixer::kObjectTypeCount; ++type)
        if (type != kMixer && type != kOutput)
            DMixerRemote::ExcludeObjectType ((DMixer::ObjectType) type);

    Listener tree;
    ASSERT_TRUE (DMixerRemote::Initialize (8000));
    ASSERT_NE (DMixer::GetRoot(), nullptr);
    ASSERT_TRUE (runUntil ([&] { return tree.isThere; }));

    auto* output = findMonitor();
    ASSERT_NE (output, nullptr);
    EXPECT_EQ (output->ParentOfType (kMixer), DMixer::GetRoot()->FindChild (kMixer, 0));

    // Two listeners, one of which leaves: the other one hears of each change.
    Changes first, second;
    std::uint64_t firstHandle = 0, secondHandle = 0;
    EXPECT_EQ (output->SetPropertyChangeCallback (kPropMute, Changes::note, &first, firstHandle), 0);
    EXPECT_EQ (output->SetPropertyChangeCallback (kPropMute, Changes::note, &second, secondHandle), 0);
    EXPECT_EQ (output->RemovePropertyChangeCallback (kPropMute, firstHandle), 0);
    EXPECT_EQ (output->RemovePropertyChangeCallback (kPropMute, firstHandle), -7);

    MixerClient console (engine.getPort());
    console.set (monitor + "/Mute", "true");
    EXPECT_TRUE (runUntil ([&] { return second.values == std::vector<int>{ 1 }; }));
    EXPECT_TRUE (first.values.empty());
    EXPECT_EQ (output->SetBool (kPropMute, 0), 0);
    EXPECT_EQ (second.values.back(), 0);

    const auto session = DMixerRemote::SaveToXml();
    ASSERT_NE (session, nullptr);
    EXPECT_TRUE (session->hasTagName ("mixer_tree"));
    EXPECT_GE (DMixerRemote::GetXmlMixerType (session.get()), 0);

    // A project isn't modified by being opened, but by a unit that somebody adds.
    Changes origins;
    std::uint64_t handle = 0;
    EXPECT_EQ (
        DMixer::GetRoot()->SetPropertyChangeCallback (kPropMixerState, Changes::noteOrigin, &origins, handle),
        0);
    console.send ("post /AddDevice {\"type\": \"Corvane 8\"}");
    const auto countOwn = [&] { return std::count (origins.values.begin(), origins.values.end(), 1); };
    EXPECT_TRUE (runUntil ([&] { return ! origins.values.empty(); }));
    EXPECT_EQ (countOwn(), 0);
    EXPECT_EQ (DMixerRemote::LoadFromXml (*session), 0);
    EXPECT_TRUE (runUntil ([&] { return countOwn() > 0; }));
    DMixer::GetRoot()->RemovePropertyChangeCallback (kPropMixerState, handle);

    engine.kill();
    EXPECT_TRUE (runUntil ([&] { return DMixerRemote::SaveToXml() == nullptr; }));
    ASSERT_TRUE (engine.start());
    EXPECT_TRUE (DMixerRemote::WaitForMixer (8000));
    EXPECT_TRUE (runUntil ([&] { return tree.numRestarts == 1; }));
    EXPECT_NE (findMonitor(), nullptr);
    DMixerRemote::Cleanup();
    EXPECT_EQ (DMixer::GetRoot(), nullptr);
}
