/*
 * Creates one object of each listed model type and returns them in the order of the list. The
 * caller owns them, and they live as long as the returned vector holds them. A type has to be
 * included above and named in the list to take part.
 */
#include "engine/topology/MixerTypes.h"

#include "engine/topology/MixerTypeBrevlin.h"
#include "engine/topology/MixerTypeC16.h"
#include "engine/topology/MixerTypeC16Black.h"
#include "engine/topology/MixerTypeCorvane.h"
#include "engine/topology/MixerTypeCorvaneBlack.h"
#include "engine/topology/MixerTypeCorvaneDovra.h"
#include "engine/topology/MixerTypeDastrel.h"
#include "engine/topology/MixerTypeFennick.h"
#include "engine/topology/MixerTypeHalmir.h"
#include "engine/topology/MixerTypeJorvex.h"
#include "engine/topology/MixerTypeKelmoor.h"
#include "engine/topology/MixerTypeOrsena.h"
#include "engine/topology/MixerTypeTalvik16.h"
#include "engine/topology/MixerTypeTalvik2.h"
#include "engine/topology/MixerTypeTalvik4.h"
#include "engine/topology/MixerTypeTalvik8.h"

namespace
{

// Each type needs a constructor without arguments and MixerTypeBase as a base, so that its pointer
// converts to the element type.
template <typename... Types>
std::vector<std::unique_ptr<MixerTypeBase>> createEach()
{
    // Folding over the comma runs from left to right, which makes the order of the template
    // arguments the order in the vector. An initializer list would not do, since it copies its
    // elements and a unique_ptr can't be copied.
    std::vector<std::unique_ptr<MixerTypeBase>> types;
    (types.push_back (std::make_unique<Types>()), ...);
    return types;
}

} // namespace

/** New ones last: the order decides who gets a unit. */
std::vector<std::unique_ptr<MixerTypeBase>> CreateMixerTypes()
{
    // clang-format off
    return createEach<MixerTypeCorvane,
                      MixerTypeC16,
                      MixerTypeCorvaneBlack,
                      MixerTypeDastrel,
                      MixerTypeC16Black,
                      MixerTypeTalvik2,
                      MixerTypeTalvik4,
                      MixerTypeTalvik8,
                      MixerTypeTalvik16,
                      MixerTypeBrevlin,
                      MixerTypeKelmoor,
                      MixerTypeFennick,
                      MixerTypeCorvaneDovra,
                      MixerTypeJorvex,
                      MixerTypeHalmir,
                      MixerTypeOrsena>();
    // clang-format on
}
