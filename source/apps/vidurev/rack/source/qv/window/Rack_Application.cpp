/*
 * Starts and ends the console and passes requests on to the objects that do the work.
 * InitialiseRack sets up painting, texts and images, loads the preferences, and only then opens
 * windows; ShutdownRack saves first and takes things down afterwards. The flag `initialised` ties
 * both to saving: outside that span SaveRackProperties does nothing. The calls that show windows
 * connect to the mixer first, if that hasn't been done.
 */
#include "window/Rack_Application.h"

#include "paint/Rack_FastPaintManager.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_OpenGLPainter.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "plugins/PlugInsViewport.h"
#include "widgets/Rack_Question.h"
#include "window/Rack_ApplicationObjects.h"
#include "window/Rack_DataReporter.h"
#include "window/Rack_Window.h"
#include "window/TellRefusal.h"

Rack_Application::Rack_Application() : Rack_ApplicationRef (static_cast<Rack_Application&> (*this))
{
    // `objects` is passed by reference and is set while the constructor is still running, long
    // before `ownedObjects` receives its value. The members made there can therefore already reach
    // each other through the application.
    ownedObjects = std::make_unique<Rack_ApplicationObjects> (*this, objects);
}

Rack_Application::~Rack_Application()
{
    if (initialised)
        ShutdownRack();
}

//======================================================================================================================
void Rack_Application::InitialiseRack (bool showWindows)
{
    ZTSingleton<Rack_Painter>::SetInstance (std::make_shared<Rack_OpenGLPainter>());
    ZTSingleton<Rack_FastPaintManager>::CreateInstance();
    objects->localizationMgr.Initialize();
    GetRackLookAndFeel();
    Rack_Images::initialize();
    objects->mixerClient.onRefusal = TellRefusal;

    LoadRackProperties();
    objects->windowManager.Initialize();
    // Listens only after the preferences are loaded, as each change that is reported leads to
    // SaveRackProperties.
    objects->preferences.AddListener (this);

    if (showWindows)
        ShowRackWindows();

    Rack_DataReporter::createInstance (*this);
    objects->midi.InitializeMIDI();
    // Set last: preference changes during the start aren't written back, and ShutdownRack has
    // nothing to do before this point.
    initialised = true;
}

void Rack_Application::ShutdownRack()
{
    if (! initialised)
        return;

    // Must come before the flag is cleared, or nothing would be written. What closing the windows
    // changes after that no longer reaches the file.
    SaveRackPropertiesNow();
    initialised = false;

    Rack_DataReporter::deleteInstance();
    objects->midi.ShutdownMIDI();
    objects->mixerClient.shutdown();
    objects->windowManager.Shutdown();
    // A menu fades out after its item was chosen. The toolkit would end that when the display has gone.
    juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);

    // The painters go after the window manager has shut down, in the reverse order of their
    // making.
    ZTSingleton<Rack_FastPaintManager>::DeleteInstance();
    ZTSingleton<Rack_Painter>::DeleteInstance();
}

//======================================================================================================================
void Rack_Application::ShowRackWindows()
{
    ConnectToMixer();
    objects->windowManager.TryShowInitialWindows();
}

Rack_Window* Rack_Application::ShowRackVidurev()
{
    ConnectToMixer();
    return objects->windowManager.OpenVidurevWindow();
}

Rack_Window* Rack_Application::ShowRackSettings()
{
    ConnectToMixer();
    return objects->windowManager.OpenSettingsWindow();
}

Rack_Window* Rack_Application::NewRackWindow()
{
    ConnectToMixer();
    return objects->windowManager.OpenDedicatedWindow();
}

// Does nothing when connected, so every way of opening a window can call it.
void Rack_Application::ConnectToMixer()
{
    if (! objects->mixerClient.IsConnected())
        objects->mixerClient.initialize();
}

void Rack_Application::CloseRackWindows() { objects->windowManager.CloseWindows(); }
void Rack_Application::RackTrackMouse() { objects->windowManager.TrackMouse(); }

bool Rack_Application::QuitKeyCommand()
{
    // When the program may quit, the key is left to the caller by answering false. Otherwise it
    // closes the console's windows, and the program runs on.
    if (CanQuit())
        return false;

    CloseRackWindows();
    return true;
}

void Rack_Application::askToQuit (Rack_Window& window)
{
    // Only a positive answer quits. The request goes through the application object, which may
    // still decide what to do with it.
    if (Rack_Question::ask (&window, "QUIT", "Are you sure you want to quit?") > 0)
        juce::JUCEApplicationBase::getInstance()->systemRequestedQuit();
}

juce::var Rack_Application::GetHiddenChannels() { return objects->mixer.SaveHiddenChannels(); }

//======================================================================================================================
void Rack_Application::GetRackPreferenceFileOptions (juce::PropertiesFile::Options& options)
{
    options.applicationName = "ZT Rack " + getWindowName();
    options.filenameSuffix = "ini";
    options.folderName = ZTFolders::preferences();
    options.storageFormat = juce::PropertiesFile::storeAsXML;
    options.millisecondsBeforeSaving = 0;
}

juce::File Rack_Application::GetRackPreferenceFile()
{
    // Only folder, name and suffix are used here. With the window name "Vidurev" the file is "ZT
    // Rack Vidurev.ini"; a subclass with another window name gets a file of its own.
    juce::PropertiesFile::Options options;
    GetRackPreferenceFileOptions (options);
    return juce::File (options.folderName)
        .getChildFile (options.applicationName + "." + options.filenameSuffix);
}

void Rack_Application::LoadRackProperties()
{
    properties = std::make_unique<ZTSettingsFile> (GetRackPreferenceFile());
    objects->preferences.LoadProperties (*properties);
    objects->mixer.LoadProperties (*properties);
    objects->windowManager.LoadProperties (*properties);
    PlugInsViewport::loadProperties (*properties);
}

void Rack_Application::SaveRackProperties()
{
    // `properties` is null until LoadRackProperties has run, so this also guards the lines below.
    if (! initialised)
        return;

    objects->preferences.SaveProperties (*properties);
    objects->mixer.SaveProperties (*properties);
    objects->windowManager.SaveProperties (*properties);
    PlugInsViewport::saveProperties (*properties);
    properties->saveInBackgroundIfNeeded();
}

void Rack_Application::SaveRackPropertiesNow()
{
    // Collects the current values from all owners first; saveIfNeeded then writes on this thread
    // and tells whether it worked.
    SaveRackProperties();
    if (initialised && ! properties->saveIfNeeded())
        std::fprintf (stderr, "The console's preferences can't be written to %s; they are as before.\n",
                      properties->getFile().getFullPathName().toRawUTF8());
}

void Rack_Application::preferenceChanged (ERackPreference) { SaveRackProperties(); }

//======================================================================================================================
void Rack_Application::ClientConnected (ZTClnt_Client*) { objects->windowManager.ClientConnected(); }
void Rack_Application::ClientLoaded (ZTClnt_Client*) { objects->windowManager.ClientLoaded(); }
ZTClnt_Client* Rack_Application::GetZTClient (int) { return &objects->mixerClient; }
juce::String Rack_Application::GetZTNetworkID() { return objects->preferences.GetNetworkID(); }

//======================================================================================================================
void ShowHideAllWindows (bool show)
{
    // Lives on between the calls, to link a hide with the later show. A window may be deleted in
    // between, so the pointers are safe ones.
    static std::vector<juce::Component::SafePointer<juce::ResizableWindow>> hidden;

    if (show)
    {
        // The list is emptied as it is taken, so a second show in a row changes nothing.
        for (const auto& window : std::exchange (hidden, {}))
            if (window != nullptr)
                window->setMinimised (false);
        return;
    }

    for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
    {
        auto* window = dynamic_cast<juce::ResizableWindow*> (juce::TopLevelWindow::getTopLevelWindow (i));
        // Of three windows with one minimised already, two are put away and noted, and only these
        // two come back.
        if (window != nullptr && window->isVisible() && ! window->isMinimised())
        {
            window->setMinimised (true);
            hidden.emplace_back (window);
        }
    }
}
