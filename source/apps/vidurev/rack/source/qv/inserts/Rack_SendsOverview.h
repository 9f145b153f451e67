#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_PopoverListener.h"

class Rack_Button;
class Rack_MiniSendSection;
class Rack_SendOverview;
class Rack_StaticText;

/** The cell SENDS of a channel strip. A tall one has a knob and a switch for each active send; a low one shows them as
    thin columns, and a click opens them in a popover, which then walks from channel to channel. */
class Rack_SendsOverview : public Rack_ChannelStripSection,
                           public Rack_PopoverListener,
                           public Rack_ButtonOwner
{
public:
    explicit Rack_SendsOverview (Rack_Window&);
    ~Rack_SendsOverview() override;

    /** The low form's height, then that with a knob for each send. */
    void GetHeights (std::vector<int>&) override;
    /** Whether there is room for a knob for each send. */
    bool ShowSmallOverview();
    void updateChannel() override;
    void resized() override;
    void buttonClicked (juce::Button*) override;

    /** Makes this cell the one that the sends popover belongs to. */
    void SetPopoverSelection (Rack_Popover*);
    void PopoverClosed (Rack_Popover*) override;
    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    void MovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;

    void SelectionChanged() override;
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void CueBusCountChanged() override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;

private:
    bool isStripOfInputOrAux() const;
    int countActive();
    void updateRows();
    void layOutRows();
    void layOutKnobs();
    /** The next channel in that direction that has sends to show; -1 for none. */
    int findNeighbour (EPopoverSelDir);

    Rack_Background& background;
    Rack_Button& cellButton;
    Rack_StaticText& label;
    std::vector<Rack_SendOverview*> rows;     ///< by send
    std::vector<Rack_MiniSendSection*> knobs; ///< by send

    static std::set<Rack_SendsOverview*> allCells;
};
