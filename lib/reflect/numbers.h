#pragma once
// Numbers and enumeration values of any width behind a Type.
#include "lib/reflect/type.h"

namespace reflect {
int64_t read_signed(const Type& type, const void* value);
uint64_t read_unsigned(const Type& type, const void* value);
void write_integer(const Type& type, void* value, uint64_t number);
// False when what was written is no finite number: also one that is too large for a float.
bool write_finite_real(const Type& type, void* value, double number);
}  // namespace reflect
