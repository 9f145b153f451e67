/*
 * Connects a plug-in's editor, on the host's thread, with a component that lives on the toolkit's
 * message thread. ZTK_CreatePluginBar() checks plug and version first and only then queues the
 * making of the window; moves and deletion are queued later and run in that order. The queued work
 * shares the Holder instead of pointing at the bar, which may therefore be gone before it runs.
 * The preset and parameter methods lead the other way, to the plug and its handler.
 */
#include "bar/ZTKPluginBar.h"

#include "bar/PluginBarComponent.h"
#include "platform/ZTHostProcess.h"
#include "plug/CZTKPlug.h"
#include "presets/ZTKHostServices.h"
#include "shared/ZTKFilePaths.h"

namespace
{
constexpr int addressSize = 1024;
} // namespace

struct ZTKPluginBar::Holder
{
    std::unique_ptr<PluginBarComponent> component;
    std::promise<void*> window;
    // Shared, because get() on a plain future works just once and GetWindowHandle() may be called
    // again.
    const std::shared_future<void*> windowWhenOpen = window.get_future().share();
};

IZTKPluginBar* ZTK_CreatePluginBar (void* hostView, IZTKPlug* plug, CZTKPlugCallbackHandler* handler,
                                    int32_t features, ZTKInterfaceVersion version)
{
    // A null plug gives null here too, as does an IZTKPlug of another class; both end before the
    // reference is taken below.
    auto* const own = dynamic_cast<CZTKPlug*> (plug);
    if (own == nullptr || isPluginBarDisabled())
        return nullptr;

    auto bar = std::make_unique<ZTKPluginBar> (*own, handler);
    void* object = nullptr;
    // Asked before open(), so an unknown version leaves no window behind: the bar is deleted while
    // it has no holder yet.
    if (ZTFAILED (bar->QueryInterface (version, &object)))
        return nullptr;
    bar->open (hostView, features);
    return bar.release();
}

ZTKPluginBar::ZTKPluginBar (CZTKPlug& p, CZTKPlugCallbackHandler* h)
    : plug (p), handler (h), vendorVersion (p.getVendorVersion()),
      isBias (p.GetHost().CheckVendorName ("BIAS")
              && (p.GetHost().CheckProductName ("Peak") || p.GetHost().CheckProductName ("Vbox"))),
      isCubase (p.GetHost().CheckVendorName ("Steinberg") && p.GetHost().CheckProductName ("Cubase VST")),
      isNuendo (p.GetHost().CheckVendorName ("Steinberg") && p.GetHost().CheckProductName ("Nuendo")),
      isConsole (p.GetHost().CheckVendorName ("Vidurev") && p.GetHost().CheckProductName ("Vidurev")),
      isRTASAdaptor (p.CheckRTASAdaptorV2Host()),
      isAbletonLive (ZTHostProcess::get().identifier == "com.ableton.live"),
      link (std::make_shared<PluginBarLink> (*this, p.GetHostThread()))
{
}

ZTKPluginBar::~ZTKPluginBar()
{
    // The component may outlive this object until the queued work below has run, and the link
    // refers back to this object, so it is cut first.
    link->cut();
    if (holder == nullptr)
        return;
    // The toolkit's user is a member and goes after this body, so the removal is queued before a
    // stop of the message loop can be.
    ZTGuiSupport::call (
        [held = std::move (holder)]
        {
            if (held->component != nullptr)
                held->component->removeNativeWindow();
            held->component.reset();
        },
        false);
}

void ZTKPluginBar::open (void* hostView, int features)
{
    // Made before anything is queued, so that GetWindowHandle() has a future to wait for at once.
    holder = std::make_shared<Holder>();
    ZTGuiSupport::call (
        [held = holder, plugIn = link, hostView, features]
        {
            held->component = std::make_unique<PluginBarComponent> (plugIn, features);
            held->component->makeNativeWindow (hostView);
            held->window.set_value (held->component->getWindowHandle());
        },
        false);
    // The bar itself was queued with showsText false and needn't wait for the typefaces; this
    // empty work, with the default true, has them loaded right after it.
    ZTGuiSupport::call ([] {}); // the menus open at once then
}

ZTK2Status ZTKPluginBar::QueryInterface (ZTK2Interface id, void** object)
{
    // 100, 102 and 103 are accepted; 101, the plain plug interface, is refused. The cast picks the
    // right base among several, whose addresses may differ.
    const bool isKnown =
        id == kZTKPluginBarInterface || id == kZTKPlugInterfaceWithText || id == kZTKPlugInterfaceWithEvents;
    *object = isKnown ? static_cast<IZTKPluginBar*> (this) : nullptr;
    return isKnown ? kZTK2OK : kZTK2ErrInvalidInterface;
}

void* ZTKPluginBar::GetWindowHandle()
{
    // Blocks the caller until the window is made, at most three seconds, then answers null; a
    // later call can still get the handle.
    constexpr std::chrono::seconds patience{ 3 }; // there is none without a window system
    const bool isOpen =
        holder != nullptr && holder->windowWhenOpen.wait_for (patience) == std::future_status::ready;
    return isOpen ? holder->windowWhenOpen.get() : nullptr;
}

void ZTKPluginBar::SetBounds (int32_t x, int32_t y, int32_t width, int32_t height)
{
    // Bounds and holder are copied into the work. Called right after open(), it still finds the
    // component, since that was queued earlier.
    ZTGuiSupport::call (
        [held = holder, bounds = juce::Rectangle<int> (x, y, width, height)]
        {
            if (held != nullptr && held->component != nullptr)
                held->component->setWindowPosition (bounds);
        },
        false);
}

//======================================================================================================================
void ZTKPluginBar::loadVSTPreset() { plug.loadVSTPreset(); }
void ZTKPluginBar::saveVSTPreset() { plug.saveVSTPreset(); }
void ZTKPluginBar::copyVSTPreset() { plug.copyVSTPreset(); }
void ZTKPluginBar::pasteVSTPreset() { plug.pasteVSTPreset(); }
bool ZTKPluginBar::isClipboardPasteAvailable() { return plug.isClipboardPasteAvailable(); }

int ZTKPluginBar::getPluginBarParameter (InternalPluginBarParams parameter)
{
    constexpr int interfaceVersion = 0x20200, consoleInsert = 2;
    switch (parameter)
    {
        case kBarZeroLatency:
            return plug.GetZeroLatency();
        case kBarOffersZeroLatency:
            return handler != nullptr && handler->OffersZeroLatency() != 0
                   && plug.GetPluginType() != consoleInsert && plug.HasNoFireWire();
        case kBarInterfaceVersion:
            return interfaceVersion;
        default:
            return 0;
    }
}

void ZTKPluginBar::setPluginBarParameter (InternalPluginBarParams parameter, int value)
{
    // The handler hears only of parameters numbered below 4.
    constexpr int manual = 1, webPage = 2, firstUntold = 4;
    // A call that comes back in while the plug is being set is dropped. The flag falls again at
    // the end of the block, so the handler, told afterwards, may set parameters itself.
    if (isSettingParameter)
        return;
    {
        const juce::ScopedValueSetter<bool> setting (isSettingParameter, true);
        if (parameter == kBarZeroLatency)
            plug.SetZeroLatency (value);
        else if (parameter == kBarDocumentation && value == manual)
            openManual();
        else if (parameter == kBarDocumentation && value == webPage)
            openWebPage();
        else if (parameter == kBarDocumentation)
            return;
    }
    if (parameter < firstUntold && handler != nullptr)
        handler->PluginBarParameterChanged (parameter, value);
}

void ZTKPluginBar::openManual()
{
    const juce::File documents (GetZTKFilePath (kPathDocumentation));
    const auto manual = documents.getChildFile ("ZTK Plug-Ins Manual.pdf");

    char path[addressSize] = {};
    ("file://" + (manual.existsAsFile() ? manual : documents).getFullPathName())
        .copyToUTF8 (path, sizeof (path));
    if (handler != nullptr)
        handler->AdjustManualPath (path, addressSize - 1);
    OsOpenUrl (path);
}

void ZTKPluginBar::openWebPage()
{
    char page[addressSize] = {};
    plug.getWebURL (page, addressSize - 1);
    OsOpenUrl (page);
}
