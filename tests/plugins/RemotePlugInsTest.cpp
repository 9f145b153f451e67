/*
 * Plays the part of a remote engine for plug-ins that run elsewhere and are mirrored here by a
 * local instance. A proxy asks for settings and the tests answer by calling its updatePath()
 * directly, with the path, the query and the value that an engine would send. The outcome is read
 * from the mirror's parameters, from the test plug-in's log or from the mixer's undo state. The
 * later tests need no proxy: they check cached remote variables, plug-in pictures and the
 * addresses of plug-in pages.
 */
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "platform/ZTFolders.h"
#include "plugins/Rack_HTMLInstance.h"
#include "plugins/Rack_PlugInImages.h"
#include "plugins/Rack_ProxyInstance.h"
#include "plugins/Rack_RemoteVariables.h"
#include "shared/ZTPlugInLoader.h"
#include "support/ConsoleFixture.h"
#include "support/InstalledPlugIns.h"
#include "support/ToolkitLoop.h"

namespace
{
/** A plug-in of an engine elsewhere, whose part the test plays. */
class RemotePlugInsTest : public ConsoleFixture
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
        // The loader is lent through a static pointer to a member of this fixture, so TearDown has
        // to take it back before the member is destroyed.
        ZTPlugInLoader::lent = &loader;
        makeMixer (2);
        window = std::make_unique<Rack_Window> (console);
    }
    void TearDown() override { ZTPlugInLoader::lent = nullptr; }

    std::unique_ptr<Rack_ProxyInstance> show (const char* name, EChannelArea area = kAreaInput)
    {
        return std::make_unique<Rack_ProxyInstance> (*window, name, loader.create (name), area, 0, 0);
    }

    /** The answer to a question for the settings: all four parameters at that value. */
    static void sendSettings (Rack_ProxyInstance& proxy, int requestID, float value)
    {
        // One float for each of the four parameters, 16 bytes in all, in the base64 form of
        // juce::MemoryBlock.
        const float parameters[] = { value, value, value, value };
        const auto state = juce::MemoryBlock (parameters, sizeof (parameters)).toBase64Encoding();
        answer (proxy, "/ToXML", { { "request_id", requestID } },
                object ({ { "xml", "<effect><insert_effect><plugin_state>" + stateFile (proxy, state)
                                       + "</plugin_state></insert_effect></effect>" } }));
    }

    /** The form in which a plug-in's own bytes are saved. */
    static juce::String stateFile (Rack_ProxyInstance& proxy, const juce::String& bytes)
    {
        // The mirror itself writes the file: it is given the wanted values, asked for its state,
        // and then given its earlier values again. Without that last step the test would set the
        // parameters before the proxy has handled any answer. The bytes must hold a float for each
        // parameter.
        juce::MemoryBlock own, before, file;
        own.fromBase64Encoding (bytes);
        std::vector<float> values;
        const auto& parameters = proxy.GetMirror().getParameters();
        for (auto* parameter : parameters)
            values.push_back (parameter->getValue());
        for (int i = 0; i < parameters.size(); ++i)
            parameters[i]->setValue (static_cast<const float*> (own.getData())[i]);
        proxy.GetMirror().getStateInformation (file);
        for (int i = 0; i < parameters.size(); ++i)
            parameters[i]->setValue (values[(size_t) i]);
        return file.toBase64Encoding();
    }

    static juce::var object (std::initializer_list<juce::NamedValueSet::NamedValue> members)
    {
        // The object is reference counted, and the returned var takes it over.
        auto* made = new juce::DynamicObject;
        for (const auto& [name, value] : members)
            made->setProperty (name, value);
        return made;
    }

    static void answer (Rack_ProxyInstance& proxy, const juce::String& path,
                        std::initializer_list<juce::NamedValueSet::NamedValue> query, const juce::var& value)
    {
        // The value goes before the query in updatePath(), the other way round from this helper.
        proxy.updatePath (path, value, object (query));
    }

    juce::String pathOf (int parameter)
    {
        return console.GetMixerPaths()->GetParameterPropertyValuePath (kAreaInput, 0, 0, parameter,
                                                                       "NormalizedValue");
    }

    static float valueOf (Rack_ProxyInstance& proxy, int parameter)
    {
        return proxy.GetMirror().getParameters()[parameter]->getValue();
    }

    const InstalledPlugIns installed{ { "ZTK Editor", "ZTK Editor Preamp" } };
    // Plays the application's loader: the first function creates an instance by name, the second
    // gives it a saved state. It reads the installed folder at each call, so it is declared after
    // that.
    ZTPlugInLoader loader{ [this] (const juce::String& name)
                           {
                               juce::String error;
                               return ZTPlugInInstance::Create (
                                   installed.folder().getChildFile (name + ".vst"), 44100, 512, error);
                           },
                           [] (ZTPlugInInstance& instance, const juce::MemoryBlock& state)
                           { instance.setStateInformation (state.getData(), (int) state.getSize()); } };
    std::unique_ptr<Rack_Window> window;
};

TEST_F (RemotePlugInsTest, EachMirrorTakesTheSettingsThatItAskedFor)
{
    const auto first = show ("ZTK Editor"), second = show ("ZTK Editor");
    // This sends the numbers 1 and 8. The first proxy's own request has number 0 and the second's
    // has 1, so neither answer may touch the first mirror.
    for (const int requestID : { 0, 7 })
        sendSettings (*first, requestID + 1, 0.25f);
    EXPECT_EQ (valueOf (*first, 2), 0.0f) << "they were for others";

    sendSettings (*first, 0, 0.25f);
    sendSettings (*second, 1, 0.75f);
    EXPECT_EQ (valueOf (*first, 2), 0.25f);
    EXPECT_EQ (valueOf (*second, 2), 0.75f);

    answer (*first, pathOf (3), {}, 0.5);
    // A value that is not a number is dropped, and the 0.5 before it stays.
    answer (*first, pathOf (3), {}, std::nan (""));
    EXPECT_EQ (valueOf (*first, 3), 0.5f);
}

TEST_F (RemotePlugInsTest, AHandOnTheMirrorMakesOneStep)
{
    auto proxy = show ("ZTK Editor");
    sendSettings (*proxy, 0, 0.25f);
    const auto& knobs = proxy->GetMirror().getParameters();

    // The two gestures overlap. Recording must go on when the first knob is let go and stop only
    // with the last one.
    knobs[0]->beginChangeGesture();
    knobs[1]->beginChangeGesture();
    knobs[0]->endChangeGesture();
    EXPECT_TRUE (mixer.GetUndoRecording());
    knobs[1]->endChangeGesture();
    EXPECT_FALSE (mixer.GetUndoRecording());

    knobs[1]->beginChangeGesture();
    // The proxy goes in the middle of a gesture whose end will never come, so its destruction has
    // to close the undo step.
    proxy = nullptr;
    EXPECT_FALSE (mixer.GetUndoRecording()) << "or all later changes were one step";
}

TEST_F (RemotePlugInsTest, SettingsThatClaimMoreThanTheyHoldAreNone)
{
    const auto proxy = show ("ZTK Editor");
    // In JUCE's base64 form the number before the dot is the size in bytes. Here it is far too
    // large, negative or absent, and none of these may start the plug-in.
    for (const auto* state : { "2000000000.abc", "-5.abc", "abc", "" })
        answer (*proxy, "/ToXML", { { "request_id", 0 } },
                object ({ { "xml", juce::String ("<a><insert_effect><plugin_state>") + state
                                       + "</plugin_state></insert_effect></a>" } }));
    runFor (100);
    EXPECT_EQ (installed.logOf (proxy->GetMirror()).starts, 0);
}

TEST_F (RemotePlugInsTest, MidiIsPlayedOnceAndEndsWithItsBlock)
{
    const auto proxy = show ("ZTK Editor");
    sendSettings (*proxy, 0, 0.5f);
    auto& log = installed.logOf (proxy->GetMirror());

    // a note at sample 5, and the same with a length that reaches past the block
    const unsigned char note[] = { 5, 0, 0, 0, 3, 0, 0x90, 0x3c, 0x40 },
                        lie[] = { 5, 0, 0, 0, 255, 255, 0x90 };
    // Nine bytes: a time of 5 in four, a length of 3 in two, lowest byte first, and then the three
    // of the message. The 9 before the dot is that size. The other block claims 65535 bytes but
    // holds one.
    EXPECT_EQ (juce::MemoryBlock (note, sizeof (note)).toBase64Encoding(), "9.E....L..PxCP");
    const auto block = [] (int time, const void* bytes, size_t size)
    {
        return object ({ { "time_stamp", time },
                         { "midi_buffer", juce::MemoryBlock (bytes, size).toBase64Encoding() } });
    };
    const juce::Array<juce::var> blocks{ block (8, note, sizeof (note)), block (9, lie, sizeof (lie)) };
    // The same two blocks arrive twice, as they would if the engine were asked again before it had
    // new ones. The time stamps tell that they have been played.
    for (int i = 0; i < 2; ++i)
        answer (*proxy, "/GetMidiBuffers", {}, blocks);
    EXPECT_TRUE (runUntil ([&] { return log.midiEvents > 0; }));
    // The count is already above 0 here; the extra time would let a wrongly repeated note show
    // itself.
    runFor (100);
    EXPECT_EQ (log.midiEvents, 1);
}

//======================================================================================================================
/** What the plug-in hears of its input. */
struct Heard
{
    // A plain function pointer with the listener passed as self, as the plug-in's interface
    // demands.
    static void changed (DMixer::Property, const DMixer::PropValue& value, void* self)
    {
        static_cast<Heard*> (self)->gains.push_back (value.GetFloat());
    }
    std::vector<float> gains;
};

TEST_F (RemotePlugInsTest, APreampFollowsItsInputAndNeverChangesIt)
{
    const auto proxy = show ("ZTK Editor Preamp", kAreaPreamp);
    PreampCallbacks input{};
    // The table that the plug-in was given is copied, so the test can call the host as the plug-in
    // would. Its first check is that the size it states matches the structure.
    std::memcpy (&input, installed.logOf (proxy->GetMirror()).preampCallbacks, sizeof (input));
    ASSERT_EQ (input.size, sizeof (input));

    const auto gainPath = console.GetMixerPaths()->GetInputPropertyValuePath (0, "GainTapered");
    // This acts as the engine's report of a new value, not as a wish from the console.
    const auto setGain = [&] (float gain) { console.GetMixerClient()->emulateSetValue (gainPath, gain); };
    setGain (0.25f);

    Heard first, second;
    std::uint64_t ids[3] = {};
    // The index is 0 for the first listener and 1 for the second, so each keeps its own id.
    for (auto* heard : { &first, &second })
        EXPECT_EQ (input.setPropChangedCallback (input.context, DMixer::kPropGainTapered, Heard::changed,
                                                 heard, ids[heard == &second]),
                   0);
    setGain (0.5f);
    EXPECT_EQ (input.removePropChangedCallback (input.context, DMixer::kPropGainTapered, ids[0]), 0);
    setGain (0.75f);
    // Registering reports the present value at once. The first listener hears 0.25 again when the
    // second one registers, then 0.5, and nothing after its removal.
    EXPECT_EQ (first.gains, (std::vector<float>{ 0.25f, 0.25f, 0.5f }));
    EXPECT_EQ (second.gains, (std::vector<float>{ 0.25f, 0.5f, 0.75f }));

    // The call reports success but changes nothing: reading into the same variable replaces the
    // 0.1 with the input's 0.75.
    DMixer::PropValue value = DMixer::PropValue::FromFloat (0.1f);
    EXPECT_EQ (input.setProp (input.context, DMixer::kPropGainTapered, value), 0);
    EXPECT_EQ (input.getProp (input.context, DMixer::kPropGainTapered, value), 0);
    EXPECT_EQ (value.GetFloat(), 0.75f);

    constexpr int refused = -7;
    // Properties that are not offered and an id of 0 all get the same error, whichever function is
    // called.
    EXPECT_EQ (input.getProp (input.context, DMixer::kPropSolo, value), refused);
    EXPECT_EQ (input.setProp (input.context, DMixer::kPropCustomIntegratedPreampPower, value), refused);
    EXPECT_EQ (input.removePropChangedCallback (input.context, DMixer::kPropGainTapered, 0), refused);
    EXPECT_EQ (
        input.setPropChangedCallback (input.context, DMixer::kPropSolo, Heard::changed, &first, ids[2]),
        refused);
}

//======================================================================================================================
TEST (RemoteVariablesTest, AnswersWithWhatIsKnownAndAsksForTheNextTime)
{
    juce::StringArray queries;
    Rack_RemoteVariables variables ([&] (const juce::String& query) { queries.add (query); });
    const auto answer = [&] (const char* json, const char* value)
    { variables.Update (value, juce::JSON::parse (json)); };

    int number = 1;
    float level = 1;
    // Index 12 is asked for twice but appears once in the query below, and the indices come out in
    // ascending order.
    for (const int index : { 12, 3, 12 })
        EXPECT_EQ (variables.Answer (500, index, &number), 1);
    EXPECT_EQ (variables.Answer (501, 4, &level), 1);
    // An unknown variable is still answered, with zero in place of the 1 that stood there.
    EXPECT_EQ (number, 0);
    EXPECT_EQ (level, 0.0f);

    variables.Poll();
    // The second poll adds no query, since everything wanted has been asked for already.
    variables.Poll();
    EXPECT_EQ (queries.joinIntoString (" "), "ints=3,12 floats=4");
    answer (R"({"ints": "3,12"})", "7,-8");
    // One value for two indices does not fit, so the whole answer is dropped and index 12 keeps
    // its -8.
    answer (R"({"ints": "3,12"})", "1");
    // Floats travel as the hexadecimal digits of their bits: 40490fdb is pi and 7fc00000 is not a
    // number.
    answer (R"({"floats": "4,5"})", "40490fdb,7fc00000");
    variables.Answer (500, 12, &number);
    variables.Answer (501, 4, &level);
    EXPECT_EQ (number, -8);
    EXPECT_FLOAT_EQ (level, 3.1415927f);
    variables.Answer (501, 5, &level);
    EXPECT_EQ (level, 0.0f) << "not a number";

    // an array: its length, the plug-in's own word, and room for the entries
    queries.clear();
    int block[] = { 2, 1, 9, 9, 9 };
    EXPECT_EQ (variables.Answer (503, 6, block), 1);
    EXPECT_TRUE (runUntil ([&] { return ! queries.isEmpty(); }));
    // The opcode is sent as 503 + 16 = 519, followed by the index, the length and the plug-in's
    // own word.
    EXPECT_EQ (queries[0], "opcode=519&p0=6&p1=2&p2=1");
    answer (R"({"opcode": "519", "p0": "6", "p1": "2", "p2": "1"})",
            R"(["3f800000", "bf800000", "3f800000"])");
    // A length that the answer does not bear out must neither be allocated nor replace what is
    // known.
    answer (R"({"opcode": "519", "p0": "6", "p1": "2000000000", "p2": "1"})", R"(["0"])");
    EXPECT_EQ (variables.Answer (503, 6, block), 1);
    // Three entries came for a length of two, so the last 9 is untouched. The entries are the bits
    // of 1.0 and -1.0.
    EXPECT_EQ (std::vector<int> (block, block + 5),
               (std::vector<int>{ 2, 1, 0x3f800000, (int) 0xbf800000, 9 }));

    // The block has room for five numbers, so a length of 100000 must be refused before anything
    // is written. A null pointer and an opcode that is not served are refused too.
    block[0] = 100000;
    EXPECT_EQ (variables.Answer (503, 6, block), 0);
    EXPECT_EQ (variables.Answer (500, 3, nullptr), 0);
    EXPECT_EQ (variables.Answer (504, 3, &number), 0);
}

TEST (PlugInImagesTest, ADamagedPictureIsNone)
{
    const PrivateHome home;
    const auto folder = juce::File (ZTFolders::support()).getChildFile ("Plug-In Icons");
    folder.createDirectory();

    juce::MemoryOutputStream picture;
    juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::ARGB, 8, 8, true), picture);
    auto bytes = picture.getMemoryBlock();
    folder.getChildFile ("Whole.png").replaceWithData (bytes.getData(), bytes.getSize());
    // The width follows the signature of 8 bytes and the chunk's length and type of 4 each,
    // highest byte first. It becomes 0xff000008, more than PNG allows.
    bytes[16] = (char) 0xff; // of the width
    folder.getChildFile ("Damaged.png").replaceWithData (bytes.getData(), bytes.getSize());

    EXPECT_NE (Rack_PlugInImages::GetImage ("Whole", 1), nullptr);
    // The same pointer shows that the prefix is left out of the file's name and that the picture
    // is kept after its first use.
    EXPECT_EQ (Rack_PlugInImages::GetImage ("ZTK Whole", 1), Rack_PlugInImages::GetImage ("Whole", 1));

    auto* const missing = Rack_PlugInImages::GetImage ("Nowhere", 1);
    EXPECT_NE (missing, nullptr) << "it is in the installed folder";
    // A picture that cannot be read ends at the same image as one that does not exist.
    EXPECT_EQ (Rack_PlugInImages::GetImage ("Damaged", 1), missing);
}

TEST (PlugInPageTest, AnEntryNamesItsPageAndSize)
{
    const auto find = [] (const juce::String& entry)
    {
        const auto page =
            Rack_HTMLInstance::FindPage (entry, "ZTK EQ #2", "10.0.0.5", "/devices/0/inputs/1/effects/0/");
        return page ? juce::String (page->width) + " " + juce::String (page->height) + " " + page->address
                    : juce::String();
    };
    // The blanks and the # in the name are escaped, as a bare # would end the path and start a
    // fragment. The slashes of the given path stay.
    EXPECT_EQ (
        find ("page.800x600.html"),
        "800 600 "
        "http://10.0.0.5:4713/ZTK%20EQ%20%232/page.800x600.html?host=10.0.0.5&path=/devices/0/inputs/1/"
        "effects/0/");
    // These lack the ending or a height, have a zero, negative or huge side, or name three
    // numbers. None of them gives a page.
    for (const auto* entry : { "", "page.800x600", "page.800.html", "page.0x600.html", "page.800x99999.html",
                               "page.8x6x4.html", "page.-8x6.html" })
        EXPECT_EQ (find (entry), "") << entry;
}
} // namespace
