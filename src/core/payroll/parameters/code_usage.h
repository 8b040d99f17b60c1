// Whether a code of the company's tables is still held by a record, and so must not be deleted.
#pragma once

namespace ravo {

struct F_TAB;
struct F_TABGRH;

bool codeDeTableUtilise(const F_TAB& entree);
bool codeGRHUtilise(const F_TABGRH& entree);

} // namespace ravo
