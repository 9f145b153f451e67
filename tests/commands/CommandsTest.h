#pragma once

#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/StMixerState.h"
#include "engine/session/SessionFileManager.h"
#include "mixer/TestEngine.h"
#include "platform/ZTFolders.h"
#include "server/mixer/CMxNtwk_Maps.h"
#include "support/PrivateHome.h"

#include <map>

/** An engine with one mixer, a session manager, an undo history and a home folder of its own, driven by
    posts as a client would. */
class CommandsTest : private PrivateHome, public TestEngine
{
protected:
    CommandsTest()
    {
        DMixer::SetUndoManager (&undo);
        gSessionFileManager = &sessions;
        mixer = &AddMixer (kMixerTypeKelmoor);
        Root().SetInt (kPropMixerState, kMixerStateReady);
        undo.Clear();
    }

    ~CommandsTest() override
    {
        gSessionFileManager = nullptr;
        DMixer::SetUndoManager (nullptr);
    }

    using Arguments = std::map<const char*, juce::var>;

    /** The answer's "error" text, if any, is in `error` afterwards. */
    DMixer::Status post (const juce::String& command, const Arguments& arguments = {})
    {
        juce::var in (new juce::DynamicObject), out (new juce::DynamicObject);
        for (const auto& [key, value] : arguments)
            in.getDynamicObject()->setProperty (key, value);

        const auto status = Root().ExecuteCommand (command, in, out);
        error = out["error"].toString();
        result = out;
        return status;
    }

    static juce::String pathOf (CMxBase& object) { return CMxPathConverter::ObjectToPath (&object); }
    static juce::File documents (const juce::String& name)
    {
        return juce::File (ZTFolders::documents()).getChildFile (name);
    }

    CMxNtwk_Maps maps;
    CMxUndoManager undo;
    SessionFileManager sessions;
    CMxMixer* mixer;
    juce::String error;
    juce::var result;
};
