#pragma once

#include <string>

/** A project's state without its origin, which is new each time: for those who compare two of them. Other data stays as it is. */
std::string getStateContent (const char* data, size_t size);
