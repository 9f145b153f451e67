#include "presets/ZTKCreatorNote.h"
#include "samples/common/SampleEffect.h"

ZTK_IS_MAKERS_PLUG_IN

/** An ordinary insert. */
extern "C" ZTK_EXPORT ZTVst2::AEffect* VSTPluginMain (ZTVst2::audioMasterCallback host)
{
    using P = SampleParameter;
    auto* const strip =
        new SampleEffect (host, { "ZTK Sample Strip",
                                  ZTKFourLetters ('Z', 'T', 'S', 's'),
                                  kZTKPlugInterfaceWithText,
                                  false,
                                  500,
                                  { { "Gain", P::knob, 0.5f, -24, 24, "dB" },
                                    { "Low Cut", P::switchKey, 0 },
                                    { "Speed", P::steps, 0.5f, 0, 1, "", { "Slow", "Mid", "Fast" } },
                                    { "Mix", P::knob, 1, 0, 100, "%" },
                                    { "Power", P::power, 1 } } });
    return strip->start();
}
