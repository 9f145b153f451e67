#pragma once

/** Marks the plain functions that libztk2-plugin-support.so offers. Everything else stays inside. */
#define ZTK2_EXPORT __attribute__ ((visibility ("default")))
