#include "samples/common/SampleEditor.h"

#include "paint/ZTCanvas.h"
#include "paint/ZTPaint.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
constexpr float headHeight = 30, bodyHeight = 122, margin = 6;
constexpr float narrowest = 420; // the plug-in bar has its room, and what recording programs put above
constexpr int allBarFeatures = 0x1F;
constexpr float nameSize = 10.5f, keySize = 36, knobRadius = 25;

float widthOf (SampleParameter::Kind kind)
{
    switch (kind)
    {
        case SampleParameter::knob:
            return 96;
        case SampleParameter::steps:
            return 108;
        default:
            return 74;
    }
}

float widthOf (const std::vector<SampleParameter>& parameters)
{
    float width = 0;
    for (const auto& parameter : parameters)
        width += widthOf (parameter.kind);
    return width;
}

void line (juce::Graphics& g, float y, float width)
{
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (0.0f, y, width, 1.0f);
    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.fillRect (0.0f, y + 1, width, 1.0f);
}

/** Hosts may destroy their window at any moment, and ours with it. An error on this connection is none of the host's then,
    whose own handler would end the program.
*/
class StForgivenErrors
{
public:
    explicit StForgivenErrors (::Display* d) : display (d)
    {
        ownDisplay = display;
        hosts = ::XSetErrorHandler (handle);
    }
    ~StForgivenErrors()
    {
        ::XSync (display, False); // errors come late
        ::XSetErrorHandler (hosts);
    }

private:
    static int handle (::Display* d, ::XErrorEvent* error)
    {
        return d != ownDisplay && hosts != nullptr ? hosts (d, error) : 0;
    }

    ::Display* const display;
    static inline std::atomic<::Display*> ownDisplay{ nullptr };
    static inline ::XErrorHandler hosts = nullptr;

    JUCE_DECLARE_NON_COPYABLE (StForgivenErrors)
};

/** The plug-in's own copy of the toolkit keeps typefaces, and ends with the plug-in: no program does it. */
struct ToolkitEnd
{
    ~ToolkitEnd() { juce::DeletedAtShutdown::deleteAll(); }
};
} // namespace

//======================================================================================================================
struct SampleEditor::Window
{
    Window (::Display* d, ::Window parent, juce::Point<int> s, float pixelsPerUnit)
        : display (d), size (s), scale (pixelsPerUnit),
          handle (::XCreateSimpleWindow (d, parent, 0, 0, unsigned (s.x),
                                         unsigned (s.y + getBarHeight (pixelsPerUnit)), 0, 0, 0)),
          context (::XCreateGC (d, handle, 0, nullptr))
    {
        ::XSelectInput (display, handle,
                        ExposureMask | ButtonPressMask | ButtonReleaseMask | ButtonMotionMask
                            | StructureNotifyMask);
        ::XMapWindow (display, handle);
        ::XSync (display, False); // the bar comes over another connection
    }

    ~Window()
    {
        ::XFreeGC (display, context);
        ::XCloseDisplay (display); // takes the window along, if it is still there
    }

    void resize (juce::Point<int> s, float pixelsPerUnit)
    {
        const StForgivenErrors forgiven (display);
        size = s;
        scale = pixelsPerUnit;
        ::XResizeWindow (display, handle, unsigned (s.x), unsigned (s.y + getBarHeight (scale)));
    }

    void show (const juce::Image& picture)
    {
        const StForgivenErrors forgiven (display);
        juce::Image::BitmapData pixels (picture, juce::Image::BitmapData::readOnly);
        const int screen = DefaultScreen (display);
        auto* const image = ::XCreateImage (display, DefaultVisual (display, screen),
                                            unsigned (DefaultDepth (display, screen)), ZPixmap, 0,
                                            reinterpret_cast<char*> (pixels.data), unsigned (pixels.width),
                                            unsigned (pixels.height), 32, pixels.lineStride);
        ::XPutImage (display, handle, context, image, 0, 0, 0, 0, unsigned (pixels.width),
                     unsigned (pixels.height));
        image->data = nullptr; // the picture keeps it
        XDestroyImage (image);
    }

    ::Display* const display;
    juce::Point<int> size; ///< in pixels, without the bar
    float scale;
    const ::Window handle; ///< hosts take one window inside theirs for the whole editor
    const ::GC context;
    bool isDestroyed = false; ///< by a host that closed its window first
    ::Time lastPress = 0;
};

//======================================================================================================================
int SampleEditor::getBarHeight (float scale)
{
    return juce::roundToInt (float (ZTK_GetPluginBarHeight()) * scale);
}

juce::Point<int> SampleEditor::getSize (const SampleEffect::Facts& facts, float scale)
{
    const float width = juce::jmax (narrowest, widthOf (facts.parameters) + 2 * margin);
    return { juce::roundToInt (width * scale), juce::roundToInt ((headHeight + bodyHeight) * scale) };
}

std::unique_ptr<SampleEditor> SampleEditor::open (SampleEffect& effect, IZTKPlug& plug, void* hostWindow,
                                                  float scale)
{
    auto* const display = hostWindow != nullptr ? ::XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return nullptr;
    auto window = std::make_unique<Window> (display, ::Window (reinterpret_cast<uintptr_t> (hostWindow)),
                                            getSize (effect.getFacts(), scale), scale);
    return std::unique_ptr<SampleEditor> (new SampleEditor (effect, plug, std::move (window)));
}

SampleEditor::SampleEditor (SampleEffect& e, IZTKPlug& plug, std::unique_ptr<Window> w)
    : effect (e), controls (layOut (e.getFacts())), window (std::move (w)),
      bar (ZTK_CreatePluginBar (reinterpret_cast<void*> (window->handle), &plug, &e, allBarFeatures,
                                kZTKPluginBarInterface))
{
    placeBar();
}

void SampleEditor::placeBar()
{
    if (bar != nullptr)
        bar->SetBounds (0, window->size.y, window->size.x, getBarHeight (window->scale));
}

void SampleEditor::setScale (float scale)
{
    if (window->isDestroyed || scale == window->scale)
        return;
    window->resize (getSize (effect.getFacts(), scale), scale);
    placeBar();
    shown.clear();
}

SampleEditor::~SampleEditor() { pointerReleased(); }

std::vector<SampleEditor::Control> SampleEditor::layOut (const SampleEffect::Facts& facts)
{
    std::vector<Control> controls;
    const float width = widthOf (facts.parameters), left = (float (getSize (facts, 1).x) - width) / 2;
    Area rest (left, headHeight + margin, width, bodyHeight - 2 * margin);
    for (const auto& parameter : facts.parameters)
    {
        const auto column = rest.removeFromLeft (widthOf (parameter.kind));
        const juce::Point<float> middle (column.getCentreX(), headHeight + 55);
        const float size = parameter.kind == SampleParameter::knob    ? 2 * knobRadius
                           : parameter.kind == SampleParameter::steps ? column.getWidth() - 12
                                                                      : keySize + 4;
        controls.push_back (
            { column, Area (size, parameter.kind == SampleParameter::knob ? size : keySize + 4)
                          .withCentre (middle) });
    }
    return controls;
}

// ---- painting ----

juce::Image SampleEditor::paint() const
{
    const float scale = window->scale;
    ZTCanvas canvas (float (window->size.x) / scale, float (window->size.y) / scale, scale);
    auto& g = canvas.g;
    g.fillAll (colour (ZTRole::strip));
    g.setColour (colour (ZTRole::column));
    g.fillRect (canvas.area.withHeight (headHeight - 1));
    line (g, headHeight - 1, canvas.area.getWidth());
    lettering (g, canvas.area.withHeight (headHeight).withTrimmedLeft (14), effect.getFacts().name, 14,
               colour (ZTRole::value), juce::Justification::left);
    tray (g, canvas.area.withTrimmedTop (headHeight).reduced (margin));
    for (int i = 0; i < int (controls.size()); ++i)
        paintControl (g, i);
    static const ToolkitEnd end; // made after what it needs
    return canvas.image();
}

void SampleEditor::paintControl (juce::Graphics& g, int index) const
{
    const auto& parameter = effect.getFacts().parameters[size_t (index)];
    const auto& [column, handle] = controls[size_t (index)];
    const float value = shown[size_t (index)];
    const ZTKeyState state{ value >= 0.5f, false };
    lettering (g, column.withHeight (24), juce::String (parameter.name).toUpperCase(), nameSize,
               colour (ZTRole::text));

    switch (parameter.kind)
    {
        case SampleParameter::knob:
        {
            knob (g, handle.getCentre(), knobRadius, value, parameter.isBipolar() ? Arc::top : Arc::left,
                  colour (ZTRole::text));
            const auto readout = Area (66, 18).withCentre ({ column.getCentreX(), column.getBottom() - 16 });
            well (g, readout, ZTRole::readout);
            lettering (g, readout, parameter.textOf (value) + " " + parameter.unit, 11.5f,
                       colour (ZTRole::value));
            break;
        }
        case SampleParameter::switchKey:
            key (g, handle, ZTRole::engaged, state);
            lettering (g, handle, state.on ? "ON" : "OFF", 11, onKey (ZTRole::engaged, state));
            break;
        case SampleParameter::power:
            key (g, handle, ZTRole::signal, state);
            sign (g, ZTSign::power, Area (22, 22).withCentre (handle.getCentre()),
                  onKey (ZTRole::signal, state));
            break;
        case SampleParameter::steps:
        {
            well (g, handle.reduced (0, keyAir), ZTRole::wellInTray);
            auto rest = handle.reduced (1, 0);
            const float width = rest.getWidth() / float (parameter.numSteps());
            for (int step = 0; step < parameter.numSteps(); ++step)
            {
                const auto place = rest.removeFromLeft (width);
                const ZTKeyState chosen{ step == parameter.stepOf (value), false };
                if (chosen.on)
                    key (g, place.reduced (0, 2), ZTRole::chosen, chosen);
                lettering (g, place, juce::String (parameter.stepNames[size_t (step)]).toUpperCase(), 10,
                           onKey (ZTRole::chosen, chosen));
            }
            break;
        }
    }
}

// ---- hands ----

int SampleEditor::findControl (juce::Point<float> place) const
{
    for (size_t i = 0; i < controls.size(); ++i)
        if (controls[i].handle.contains (place))
            return int (i);
    return -1;
}

void SampleEditor::change (int parameter, float value)
{
    effect.beginEdit (parameter);
    effect.edit (parameter, value);
    effect.endEdit (parameter);
}

void SampleEditor::pointerPressed (juce::Point<float> place, bool isDouble)
{
    const int index = findControl (place);
    if (index < 0)
        return;
    const auto& parameter = effect.getFacts().parameters[size_t (index)];
    const auto& handle = controls[size_t (index)].handle;
    if (parameter.kind == SampleParameter::steps)
    {
        const float part = (place.x - handle.getX()) / handle.getWidth();
        change (index, parameter.valueOf (
                           juce::jmin (int (part * float (parameter.numSteps())), parameter.numSteps() - 1)));
    }
    else if (parameter.kind != SampleParameter::knob)
        change (index, effect.getValue (index) >= 0.5f ? 0 : 1);
    else if (isDouble)
        change (index, parameter.initial);
    else
    {
        effect.beginEdit (index);
        held = index;
        last = place;
        isAtPointer = effect.getKnobMode() == SampleEffect::circular;
        if (isAtPointer)
            turnHeld (placeOnCircle (place));
    }
}

void SampleEditor::pointerMoved (juce::Point<float> place, bool isFine)
{
    constexpr float wholeWay = 150, fineWay = 1500; // in pixels
    if (held < 0)
        return;
    const float value = effect.getValue (held);
    isAtPointer = isAtPointer && value == valueOfHand; // else it goes on from where an undo has put it
    const auto from = std::exchange (last, place);
    if (isAtPointer)
        turnHeld (placeOnCircle (place));
    else if (effect.getKnobMode() == SampleEffect::linear)
        turnHeld (value + (from.y - place.y) / (isFine ? fineWay : wholeWay));
    else
        turnHeld (value + placeOnCircle (place) - placeOnCircle (from));
}

void SampleEditor::turnHeld (float value)
{
    effect.edit (held, value);
    valueOfHand = effect.getValue (held);
}

float SampleEditor::placeOnCircle (juce::Point<float> place) const
{
    constexpr float end = juce::MathConstants<float>::pi * 0.75f; // from the top to each side
    const float angle = controls[size_t (held)].handle.getCentre().getAngleToPoint (place);
    return juce::jmap (juce::jlimit (-end, end, angle), -end, end, 0.0f, 1.0f);
}

void SampleEditor::pointerReleased()
{
    if (held >= 0)
        effect.endEdit (std::exchange (held, -1));
}

void SampleEditor::wheelMoved (juce::Point<float> place, int notches)
{
    constexpr float notch = 0.02f;
    const int index = findControl (place);
    if (index < 0 || held >= 0)
        return;
    const auto& parameter = effect.getFacts().parameters[size_t (index)];
    const float step = parameter.kind == SampleParameter::knob ? notch : parameter.valueOf (1);
    change (index, effect.getValue (index) + step * float (notches));
}

void SampleEditor::idle()
{
    constexpr ::Time doubleClick = 400;
    while (! window->isDestroyed && ::XPending (window->display) > 0)
    {
        ::XEvent event;
        ::XNextEvent (window->display, &event);
        const auto place = juce::Point<int> (event.xbutton.x, event.xbutton.y).toFloat() / window->scale;
        switch (event.type)
        {
            case Expose:
                shown.clear();
                break;
            case ButtonPress:
                if (event.xbutton.button == Button1)
                {
                    const ::Time since =
                        event.xbutton.time - std::exchange (window->lastPress, event.xbutton.time);
                    pointerPressed (place, since < doubleClick);
                }
                else if (event.xbutton.button == Button4 || event.xbutton.button == Button5)
                    wheelMoved (place, event.xbutton.button == Button4 ? 1 : -1);
                break;
            case MotionNotify:
                pointerMoved (place, (event.xmotion.state & ShiftMask) != 0);
                break;
            case ButtonRelease:
                if (event.xbutton.button == Button1)
                    pointerReleased();
                break;
            case DestroyNotify:
                window->isDestroyed = true;
                return;
            default:
                break;
        }
    }

    std::vector<float> values;
    for (size_t i = 0; i < controls.size(); ++i)
        values.push_back (effect.getValue (int (i)));
    if (! window->isDestroyed && values != shown)
    {
        shown = std::move (values);
        window->show (paint());
    }
}
