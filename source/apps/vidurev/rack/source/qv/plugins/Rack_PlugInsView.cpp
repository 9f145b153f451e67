#include "plugins/Rack_PlugInsView.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_LookAndFeel.h"
#include "plugins/AdjustPlugInWindow.h"
#include "plugins/Rack_DynamicInstance.h"
#include "plugins/RemoteInstances.h"
#include "server/transport/Ntwk_Socket.h"
#include "shared/StPluginBarDisabled.h"
#include "window/Rack_Window.h"

namespace
{
constexpr ERackColor backgroundColour = 44;

/** Not before the engine has told which process it is. */
bool isEngineElsewhere (const MxClnt_Client& client)
{
    return ! client.isSameProcessAsSocket() && client.getSocket()->getPeerProcessID().isNotEmpty();
}
} // namespace

bool Rack_PlugInsView::Shown::operator== (const Shown& other) const
{
    // Derived from the order, so that comparing lists and looking up the map can't disagree about
    // what the same plug-in is.
    return ! (*this < other || other < *this);
}

bool Rack_PlugInsView::Shown::operator<(const Shown& other) const
{
    // Every field takes part: if insert 2 gets another plug-in with the same name, its new number
    // still makes it a different entry. A field added to Shown belongs here too.
    return std::tie (area, channel, insert, number, name)
           < std::tie (other.area, other.channel, other.insert, other.number, other.name);
}

Rack_PlugInsView::Rack_PlugInsView (Rack_Window& window) : Rack_Section (window), Rack_MixerListener (window)
{
    window.addComponentListener (this);
}

Rack_PlugInsView::~Rack_PlugInsView() { GetWindow()->removeComponentListener (this); }

void Rack_PlugInsView::createViews()
{
    // A second call keeps the viewport and its open editors.
    if (viewport != nullptr)
        return;

    viewport = std::make_unique<PlugInsViewport>();
    viewport->onEditorsClosed = [this] { RemovePlugInViews(); };
    viewport->onSizeChanged = [this] { PostAdjustPlugInWindow (*GetWindow()); };
    viewport->createViews();
    addAndMakeVisible (*viewport);
    resized();
}

void Rack_PlugInsView::setScaleViews (juce::Slider* slider, juce::Label* label)
{
    scaleSlider = slider;
    scaleLabel = label;
    if (viewport != nullptr)
        viewport->setScaleSlider (slider);
}

void Rack_PlugInsView::GetPlugInDimmensions (int& width, int& height) const
{
    width = height = 0;
    if (viewport != nullptr)
        viewport->GetPlugInDimmensions (width, height);
}

void Rack_PlugInsView::RemovePlugInViews()
{
    // With nothing recorded as shown, the next update finds a difference and opens the editors
    // again.
    shown.clear();
    if (viewport != nullptr)
        viewport->clear();
    // Comes after viewport->clear(), since the editors must go before the instances they were made
    // from.
    remoteInstances.clear();
}

void Rack_PlugInsView::CapturePlugInImage()
{
    if (viewport != nullptr)
        viewport->CapturePlugInImage();
}

//======================================================================================================================
std::vector<Rack_PlugInsView::Shown> Rack_PlugInsView::getPlugInInstances()
{
    std::vector<Shown> plugIns;
    // An empty list makes the update close whatever is open, so a hidden window needs no separate
    // path for that.
    if (isWindowClosed || ! GetSelection()->PlugInDisplayed())
        return plugIns;

    const auto area = GetChannelArea();
    const int channel = GetChannel();
    const auto add = [&] (int insert)
    {
        auto& mixer = *GetMixer();
        const auto name = mixer.GetEffectName (area, channel, insert, false);
        // An insert without a local instance counts only if the engine runs in another process.
        // Otherwise the instance may not be there yet, and the insert is left out until a later
        // update.
        if (name.isNotEmpty()
            && (mixer.GetEffectInstance (area, channel, insert) != nullptr
                || isEngineElsewhere (*GetMixerClient())))
            plugIns.push_back (
                { area, channel, insert, mixer.effectInstance.Get ({ { area, channel }, insert }), name });
    };

    // The preamp area shows just the selected insert, even when a whole channel strip is
    // displayed.
    if (area == kAreaPreamp || ! GetSelection()->ChannelStripDisplayed())
        add (GetInsert());
    else
        for (int insert = 0; insert < GetMixer()->GetNumInserts (area, channel, ENumInserts (0)); ++insert)
            add (insert);
    return plugIns;
}

/** The plug-in's own one; without that, the one of what stands for the plug-in here. */
void Rack_PlugInsView::openEditor (const Shown& plugIn)
{
    auto* own = GetMixer()->GetEffectInstance (plugIn.area, plugIn.channel, plugIn.insert);
    if (own != nullptr && own->hasEditor())
        return viewport->addEditor (own, true);

    // Reached for a plug-in of an engine elsewhere and also for a local one that has no editor.
    auto& remote = getRemotePlugInInstance (plugIn);
    viewport->addEditor (&remote, remote.supportsScaling());
}

Rack_RemoteInstance& Rack_PlugInsView::getRemotePlugInInstance (const Shown& plugIn)
{
    auto& instance = remoteInstances[plugIn];
    if (instance != nullptr)
        return *instance;

    const auto& [area, channel, insert, number, name] = plugIn;
    if (isEngineElsewhere (*GetMixerClient()))
        instance = CreateRemotePlugInInstance (*GetWindow(), name, area, channel, insert);
    else
        instance = std::make_unique<Rack_DynamicInstance> (*GetWindow(), name, area, channel, insert);
    // The callback holds its own copy of the entry, because the argument may be gone by the time
    // it is called.
    instance->onGivenUp = [this, plugIn] { showGridInstead (plugIn); };
    return *instance;
}

void Rack_PlugInsView::showGridInstead (const Shown& given)
{
    const auto plugIn = given; // goes with the instance
    // Stored under the same key, so that the rebuild finds this grid and doesn't create again the
    // kind that gave up.
    remoteInstances[plugIn] = std::make_unique<Rack_DynamicInstance> (*GetWindow(), plugIn.name, plugIn.area,
                                                                      plugIn.channel, plugIn.insert);
    // The plug-ins themselves haven't changed; without this the comparison would find them equal
    // and skip the rebuild.
    shown.clear();
    update();
}

/** Leaves the open editors alone when they are the right ones. */
void Rack_PlugInsView::updatePlugInViewPort()
{
    auto plugIns = getPlugInInstances();
    if (viewport == nullptr || plugIns == shown)
        return;

    shown = std::move (plugIns);
    const StPluginBarDisabled pluginBar;
    // Closes the editors before the loop below destroys instances they may belong to.
    viewport->clear();
    for (auto entry = remoteInstances.begin(); entry != remoteInstances.end();)
        entry = std::count (shown.begin(), shown.end(), entry->first) != 0 ? std::next (entry)
                                                                           : remoteInstances.erase (entry);
    for (const auto& plugIn : shown)
        openEditor (plugIn);
    PostAdjustPlugInWindow (*GetWindow());
}

void Rack_PlugInsView::updateScrollBars()
{
    if (viewport == nullptr)
        return;

    const auto isInsert = GetSelection()->GetChannelDisplay() == kChannelDisplayInsert;
    // A whole strip always gets scroll bars; a single insert gets them only in a window that isn't
    // devoted.
    viewport->setShowScrollBars (GetSelection()->ChannelStripDisplayed()
                                 || (isInsert && ! GetWindow()->IsDevoted()));
}

void Rack_PlugInsView::updateScaleViews()
{
    const bool canZoom = GetSelection()->GetChannelDisplay() == kChannelDisplayInsert
                         && std::all_of (remoteInstances.begin(), remoteInstances.end(),
                                         [] (const auto& entry) { return entry.second->supportsScaling(); });
    for (auto* view :
         std::initializer_list<juce::Component*>{ scaleSlider.getComponent(), scaleLabel.getComponent() })
        if (view != nullptr)
            view->setVisible (canZoom);
}

void Rack_PlugInsView::update()
{
    updateScrollBars();
    updatePlugInViewPort();
    updateScaleViews();
}

//======================================================================================================================
void Rack_PlugInsView::SelectionChanged()
{
    resized();
    // Drops the former channel's paths and subscribes to the new one's before the editors are
    // brought up to date.
    resetPaths();
    update();
}

void Rack_PlugInsView::resetPaths()
{
    removePaths();
    if (! GetSelection()->PlugInDisplayed())
        return;

    const auto area = GetChannelArea();
    const int channel = GetChannel();
    // Covers all inserts of the channel, even when only one is on display.
    for (int insert = 0; insert < GetMixer()->GetNumInserts (area, channel, ENumInserts (0)); ++insert)
        for (const auto* property : { "EffectName", "EffectInstance" })
            addPath (GetMixerPaths()->GetInsertPropertyValuePath (area, channel, insert, property),
                     kSubscribe);
}

// It doesn't matter which path changed: the update compares the complete list, and a value that
// makes no difference leaves the editors open.
void Rack_PlugInsView::updatePath (const juce::String&, const juce::var&, const juce::var&) { update(); }

void Rack_PlugInsView::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kInsertChanged);
    RegisterMixerCallback (kInstanceChanged);
    RegisterMixerCallback (kPlugInRemoteGUIChanged);
}

void Rack_PlugInsView::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PlugInsView::InsertChanged (EChannelArea area, int channel, int insert)
{
    InstanceChanged (area, channel, insert);
}

void Rack_PlugInsView::InstanceChanged (EChannelArea area, int channel, int)
{
    if (area == GetChannelArea() && channel == GetChannel())
        update();
}

/** The mixer's list of plug-ins may come later than what is in the inserts. */
void Rack_PlugInsView::PlugInRemoteGUIChanged (juce::String name)
{
    // Runs over a copy, since shown is emptied inside the loop.
    for (const auto& plugIn : std::vector<Shown> (shown))
        if (const auto found = remoteInstances.find (plugIn);
            plugIn.name == name && found != remoteInstances.end()
            && dynamic_cast<Rack_DynamicInstance*> (found->second.get()) != nullptr)
        {
            remoteInstances.erase (found);
            shown.clear();
        }
    update();
}

//======================================================================================================================
void Rack_PlugInsView::visibilityChanged()
{
    // Runs the whole selection path again when the view appears, including the subscriptions.
    if (isVisible())
        SelectionChanged();
}

/** A window that is put away lets go of its editors: another one may want to show them. */
void Rack_PlugInsView::componentVisibilityChanged (juce::Component& window)
{
    isWindowClosed = ! window.isVisible();
    update();
}

void Rack_PlugInsView::paint (juce::Graphics& g)
{
    g.fillAll (GetRackLookAndFeel()->getColor (backgroundColour));
}

void Rack_PlugInsView::resized()
{
    if (viewport == nullptr)
        return;

    viewport->setVisible (GetSelection()->PlugInDisplayed());
    viewport->setBounds (getLocalBounds());
}
