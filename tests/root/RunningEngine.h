#pragma once

#include "engine/commands/CMxUndoManager.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/EngineLife.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFolders.h"
#include "support/PrivateHome.h"
#include "support/RecordingDriver.h"

/** An engine as the program runs it, in a home folder of its own and with the units that a test plugs in. */
class RunningEngine
{
public:
    ~RunningEngine() { Stop(); }

    /** Starts at once with its units online; the program would find them within a second. */
    void StartWithUnits()
    {
        juce::File (ZTFolders::preferences())
            .getChildFile ("ZT Mixer Engine.ini")
            .replaceWithText ("<PROPERTIES><VALUE name=\"MsecToWaitOnHWConnect\" val=\"0\"/></PROPERTIES>");
        Start();
        Root().CheckForDeviceListChange();
    }

    void Start()
    {
        undo = std::make_unique<CMxUndoManager>();
        DMixer::SetUndoManager (undo.get());
        sessions = std::make_unique<SessionFileManager>();
        gSessionFileManager = sessions.get();
        DMixer::Initialize();
    }

    /** As at quit. */
    void Stop()
    {
        if (sessions == nullptr)
            return;

        sessions->SaveLastUsedSession();
        DMixer::Cleanup();
        gSessionFileManager = nullptr;
        sessions.reset();
        DMixer::SetUndoManager (nullptr);
        undo.reset();
    }

    CMxRoot& Root() { return *DMixer::GetRoot(); }
    CMxMixer& Mixer (unsigned index = 0) { return *Root().BaseFindMixer (index); }

    /** Lets posted messages and timers run. */
    static void RunFor (int milliseconds)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
    }

    PrivateHome home;
    RecordingDriver driver;
    std::unique_ptr<CMxUndoManager> undo;
    std::unique_ptr<SessionFileManager> sessions;
};
