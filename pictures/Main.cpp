// Shows the console and the other programs on a hidden display, with a running mixer behind them, and keeps a
// picture of each. Arguments: the folder, and parts of the names of the pictures that are wanted; none for all.
// With --parts it prints what a deed can name.

#include "Picture.h"
#include "Stage.h"
#include "Studio.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
bool isWanted (const juce::String& name, const juce::StringArray& wanted)
{
    return wanted.isEmpty() || wanted == juce::StringArray ("--parts")
           || std::any_of (wanted.begin(), wanted.end(), [&] (auto& part) { return name.contains (part); });
}

void writeSheet (const juce::File& folder)
{
    juce::String page =
        "<!doctype html><meta charset=utf-8><title>Pictures</title><style>body{background:#111;color:"
        "#ccc;font:14px sans-serif}figure{display:inline-block;margin:12px;vertical-align:top}img{max-"
        "width:100%}</style>\n";
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false, "*.png"))
        page << "<figure><figcaption>" << file.getFileNameWithoutExtension() << "</figcaption><img src=\""
             << file.getFileName() << "\"></figure>\n";
    folder.getChildFile ("index.html").replaceWithText (page);
}

Rack_Window* open (Rack_Application& console, const Picture& picture)
{
    auto& windows = *console.GetWindowMgr();
    switch (picture.page)
    {
        case kPageSettings:
            return console.ShowRackSettings();
        case kPageChannel:
            return windows.OpenChannelWindow (kAreaInput, picture.display);
        case kPagePlugIn:
            return windows.OpenInsertWindow (kAreaInput, picture.display, 0, true);
        default:
            return console.ShowRackVidurev();
    }
}

void choose (Rack_Window& window, const Picture& picture)
{
    auto& selection = *window.GetSelection();
    selection.SetVidurevOperation (kVidurevOperationNone);
    if (picture.page == kPageVidurev)
    {
        window.ShowVidurevDisplay (EVidurevDisplay (picture.display));
        selection.SetShowAuxSection (! picture.size.isOrigin());
        selection.SetShowControlRoom (! picture.size.isOrigin());
    }
    else if (picture.page == kPageSettings)
        selection.SetSettingsDisplay (ESettingsDisplay (picture.display));

    if (picture.size.isOrigin())
        window.AdjustSize (true, false);
    else
        window.setSize (picture.size.x, picture.size.y);
    window.setTopLeftPosition (20, 20);
}

int takeAll (const juce::File& folder, const juce::StringArray& wanted)
{
    Studio studio;
    if (! studio.start())
        return 1;

    auto& console = studio.getConsole();
    int failures = 0;
    Stage stage (folder, studio);
    for (const auto& picture : consolePictures)
    {
        if (! isWanted (picture.name, wanted))
            continue;
        auto* window = open (console, picture);
        if (window == nullptr || ! runUntil ([&] { return console.GetWindowMgr()->IsClientLoaded(); }))
            return 1;
        choose (*window, picture);
        runFor (300);
        if (! stage.take (picture.name, picture.deeds))
            ++failures, std::fprintf (stderr, "%s is not complete.\n", picture.name);
        if (wanted.contains ("--parts"))
            Stage::printParts();
        console.CloseRackWindows();
    }
    for (const auto& picture : otherPictures)
    {
        if (! isWanted (picture.name, wanted))
            continue;
        const auto program = picture.open (studio);
        if (program == nullptr || ! stage.take (picture.name, picture.deeds))
            ++failures, std::fprintf (stderr, "%s is not complete.\n", picture.name);
    }
    writeSheet (folder);
    return failures;
}
} // namespace

int main (int argc, char** argv)
{
    // Only programs of their own forgive the display its complaints.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    if (argc > 1 && juce::String (argv[1]) == recallOption)
    {
        const juce::ScopedJuceInitialiser_GUI toolkit;
        return showRecallPlugIn();
    }
    if (argc < 2 || ! HiddenDisplay::get().isRunning())
    {
        std::fprintf (stderr, argc < 2 ? "Which folder?\n" : "There is no display here.\n");
        return 2;
    }
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (juce::String (argv[1]));
    const PrivateHome home;
    ::unsetenv ("ZTK_INSTALL_SUPPORT"); // the plug-ins of the build are wanted
    juce::ScopedJuceInitialiser_GUI toolkit;
    return takeAll (folder, juce::StringArray (argv + 2, argc - 2));
}
