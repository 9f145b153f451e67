#pragma once

/** The pictures that are built into the console, as files in memory. Rack_Images makes pictures of them. Those of the
    units, "device_icon_..._png", are found by name. */
namespace Rack_Resources
{
extern const char *add_icon_svg, *arrow_circle_down_white_svg, *arrow_circle_up_white_svg, *arrow_down_svg,
    *arrow_up_svg, *back_icon_svg, *button_inset_png, *button_plug_assign_png, *button_png,
    *button_simple_png, *combobox_png, *delete_icon_svg, *document_button_svg, *fader_png, *file_svg,
    *folder_svg, *forward_icon_svg, *gear_settings_icon_svg, *icon_channel_white_svg,
    *icon_delaygroups_white_svg, *icon_gain_white_svg, *icon_insert_white_svg, *icon_sound_check_white_svg,
    *lock_svg, *locked_icon_png, *meter_small_background_png, *meter_small_png, *move_icon_svg, *move_svg,
    *new_folder_svg, *off_icon_svg, *off_icon_white_svg, *on_icon_svg, *on_icon_white_svg, *paste_icon_svg,
    *resize_icon_svg, *reveal_white_down_svg, *reveal_white_left_svg, *reveal_white_right_svg,
    *reveal_white_up_svg, *save_svg, *scroll_bar_png, *scroll_well_png, *settings_icon_png,
    *snapshots_icon_svg, *stretch_test_png, *trash_svg, *white_circle_cross_svg, *white_circle_minus_svg,
    *white_circle_plus_svg, *zentaraaudioicon_png, *zentaraaudioicon_svg, *window_icon_thunderbolt_png,
    *window_icon_firewire_png, *window_icon_usb_png;

extern const char* namedResourceList[];
extern const int namedResourceListSize;

/** Null for a name that is not in the list. */
const char* getNamedResource (const char* name, int& sizeInBytes);
} // namespace Rack_Resources
