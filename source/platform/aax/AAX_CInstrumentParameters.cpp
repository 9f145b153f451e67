#include "platform/aax/AAX_CInstrumentParameters.h"

#include <cstdlib>
#include <cstring>

AAX_Result AAX_CInstrumentParameters::StaticDescribe (AAX_IEffectDescriptor* effect,
                                                      const AAX_SInstrumentSetupInfo& component)
{
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    effect->AddComponent (component);
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::Initialize (AAX_IController* host)
{
    if (host == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    controller = host;
    return EffectInit();
}

AAX_Result AAX_CInstrumentParameters::Uninitialize()
{
    controller = nullptr;
    return AAX_SUCCESS;
}

//======================================================================================================================
AAX_Result AAX_CInstrumentParameters::UpdateParameterNormalizedValue (AAX_CParamID id, double value,
                                                                      AAX_EUpdateSource)
{
    auto* parameter = mParameterManager.GetParameterByID (id);
    if (parameter == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    parameter->SetNormalizedValue (value);
    ++mNumPlugInChanges;
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::SetParameterNormalizedValue (AAX_CParamID id, double value)
{
    if (controller == nullptr || mParameterManager.GetParameterByID (id) == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    controller->SetParameter (id, value);
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::GetParameterNormalizedValue (AAX_CParamID id, double& value) const
{
    const auto* parameter = mParameterManager.GetParameterByID (id);
    if (parameter == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    value = parameter->GetNormalizedValue();
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::GetParameterValueString (AAX_CParamID id, std::string& text,
                                                               std::int32_t maxLength) const
{
    double value = 0;
    const auto result = GetParameterNormalizedValue (id, value);
    return result == AAX_SUCCESS
               ? AAX_CInstrumentParameters::GetParameterStringFromValue (id, value, text, maxLength)
               : result;
}

AAX_Result AAX_CInstrumentParameters::GetParameterStringFromValue (AAX_CParamID id, double value,
                                                                   std::string& text,
                                                                   std::int32_t maxLength) const
{
    const auto* parameter = mParameterManager.GetParameterByID (id);
    if (parameter == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    text = parameter->GetTextFor (value).substr (0, (size_t) std::max (0, maxLength));
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::GetParameterValueFromString (AAX_CParamID id, double& value,
                                                                   const std::string& text) const
{
    if (mParameterManager.GetParameterByID (id) == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    value = std::strtod (text.c_str(), nullptr);
    return AAX_SUCCESS;
}

//======================================================================================================================
// An instance without settings of its own has no chunk.

AAX_Result AAX_CInstrumentParameters::GetNumberOfChunks (std::int32_t& count) const
{
    count = 0;
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::GetChunkIDFromIndex (std::int32_t, AAX_CTypeID&) const
{
    return AAX_ERROR_INVALID_CHUNK_INDEX;
}

AAX_Result AAX_CInstrumentParameters::GetChunkSize (AAX_CTypeID, std::uint32_t& size) const
{
    size = 0;
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::GetChunk (AAX_CTypeID, AAX_SPlugInChunk&) const { return AAX_SUCCESS; }
AAX_Result AAX_CInstrumentParameters::SetChunk (AAX_CTypeID, const AAX_SPlugInChunk&) { return AAX_SUCCESS; }

AAX_Result AAX_CInstrumentParameters::CompareActiveChunk (const AAX_SPlugInChunk&, bool& isEqual) const
{
    isEqual = true;
    return AAX_SUCCESS;
}

AAX_Result AAX_CInstrumentParameters::ResetFieldData (std::int32_t, void* data, std::uint32_t size) const
{
    if (data != nullptr)
        std::memset (data, 0, size);
    return AAX_SUCCESS;
}
