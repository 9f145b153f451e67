// Shows the console and the other programs on a hidden display, with a running mixer behind them, and keeps a
// picture of each. Arguments: the folder, and parts of the names of the pictures that are wanted; none for all.
// With $ZT_PARTS set it prints what a deed can name.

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
// One matching part is enough, and upper and lower case count. The part "meter" therefore wants
// "meter", "meter-help" and "meter-no-unit" alike.
bool isWanted (const juce::String& name, const juce::StringArray& wanted)
{
    return wanted.isEmpty()
           || std::any_of (wanted.begin(), wanted.end(), [&] (auto& part) { return name.contains (part); });
}

// Looks at the folder itself, without its subfolders, and sorts, since a directory gives its files
// in no certain order. Links are relative to the page's own folder, so page and pictures can be
// moved together.
juce::String figures (const juce::File& folder, const juce::File& page)
{
    auto files = folder.findChildFiles (juce::File::findFiles, false, "*.png");
    files.sort();
    juce::String all;
    for (const auto& file : files)
        all << "<figure><figcaption>" << file.getFileNameWithoutExtension() << "</figcaption><img src=\""
            << file.getRelativePathFrom (page.getParentDirectory()) << "\"></figure>\n";
    return all;
}

/** Pictures in the folder $ZT_LOOK, such as a designer's, stay in view beside ours. */
void writeSheet (const juce::File& folder)
{
    const auto file = folder.getChildFile ("index.html");
    juce::String page =
        "<!doctype html><meta charset=utf-8><title>Pictures</title><style>body{background:#111;color:"
        "#ccc;font:14px sans-serif;display:flex;margin:0}figure{display:inline-block;margin:12px;vertical-"
        "align:top}img{max-width:100%}main{flex:1}aside{flex:1;position:sticky;top:0;height:100vh;overflow:"
        "auto}"
        "</style>\n";
    // Lists what lies in the folder now, not what this run took. After a run for a few names the
    // pictures of earlier runs are still on the sheet.
    page << "<main>" << figures (folder, file) << "</main>\n";
    // A relative path counts from the working directory, not from the folder of the pictures.
    const auto look = juce::SystemStats::getEnvironmentVariable ("ZT_LOOK", {});
    if (look.isNotEmpty())
        page << "<aside>" << figures (juce::File::getCurrentWorkingDirectory().getChildFile (look), file)
             << "</aside>\n";
    file.replaceWithText (page);
}

// What picture.display means depends on the page: for a channel or a plug-in it is the input whose
// window opens, while for the other pages choose() uses it later as the view. The answer may be
// null, which take() counts as a failure.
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

// Brings the view into its state first and sizes the window afterwards. A size of 0, 0 does two
// things: it fits the window by AdjustSize, and on kPageVidurev it also hides the aux section and
// the control room, which any other size shows.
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
    // Where questions come up, too.
    window.setCentrePosition (window.getParentMonitorArea().getCentre());
}

/** Answers whether it was taken. */
bool take (Stage& stage, Rack_Application& console, const Picture& picture, const juce::String& suffix = {})
{
    auto* window = open (console, picture);
    if (window == nullptr || ! runUntil ([&] { return console.GetWindowMgr()->IsClientLoaded(); }))
        return false;
    choose (*window, picture);
    // Lets the window settle in its new view and size before the first deed looks for parts in it.
    runFor (300);
    const bool isTaken = stage.take (picture.name + suffix, picture.deeds);
    // The camera sees the whole display, so a window left open here would be in the next picture
    // as well.
    console.CloseRackWindows();
    return isTaken;
}

bool take (Stage& stage, Rack_Application&, const OtherPicture& picture)
{
    // Not read again, but it has to be a named variable: the program ends with its last owner, and
    // a temporary would be gone before the picture is taken.
    const auto program = picture.open();
    return stage.take (picture.name, {});
}

/** On screens whose desktop wants larger windows. */
int takeScaled (Stage& stage, Rack_Application& console, const juce::StringArray& wanted)
{
    // The suffix is part of the name that is compared, so the argument "-150" selects the pictures
    // of that scale alone.
    int failures = 0;
    for (const int percent : { 150, 200 })
    {
        // Converted before the division, as 150 / 100 in whole numbers would be 1 instead of 1.5.
        juce::Desktop::getInstance().setGlobalScaleFactor (static_cast<float> (percent) / 100);
        const auto suffix = "-" + juce::String (percent);
        for (const auto& picture : consolePictures)
            if (std::count (scaledPictures.begin(), scaledPictures.end(), picture.name) != 0
                && isWanted (picture.name + suffix, wanted) && ! take (stage, console, picture, suffix))
                ++failures;
    }
    // The pictures that follow expect the normal scale.
    juce::Desktop::getInstance().setGlobalScaleFactor (1);
    return failures;
}

// Answers how many pictures failed, which main() hands on as the exit status; 0 means that all
// wanted ones are complete. One failure doesn't stop the others.
int takeAll (const juce::File& folder, const juce::StringArray& wanted)
{
    Studio studio;
    if (! studio.start())
        return 1;

    Stage stage (folder, studio);
    int failures = 0;
    // Takes either kind of list: the type of the picture selects which take() is called.
    const auto takeWanted = [&] (const auto& pictures)
    {
        for (const auto& picture : pictures)
            if (isWanted (picture.name, wanted) && ! take (stage, studio.getConsole(), picture))
                ++failures, std::fprintf (stderr, "%s is not complete.\n", picture.name);
    };
    // The order matters. These and the scaled ones need the unit, so they come before the
    // console's own list, and those without a unit come after it.
    takeWanted (otherPictures);
    failures += takeScaled (stage, studio.getConsole(), wanted);
    takeWanted (consolePictures); // the last of them send the units away
    takeWanted (picturesWithoutUnit);
    // Last, because the sheet shows the files that exist when it is written.
    writeSheet (folder);
    return failures;
}
} // namespace

int explain (bool isAskedFor)
{
    std::fputs ("Usage: zt-pictures FOLDER [PART OF A NAME]...\n"
                "Writes pictures of all windows to the folder, or of those with such names.\n",
                isAskedFor ? stdout : stderr);
    return isAskedFor ? 0 : 2;
}

int main (int argc, char** argv)
{
    // Only programs of their own forgive the display its complaints.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::StringArray words;
    for (int i = 1; i < argc; ++i)
        words.add (juce::CharPointer_UTF8 (argv[i]));
    // Answered before a display or a home is set up, since this is the child that
    // OtherPictures.cpp starts, and its window belongs on the display of the parent. Without
    // arguments words[0] is an empty string, so no check of the size is needed.
    if (words[0] == plugInOption || words[0] == meterOption)
    {
        const juce::ScopedJuceInitialiser_GUI toolkit;
        return words[0] == meterOption ? showMeter (words[1].getIntValue()) : showPlugIn (words[1]);
    }
    // A first word with a dash is never taken for a folder. Help that was asked for ends with 0, a
    // wrong call with 2.
    if (words.isEmpty() || words[0].startsWithChar ('-'))
        return explain (words.contains ("--help"));
    HiddenDisplay::size = "3840x2160"; // the largest pictures are twice as large
    if (! HiddenDisplay::get().isRunning())
    {
        std::fputs ("There is no display here.\n", stderr);
        return 2;
    }
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (words[0]);
    // Declared before the toolkit and so destroyed after it: the private home outlasts everything
    // that runs in takeAll().
    const PrivateHome home;
    ::unsetenv ("ZTK_INSTALL_SUPPORT"); // the plug-ins of the build are wanted
    juce::ScopedJuceInitialiser_GUI toolkit;
    // All words after the folder. For "out meter" that is one word, "meter"; for "out" alone it is
    // none, and then every picture is wanted.
    return takeAll (folder, { words.begin() + 1, words.size() - 1 });
}
