#include "strips/Rack_MeterBridge.h"

#include "client/MxClnt_Mixer.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

namespace
{
constexpr auto widestMeter = 12, narrowestMeter = 4;
} // namespace

Rack_MeterBridge::Rack_MeterBridge (Rack_Window& window, bool forAllChannels, bool, bool takeClicks)
    : Rack_Refs (window), Rack_MixerListener (window), allDisplayChannels (forAllChannels),
      metersTakeClicks (takeClicks)
{
}

Rack_MeterBridge::~Rack_MeterBridge() = default;

int Rack_MeterBridge::GetNumChannels()
{
    if (fixedChannel >= 0)
        return 1;
    return allDisplayChannels ? GetWindow()->GetTotalDisplayChannels() : GetWindow()->GetChannelsPerGroup();
}

int Rack_MeterBridge::GetStartChannel()
{
    if (fixedChannel >= 0)
        return fixedChannel;
    return allDisplayChannels ? 0 : GetSelection()->GetLeftDisplayChannel();
}

float Rack_MeterBridge::GetChannelWidth()
{
    const auto channels = allDisplayChannels ? GetWindow()->GetTotalDisplayChannels() : GetNumChannels();
    return static_cast<float> (getWidth()) / static_cast<float> (std::max (1, channels));
}

int Rack_MeterBridge::getEvenMeterWidth() { return static_cast<int> (GetChannelWidth() - 2) & ~1; }

bool Rack_MeterBridge::CanShowMeters() { return getEvenMeterWidth() >= narrowestMeter; }

std::vector<Rack_MeterBridge::Slot> Rack_MeterBridge::findSlots()
{
    std::vector<Slot> slots;
    const auto count = static_cast<size_t> (std::max (0, GetNumChannels()));
    const auto total = GetMixer()->GetNumChannels (area);
    for (auto channel = GetStartChannel(); slots.size() < count && channel < total; ++channel)
    {
        if (! GetWindow()->IsShowing (area, channel) || IsTalkbackChannel (area, channel))
            continue;

        const auto isStereo = GetMixer()->IsStereo (area, channel);
        slots.push_back ({ channel, isStereo });
        channel += isStereo ? 1 : 0;
    }
    return slots;
}

Rack_Meter& Rack_MeterBridge::getMeter (size_t index)
{
    while (meters.size() <= index)
        addChildComponent (*meters.emplace_back (
            std::make_unique<Rack_Meter> (*GetWindow(), "Main-Meter-Bridge", metersTakeClicks)));
    return *meters[index];
}

void Rack_MeterBridge::SetChannelInfo (EChannelArea newArea, int channel)
{
    fixedChannel = channel;
    CreateMeters (newArea);
}

void Rack_MeterBridge::CreateMeters (EChannelArea newArea)
{
    area = newArea;

    size_t used = 0;
    const auto use = [&] (int channel, int subChannel, const char* record)
    {
        auto& meter = getMeter (used++);
        meter.SetMeterInfoID (record);
        meter.SetChannelInfo (area, channel, subChannel);
    };
    for (const auto& slot : findSlots())
    {
        use (slot.channel, 0, slot.isStereo ? "Left-Main-Meter-Bridge" : "Main-Meter-Bridge");
        if (slot.isStereo)
            use (slot.channel, 1, "Right-Main-Meter-Bridge");
    }

    for (size_t i = 0; i < meters.size(); ++i)
        meters[i]->setVisible (i < used);
    resized();
}

void Rack_MeterBridge::resized()
{
    const auto width = std::min (getEvenMeterWidth(), widestMeter), half = width / 2;
    const auto slotWidth = GetChannelWidth();

    size_t next = 0;
    const auto place = [&] (int x, int w)
    {
        if (next < meters.size())
            meters[next++]->setBounds (x, 0, w, getHeight());
    };
    auto offset = 0.0f;
    for (const auto& slot : findSlots())
    {
        const auto centre = static_cast<int> (0.5f * slotWidth + offset);
        offset += slotWidth;
        if (slot.isStereo)
        {
            place (centre - half, half);
            place (centre, half);
        }
        else
            place (centre - half, width);
    }
    repaint();
}

void Rack_MeterBridge::RegisterMixerCallbackMethods() { RegisterMixerCallback (kStereoChannelChanged); }

void Rack_MeterBridge::StereoChannelChanged (EChannelArea changedArea, int channel)
{
    if (! allDisplayChannels && changedArea == area && channel == fixedChannel)
        CreateMeters (area);
}
