#pragma once
#include "lib/reflect/type.h"

// Shortens very long texts, so that no response has more than 8 MB. `value` is the record of the response, or the rows
// from which it is written. A response with a single item stays below the limit, and keeps its texts in full.
void shorten_texts(const reflect::Type& type, void* value);
