// The flat files in which companies of older versions keep their payslips, models and cumuls: the
// table of key n is block n. Only the conversion of those companies uses them.
#pragma once

#include "core/datamodel/lines/line_table.h"

namespace ravo {

struct F_PAI;
class SystemFile;

// The number is the one in the file's name.
enum class FamilleLignes { Bulletins = 52, Modeles = 53, Cumuls = 54 };

// `parametres` are those of the old company: they give the number of slots.
Class_BulletinRubrique::BlockLayout localBlockLayout(FamilleLignes famille,
                                                     const F_PAI& parametres);

// The lines of the file may be shorter than those of the layout, which they then begin.
bool readLocalLines(SystemFile& file, const Class_BulletinRubrique::BlockLayout& stored,
                    const Class_BulletinRubrique::BlockLayout& layout, int key,
                    Class_BulletinRubrique& table);

} // namespace ravo
