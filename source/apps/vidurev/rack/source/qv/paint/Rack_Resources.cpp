/*
 * Defines the pointers to the built-in pictures, which are all null here, and a lookup by name
 * that finds nothing. The list of names is empty to match. Whoever uses a pointer or the result of
 * the lookup has to be ready for null.
 */
#include "paint/Rack_Resources.h"

namespace Rack_Resources
{
// The pointers are not const themselves, only the bytes they point to, so they have external
// linkage and match the extern declarations in the header. A changed name has to change in both
// places.
const char* add_icon_svg = nullptr;
const char* arrow_circle_down_white_svg = nullptr;
const char* arrow_circle_up_white_svg = nullptr;
const char* arrow_down_svg = nullptr;
const char* arrow_up_svg = nullptr;
const char* back_icon_svg = nullptr;
const char* button_inset_png = nullptr;
const char* button_plug_assign_png = nullptr;
const char* button_png = nullptr;
const char* button_simple_png = nullptr;
const char* combobox_png = nullptr;
const char* delete_icon_svg = nullptr;
// The header doesn't declare the device icons, so code that includes it can't name them directly
// and has to go through getNamedResource().
const char* device_icon_corvane_16_png = nullptr;
const char* device_icon_corvane_16mkii_png = nullptr;
const char* device_icon_corvane_8_png = nullptr;
const char* device_icon_corvane_8p_png = nullptr;
const char* device_icon_corvane_brisa_mk2_png = nullptr;
const char* device_icon_corvane_brisa_png = nullptr;
const char* device_icon_corvane_brisa_x_png = nullptr;
const char* device_icon_corvane_dovra_png = nullptr;
const char* device_icon_corvane_png = nullptr;
const char* device_icon_corvane_r16_png = nullptr;
const char* device_icon_corvane_r4_png = nullptr;
const char* device_icon_corvane_r6_png = nullptr;
const char* device_icon_corvane_r8_png = nullptr;
const char* device_icon_corvane_r8p_png = nullptr;
const char* device_icon_kestrix_png = nullptr;
const char* device_icon_tarnwell_png = nullptr;
const char* document_button_svg = nullptr;
const char* fader_png = nullptr;
const char* file_svg = nullptr;
const char* folder_svg = nullptr;
const char* forward_icon_svg = nullptr;
const char* gear_settings_icon_svg = nullptr;
const char* icon_channel_white_svg = nullptr;
const char* icon_delaygroups_white_svg = nullptr;
const char* icon_gain_white_svg = nullptr;
const char* icon_insert_white_svg = nullptr;
const char* icon_sound_check_white_svg = nullptr;
const char* lock_svg = nullptr;
const char* locked_icon_png = nullptr;
const char* meter_small_background_png = nullptr;
const char* meter_small_png = nullptr;
const char* move_icon_svg = nullptr;
const char* move_svg = nullptr;
const char* new_folder_svg = nullptr;
const char* off_icon_svg = nullptr;
const char* off_icon_white_svg = nullptr;
const char* on_icon_svg = nullptr;
const char* on_icon_white_svg = nullptr;
const char* paste_icon_svg = nullptr;
const char* resize_icon_svg = nullptr;
const char* reveal_white_down_svg = nullptr;
const char* reveal_white_left_svg = nullptr;
const char* reveal_white_right_svg = nullptr;
const char* reveal_white_up_svg = nullptr;
const char* save_svg = nullptr;
const char* scroll_bar_png = nullptr;
const char* scroll_well_png = nullptr;
const char* settings_icon_png = nullptr;
const char* snapshots_icon_svg = nullptr;
const char* stretch_test_png = nullptr;
const char* trash_svg = nullptr;
const char* white_circle_cross_svg = nullptr;
const char* white_circle_minus_svg = nullptr;
const char* white_circle_plus_svg = nullptr;
const char* zentaraaudioicon_png = nullptr;
const char* zentaraaudioicon_svg = nullptr;
const char* window_icon_thunderbolt_png = nullptr;
const char* window_icon_firewire_png = nullptr;
const char* window_icon_usb_png = nullptr;

// An array can't have a length of 0, so it holds one null that the size below doesn't count. A
// loop up to that size never reads it.
const char* namedResourceList[] = { nullptr };
// A const at namespace scope would be private to this source file; the extern declaration in the
// included header makes it visible to others. They need it, because the header declares the array
// without its length.
const int namedResourceListSize = 0;

// The name is not looked at, so every name, even null, gets the same answer.
const char* getNamedResource (const char*, int& sizeInBytes)
{
    // Set before returning, so that a caller's uninitialised size agrees with the null pointer.
    sizeInBytes = 0;
    return nullptr;
}
} // namespace Rack_Resources
