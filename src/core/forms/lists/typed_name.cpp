#include "core/forms/lists/typed_name.h"

namespace ravo {

std::optional<TypedName>& typedName()
{
    static std::optional<TypedName> name;
    return name;
}

} // namespace ravo
