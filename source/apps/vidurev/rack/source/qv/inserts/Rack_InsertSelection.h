/*
 * Declares a column of insert slots and the view for one row of it. The column holds the state,
 * namely the selected slot, editing and channel presets, and reports a choice to its owner. Each
 * row refers back to its column, asks it whether it is selected, and hands it the new position
 * after a move.
 */
#pragma once

#include "client/MxClnt_Types.h"
#include "inserts/Rack_InsertSelectionOwner.h"
#include "plugins/Rack_OrderedView.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Refs.h"

/* Needed ahead of its definition, because Row holds a pointer to it. */
class Rack_InsertSelectionView;

/** The slots of one channel under each other. Each can be switched, chosen, and dragged to another place. */
class Rack_InsertSelection : public juce::Component,
                             public Rack_Refs,
                             public Rack_MixerListener,
                             public Rack_ButtonOwner
{
public:
    /* The owner is kept as a reference, so it has to outlive the column. */
    Rack_InsertSelection (Rack_Window&, Rack_InsertSelectionOwner&, EChannelArea, int channel, int slot);
    ~Rack_InsertSelection() override;

    /** -1 for the channel as a whole. */
    int GetInsert() const { return selected; }
    /* Only marks the slot; the owner isn't told, unlike with RevealInsert. */
    void SetInsert (int slot);
    /** While editing, the switches remove their plug-ins. */
    bool IsEditing() const { return editing; }
    void SetEditing (bool);
    bool IsShowingChannelPresets() const { return showingChannelPresets; }
    void SetShowingChannelPresets (bool);
    /** Chooses the slot, and tells the owner. */
    void RevealInsert (int slot);
    void TogglePower (int slot);

    void UpdateGUI();
    void resized() override;
    void paint (juce::Graphics&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int slot) override;
    void PowerChanged (EChannelArea, int channel, int slot) override;
    void RecordPreEffectsChanged (EChannelArea, int channel) override;

private:
    /** One slot; its buttons are children of its row. */
    struct Row
    {
        /* Declared before the buttons, so it is destroyed after them, and they can still leave
           their parent. */
        std::unique_ptr<Rack_InsertSelectionView> view;
        std::unique_ptr<Rack_TextButton> power, reveal;
    };

    void updateRow (int slot);

    Rack_InsertSelectionOwner& owner;
    const EChannelArea area;
    const int channel;
    /* Slot index from 0, or -1. */
    int selected;
    bool showingChannelPresets = false, editing = false;

    juce::Component container;
    Rack_TextButton record{ "ZTK", nullptr }, channelStrip{ "CHANNEL STRIP", nullptr },
        presets{ "PRESETS", nullptr };
    /* Comes after container, so the rows are gone before the component they lie in. */
    std::vector<Row> rows;
};

/** A row of that column. */
class Rack_InsertSelectionView : public Rack_OrderedView
{
public:
    Rack_InsertSelectionView (Rack_InsertSelection&, EChannelArea, int channel, int slot);

    void paint (juce::Graphics&) override;
    void mouseUp (const juce::MouseEvent&) override;

    juce::String getText() override { return {}; }
    bool isSelected() override;
    void select() override {}
    bool canMoveOff() override { return false; }
    bool canReorder() override { return true; }
    bool moveOffToRight() override { return false; }
    void removeFromOrder() override {}
    void moveOrder (int newIndex) override;
    void mouseUpOnOrder (const juce::MouseEvent&) override { wasClicked = true; }
    void doubleClickOrder() override {}
    bool shouldUseItalics() override { return false; }
    int getInsetAmount() override { return 0; }

private:
    Rack_InsertSelection& column;
    const EChannelArea area;
    const int channel;
    /* Carries the click from mouseUpOnOrder to the end of mouseUp, where it is acted on after the
       base has finished. */
    bool wasClicked = false;
};
