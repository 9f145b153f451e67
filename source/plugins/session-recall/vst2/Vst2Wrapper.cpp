// The toolkit's own VST2 form of the plug-in. The free header of the interface lacks some numbers: it gives those names a
// value that no host knows. So the right ones stand here, in the place of the names.

#define FST2VST 1
namespace Vst2
{
#include <pluginterfaces/fst/fst.h>
constexpr auto ztIOChanged = (AudioMasterOpcodesX) 13, ztVendorSpecific = (AudioMasterOpcodesX) 35,
               ztUpdateDisplay = (AudioMasterOpcodesX) 42;
constexpr int ztSetBypass = 44, ztTailSize = 52, ztKeysRequired = 57;
constexpr int ztPinActive = 1, ztPinStereo = 2, ztPinSpeaker = 4;
} // namespace Vst2
#define audioMasterIOChanged ztIOChanged
#define audioMasterVendorSpecific ztVendorSpecific
#define audioMasterUpdateDisplay ztUpdateDisplay
#define effSetBypass ztSetBypass
#define effGetTailSize ztTailSize
#define effKeysRequired ztKeysRequired
#define kVstPinIsActive ztPinActive
#define kVstPinIsStereo ztPinStereo
#define kVstPinUseSpeaker ztPinSpeaker

#include <juce_audio_plugin_client/juce_audio_plugin_client_VST2.cpp>
