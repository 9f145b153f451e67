/*
 * Plays the deeds of a picture and then photographs the display. take() sets up a Shutter,
 * performs the deeds one by one with the message loop running in between, and waits until the
 * Shutter has written the file and closed what opened. The two share lastDeed: perform() moves it
 * forward, and the Shutter fires once it lies restMs back. Deeds find their parts among the
 * components of this process, whereas the picture is read from the X display and so shows other
 * programs too.
 */
#include "Stage.h"

#include "client/MxClnt_Mixer.h"
#include "Picture.h"
#include "platform/app/ZTDialogs.h"
#include "Studio.h"
#include "support/ToolkitLoop.h"

#include <cxxabi.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#undef KeyPress // the toolkit has one too

namespace
{
constexpr int restMs = 700; // popovers have grown and meters moved by then

// Gives the name as it is written in the code, "Rack_Window" instead of "11Rack_Window". The
// demangler allocates its result with malloc, hence the free() once the text is copied.
juce::String classOf (const juce::Component& component)
{
    int status = 0;
    auto* name = abi::__cxa_demangle (typeid (component).name(), nullptr, nullptr, &status);
    const juce::String text (name);
    std::free (name);
    return text;
}

juce::String textOf (juce::Component& component)
{
    const auto* button = dynamic_cast<juce::Button*> (&component);
    return button != nullptr && button->getButtonText().isNotEmpty() ? button->getButtonText()
                                                                     : component.getName();
}

/** What can be seen, the windows in front first. */
template <typename Visit>
bool visitParts (juce::Component& component, Visit&& visit, int depth = 0)
{
    // Skips the children too, as nothing inside a hidden component shows.
    if (! component.isShowing())
        return false;
    // True from the visitor ends the whole walk, through all levels; false goes on.
    if (visit (component, depth))
        return true;
    for (auto* child : component.getChildren())
        if (visitParts (*child, visit, depth + 1))
            return true;
    return false;
}

template <typename Visit>
void visitAll (Visit&& visit)
{
    auto& desktop = juce::Desktop::getInstance();
    // The desktop keeps its windows from back to front, so counting down starts with the foremost.
    for (int i = desktop.getNumComponents(); --i >= 0;)
        if (visitParts (*desktop.getComponent (i), visit))
            return;
}

/** The place of all that can be seen on the display, whatever program it belongs to. */
juce::Rectangle<int> findWindows()
{
    // Answers the smallest rectangle around all windows, empty if there are none. 300 x 200 at
    // 100, 100 and 200 x 100 at 350, 250 give 450 x 250 at 100, 100.
    auto* display = ::XOpenDisplay (nullptr);
    ::Window root, parent, *windows = nullptr;
    unsigned count = 0;
    juce::Rectangle<int> area;
    if (::XQueryTree (display, DefaultRootWindow (display), &root, &parent, &windows, &count) != 0)
        for (unsigned i = 0; i < count; ++i)
        {
            ::XWindowAttributes window{};
            ::XGetWindowAttributes (display, windows[i], &window);
            // Leaves out windows that aren't mapped and tiny ones, which would stretch the area
            // with nothing to see.
            if (window.map_state == IsViewable && window.width > 8)
                area = area.getUnion ({ window.x, window.y, window.width, window.height });
        }
    ::XFree (windows);
    ::XCloseDisplay (display);
    return area;
}
} // namespace

/** Takes the picture from inside the message loop, since a dialog keeps the hand's click from returning. */
class Stage::Shutter : private juce::Timer
{
public:
    Shutter (Stage& s, std::function<void()> a) : stage (s), action (std::move (a)) { startTimer (20); }
    bool isDone() const { return done; }

private:
    void timerCallback() override
    {
        const auto now = juce::Time::getMillisecondCounterHiRes();
        // The rest is counted from the moment a window is there, so an empty display is not
        // photographed early.
        if (findWindows().isEmpty())
            stage.lastDeed = now; // a program that is slow to start
        if (now - stage.lastDeed < restMs)
            return;
        // Stopped first, because the action runs the message loop while it closes dialogs, and the
        // timer would otherwise call it again from there.
        stopTimer();
        action();
        done = true;
    }

    Stage& stage;
    const std::function<void()> action;
    bool done = false;
};

// Key repeat is a setting of the X server, so it stays off after this short connection is closed.
Stage::Stage (juce::File f, Studio& s) : folder (std::move (f)), studio (s)
{
    folder.createDirectory();
    // A key that opens a dialog stays down as long as that is open.
    auto* display = ::XOpenDisplay (nullptr);
    ::XAutoRepeatOff (display);
    ::XCloseDisplay (display);
}

juce::Component* Stage::find (const juce::String& what, int index)
{
    juce::Component* found = nullptr;
    visitAll (
        [&] (juce::Component& part, int)
        {
            // The index counts down at matches only, thanks to the order of the conditions. With
            // index 1 the first match lowers it to 0 and the second is taken. A parent is counted
            // before its children.
            if ((textOf (part) == what || part.getComponentID() == what || classOf (part) == what)
                && index-- == 0)
                found = &part;
            return found != nullptr;
        });
    return found;
}

void Stage::printParts()
{
    visitAll (
        [] (juce::Component& part, int depth)
        {
            const auto area = part.getScreenBounds();
            std::printf ("%*s%s  \"%s\"  #%s  %s\n", 2 * depth, "", classOf (part).toRawUTF8(),
                         textOf (part).toRawUTF8(), part.getComponentID().toRawUTF8(),
                         area.toString().toRawUTF8());
            // Never ends the walk, so every visible part is printed.
            return false;
        });
}

void Stage::show (const juce::String& kind)
{
    ZTQuestion question;
    question.title = "Input delay compensation exceeded";
    question.text = "Channel 3 has more latency than the others can wait for. What it plays comes late.";
    question.isWarning = kind == "warning";
    if (kind == "field")
    {
        question.title = "New folder";
        question.text = "Its name:";
        question.field = "Evening Takes";
        question.buttons = { "CREATE", "CANCEL" };
    }
    else if (kind == "bar")
    {
        question.title = "Corvane firmware is updating...";
        question.text = "Do not power off until the process is complete.";
        question.buttons = {};
        // Stands still, so that the bar looks the same in each run.
        question.progress = [] { return 0.4; };
    }
    // The answer is of no interest: closeWhatOpened() ends the dialog after the picture.
    ZTDialogs::show (question, [] (int) {});
}

bool Stage::perform (const Deed& deed)
{
    // Noted before the deed, since a click that opens a dialog may not return until that is
    // closed.
    lastDeed = juce::Time::getMillisecondCounterHiRes();
    if (deed.kind == Deed::press)
        hand.type (juce::KeyPress::createFromDescription (deed.what));
    else if (deed.kind == Deed::type)
        hand.type (juce::String (deed.what));
    else if (deed.kind == Deed::mixer)
        studio.ask ({ deed.what });
    else if (deed.kind == Deed::card)
        studio.driver.control (deed.what);
    else if (deed.kind == Deed::unitHere)
        studio.getConsole().GetMixer()->deviceOnline.Set (0, true, false);
    else if (deed.kind == Deed::question)
        show (deed.what);
    else if (deed.kind == Deed::wait)
        lastDeed += deed.index;
    else if (auto* part = find (deed.what, deed.index))
    {
        // Any negative x stands for the middle, as in the default of -1, -1.
        const auto place = deed.place.x < 0 ? part->getLocalBounds().getCentre() : deed.place;
        if (deed.kind == Deed::point)
            hand.moveTo (*part, place);
        else
            hand.click (*part, place, deed.kind == Deed::popupClick ? 3 : 1);
    }
    else
    {
        std::fprintf (stderr, "There is no \"%s\" number %d.\n", deed.what, deed.index);
        return false;
    }
    return true;
}

bool Stage::take (const juce::String& name, const std::vector<Deed>& deeds)
{
    // Without this a picture with no deeds would count its rest from the picture before and be
    // taken too early.
    lastDeed = juce::Time::getMillisecondCounterHiRes();
    bool isWritten = false;
    // Has to exist before the first deed. If that deed opens a dialog and hangs, the timer still
    // fires in the dialog's own loop, and closing the dialog lets the deed return.
    Shutter shutter (*this,
                     [&]
                     {
                         isWritten = write (name);
                         if (std::getenv ("ZT_PARTS") != nullptr)
                             printParts();
                         closeWhatOpened();
                     });
    auto isComplete = true;
    for (const auto& deed : deeds)
    {
        // perform() stands first so that later deeds are still done after one has failed.
        isComplete = perform (deed) && isComplete;
        // 250 ms is less than restMs, so the Shutter doesn't fire between two deeds. After the
        // last one its own rest is enough.
        if (&deed != &deeds.back())
            runFor (deed.kind == Deed::wait ? deed.index : 250);
    }
    return runUntil ([&] { return shutter.isDone(); }, 60000) && isComplete && isWritten;
}

void Stage::closeWhatOpened()
{
    juce::PopupMenu::dismissAllActiveMenus();
    for (int i = 0; i < 8; ++i)
    {
        // Leaving a modal state takes effect in the message loop, so each round gives it time
        // before looking for the next dialog. Dialogs on top of each other close from the top
        // down, eight at most.
        runFor (60);
        if (auto* open = juce::ModalComponentManager::getInstance()->getModalComponent (0))
            open->exitModalState (0);
        else
            ZTDialogs::cancelOpenOne(); // somebody else's
    }
}

juce::Image Stage::capture (juce::Rectangle<int> area) const
{
    auto* display = ::XOpenDisplay (nullptr);
    // X refuses to read an area that reaches beyond the root window.
    area = area.getIntersection ({ DisplayWidth (display, 0), DisplayHeight (display, 0) });
    auto* pixels = ::XGetImage (display, DefaultRootWindow (display), area.getX(), area.getY(),
                                (unsigned) area.getWidth(), (unsigned) area.getHeight(), AllPlanes, ZPixmap);
    juce::Image image (juce::Image::RGB, area.getWidth(), area.getHeight(), false);
    const juce::Image::BitmapData data (image, juce::Image::BitmapData::writeOnly);
    // Pixels carry no alpha, so it is set to opaque here.
    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
            data.setPixelColour (x, y, juce::Colour (0xff000000 | (juce::uint32) XGetPixel (pixels, x, y)));
    XDestroyImage (pixels);
    ::XCloseDisplay (display);
    return image;
}

bool Stage::write (const juce::String& name) const
{
    const auto file = folder.getChildFile (name + ".png");
    // An output stream would append to a file that is already there.
    file.deleteFile();
    const auto area = findWindows();
    juce::FileOutputStream stream (file);
    return ! area.isEmpty() && juce::PNGImageFormat().writeImageToStream (capture (area), stream);
}
