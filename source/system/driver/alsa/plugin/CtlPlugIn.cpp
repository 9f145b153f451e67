/*
 * Makes the interface show up as an ALSA control device that has a name but no elements. ALSA
 * calls the function defined at the end, which leads to openControl; that fills in the names and
 * hands ALSA the table of callbacks. The control is allocated there and deleted by the close
 * callback.
 */
#include "../stream/ProgramStream.h"

#include <alsa/asoundlib.h>
#include <alsa/control_external.h>
#include <cerrno>

/** The interface among ALSA's mixers, where many programs look for a sound card's name. It has no controls there: levels
    are the mixer's. */
namespace
{
const snd_ctl_ext_callback_t callbacks = []
{
    snd_ctl_ext_callback_t table{};
    table.close = [] (snd_ctl_ext_t* control) { delete control; };
    table.elem_count = [] (snd_ctl_ext_t*) { return 0; };
    table.elem_list = [] (snd_ctl_ext_t*, unsigned int, snd_ctl_elem_id_t*) { return -EINVAL; };
    table.find_elem = [] (snd_ctl_ext_t*, const snd_ctl_elem_id_t*) { return SND_CTL_EXT_KEY_NOT_FOUND; };
    table.get_attribute = [] (snd_ctl_ext_t*, snd_ctl_ext_key_t, int*, unsigned int*, unsigned int*)
    { return -EINVAL; };
    // Means that no event is waiting.
    table.read_event = [] (snd_ctl_ext_t*, snd_ctl_elem_id_t*, unsigned int*) { return -EAGAIN; };
    return table;
}();

int openControl (snd_ctl_t** handle, const char* name, int mode)
{
    // Opened only to learn whether the interface can be used; the stream itself is not kept.
    if (ProgramStream::open (ProgramStream::kPlay) == nullptr)
        return -ENODEV;
    auto* const control = new snd_ctl_ext_t();
    control->version = SND_CTL_EXT_VERSION;
    // Belongs to no card of the kernel, and there is no descriptor to poll.
    control->card_idx = -1;
    control->poll_fd = -1;
    control->callback = &callbacks;
    std::snprintf (control->id, sizeof (control->id), "Corvane");
    std::snprintf (control->driver, sizeof (control->driver), "ZTK2System");
    for (auto* const text : { control->name, control->mixername })
        std::snprintf (text, sizeof (control->name), "Zentara Audio Corvane");
    std::snprintf (control->longname, sizeof (control->longname), "Zentara Audio Corvane");
    const int error = snd_ctl_ext_create (control, name, mode);
    // Without a handle ALSA will not call close, so the control is deleted here.
    if (error < 0)
        delete control;
    else
        *handle = control->handle;
    return error;
}
} // namespace

extern "C"
{
#pragma GCC visibility push(default)
    SND_CTL_PLUGIN_DEFINE_FUNC (ztk2)
    {
        (void) root;
        (void) conf;
        return openControl (handlep, name, mode);
    }
    SND_CTL_PLUGIN_SYMBOL (ztk2)
#pragma GCC visibility pop
}
