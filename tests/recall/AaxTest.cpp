// The AAX form in a host of its own interface.

#include "aax/EntryPoints.h"
#include "road/RunningSystem.h"
#include "support/HiddenDisplay.h"
#include "support/ToolkitLoop.h"

#include <dlfcn.h>

namespace
{
/** The host's side of one instance. Automation is written as soon as the plug-in asks for it. */
class AaxHost : public AAX_IController, private AAX_ITransport
{
public:
    AaxHost (AAX_EStemFormat in, AAX_EStemFormat out) : input (in), output (out)
    {
        library = ::dlopen ((BinFolder() + "/aax/Vidurev Tessary.aaxplugin").c_str(), RTLD_NOW | RTLD_LOCAL);
        EXPECT_NE (library, nullptr) << ::dlerror();
        // The library's one exported entry fills the collection with its effects, and a null
        // collection has to be refused with an error.
        const auto describe = (ACFRegisterPluginProc)::dlsym (library, "ACFRegisterPlugin");
        EXPECT_EQ (describe (&collection), AAX_SUCCESS);
        EXPECT_EQ (describe (nullptr), AAX_ERROR_NULL_OBJECT);

        // The creators are stored as untyped procedures under their ids, so each must be cast back
        // to the exact type it was registered with.
        auto* create = collection.effects.begin()->second->creators[kAAX_ProcPtrID_Create_EffectParameters];
        effect.reset (reinterpret_cast<AAX_CInstrumentParameters* (*) ()> (create)());
        EXPECT_EQ (effect->Initialize (this), AAX_SUCCESS);
    }
    // The effect calls back into this host, so it is shut down while the host is still whole. It
    // is deleted afterwards with the other members, and the library stays loaded because the code
    // for that lies in it.
    ~AaxHost() override { effect->Uninitialize(); }

    std::unique_ptr<AAX_CEffectGUI_Cocoa> createEditor()
    {
        auto* create = collection.effects.begin()->second->creators[kAAX_ProcPtrID_Create_EffectGUI];
        std::unique_ptr<AAX_CEffectGUI_Cocoa> editor (
            reinterpret_cast<AAX_CEffectGUI_Cocoa* (*) ()> (create)());
        // The editor works on the host's effect, so it has to be destroyed before the host.
        editor->Initialize (effect.get());
        return editor;
    }

    std::vector<char> save()
    {
        // The size is asked for first, since the caller provides the memory that GetChunk() fills.
        std::uint32_t size = 0;
        EXPECT_EQ (effect->GetChunkSize (all, size), AAX_SUCCESS);
        std::vector<char> data (size);
        AAX_SPlugInChunk chunk;
        chunk.fSize = (std::int32_t) size;
        chunk.fData = data.data();
        EXPECT_EQ (effect->GetChunk (all, chunk), AAX_SUCCESS);
        EXPECT_STREQ (chunk.fName, "VST Plug-In");
        return data;
    }

    // The chunk only points into the vector, which must outlive it and keep its size meanwhile.
    static AAX_SPlugInChunk chunkOf (std::vector<char>& data)
    {
        AAX_SPlugInChunk chunk;
        chunk.fChunkID = all;
        chunk.fSize = (std::int32_t) data.size();
        chunk.fData = data.data();
        return chunk;
    }

    double GetSampleRate() const override { return 48000; }
    AAX_EStemFormat GetInputStemFormat() const override { return input; }
    AAX_EStemFormat GetOutputStemFormat() const override { return output; }
    void SetSignalLatency (std::int32_t samples) override { latency = samples; }
    std::int32_t GetSignalLatency() const override { return latency; }
    void SetParameter (AAX_CParamID id, double value) override
    {
        // The value goes straight back to the effect from within its own request, so the effect
        // has to bear being called again before that request returns.
        effect->UpdateParameterNormalizedValue (id, value, AAX_eUpdateSource_Parameter);
    }
    void TouchParameter (AAX_CParamID) override {}
    void ReleaseParameter (AAX_CParamID) override {}
    const AAX_ITransport& GetTransport() const override { return *this; }

    static constexpr AAX_CTypeID all = 0x416c6c20;
    AAX_ICollection collection;
    std::unique_ptr<AAX_CInstrumentParameters> effect;
    std::int32_t latency = 0;

private:
    bool IsTransportPlaying() const override { return false; }
    double GetCurrentTempo() const override { return 120; }
    void GetCurrentMeter (std::int32_t& numerator, std::int32_t& denominator) const override
    {
        numerator = denominator = 4;
    }
    std::int64_t GetCurrentNativeSampleLocation() const override { return 0; }
    std::int64_t GetCurrentTickPosition() const override { return 0; }
    void GetTimeCodeInfo (std::int32_t& rate, std::int32_t& offset) const override { rate = offset = 0; }

    const AAX_EStemFormat input, output;
    void* library = nullptr;
};

/** One block with a pulse, or none at -1; gives the place at which it comes out on each channel, or -1. */
std::pair<int, int> render (AaxHost& host, int pulse, bool isStereo = true)
{
    constexpr int size = 64;
    float in[2][size] = {}, out[2][size] = {};
    // Only the first input channel carries the pulse, so finding it on both outputs shows that
    // mono was spread to stereo.
    if (pulse >= 0)
        in[0][pulse] = 1;
    const float* inputs[] = { in[0], in[1] };
    // A mono host offers no second output. That buffer then stays at zero and its place comes out
    // as -1.
    float* outputs[] = { out[0], isStereo ? out[1] : nullptr };
    host.effect->RenderAudio ({ inputs, outputs, size });
    const auto find = [] (const float* samples)
    {
        // The pulse is looked for as exactly 1, so a change of level counts as no pulse.
        const auto* found = std::find (samples, samples + size, 1.0f);
        return found != samples + size ? (int) (found - samples) : -1;
    };
    return { find (out[0]), find (out[1]) };
}

/** For the eye: with $ZT_PICTURES, what the display shows of a window. */
void keepPictureOf (juce::Component& window, const juce::String& name)
{
    const auto folder = juce::SystemStats::getEnvironmentVariable ("ZT_PICTURES", {});
    const auto id = juce::String ((juce::int64) window.getWindowHandle());
    if (folder.isNotEmpty())
        juce::ChildProcess().start ("import -window " + id + " " + folder + "/" + name + ".png");
    // The tool runs in another process, and the window has to stay up and keep painting until the
    // picture is taken. Without a folder nothing is waited for.
    runFor (folder.isNotEmpty() ? 2000 : 0);
}

using AaxRoad = RunningSystem;
} // namespace

TEST (AaxForm, PassesSoundAndDelaysItWhenBypassed)
{
    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    AaxHost mono (AAX_eStemFormat_Mono, AAX_eStemFormat_Mono),
        wide (AAX_eStemFormat_Mono, AAX_eStemFormat_Stereo);
    const auto both = [] (int place) { return std::make_pair (place, place); };
    EXPECT_EQ (render (mono, 5, false).first, 5);
    EXPECT_EQ (render (wide, 5), both (5));

    // The bypassed sound must be as late as the latency the host knows, here set by the test
    // itself.
    wide.latency = 100;
    EXPECT_EQ (
        wide.effect->UpdateParameterNormalizedValue ("MasterBypassID", 1, AAX_eUpdateSource_Unspecified), 0);
    // This result is not looked at: the pulse from before the bypass could still come out here, at
    // 5 + 100 - 64 = 41.
    render (wide, -1);
    EXPECT_EQ (render (wide, 10), both (-1));
    // The pulse at 10 comes out 100 samples later, at 110, which is place 46 of the next block of
    // 64.
    EXPECT_EQ (render (wide, -1), both (46));
}

TEST_F (AaxRoad, KeepsTheMixerAndShowsTheSameEditor)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display can be had";
    AaxHost host (AAX_eStemFormat_Stereo, AAX_eStemFormat_Stereo);

    auto saved = host.save();
    ASSERT_GT (saved.size(), 10000u);
    const char tail[] = { 0, 0, 0x20, 1, 0, 0, 0, 0 };
    EXPECT_TRUE (std::equal (std::begin (tail), std::end (tail), saved.end() - 8));

    // The text of a value is asked of another instance, which must leave the mixer alone.
    const std::string fader = "/devices/0/inputs/0/FaderLevel";
    const std::string off = "load_mixer_tree=\"0\"";
    // The digit before the closing quote is replaced in place, so the length of the saved data
    // stays the same.
    std::search (saved.begin(), saved.end(), off.begin(), off.end())[off.size() - 2] = '1';
    // The fader is moved after saving, so its return to 0.0 proves that the state was loaded into
    // the mixer.
    MixerClient (engine.getPort()).set (fader, "-9.0");
    EXPECT_EQ (host.effect->SetChunk (host.all, host.chunkOf (saved)), AAX_SUCCESS);
    EXPECT_EQ (MixerClient (engine.getPort()).get (fader), "0.0");
    // Moved away once more: if the instance that is asked for the text loaded the mixer too, the
    // fader would jump back to 0.0.
    MixerClient (engine.getPort()).set (fader, "-9.0");
    std::string text;
    EXPECT_EQ (host.effect->GetParameterStringFromValue ("0: Session State", 0.5, text, 32), AAX_SUCCESS);
    EXPECT_EQ (text, "0.5000");
    EXPECT_EQ (MixerClient (engine.getPort()).get (fader), "-9.0");

    bool isEqual = false;
    auto present = host.save();
    EXPECT_EQ (host.effect->CompareActiveChunk (host.chunkOf (present), isEqual), AAX_SUCCESS);
    EXPECT_TRUE (isEqual);
    // A single missing byte is enough to make the state differ, but the comparison itself still
    // succeeds.
    auto shorter = saved;
    shorter.pop_back();
    EXPECT_EQ (host.effect->CompareActiveChunk (host.chunkOf (shorter), isEqual), AAX_SUCCESS);
    EXPECT_FALSE (isEqual);
    // Eleven bytes are too few for a state, and loading them must fail with an error about the
    // size.
    shorter.resize (11);
    EXPECT_EQ (host.effect->SetChunk (host.all, host.chunkOf (shorter)), AAX_ERROR_INCORRECT_CHUNK_SIZE);

    juce::Component window;
    window.setSize (600, 200);
    window.addToDesktop (juce::ComponentPeer::windowHasTitleBar);
    window.setVisible (true);
    const auto editor = host.createEditor();
    // The plug-in embeds its view into a native window, so the component must be on the desktop
    // before it has a handle to give.
    EXPECT_EQ (editor->SetViewContainer ((unsigned long) window.getWindowHandle()), AAX_SUCCESS);
    AAX_Point size;
    editor->GetViewSize (size);
    EXPECT_EQ (size.horz, 461);
    EXPECT_EQ (size.vert, 110);
    // The host's timer drives the editor. Thirty turns of 30 ms leave it about a second to build
    // itself up and paint.
    for (int i = 0; i < 30; ++i)
    {
        editor->TimerWakeup();
        runFor (30);
    }
    keepPictureOf (window, "recall-aax");
    // The view leaves the container while the window still exists.
    editor->SetViewContainer (0);
}
