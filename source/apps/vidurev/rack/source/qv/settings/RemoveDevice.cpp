#include "settings/RemoveDevice.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTDialogs.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
void remove (Rack_Window& window, long long unit)
{
    auto& mixer = *window.GetMixer();
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
        if (mixer.GetDeviceOnlineHwID (device) == unit && ! mixer.IsDeviceOnline (device))
        {
            mixer.DeleteDevice (device);
            window.GetWindowMgr()->ClientConnected();
            window.GetMixerClient()->GetMixerInfo();
            return;
        }
}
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
    ZTDialogs::show (question,
                     [unit, safe = juce::Component::SafePointer<Rack_Window> (&window)] (int answer)
                     {
                         if (answer == 0 && safe != nullptr)
                             remove (*safe, unit);
                     });
}
