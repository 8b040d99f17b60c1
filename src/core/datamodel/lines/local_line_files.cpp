#include "core/datamodel/lines/local_line_files.h"

#include "core/datamodel/records/F_PAI.h"
#include "core/runtime/files.h"

namespace ravo {

using BlockLayout = Class_BulletinRubrique::BlockLayout;

BlockLayout localBlockLayout(FamilleLignes famille, const F_PAI& parametres)
{
    const auto slotCount = [](int stored) { return std::max(stored, 0); };
    switch (famille) {
    case FamilleLignes::Bulletins:
        return {slotCount(parametres.PP_MaxiBNSSal), 140, slotCount(parametres.PP_MaxiCOTSal), 496};
    case FamilleLignes::Modeles:
        return {slotCount(parametres.PP_MaxiBNSMod), 52, slotCount(parametres.PP_MaxiCOTMod), 136};
    case FamilleLignes::Cumuls:
        break;
    }
    return {slotCount(parametres.PP_MaxiCumul), 54, slotCount(parametres.PP_MaxiCumul2), 60};
}

bool readLocalLines(SystemFile& file, const BlockLayout& stored, const BlockLayout& layout, int key,
                    Class_BulletinRubrique& table)
{
    std::vector<std::uint8_t> old(stored.size()), block(layout.size());
    if (key <= 0 || !file.readAt((key - 1) * stored.size(), old.data(), stored.size()))
        return false;
    const std::uint8_t* from = old.data();
    std::uint8_t* to = block.data();
    const auto widen = [&](int count, int fromSize, int toSize) {
        for (int i = 0; i < count; ++i, from += fromSize, to += toSize)
            std::copy_n(from, fromSize, to);
    };
    widen(stored.capacityA, stored.lineSizeA, layout.lineSizeA);
    widen(stored.capacityB, stored.lineSizeB, layout.lineSizeB);
    return table.readBlock(block, layout);
}

} // namespace ravo
