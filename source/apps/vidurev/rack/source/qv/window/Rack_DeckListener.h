#pragma once

/** Marks what will belong to the recorder's deck. */
class Rack_DeckListener
{
};
