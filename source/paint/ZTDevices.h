/*
 * Maps the picture name of a model to the few facts that a drawing of the unit needs: its build,
 * how many parts it shows and whether it is black. findDrawing() searches the table by name, and
 * an assertion runs that search for each model while compiling, so that a model without a drawing
 * stops the build.
 */
#pragma once

#include "interface/ZTK2Models.h"

#include <string_view>

/** What the units look like, under the names that their models have for the picture. */
struct ZTDeviceDrawing
{
    enum Build
    {
        card,
        laptopCard,
        box,
        rack,
        desk
    };

    const char* picture;
    Build build;
    int parts; ///< DSPs on a card or in a box, knobs on the others
    bool black = false;

    constexpr bool isInterface() const { return build == rack || build == desk; }
};

// Rows that leave out the last value are not black. A name should stand here once, since the
// search stops at the first match and would never reach a second row.
constexpr ZTDeviceDrawing ztDeviceDrawings[] = {
    { "eins", ZTDeviceDrawing::card, 1 },
    { "laptop", ZTDeviceDrawing::laptopCard, 1 },
    { "zwo", ZTDeviceDrawing::card, 2 },
    { "vier", ZTDeviceDrawing::card, 4 },
    { "acht", ZTDeviceDrawing::card, 8 },
    { "vantaro_firewire", ZTDeviceDrawing::box, 4 },
    { "vantaro_thunderbolt", ZTDeviceDrawing::box, 6 },
    { "vantaro_thunderbolt_3", ZTDeviceDrawing::box, 8 },
    { "corvane", ZTDeviceDrawing::rack, 2 },
    { "corvane_16", ZTDeviceDrawing::rack, 2 },
    { "corvane_16mkii", ZTDeviceDrawing::rack, 2, true },
    { "corvane_8", ZTDeviceDrawing::rack, 3, true },
    { "corvane_8p", ZTDeviceDrawing::rack, 4, true },
    { "corvane_r6", ZTDeviceDrawing::rack, 3, true },
    { "corvane_r8", ZTDeviceDrawing::rack, 2, true },
    { "corvane_r8p", ZTDeviceDrawing::rack, 4, true },
    { "corvane_r16", ZTDeviceDrawing::rack, 2, true },
    { "tarnwell", ZTDeviceDrawing::rack, 4 },
    { "corvane_brisa", ZTDeviceDrawing::desk, 1 },
    { "corvane_brisa_mk2", ZTDeviceDrawing::desk, 1, true },
    { "corvane_brisa_x", ZTDeviceDrawing::desk, 1, true },
    { "kestrix", ZTDeviceDrawing::desk, 1 },
    { "corvane_dovra", ZTDeviceDrawing::desk, 1, true },
    { "corvane_r4", ZTDeviceDrawing::desk, 1, true },
};

/** Null for a model without one. */
constexpr const ZTDeviceDrawing* findDrawing (const ZTK2Model& model)
{
    // The string_view makes this a comparison of letters, not of addresses.
    for (const auto& drawing : ztDeviceDrawings)
        if (std::string_view (drawing.picture) == model.picture)
            return &drawing;
    return nullptr;
}

// The lambda is called on the spot by the compiler, which is why the table and findDrawing() have
// to stay constexpr.
static_assert (
    []
    {
        for (const auto& model : ZTK2Models::models)
            if (findDrawing (model) == nullptr)
                return false;
        return true;
    }(),
    "a model in ZTK2Models.h names a picture that nobody draws: it wants a row in ztDeviceDrawings");
