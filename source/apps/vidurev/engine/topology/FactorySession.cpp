/*
 * Writes a factory session as XML from a MixerModel: a root object, in it the mixer, and in that
 * the inputs, aux buses and outputs. Properties with a fixed text come from constant tables, while
 * the write functions work out those that depend on the channel or the model. SessionWriter holds
 * the text, the depth and the open tags, so the order of calls is the order and nesting of the
 * result. A second entry point writes talkback inputs alone, with other quotation marks and
 * indentation.
 */
#include "engine/topology/FactorySession.h"

#include "engine/topology/MixerModel.h"
#include "vocabulary/Vocabulary.h"

using namespace DMixer;

namespace
{

/** A property with the text it has in factory sessions. */
struct StockValue
{
    Property property;
    const char* name;
    const char* text;
};

// The id in the XML is the spelling of the enumerator, so renaming a property in the code also
// changes the files written.
#define MX_STOCK(property, text)                                                                             \
    {                                                                                                        \
        DMixer::property, #property, text                                                                    \
    }

constexpr StockValue kRootTempo[] = { MX_STOCK (kPropTempo, "120") };
constexpr StockValue kRootConverterMode[] = { MX_STOCK (kPropConverterMode, "0") };
constexpr StockValue kRootSoundCheck[] = { MX_STOCK (kPropVirtualSoundCheck, "-1"),
                                           MX_STOCK (kPropVirtualSoundCheckEnable, "0") };

constexpr StockValue kMixerDeviceVersion[] = { MX_STOCK (kPropMixerXmlDevVersion, "-1") };
constexpr StockValue kMixerStock[] = {
    MX_STOCK (kPropDeviceHwID, "0"),        MX_STOCK (kPropClipHold, "2"),
    MX_STOCK (kPropPeakHold, "2"),          MX_STOCK (kPropAux1SendPostFader, "1"),
    MX_STOCK (kPropAux2SendPostFader, "1"),
};

constexpr StockValue kEveryInput[] = { MX_STOCK (kPropPhaseInvert, "0"), MX_STOCK (kPropMute, "0"),
                                       MX_STOCK (kPropSolo, "0") };
constexpr StockValue kMadiInput[] = { MX_STOCK (kPropFaderLevel, "0"), MX_STOCK (kPropGain, "0") };
// Fader level, the kPropCRPanPosition pair and the HP send levels are missing here because
// writeInput chooses them by the type of input.
constexpr StockValue kMixedInput[] = {
    MX_STOCK (kPropHP1PanPosition, "0"),    MX_STOCK (kPropHP2PanPosition, "0"),
    MX_STOCK (kPropHP3PanPosition, "0"),    MX_STOCK (kPropHP4PanPosition, "0"),
    MX_STOCK (kPropAux1PanPosition, "0"),   MX_STOCK (kPropAux2PanPosition, "0"),
    MX_STOCK (kPropAux1SendLevel, "-144"),  MX_STOCK (kPropAux2SendLevel, "-144"),
    MX_STOCK (kPropHP1Bypass, "0"),         MX_STOCK (kPropHP2Bypass, "0"),
    MX_STOCK (kPropHP3Bypass, "0"),         MX_STOCK (kPropHP4Bypass, "0"),
    MX_STOCK (kPropAux1Bypass, "0"),        MX_STOCK (kPropAux2Bypass, "0"),
    MX_STOCK (kPropASIOSendPreInsert, "1"),
};
constexpr StockValue kPreampInput[] = {
    MX_STOCK (kPropGain, "10"),     MX_STOCK (kPropPad, "0"),    MX_STOCK (kProp48VEnable, "0"),
    MX_STOCK (kPropImpedance, "4"), MX_STOCK (kPropLowCut, "0"),
};
constexpr StockValue kIntegratedPreamp[] = {
    MX_STOCK (kPropCustomIntegratedPreampName, ""),
    MX_STOCK (kPropCustomIntegratedPreampPower, "0"),
};
constexpr StockValue kLineInput[] = { MX_STOCK (kPropGain, "0"), MX_STOCK (kPropPad, "0") };
constexpr StockValue kDigitalInput[] = { MX_STOCK (kPropSRCActive, "0") };
constexpr StockValue kDirectOutput[] = {
    MX_STOCK (kPropOutputDestination, "-1"),
    MX_STOCK (kPropDirectOutputMonitorMixEnable, "1"),
};

constexpr StockValue kDestination[] = { MX_STOCK (kPropOutputDestination, "-1") };
constexpr StockValue kAuxBusStock[] = {
    MX_STOCK (kPropStereo, "1"),          MX_STOCK (kPropMute, "0"),
    MX_STOCK (kPropHP1SendLevel, "-144"), MX_STOCK (kPropHP2SendLevel, "-144"),
    MX_STOCK (kPropHP3SendLevel, "-144"), MX_STOCK (kPropHP4SendLevel, "-144"),
    MX_STOCK (kPropHP1Bypass, "0"),       MX_STOCK (kPropHP2Bypass, "0"),
    MX_STOCK (kPropHP3Bypass, "0"),       MX_STOCK (kPropHP4Bypass, "0"),
    MX_STOCK (kPropFaderLevel, "0"),      MX_STOCK (kPropEffectInputFaderLevel, "0"),
};
constexpr StockValue kMonoMix[] = { MX_STOCK (kPropMixToMono, "0") };
constexpr StockValue kLineOutput[] = { MX_STOCK (kPropPad, "0") };
constexpr StockValue kMonitorOutput[] = { MX_STOCK (kPropMute, "0"), MX_STOCK (kPropMixToMono, "0") };

/** Writes mixer objects in the layout of the factory files: CR LF, one element or property on a line. */
class SessionWriter
{
public:
    // The declaration is the first line of any text, also of one that holds a few inputs without a
    // root.
    SessionWriter (char quote, int indent) : m_quote (quote), m_indent (indent)
    {
        Line ("<?xml version=~1.0~ encoding=~UTF-8~?>");
    }

    /** A "~" in the text stands for the quotation mark. */
    void Line (const juce::String& text)
    {
        // The text goes in unescaped and each "~" in it is replaced, so names and values must not
        // contain ~, & or <. A property of an input in a full session is at depth 5, which gives
        // 10 spaces at an indent of 2.
        m_text << juce::String::repeatedString (" ", m_depth * m_indent)
               << text.replaceCharacter ('~', m_quote) << "\r\n";
    }

    // The tag is remembered for Close. The depth grows after the line is written, so the start tag
    // stands one level left of its contents.
    void Open (const juce::String& tag, const juce::String& attributes = {})
    {
        m_tags.add (tag);
        Line ("<" + tag + (attributes.isEmpty() ? "" : " " + attributes) + ">");
        ++m_depth;
    }

    void OpenObject (const char* type, int place, int version)
    {
        Open ("mixer_object", ObjectAttributes (type, place, version));
    }

    // Ends the element opened last, so there must be one open. The depth drops first, which puts
    // the end tag under its start tag.
    void Close()
    {
        --m_depth;
        Line ("</" + m_tags[m_tags.size() - 1] + ">");
        m_tags.remove (m_tags.size() - 1);
    }

    void CloseAll()
    {
        while (! m_tags.isEmpty())
            Close();
    }

    void Value (Property property, const char* name, const juce::String& text)
    {
        // Indexed by the type in the property's description, so the order here must match the
        // values of that type, and a new type needs its name added.
        static constexpr const char* typeNames[] = { "kPTBoolean", "kPTFloat",    "kPTInt",
                                                     "kPTString",  "kPTObjectID", "kPTObjectType",
                                                     "kPTPointer", "kPTInt64" };
        const auto type = g_PropertyDescriptions[static_cast<size_t> (property)].type;
        Line ("<property id=~" + juce::String (name) + "~ type=~" + typeNames[type] + "~>" + text
              + "</property>");
    }

    // The size is deduced from the array, so a table can grow or shrink without a count to keep
    // up.
    template <size_t size>
    void Values (const StockValue (&values)[size])
    {
        for (const auto& v : values)
            Value (v.property, v.name, v.text);
    }

    // Each slot is opened and closed on one line, so it goes through Line and leaves the depth and
    // the open tags alone.
    void InsertSlots (int count)
    {
        for (int i = 0; i < count; ++i)
            Line ("<mixer_object " + ObjectAttributes ("kEffect", i, 1)
                  + "><insert_effect version=~1~/></mixer_object>");
    }

    juce::String GetText() const { return m_text.toString(); }

private:
    static juce::String ObjectAttributes (const char* type, int place, int version)
    {
        return "type=~" + juce::String (type) + "~ relative_index=~" + juce::String (place) + "~ version=~"
               + juce::String (version) + "~";
    }

    char m_quote;
    int m_indent;
    int m_depth = 0;
    juce::StringArray m_tags;
    juce::MemoryOutputStream m_text;
};

#define MX_VALUE(property) DMixer::property, #property

// The position counts within the run and gives the name and the hardware input; the place counts
// within the mixer and gives the relative index. At position 2 of a run "ADAT 5" from hardware
// input 20, the input is "ADAT 7" on 22.
void writeInput (SessionWriter& out, const MixerModel& model, const FactorySession::Inputs& run, int position,
                 int place)
{
    const auto type = run.type;
    const bool digitalPair = type == kIODigital;
    const bool talkback = type == kIOTalkbackMic;
    const bool unused = type == kIOUnassigned;

    out.OpenObject ("kInput", place, 2);
    out.Value (MX_VALUE (kPropName), ChannelNameInRun (run.firstName, position));
    out.Value (MX_VALUE (kPropIOType), juce::String (static_cast<int> (type)));
    out.Value (MX_VALUE (kPropFWSynchIn), juce::String (run.firstHardwareInput + position));
    out.Value (MX_VALUE (kPropStereo), digitalPair ? "1" : "0");
    out.Values (kEveryInput);

    // MADI inputs have a short list of properties, without pans or sends. The insert slots after
    // the branches are for them as well.
    if (type == kIOMadi)
    {
        out.Values (kMadiInput);
    }
    else
    {
        // The first input of a digital run is its left side: "S/PDIF L" gets -1 and 1, "S/PDIF R"
        // gets 0 and 0. A digital run is therefore meant to be a single pair.
        const bool leftOfPair = digitalPair && position == 0;
        out.Value (MX_VALUE (kPropCRPanPosition), leftOfPair ? "-1" : "0");
        out.Value (MX_VALUE (kPropCRPanPosition2), leftOfPair ? "1" : "0");
        out.Values (kMixedInput);
        out.Value (MX_VALUE (kPropFaderLevel), talkback ? "-6" : unused ? "-144" : "0");

        // Talkback is the one type with other send levels. An unassigned input differs from the
        // rest in its fader, not here.
        const char* cueLevel = talkback ? "-6" : "-144";
        out.Value (MX_VALUE (kPropHP1SendLevel), cueLevel);
        out.Value (MX_VALUE (kPropHP2SendLevel), cueLevel);
        out.Value (MX_VALUE (kPropHP3SendLevel), cueLevel);
        out.Value (MX_VALUE (kPropHP4SendLevel), cueLevel);

        // A run that doesn't state this gets no property at all, which is not the same as writing
        // "0".
        if (run.enabledByUser != FactorySession::notStated)
            out.Value (MX_VALUE (kPropEnabledByUser),
                       run.enabledByUser == FactorySession::enabled ? "1" : "0");

        if (type == kIOMic)
            out.Values (kPreampInput);
        if (type == kIOMic && model.session.integratedPreamps)
            out.Values (kIntegratedPreamp);
        if (type == kIOLine)
            out.Values (kLineInput);
        if (digitalPair)
            out.Values (kDigitalInput);
        if (model.directOutputs && ! talkback && ! unused)
            out.Values (kDirectOutput);
    }

    out.InsertSlots (model.session.insertsPerInput);
    out.Close();
}

void writeInputs (SessionWriter& out, const MixerModel& model,
                  const std::vector<FactorySession::Inputs>& runs, int place)
{
    for (const auto& run : runs)
    {
        // A run with a place of its own moves the count, and later runs go on from there. Starting
        // at 0, a run of 2 takes 0 and 1; one with place 20 and a single input takes 20; the next
        // without a place starts at 21.
        if (run.firstPlace >= 0)
            place = run.firstPlace;

        for (int i = 0; i < run.count; ++i)
            writeInput (out, model, run, i, place++);
    }
}

// The place is also the position in a run that begins with "AUX 1": place 1 gives "AUX 2" with 18
// as its kPropFWSynchIn.
void writeAuxBus (SessionWriter& out, const MixerModel& model, int place)
{
    out.OpenObject ("kAuxBus", place, 1);
    out.Value (MX_VALUE (kPropName), ChannelNameInRun ("AUX 1", place));
    out.Value (MX_VALUE (kPropFWSynchIn), juce::String (16 + 2 * place));
    out.Values (kAuxBusStock);
    if (model.session.auxDestinations)
        out.Values (kDestination);
    out.Values (kMonoMix);
    out.InsertSlots (4);
    out.Close();
}

void writeOutput (SessionWriter& out, const MixerModel& model, const FactorySession::Outputs& run,
                  int position, int place)
{
    const auto type = run.type;
    const bool stereo = type == kIOCue || type == kIOMonitor || type == kIOHeadphone;
    // A stereo output takes two sync outputs, so the next in the run starts two further on. In a
    // run "CUE 3" from 24, position 1 is "CUE 4" on 26 and 27. Other types advance by one and get
    // -1 as their second.
    const int syncOut = run.firstSyncOut + position * (stereo ? 2 : 1);

    out.OpenObject ("kOutput", place, 1);
    out.Value (MX_VALUE (kPropName), ChannelNameInRun (run.firstName, position));
    out.Value (MX_VALUE (kPropIOType), juce::String (static_cast<int> (type)));
    out.Value (MX_VALUE (kPropSynchOut), juce::String (syncOut));
    out.Value (MX_VALUE (kPropSynchOut2), juce::String (stereo ? syncOut + 1 : -1));
    out.Value (MX_VALUE (kPropStereo), stereo ? "1" : "0");

    if (stereo)
        out.Value (MX_VALUE (kPropMixInSource), juce::String (run.mixInSource));
    if (type == kIOMonitor)
        out.Values (kMonitorOutput);
    if (type == kIOLine && model.directOutputs)
        out.Values (kLineOutput);
    if (type == kIOCue && model.directOutputs)
        out.Values (kDestination);

    out.Close();
}

// Places run on from 0 across the runs, so the order of the list in the model decides the relative
// index of each output.
void writeOutputs (SessionWriter& out, const MixerModel& model)
{
    int place = 0;
    for (const auto& run : model.session.outputs)
        for (int i = 0; i < run.count; ++i)
            writeOutput (out, model, run, i, place++);
}

} // namespace

// The type id comes from the caller and not from the model. The optional properties of root and
// mixer appear only where the model asks for them.
juce::String WriteFactorySession (const MixerModel& model, int mixerTypeId)
{
    const auto& session = model.session;

    SessionWriter out ('\'', 2);
    out.Open ("ztk_mixer_session");
    out.Line ("<mixer_server_settings version=~1~/>");
    out.Open ("mixer_tree", "version=~" + juce::String (session.treeVersion) + "~");

    out.OpenObject ("kRoot", 0, 1);
    out.Value (MX_VALUE (kPropName), "Root");
    if (session.converterMode)
        out.Values (kRootConverterMode);
    if (session.virtualSoundCheck)
        out.Values (kRootSoundCheck);
    out.Values (kRootTempo);

    // The root object is still open here, so the mixer becomes its child, and the channels below
    // become children of the mixer.
    out.OpenObject ("kMixer", 0, session.mixerVersion);
    out.Value (MX_VALUE (kPropName), "Mixer");
    out.Value (MX_VALUE (kPropMixerTypeId), juce::String (mixerTypeId));
    // The model's version decides whether the property is there; its text is the one in the table.
    if (model.xmlDeviceVersion != 0)
        out.Values (kMixerDeviceVersion);
    out.Values (kMixerStock);

    writeInputs (out, model, session.inputs, 0);
    for (int i = 0; i < session.auxBuses; ++i)
        writeAuxBus (out, model, i);
    writeOutputs (out, model);

    // Four elements are open at this point: mixer, root, tree and session. They are closed from
    // the inside out.
    out.CloseAll();
    return out.GetText();
}

juce::String ChannelNameInRun (const char* firstName, int position)
{
    const juce::String first (firstName);
    if (position == 0)
        return first;

    if (first.endsWithChar ('L'))
        return first.dropLastCharacters (1) + "R";

    return first.trimCharactersAtEnd ("0123456789") + juce::String (first.getTrailingIntValue() + position);
}

juce::String DefaultMixerResources::kelmoor_talkback_channels_xml()
{
    // A model with nothing set but the talkback supplies the runs, so the other inputs of a
    // session stay out.
    MixerModel model;
    model.AddTalkbackToSession (2);

    SessionWriter out ('"', 4);
    // Places start at 20 unless a run has its own. No element is open around the inputs, so they
    // begin at the left margin, and writeInput closes each one, which leaves nothing for CloseAll.
    writeInputs (out, model, model.session.inputs, 20);
    return out.GetText();
}
