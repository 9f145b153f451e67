/*
 * Opens the plug-in's window and keeps its control panel in step with the console's object tree.
 * CreateViews builds the panel from the constructor and whenever a tree comes, but only if that
 * tree has a mixer; DeleteViews drops it when the tree goes, which leaves just the background.
 * Change messages carry the Sync setting both ways between panel and filter, and the console's
 * controls mode is passed on to ImageKnob.
 */
#include "editor/SnapshotEditorComponent.h"

#include "editor/EditorImages.h"
#include "editor/ImageKnob.h"
#include "editor/SnapshotMainView.h"

using namespace DMixer;

SnapshotEditorComponent::SnapshotEditorComponent (SnapshotJuceFilter& processor)
    : AudioProcessorEditor (processor), filter (processor),
      background (EditorImages::get ("vidurev_tessary_bg_png"))
{
    setOpaque (true);
    setSize (width, height);
    filter.addChangeListener (this);
    DMixerRemote::AddTreeListener (*this);
    CreateViews();
}

SnapshotEditorComponent::~SnapshotEditorComponent()
{
    DMixerRemote::RemoveTreeListener (*this);
    filter.removeChangeListener (this);
    DeleteViews();
}

juce::String SnapshotEditorComponent::ToolTips::getTipFor (juce::Component& component)
{
    auto* client = dynamic_cast<juce::TooltipClient*> (&component);
    const bool isPressed = juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown();
    return client != nullptr && ! isPressed ? client->getTooltip() : juce::String();
}

void SnapshotEditorComponent::CreateViews()
{
    DeleteViews();
    auto* root = DMixer::GetRoot();
    if (root == nullptr || root->FindChild (kMixer, 0) == nullptr)
        return;

    // Setting the default object goes together with adding the callback, so a later call that
    // still finds one does not subscribe again.
    if (GetDefaultObject() == nullptr)
    {
        SetDefaultObject (root);
        AddPropertyChangedCallback (kPropControlsMode);
    }
    // The mode goes in before the panel is built, because new knobs follow the default that stands
    // at that moment.
    juce::ImageKnob::setDefaultVSTControlMode (root->GetInt (kPropControlsMode));

    mainView = std::make_unique<SnapshotMainView> (DMixerRemote::GetMonitorOutput(), filter);
    mainView->SetSyncVidurevOnLoad (filter.GetSynchVidurevOnLoad(), filter.IsMixerElsewhere());
    mainView->addChangeListener (this);
    addAndMakeVisible (*mainView);
}

void SnapshotEditorComponent::DeleteViews() { mainView = nullptr; }

void SnapshotEditorComponent::PropertyChangedCallback (Property property, const PropValue& value, void*)
{
    if (property == kPropControlsMode)
        juce::ImageKnob::setDefaultVSTControlMode (value.GetInt());
}

void SnapshotEditorComponent::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    if (mainView == nullptr)
        return;
    // The source decides the direction: a click on the panel writes to the filter, anything else
    // refreshes the panel from it.
    if (source == mainView.get())
        filter.SetSynchVidurevOnLoad (mainView->GetSyncVidurevOnLoad());
    else
        mainView->SetSyncVidurevOnLoad (filter.GetSynchVidurevOnLoad(), filter.IsMixerElsewhere());
}

void SnapshotEditorComponent::paint (juce::Graphics& g) { g.drawImageAt (background, 0, 0); }
