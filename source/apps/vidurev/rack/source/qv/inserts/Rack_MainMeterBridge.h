#pragma once

#include "paint/Rack_Background.h"
#include "strips/Rack_MeterBridge.h"
#include "widgets/Rack_Button.h"
#include "window/Rack_PathListener.h"
#include "window/Rack_PreferencesListener.h"
#include "window/Rack_SelectionListener.h"

/** A small meter for every channel that the window displays, above the strips. The part that is on screen is marked, and
    a click, a drag, the wheel or the keys bring another one there. Its menu acts on the unit under the mouse.

    Positions count displayed channels: hidden ones and the talkback take no place.
*/
class Rack_MainMeterBridge : public juce::Component,
                             public Rack_SelectionListener,
                             public Rack_PathListener,
                             public Rack_MixerListener,
                             public Rack_PreferencesListener,
                             public Rack_WindowRef,
                             public Rack_ButtonOwner,
                             private juce::Timer
{
public:
    explicit Rack_MainMeterBridge (Rack_Window&);
    ~Rack_MainMeterBridge() override;

    float getChannelWidth();
    /** Whether the channels are wide enough to be told apart; else two arrows cover the bridge. */
    bool CanScroll();
    int pixelToChannel (int x);

    //==================================================================================================================
    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override { repaint(); }
    void focusLost (FocusChangeType) override { repaint(); }
    void buttonClicked (juce::Button*) override;

    //==================================================================================================================
    void SelectionChanged() override;
    void VidurevOperationChanged() override;
    void ScrollOffsetChanged() override { repaint(); }
    void resetPaths() override;
    void updatePaths (std::map<juce::String, juce::var>&) override {}
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void DeviceOnlineChanged (int device) override;
    void DeviceNameChanged (int device) override;
    void ChannelShownChanged (EChannelArea, int channel) override;
    void ChannelHiddenChanged (EChannelArea, int channel) override;

private:
    /** The inputs that have a place here, from left to right. */
    std::vector<int> getDisplayedChannels();
    int pixelToPlace (int x);
    static int findPlace (const std::vector<int>& displayed, int channel);

    void paintHighlight (juce::Graphics&);
    void paintDevices (juce::Graphics&);
    void PaintDevice (juce::Graphics&, int device, float left, float right);

    void scrollTo (int channel);
    void bringIntoGroup (int channel);
    void mouseSelect (int x);
    void previousGroup();
    void nextGroup();
    void updateButtons();

    void showPopupMenu (int x);
    void handleMenuItem (int item, long long deviceHwID);
    void renameDevice (long long deviceHwID);

    void createMeters();
    void startTimerRepaint();
    void timerCallback() override;

    Rack_Background background{ "Meter-Bridge-Background" }, panel{ "Meter-Bridge-Panel" };
    std::array<Rack_Background, 4> deviceSwatches;
    Rack_Background offlineSwatch{ "Device-Offline-Swatch" }, separator{ "Info-Bridge-Separator" };
    Rack_Background highlight{ "Meter-Bridge-Highlight" };
    Rack_Button leftButton{ {}, nullptr }, rightButton{ {}, nullptr };
    Rack_MeterBridge meters;

    int pressChannel = 0, pressPlace = 0;
    float wheelPosition = 0.0f;
};
