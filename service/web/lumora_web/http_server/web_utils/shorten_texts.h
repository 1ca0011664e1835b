#pragma once
#include "lib/reflect/type.h"

// No reply shall have more than 8 MB. Where very long texts would make it so, this leaves only their beginnings in the
// reply's record, or in the rows from which it is written; a reply with a single thing still shows all of them.
void shorten_texts(const reflect::Type& type, void* value);
