#include "core/datamodel/lines/local_line_files.h"

#include "core/datamodel/records/F_PAI.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"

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

QString localLineFileName(FamilleLignes famille, const QString& folder, const QString& extension)
{
    return folder + PrefixeProgramme() + QString::number(int(famille)) + extension;
}

bool readLocalLines(SystemFile& file, const BlockLayout& layout, int key,
                    Class_BulletinRubrique& table)
{
    std::vector<std::uint8_t> block(layout.size());
    return key > 0 && file.readAt((key - 1) * layout.size(), block.data(), layout.size()) &&
           table.readBlock(block, layout);
}

bool writeLocalLines(SystemFile& file, const BlockLayout& layout, int key,
                     const Class_BulletinRubrique& table)
{
    const std::vector<std::uint8_t> block = table.block(layout);
    return key > 0 && !block.empty() &&
           file.writeAt((key - 1) * layout.size(), block.data(), layout.size());
}

} // namespace ravo
