// The console's data model on the command line. It attaches to the mixer as the console does and prints every change
// as a line, "GainChanged [1, 3]". A line that it reads is a call, "SetGain [1, 3, 0.5]"; the answer comes behind the
// changes that the call causes, as "= " and the result, or "? " and why there is none.

#include "platform/app/ZTSafeParser.h"
#include "server/transport/Ntwk_ID.h"
#include "support/ClientModel.h"
#include "support/SameValue.h"

#include <iostream>

namespace
{
using Arguments = juce::Array<juce::var>;
using MIDIMap = std::map<std::pair<int, int>, juce::String>;

// The list templates below call toVar() on plain types such as int, for which the compiler finds
// only overloads declared earlier, so these stay above them.
juce::var toVar (const juce::var& value) { return value; }
juce::var toVar (bool value) { return value; }
juce::var toVar (int value) { return value; }
juce::var toVar (float value) { return value; }
juce::var toVar (const juce::String& value) { return value; }

template <typename T>
juce::var toVar (const std::vector<T>& values)
{
    Arguments list;

    for (auto& value : values)
        list.add (toVar (value));

    return list;
}

// A null pointer prints as null and so stays distinct from an empty list, which prints as [].
template <typename T>
juce::var toVar (const std::vector<T>* values)
{
    return values != nullptr ? toVar (*values) : juce::var();
}

juce::var toVar (const MxClnt_FileList& list)
{
    std::vector<juce::String> paths;
    list.getPaths (paths);
    return toVar (paths);
}

// Gathers the names under their category, so ("EQ", "A") and ("EQ", "B") become {"EQ": ["A",
// "B"]}.
juce::var toVar (const MxClnt_Mixer::PlugInCatalogue& catalogue)
{
    const juce::var object (new juce::DynamicObject());

    for (auto& [category, name] : catalogue)
    {
        // The first name of a category finds no property yet and starts from an empty array; the
        // write back below is what stores it.
        auto names = object.getProperty (category, Arguments());
        names.append (name);
        object.getDynamicObject()->setProperty (category, names);
    }

    return object;
}

// JSON keys are text, so the pair (0, 5) becomes the key "0/5".
juce::var toVar (const MIDIMap& map)
{
    const juce::var object (new juce::DynamicObject());

    for (auto& [place, path] : map)
        object.getDynamicObject()->setProperty (
            juce::String (place.first) + "/" + juce::String (place.second), path);

    return object;
}

// The flush of std::endl hands each line on at once, even when the output is a pipe.
void say (const juce::String& text) { std::cout << text << std::endl; }
// Keeps the JSON on one line, because whoever reads the output takes one line for one message.
// Numbers get at most six decimal places.
juce::String toText (const juce::var& value)
{
    return value.isVoid() ? "null" : juce::JSON::toString (value, true, 6);
}

// Converts each value by its own toVar() overload. Without values the list is empty, and the line
// reads "ClientLoaded []".
template <typename... Values>
void tell (const char* name, const Values&... values)
{
    Arguments list;
    (list.add (toVar (values)), ...);
    say (juce::String (name) + " " + toText (list));
}

//======================================================================================================================

/** What a call fills in is its result, and no argument. */
template <typename Parameter>
constexpr bool isResult =
    std::is_lvalue_reference_v<Parameter> && ! std::is_const_v<std::remove_reference_t<Parameter>>;

// Makes the value for one parameter. A result parameter gets an empty value and leaves next alone,
// so that the caller's arguments are counted without it; all others use up one argument. Enums
// arrive as their number and go through int.
template <typename Parameter>
std::decay_t<Parameter> take (const Arguments& arguments, int& next)
{
    using Value = std::decay_t<Parameter>;

    if constexpr (isResult<Parameter>)
        return {};
    else if constexpr (std::is_enum_v<Value>)
        return static_cast<Value> (static_cast<int> (arguments[next++]));
    else if constexpr (std::is_same_v<Value, juce::String>)
        return arguments[next++].toString();
    else
        return static_cast<Value> (arguments[next++]);
}

using Call = std::function<juce::var (const Arguments&)>;

// Wraps a method so that it can be called with a JSON list. The last parameter is a null pointer
// that is never called; it only carries the result and parameter types, so that const and other
// methods share this body. The object is held by reference and must outlive the Call.
template <typename Object, typename Function, typename Result, typename... Parameters>
Call makeCall (Object& object, Function function, Result (*) (Parameters...))
{
    return [&object, function] (const Arguments& arguments) -> juce::var
    {
        // Counts only what the caller has to give: a method with two plain parameters and one
        // non-const reference wants 2.
        constexpr int wanted = ((isResult<Parameters> ? 0 : 1) + ... + 0);

        // carryOut() catches this and prints it as the reason behind "? ".
        if (arguments.size() != wanted)
            throw std::invalid_argument ("wants " + std::to_string (wanted) + " arguments");

        int next = 0;
        // The braces matter: they evaluate the take() calls from left to right, so next follows
        // the order of the parameters. In the parentheses of a function call that order would be
        // open.
        std::tuple<std::decay_t<Parameters>...> values{ take<Parameters> (arguments, next)... };

        return std::apply (
            [&] (auto&... all) -> juce::var
            {
                // What the method fills in replaces what it returns, and of several such
                // parameters the last one counts. A void method that fills in nothing answers
                // null.
                juce::var result;

                if constexpr (std::is_void_v<Result>)
                    (object.*function) (all...);
                else
                    result = toVar ((object.*function) (all...));

                ((isResult<Parameters> ? void (result = toVar (all)) : void()), ...);
                return result;
            },
            values);
    };
}

// Class is deduced apart from Object, so that a method which the object inherits can be listed as
// well.
template <typename Object, typename Class, typename Result, typename... Parameters>
Call call (Object& object, Result (Class::*function) (Parameters...))
{
    return makeCall (object, function, static_cast<Result (*) (Parameters...)> (nullptr));
}

// A pointer to a const method has a type of its own and needs this second overload.
template <typename Object, typename Class, typename Result, typename... Parameters>
Call call (Object& object, Result (Class::*function) (Parameters...) const)
{
    return makeCall (object, function, static_cast<Result (*) (Parameters...)> (nullptr));
}

//======================================================================================================================

/** Reads values without letting the data model see them. */
class ProbeClient : public MxClnt_Client
{
public:
    using MxClnt_Client::MxClnt_Client;

    // Sends a question such as "path?cmdID=1000&probe=1". The cmdID keeps the answer away from the
    // data model, and the probe number finds the function to call. The function is stored before
    // the question leaves, so that even an immediate answer finds it. It is called with void data
    // when there is an error or the connection goes.
    void ask (const juce::String& path, std::function<void (const juce::var&)> function)
    {
        waiting.emplace (++lastQuestion, std::move (function));
        getValue (path + "?cmdID=" + juce::String (cOwnID) + "&probe=" + juce::String (lastQuestion));
    }

protected:
    void handleUpdate (const Ntwk_UpdateCommand& update, Ntwk_Socket* socket) override
    {
        if (getCmdID (update) == cOwnID)
            answer (update.getParameters(), update.getData());
        else
            MxClnt_Client::handleUpdate (update, socket);
    }

    void handleError (const Ntwk_Command& command, Ntwk_Socket* socket) override
    {
        // not every object has every property that is followed
        if (command.getParameters().hasProperty ("probe"))
            answer (command.getParameters(), {});
        else
            MxClnt_Client::handleError (command, socket);
    }

    // Questions still open get a void answer, otherwise findDifferences() would wait forever and
    // hold back all further lines. The map is emptied first, because the last of these functions
    // may start new questions while the loop still runs.
    void connectionLost (Ntwk_Socket* socket) override
    {
        MxClnt_Client::connectionLost (socket);

        for (auto& entry : std::exchange (waiting, {}))
            entry.second ({});
    }

private:
    void answer (const juce::var& parameters, const juce::var& data)
    {
        // An unknown number is ignored, for example that of a question already given up when the
        // connection was lost.
        if (const auto found = waiting.find (parameters["probe"]); found != waiting.end())
        {
            // The entry is gone before the function runs, since the function may ask again and
            // change the map.
            const auto function = std::move (found->second);
            waiting.erase (found);
            function (data);
        }
    }

    // Updates with this ID never reach the data model, so no ordinary command may use it.
    static constexpr int cOwnID = 1000;
    int lastQuestion = 0;
    // By probe number; an entry stays until its answer, its error or the loss of the connection.
    std::map<int, std::function<void (const juce::var&)>> waiting;
};

// Carries out the lines one after the other, while its View prints the changes. Everything here
// runs on the message thread, so nothing is locked; the thread that reads the input only posts
// messages.
class Probe : public ClientModel<ProbeClient>
{
public:
    Probe()
    {
        // Set before initialize(), so that no refusal from then on goes unprinted.
        client.onRefusal = [] (const juce::String& path, const juce::String& text)
        { tell ("Refused", path, text); };
        client.initialize();
    }

    // These replace the counting versions of ClientModel, so numConnects and numLoads stay zero
    // here.
    void ClientConnected (ZTClnt_Client*) override { tell ("ClientConnected"); }
    void ClientLoaded (ZTClnt_Client*) override { tell ("ClientLoaded"); }

    // Queues the line instead of calling at once, because a "Differences" may still wait for its
    // answers.
    void take (const juce::String& line)
    {
        if (line.trim().isEmpty())
            return;

        lines.add (line.trim());
        work();
    }

    // The end of the input may come while answers are outstanding; work() then stops the loop
    // after the last of them.
    void quitWhenDone()
    {
        hasEnded = true;
        work();
    }

private:
    struct View : MxClnt_Listener
    {
        using MxClnt_Listener::MxClnt_Listener;

        // Registers for every selector from 1 on but the meter pulse, which is therefore never
        // printed.
        void RegisterMixerCallbackMethods() override
        {
            for (int selector = 1; selector < kNumSelectors; ++selector)
                if (selector != kMeterPulseChanged)
                    RegisterMixerCallback (static_cast<ESelector> (selector));
        }

// Turns each entry of the included list into an override that prints its own name. The arguments
// come with their parentheses, so for (a, b) the text becomes std::make_tuple (a, b).
#define MX_CALLBACK(number, name, parameters, arguments)                                                     \
    void name parameters override { tellArguments (#name, std::make_tuple arguments); }
#include "client/MxClnt_Callbacks.inc"
#undef MX_CALLBACK

        template <typename Tuple>
        static void tellArguments (const char* name, const Tuple& arguments)
        {
            std::apply ([name] (auto&... each) { tell (name, each...); }, arguments);
        }
    };

    void work()
    {
        while (! isBusy && ! lines.isEmpty())
        {
            const auto line = lines[0];
            // The line leaves the queue before it is carried out, because carryOut() can lead back
            // into work(), which would otherwise take it twice.
            lines.remove (0);
            // Splits at the first blank: "SetGain [1, 3, 0.5]" gives the name "SetGain" and the
            // JSON "[1, 3, 0.5]". A line without a blank is all name.
            carryOut (line.upToFirstOccurrenceOf (" ", false, false),
                      ZTSafeParser::parseJson (line.fromFirstOccurrenceOf (" ", false, false)));
        }

        // When nothing is busy here, the queue is empty too, since the loop above ends for no
        // other reason.
        if (hasEnded && ! isBusy)
            juce::MessageManager::getInstance()->stopDispatchLoop();
    }

    void carryOut (const juce::String& name, const juce::var& arguments)
    {
        const auto found = calls.find (name);

        // Not in the table, because its answer comes later, from the last callback, and not as the
        // result of a call.
        if (name == "Differences")
            return findDifferences();

        if (found == calls.end() || ! arguments.isArray())
            return say (found == calls.end() ? "? there is no " + name : "? arguments are a JSON array");

        try
        {
            const auto result = found->second (*arguments.getArray());
            say ("= " + toText (result));
        }
        catch (const std::invalid_argument& error)
        {
            say ("? " + name + " " + error.what());
        }
    }

    /** Meters never rest, and a pulse has been before it can be read. */
    static bool hasLastingValue (int valueID)
    {
        switch (valueID)
        {
            case kValueMeterLevel:
            case kValueMeterPeakLevel:
            case kValueMeterPulse:
            case kValueSampleRateListChanged:
            case kValueClockSourceListChanged:
            case kValueDeviceListChanged:
                return false;
            default:
                return true;
        }
    }

    /** Reads every bound path anew. */
    void findDifferences()
    {
        // The pointers are used again when the answers arrive, so the values must live until then.
        std::vector<std::pair<juce::String, ZTClnt_ValueBase*>> bound;

        for (auto& [path, value] : mixer.getValueList().getPaths())
            if (hasLastingValue (value->getID()))
                bound.emplace_back (path, value);

        // Shared by the callbacks, which run after this method has returned.
        const auto differences = std::make_shared<Arguments>();
        const auto left = std::make_shared<size_t> (bound.size());
        // Both the count and the flag are set before the first question. An early answer can then
        // neither bring the count to zero too soon nor let the next line overtake.
        isBusy = *left > 0;

        // With nothing to ask no callback would come, so the answer is given here.
        if (! isBusy)
            say ("= []");

        for (auto& entry : bound)
            client.ask (
                entry.first,
                [this, differences, left, path = entry.first, value = entry.second] (const juce::var& data)
                {
                    // Void data means an error or a lost connection and is no difference, but it
                    // still counts as answered. The own value is read when the answer arrives, not
                    // when the question was sent.
                    if (! data.isVoid() && ! isSameValue (value->getCopy (path), data))
                        differences->add (path + ": " + toText (value->getCopy (path)) + " here, "
                                          + toText (data) + " there");

                    if (--*left > 0)
                        return;

                    // The answer is printed before work() goes on, so that it stands ahead of the
                    // output of the lines that waited.
                    say ("= " + toText (*differences));
                    isBusy = false;
                    work();
                });
    }

    View view{ *this };
    juce::StringArray lines;
    bool isBusy = false, hasEnded = false;

    using Mixer = MxClnt_Mixer;
    // The signature of a method settles how many arguments its line needs and how they are
    // converted. Its result, and whatever it fills in, needs a fitting toVar() overload to
    // compile.
    const std::map<juce::String, Call> calls{
        { "IsConnected", call (mixer, &Mixer::IsConnected) },
        { "GetNumInputs", call (mixer, &Mixer::GetNumInputs) },
        { "GetChannelName", call (mixer, &Mixer::GetChannelName) },
        { "SetChannelName", call (mixer, &Mixer::SetChannelName) },
        { "IsStereo", call (mixer, &Mixer::IsStereo) },
        { "SetStereo", call (mixer, &Mixer::SetStereo) },
        { "IsRightChannel", call (mixer, &Mixer::IsRightChannel) },
        { "IsActive", call (mixer, &Mixer::IsActive) },
        { "GetGain", call (mixer, &Mixer::GetGain) },
        { "SetGain", call (mixer, &Mixer::SetGain) },
        { "SetDefaultGain", call (mixer, &Mixer::SetDefaultGain) },
        { "GetGainDB", call (mixer, &Mixer::GetGainDB) },
        { "GetPan", call (mixer, &Mixer::GetPan) },
        { "SetPan", call (mixer, &Mixer::SetPan) },
        { "GetMute", call (mixer, &Mixer::GetMute) },
        { "SetMute", call (mixer, &Mixer::SetMute) },
        { "GetSendBypass", call (mixer, &Mixer::GetSendBypass) },
        { "SetSendBypass", call (mixer, &Mixer::SetSendBypass) },
        { "EnableClearClips", call (mixer, &Mixer::EnableClearClips) },
        { "GetNumInserts", call (mixer, &Mixer::GetNumInserts) },
        { "HasEffect", call (mixer, &Mixer::HasEffect) },
        { "GetEffectName", call (mixer, &Mixer::GetEffectName) },
        { "SetEffectName", call (mixer, &Mixer::SetEffectName) },
        { "GetInsertParameters", call (client, &MxClnt_Client::GetInsertParameters) },
        { "GetParameterPath", call (paths, &MxClnt_Paths::GetParameterPath) },
        { "GetPossiblePlugIns", call (mixer, &Mixer::GetPossiblePlugIns) },
        { "DeletePresetFolder", call (mixer, &Mixer::DeletePresetFolder) },
        { "GetNumActiveSends", call (mixer, &Mixer::GetNumActiveSends) },
        { "IsAltEnabled", call (mixer, &Mixer::IsAltEnabled) },
        { "SetNumAltMons", call (mixer, &Mixer::SetNumAltMons) },
        { "SetTempo", call (mixer, &Mixer::SetTempo) },
        { "SetSnapshot", call (mixer, &Mixer::SetSnapshot) },
        { "SetSoundCheck", call (mixer, &Mixer::SetSoundCheck) },
        { "GetSoundCheck", call (mixer, &Mixer::GetSoundCheck) },
        { "Undo", call (mixer, &Mixer::Undo) },
        { "Redo", call (mixer, &Mixer::Redo) },
        { "GetRouteName", call (mixer, &Mixer::GetRouteName) },
        { "SetRouteName", call (mixer, &Mixer::SetRouteName) },
        { "ClearRoute", call (mixer, &Mixer::ClearRoute) },
        { "GetPreampGain", call (mixer, &Mixer::GetPreampGain) },
        { "SetPreampGain", call (mixer, &Mixer::SetPreampGain) },
        { "renameSnapshot", call (snapshots, &MxClnt_Snapshots::renameSnapshot) },
        { "getSnapshots", call (snapshots, &MxClnt_Snapshots::getSnapshots) },
        { "GetSessions", call (snapshots, &MxClnt_Snapshots::GetSessions) },
        { "getMIDIMap", call (snapshots, &MxClnt_Snapshots::getMIDIMap) },
        { "setMSBBank", call (snapshots, &MxClnt_Snapshots::setMSBBank) },
        { "setLSBBank", call (snapshots, &MxClnt_Snapshots::setLSBBank) },
        { "setProgramChange", call (snapshots, &MxClnt_Snapshots::setProgramChange) },
    };
};
} // namespace

int main()
{
    // Without a creating function JUCE does not take this process for a standalone application
    // with an application object.
    juce::JUCEApplicationBase::createInstance = nullptr;
    // Makes this the message thread. Declared before the probe, so it is destroyed after it.
    const juce::ScopedJuceInitialiser_GUI toolkit;
    Ntwk_ID::intialize();
    Probe probe;

    // blocks on its input until the process ends
    std::thread (
        [&probe]
        {
            // Each line is copied into its message, since the next getline() overwrites it.
            // Messages keep their order, so quitWhenDone() comes behind the last line.
            for (std::string line; std::getline (std::cin, line);)
                juce::MessageManager::callAsync ([&probe, line]
                                                 { probe.take (juce::String::fromUTF8 (line.c_str())); });

            juce::MessageManager::callAsync ([&probe] { probe.quitWhenDone(); });
        })
        .detach();

    // Runs until work() stops it, which takes the message that the reading thread posts last; from
    // then on that thread no longer touches the probe.
    juce::MessageManager::getInstance()->runDispatchLoop();
}
