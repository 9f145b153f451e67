#pragma once

#include "paint/Rack_FastPaintComponent.h"
#include "strips/Rack_ChannelStripSectionSpacer.h"
#include "strips/Rack_MainChannelStrip.h"
#include "strips/Rack_SendChannelStrip.h"

class Rack_FlexRoute;
class Rack_InsertsOverview;
class Rack_PreampOverview;
class Rack_SendsOverview;
class Rack_ZTKRecord;

/** One column of the console: an input or an aux bus, with the cells that the chosen view asks for. */
class Rack_ChannelStrip : public Rack_ChannelStripSection,
                          public Rack_ShadingComponent,
                          private juce::AsyncUpdater
{
public:
    explicit Rack_ChannelStrip (Rack_Window&);

    enum EShowSection
    {
        kShowPreampOverview = 0,
        kShowPresets = 1,
        kShowInsertsOverview = 2,
        kShowInsertsSpacer = 3,
        kShowRecord = 4,
        kShowSendsOverview = 5,
        kShowSendStrips = 6,
        kShowSendsSpacer = 7,
        kShowFlexRoute = 8,
        kShowMainStrip = 9
    };

    /** What the console shows, sends told apart by what is shown with them. */
    enum EShowMode
    {
        kShowNothingKnown = -1,
        kShowOverview = 0,
        kShowInputs = 1,
        kShowInserts = 2,
        kShowAuxSendsWithMain = 3,
        kShowCueSendsWithMain = 4,
        kShowAuxSends = 5,
        kShowCueSends = 6,
        kShowAllSendsWithMain = 7,
        kShowNoSends = 8
    };

    EShowMode GetShowMode();
    EShowMode GetSendsShowMode();

    bool ShowSection (EShowSection);
    static bool ShowSectionForInput (EShowSection, EShowMode);
    static bool ShowSectionForAux (EShowSection, EShowMode);

    bool ShowPreampOverview() { return ShowSection (kShowPreampOverview); }
    bool ShowPresets() { return ShowSection (kShowPresets); }
    bool ShowInsertsOverview() { return ShowSection (kShowInsertsOverview); }
    bool ShowInsertsSpacer() { return ShowSection (kShowInsertsSpacer); }
    bool ShowZTKRecord() { return ShowSection (kShowRecord); }
    bool ShowMainChannelStrip() { return ShowSection (kShowMainStrip); }
    bool ShowSendsOverview();
    bool ShowSendsSpacer();
    bool ShowSendChannelStrips();
    bool ShowFlexRouting();
    /** Whether this strip's send of that number is one of those that the user chose. */
    bool ShowSend (int send);

    bool ShowInsertOperations();

    void GetChannelStripSections() override;
    void GetChannelStripPriorities() override;
    void updateChannel() override;
    void resized() override;
    void paint (juce::Graphics&) override {}
    bool HasShade() override;
    void paintOverChildren (juce::Graphics&) override;

    void SelectionChanged() override;
    void ShowSendChanged() override { resized(); }
    void ShowMainWithSendsChanged() override { resized(); }

    void RegisterMixerCallbackMethods() override;
    void FlexRouteChanged (EChannelArea, int) override;
    void SupportsFlexRoutingChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void ChannelNameChanged (EChannelArea, int) override;
    void ChannelIDChanged (EChannelArea, int) override;
    void SupportsPanChanged (EChannelArea, int) override;
    void ChannelShownChanged (EChannelArea, int) override;
    void ChannelHiddenChanged (EChannelArea, int) override;

private:
    using Cells = std::vector<std::pair<Rack_ChannelStripSection*, bool>>;

    bool isAway();
    bool isHidden();

    /** What concerns all strips comes in hundreds while a session loads: one new layout is enough for them. */
    void handleAsyncUpdate() override { resized(); }

    bool isAux() const { return GetChannelArea() == kAreaAux; }
    EChannelArea getSendArea (int send) const
    {
        return isAux() ? GetAuxSendArea (send) : GetInputSendArea (send);
    }
    int getNumSends();
    bool hasSends();
    void measureMainStrip();
    /** The cells above the send strips from top to bottom, and whether each is shown. */
    Cells getCells();
    /** What is left for the main part below these. */
    int getRoomBelow (const Cells&);
    /** The main part, or the name alone. */
    Rack_ChannelStripSection* getLowestCell();
    void AddSendChannelStripSections();
    void AddSendChannelStripPriorities();
    void HideUnusedSendChannelStrips();

    Rack_Background topBackground{ "Channel-Top" };
    Rack_PreampOverview& preampOverview;
    Rack_InsertsOverview& insertsOverview;
    Rack_ZTKRecord& record;
    Rack_SendsOverview& sendsOverview;
    Rack_FlexRoute& flexRoute;
    Rack_MainChannelStrip mainStrip;
    Rack_ChannelStripLabel label;
    Rack_ChannelStripSectionSpacer insertsSpacer, sendsSpacer;
    std::vector<std::unique_ptr<Rack_SendChannelStrip>> sendStrips; ///< by send; made when first shown

    int mainNaturalHeight = 0;
};
