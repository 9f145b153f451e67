#include "inserts/Rack_DSPSpanning.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_FaderInfo.h"
#include "paint/Rack_Images.h"
#include "window/Rack_DataReporter.h"
#include "window/ZTKeys.h"

Rack_DSPSpanning::Rack_DSPSpanning (Rack_Window& window) : Rack_Fader (window) {}

void Rack_DSPSpanning::SetDevice (int newDevice)
{
    device = newDevice;
    const bool isRackmount = GetMixer()->GetDefaultSpans (device) > 2;
    numSteps = isRackmount ? 5 : 3;
    SetFaderInfoID (isRackmount ? "DSP-Spanning-Slider-Rackmount" : "DSP-Spanning-Slider-Desktop");
    showSpans();
}

/** Shows what the unit has. */
void Rack_DSPSpanning::showSpans()
{
    if (GetMixer()->SupportsDSPSpanning (device))
        selected = juce::jlimit (0, numSteps - 1, numSteps - 1 - GetMixer()->GetMaxSpans (device) / 2);
    repaint();
}

/** -1 right of the last position. */
int Rack_DSPSpanning::getPositionAt (int x) const
{
    const auto* info = GetFaderInfo();
    const int segment =
        (info != nullptr && info->widthSlot > 0 ? info->widthSlot : getWidth()) / numSteps + 1;
    for (int position = 0; position < numSteps; ++position)
        if (x >= position * segment && x <= (position + 1) * segment)
            return position;
    return -1;
}

void Rack_DSPSpanning::paint (juce::Graphics& g)
{
    const auto* info = GetFaderInfo();
    const auto* film = info != nullptr ? info->GetSlotImage() : nullptr;
    if (film == nullptr)
        return;

    const int height = info->heightSlot, y = (getHeight() - height) / 2;
    const int frameHeight = film->getHeight() / numSteps;
    // Cut out, or the next frame shines through at the edge.
    const auto frame = film->getClippedImage ({ 0, selected * frameHeight, film->getWidth(), frameHeight });
    Rack_Images::DrawImage (g, frame, 0, y, getWidth(), height, 0, 0, film->getWidth(), frameHeight);

    if (mouseX < 0 || pressed)
        return;

    // The switch, faintly, where a click would put it.
    const int width = getWidth() / numSteps,
              under = juce::jlimit (0, numSteps - 1, mouseX / juce::jmax (1, width));
    const int sourceWidth = film->getWidth() / numSteps;
    if (const auto* ghost = Rack_Images::GetNamedImage (info->imgSlot, 0.4f))
        Rack_Images::DrawImage (g, *ghost, under * width + (numSteps == 3 ? 0 : under), y, width, height,
                                selected * sourceWidth + under, selected * frameHeight, sourceWidth - 1,
                                frameHeight);
}

void Rack_DSPSpanning::mouseDown (const juce::MouseEvent& event)
{
    if (event.x <= 0 || ZTKeys::isPopupClick (event))
        return;
    if (const int position = getPositionAt (event.x); position >= 0)
    {
        selected = position;
        pressed = true;
        press.begin();
    }
    repaint();
}

void Rack_DSPSpanning::mouseUp (const juce::MouseEvent& event)
{
    if (! std::exchange (pressed, false))
        return;

    if (const int position = getPositionAt (event.x); position >= 0 && ! press.isOver())
    {
        selected = position;
        GetMixer()->SetMaxSpans (device, getSpansAt (position));
        if (auto* reporter = Rack_DataReporter::getInstance())
            reporter->reportSpanCount (getSpansAt (position), device);
    }
    else
        showSpans();
    repaint();
}

void Rack_DSPSpanning::hover (const juce::MouseEvent& event, bool isOver)
{
    mouseX = isOver ? event.x : -1;
    repaint();
}

void Rack_DSPSpanning::mouseEnter (const juce::MouseEvent& event) { hover (event, true); }
void Rack_DSPSpanning::mouseMove (const juce::MouseEvent& event) { hover (event, true); }
void Rack_DSPSpanning::mouseExit (const juce::MouseEvent& event) { hover (event, false); }

void Rack_DSPSpanning::RegisterMixerCallbackMethods()
{
    for (auto selector : { kMaxSpansChanged, kActiveSpansChanged, kSessionChanged })
        RegisterMixerCallback (selector);
}

void Rack_DSPSpanning::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_DSPSpanning::MaxSpansChanged (int changedDevice)
{
    auto* reporter = Rack_DataReporter::getInstance();
    if (reporter != nullptr && GetMixer()->SupportsDSPSpanning (changedDevice))
        reporter->reportSpanCount (GetMixer()->GetMaxSpans (changedDevice), changedDevice);
    if (changedDevice == device && ! pressed)
        showSpans();
}

void Rack_DSPSpanning::ActiveSpansChanged (int changedDevice)
{
    auto* reporter = Rack_DataReporter::getInstance();
    if (reporter != nullptr && GetMixer()->SupportsDSPSpanning (changedDevice))
        reporter->reportActiveSpans (changedDevice);
    repaint();
}

void Rack_DSPSpanning::SessionChanged()
{
    auto* reporter = Rack_DataReporter::getInstance();
    for (int unit = 0; reporter != nullptr && unit < GetMixer()->GetNumDevices(); ++unit)
        if (GetMixer()->SupportsDSPSpanning (unit) && GetMixer()->IsDeviceOnline (unit))
        {
            reporter->UpdateLastSpans (unit);
            reporter->reportSpanCount (GetMixer()->GetMaxSpans (unit), unit);
        }
}
