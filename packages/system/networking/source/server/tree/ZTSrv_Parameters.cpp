#include "server/tree/ZTSrv_Parameters.h"

#include "server/transport/Ntwk_Command.h"

void ZTSrv_Parameters::setPropertyFilter (const juce::String& names)
{
    mPropertyFilter.addTokens (names, ",", {});
}

bool ZTSrv_Parameters::showProperty (const juce::String& name) const
{
    return mPropertyFilter.isEmpty() || mPropertyFilter.contains (name);
}

juce::String ZTSrv_Parameters::getParameter (const char* name) const
{
    return Ntwk_Command::GetParameter (mURL, name);
}

ZTSrv_Parameters::StLevel::StLevel (ZTSrv_Parameters* parameters) : mParameters (parameters)
{
    if (mParameters != nullptr)
        ++mParameters->mCurrentLevel;
}

ZTSrv_Parameters::StLevel::~StLevel()
{
    if (mParameters != nullptr)
        --mParameters->mCurrentLevel;
}

bool ZTSrv_Parameters::StLevel::isActive() const
{
    return mParameters != nullptr && mParameters->mCurrentLevel < mParameters->levels;
}
