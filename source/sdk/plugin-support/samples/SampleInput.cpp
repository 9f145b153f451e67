#include "presets/ZTKCreatorNote.h"
#include "samples/common/SampleEffect.h"

ZTK_IS_MAKERS_PLUG_IN

/** The input stage of a console channel, without which its inserts have no place to run in. */
class SampleInput : public SampleEffect
{
public:
    explicit SampleInput (ZTVst2::audioMasterCallback host)
        : SampleEffect (host, { "ZTK Sample Input",
                                ZTKFourLetters ('Z', 'T', 'S', 'i'),
                                kZTKPlugInterface,
                                false,
                                50,
                                { { "Line", SampleParameter::switchKey, 0 } } })
    {
    }

private:
    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override
    {
        SampleEffect::GetZTK2PluginAllocInfo (record);
        record->flags |= ZTK2_AF_INTEGRATED_PREAMP | ZTK2_AF_NOT_COUNTED;
    }
};

extern "C" ZTK_EXPORT ZTVst2::AEffect* VSTPluginMain (ZTVst2::audioMasterCallback host)
{
    return (new SampleInput (host))->start();
}
