#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_PopoverListener.h"
#include "window/StGesture.h"

class Rack_InsertInfo;
class Rack_TextButton;

/** The cell INSERTS of a channel strip: a slot for each plug-in of the channel.

    A click opens the plug-in, or the list to choose one from. Plug-ins are dragged from slot to slot, also between
    channels; with Alt they are copied. While the navigator has a modifier armed, a press applies it, and a drag sweeps it
    over slots or over strips. In the preamp's area the cell has one slot, for the model of a preamp.
*/
class Rack_InsertsOverview : public Rack_ChannelStripSection,
                             public juce::DragAndDropTarget,
                             public Rack_PopoverListener,
                             public Rack_ButtonOwner
{
public:
    explicit Rack_InsertsOverview (Rack_Window&);
    ~Rack_InsertsOverview() override;

    /** The height with small slots, then the one with large slots. */
    void GetHeights (std::vector<int>&) override;
    /** Whether the slots are large enough for the navigator's modifiers. */
    bool ShowInsertOperations();

    /** Where every click opens the list for the whole cell: the slots are too small for fingers. */
    bool InTouchMode();
    int GetLabelHeight();
    int GetInsertHeight();
    /** The plug-in's name as it is shown: with a font, the longest form that fits the width. */
    juce::String GetEffectName (int slot, juce::Font* = nullptr, int width = 0);

    void updateChannel() override;
    void UpdateGUI();
    void UpdateButtonBackgrounds();
    /** The slot whose plug-in is being moved is painted empty; -1 for none. */
    void SetDragAndDropSourceInsert (int slot);

    //==================================================================================================================
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void PaintContent (Rack_Button*, juce::Graphics&, juce::Rectangle<int>, bool isMouseOver,
                       bool isButtonDown) override;
    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu&) override;
    void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) override;
    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void PopoverClosed (Rack_Popover*) override;

    //==================================================================================================================
    juce::Image CreateDragAndDropImage (Rack_Button*, const juce::MouseEvent&) override;
    bool StartDragAndDrop (Rack_Button*, const juce::MouseEvent&, juce::var& description) override;
    bool StartDragAndDropForInsert (const juce::MouseEvent&, int slot, juce::var& description);
    void EndDragAndDrop (Rack_Button*) override;
    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override;
    void itemDragMove (const SourceDetails&) override;
    void itemDragExit (const SourceDetails&) override;
    void itemDropped (const SourceDetails&) override;
    void paintOverChildren (juce::Graphics&) override;

    //==================================================================================================================
    void VidurevOperationChanged() override;
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void DeviceOnlineChanged (int device) override;
    void InsertChanged (EChannelArea, int channel, int slot) override;
    void PowerChanged (EChannelArea, int channel, int slot) override;
    void StatusChanged (EChannelArea, int channel, int slot) override;
    void InstanceChanged (EChannelArea, int channel, int slot) override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void RecordPreEffectsChanged (EChannelArea, int channel) override;

private:
    /** What a drag carries. */
    struct DragSource
    {
        EChannelArea area = kNoArea;
        int channel = -1, slot = -1;
        bool copy = false;
    };

    /** The navigator's modifier, swept over slots. */
    struct Sweep
    {
        std::unique_ptr<StGesture> undoStep;
        int startSlot = -1;
        juce::var power; ///< what the first plug-in decides for all
        std::set<std::pair<int, int>> handled;
        bool hasCopied = false;
    };

    bool hasLabel() const;
    int getNumSlots();
    bool isAtLargeHeight() const { return getHeight() == largeHeight; }
    bool isAtSmallHeight() const { return getHeight() == smallHeight; }
    int findSlot (juce::Component*) const;
    juce::Rectangle<int> getRow (int slot);
    Rack_Button& getSlotButton (int slot);

    static Rack_InsertInfo* getInsertInfo (const Rack_Button&);
    void setHighlighted (const Rack_Button* target);
    void setDropSlot (int);

    void paintPlugIn (juce::Graphics&, Rack_Button&, int slot, juce::Rectangle<int>, bool nameOnTop);
    void paintEmptySlot (juce::Graphics&, Rack_Button&, juce::Rectangle<int>, bool isMouseOver,
                         bool showsPlus);
    void PaintInsertMouseAreas (juce::Graphics&, Rack_Button&, int slot, juce::Rectangle<int>);
    const char* getOperationIcon (int slot);
    static void PaintOperationIcon (juce::Graphics&, const char* icon, juce::Rectangle<int>);

    void showPopover (int slot, Rack_Button* outlined);
    bool clickedMouseArea (Rack_Button&, int slot, const juce::MouseEvent&);
    void HandleVidurevOpertion (int channel, int slot);
    void togglePower (int slot);

    bool canPaste();
    bool acceptsPlugIn (const juce::String& name);
    void addSlotItems (juce::PopupMenu&, int slot);
    void addChannelItems (juce::PopupMenu&);
    void handleSlotItem (int slot, int item, Rack_Button&);
    void handleChannelItem (int item, Rack_Button&);
    void forEachSlotOfChannel (const std::function<void (EChannelArea, int slot)>&);

    bool GetSourceInfo (const juce::var& description, DragSource&);
    int getSlotAt (juce::Point<int>);
    void GoingToDropOnInsert (const DragSource&, int target);
    void NotGoingToDropOnInsert();
    void SetAnimatedBounds (Rack_Button&, juce::Rectangle<int>, bool toFront);

    Rack_Background& background;
    Rack_Button& touchOverlay;
    Rack_TextButton& label;
    Rack_Button& recordToggle;
    std::vector<Rack_Button*> slots;

    int dragSourceSlot = -1, dropSlot = -1; ///< from where and to where a plug-in is being dragged
    Sweep sweep;
    juce::String menuPlugIn; ///< in the slot, when its menu opened
    int labelHeight = 0, smallHeight = 0, largeHeight = 0;
};
