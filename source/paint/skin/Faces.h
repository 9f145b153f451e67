#pragma once

#include "paint/skin/ZTSkin.h"

/** What the records of the skin show, made of the functions in ZTPaint. */
namespace ZTFaces
{
/** A sign and where it stands on its key; a width of 0 means the middle, two thirds of the key high. */
struct Sign
{
    ZTSign sign;
    float x = 0, y = 0, size = 0;
};

ZTFace key (ZTRole lit, ZTRole atRest = ZTRole::key);
ZTFace key (ZTRole lit, Sign);

/** One that stands at the edge of a panel. */
ZTFace panelKey (ZTRole lit, ZTRole atRest = ZTRole::key);

/** A key that opens something: while that is open it has a white outline, as every control has then. */
ZTFace opener (Sign);

/** A sign without a plate; pressed it stands on a sunken one. */
ZTFace bare (ZTSign, float size);

/** A field without detail that shows only when it's on. */
ZTFace choice (ZTRole lit);

/** Covers its whole area, since nothing lies behind the names of strips. */
ZTFace namePlate (ZTRole, ZTRole ground);
ZTFace field();
ZTFace nothing();

/** Small switches with their lettering or sign in the picture. */
ZTFace smallSwitch (const char* lettering, ZTRole lit);
ZTFace smallSwitch (ZTSign, ZTRole lit);

/** Which source an input has: the sign, and a word beside it if there is one. */
ZTFace source (ZTSign, const char* word = nullptr);

ZTFace roundLight (ZTRole lit, float size);

/** A loudspeaker from above that looks towards (x, y) as seen from its place. */
ZTFace speaker (float x, float y, ZTRole lit, bool crossedOut);
ZTFace woofer (ZTRole lit, bool crossedOut);

/** The name of a send in its own colour, which a mute strikes through. */
ZTFace sendName (const char* name, ZTRole own, bool mutes);
} // namespace ZTFaces
