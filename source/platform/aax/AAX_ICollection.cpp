#include "platform/aax/AAX_ICollection.h"

AAX_Result AAX_IEffectDescriptor::AddProcPtr (void* create, AAX_EProcType type)
{
    if (create == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    creators[type] = create;
    return AAX_SUCCESS;
}

std::unique_ptr<AAX_IEffectDescriptor> AAX_ICollection::NewDescriptor()
{
    return std::make_unique<AAX_IEffectDescriptor>();
}

AAX_Result AAX_ICollection::AddEffect (const std::string& identifier,
                                       std::unique_ptr<AAX_IEffectDescriptor> effect)
{
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    effects[identifier] = std::move (effect);
    return AAX_SUCCESS;
}
