#pragma once
// Reads and writes numbers and enumeration values whose size is only known from their Type.
#include "lib/reflect/type.h"

namespace reflect {
int64_t read_signed(const Type& type, const void* value);
uint64_t read_unsigned(const Type& type, const void* value);
void write_integer(const Type& type, void* value, uint64_t number);
// Returns false if the value that was written is not finite. This includes numbers that are too large for a float.
bool write_finite_real(const Type& type, void* value, double number);
}  // namespace reflect
