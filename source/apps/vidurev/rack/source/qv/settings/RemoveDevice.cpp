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

/** Goes with its panel, and takes it away when there is nothing left to remove. */
class OpenQuestion : private Rack_MixerListener
{
public:
    OpenQuestion (Rack_Window& window, long long unitToRemove)
        : Rack_MixerListener (window), mixer (*window.GetMixer()), unit (unitToRemove)
    {
    }

    ZTOpenDialog panel;

private:
    void RegisterMixerCallbackMethods() override
    {
        for (const auto selector : { kDeviceOnlineChanged, kDeviceHwIDChanged, kDeviceListChanged })
            RegisterMixerCallback (selector);
    }
    void VerifyMixerCallbacks() override {}

    void DeviceOnlineChanged (int) override { closeIfAnswered(); }
    void DeviceHwIDChanged (int) override { closeIfAnswered(); }
    void DeviceListChanged() override { closeIfAnswered(); }

    void closeIfAnswered()
    {
        if (findAbsent (mixer, unit) < 0)
            panel.close();
    }

    MxClnt_Mixer& mixer;
    const long long unit;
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

    ZTQuestion question;
    question.title = "REMOVE DEVICE";
    question.text = "Remove " + mixer.GetDeviceName (device) + " and its mix?";
    question.buttons = { "REMOVE", "CANCEL" };
    question.defaultButton = question.escapeButton = 1;
    question.source = &window;
    const auto open = std::make_shared<OpenQuestion> (window, unit);
    open->panel =
        ZTDialogs::show (question,
                         [unit, open, safe = juce::Component::SafePointer<Rack_Window> (&window)] (int answer)
                         {
                             if (answer == 0 && safe != nullptr)
                                 remove (*safe, unit);
                         });
}
