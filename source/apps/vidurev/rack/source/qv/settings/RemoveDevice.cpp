#include "settings/RemoveDevice.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTDialogs.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
/** Its number; -1 when the unit is here or has been removed. */
int findAbsent (MxClnt_Mixer& mixer, long long unit)
{
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
        if (mixer.GetDeviceOnlineHwID (device) == unit && ! mixer.IsDeviceOnline (device))
            return device;
    return -1;
}

void remove (Rack_Window& window, long long unit)
{
    const int device = findAbsent (*window.GetMixer(), unit);
    if (device < 0)
        return;
    window.GetMixer()->DeleteDevice (device);
    window.GetWindowMgr()->ClientConnected();
    window.GetMixerClient()->GetMixerInfo();
}

/** Goes with its panel, and takes it away when there is nothing left to remove. Units are called after their places: an answer
    means the one that its user has read about, so when that gets another name, it is asked anew. */
class OpenQuestion : private Rack_MixerListener, public std::enable_shared_from_this<OpenQuestion>
{
public:
    OpenQuestion (Rack_Window& w, long long unitToRemove)
        : Rack_MixerListener (w), window (&w), mixer (*w.GetMixer()), unit (unitToRemove)
    {
    }

    void ask()
    {
        name = findName();
        ZTQuestion question;
        question.title = "REMOVE DEVICE";
        question.text = "Remove " + name + " and its mix?";
        question.buttons = { "REMOVE", "CANCEL" };
        question.defaultButton = question.escapeButton = 1;
        question.source = window;
        panel = ZTDialogs::show (
            question,
            [self = shared_from_this()] (int answer)
            {
                if (answer != 0 || self->window == nullptr)
                    return;
                if (self->findName() == self->name)
                    remove (*self->window, self->unit);
                else if (self->findName().isNotEmpty())
                    self->ask();
            },
            panel);
    }

private:
    void RegisterMixerCallbackMethods() override
    {
        for (const auto selector :
             { kDeviceOnlineChanged, kDeviceHwIDChanged, kDeviceNameChanged, kDeviceListChanged })
            RegisterMixerCallback (selector);
    }
    void VerifyMixerCallbacks() override {}

    void DeviceOnlineChanged (int) override { look(); }
    void DeviceHwIDChanged (int) override { look(); }
    void DeviceNameChanged (int) override { look(); }
    void DeviceListChanged() override { look(); }

    void look()
    {
        if (findName().isEmpty())
            panel.close();
        else if (findName() != name)
            ask();
    }

    /** Empty when there is nothing left to remove. */
    juce::String findName() const
    {
        const int device = findAbsent (mixer, unit);
        return device >= 0 ? mixer.GetDeviceName (device) : juce::String();
    }

    const juce::Component::SafePointer<Rack_Window> window;
    MxClnt_Mixer& mixer;
    const long long unit;
    juce::String name; ///< as it was asked
    ZTOpenDialog panel;
};
} // namespace

void RemoveDevice (Rack_Window& window, int device)
{
    auto& mixer = *window.GetMixer();
    const auto unit = mixer.GetDeviceOnlineHwID (device);
    if (mixer.IsDeviceOnline (device))
        return;
    if (! mixer.HasDeviceChanged (device))
        return remove (window, unit);
    std::make_shared<OpenQuestion> (window, unit)->ask();
}
