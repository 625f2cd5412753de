#pragma once
#include <string_view>

struct FieldInfo;

// Whether a document can say that in the field: false for a text where an enumerator is needed and it is none.
bool IsEnumerator(const FieldInfo& field, std::string_view text);
