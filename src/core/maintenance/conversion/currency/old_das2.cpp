#include "core/maintenance/conversion/currency/old_das2.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"

#include <QFileInfo>

namespace ravo::currency {
namespace {

constexpr int groupesDeRisque = 10; // F_DAS2 has five, after the same fields

QString copyingNow()
{
    return cheminAncienneDAS2() + ".conversion";
}

// False when nothing changed.
bool convertFiche(std::span<Byte> fiche, const MonnaiesDeConversion& monnaies)
{
    bool converted = false;
    const auto montant = [&](std::size_t offset) {
        if (offset + sizeof(Real) > fiche.size())
            return;
        Real& value = *reinterpret_cast<Real*>(&fiche[offset]);
        const double before = value;
        value = monnaies.converti(before, 0);
        converted |= value != before;
    };
    const auto place = [](std::size_t offset) { return offset - sizeof(RecordPosition); };
    montant(place(offsetof(F_DAS2, DE_TaxeSalaire)));
    for (int groupe = 0; groupe < groupesDeRisque; ++groupe) {
        const std::size_t start =
            place(offsetof(F_DAS2, DE_Code_)) + groupe * sizeof(TGroupeRisque);
        montant(start + offsetof(TGroupeRisque, BaseDAS2));
        montant(start + offsetof(TGroupeRisque, Assiette));
    }
    return converted;
}

} // namespace

QString cheminAncienneDAS2()
{
    return DonneRepertoireSociete() + PrefixeProgramme() + "DAS2.SOC";
}

bool convertAncienneDAS2(const MonnaiesDeConversion& monnaies)
{
    const QString name = cheminAncienneDAS2();
    if (!QFileInfo::exists(name))
        return true;
    if (!VARINST_CopieFichier(name, copyingNow()))
        return false;
    const RecordFile file;
    if (!opened(SOUVRIR(file, copyingNow())))
        return true;
    for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
        if (convertFiche(file.data(), monnaies) && !written(SMODIFIER(file)))
            return false;
    }
    return true;
}

void finishAncienneDAS2(bool converted)
{
    if (converted && QFileInfo::exists(copyingNow()))
        RenameF(copyingNow(), cheminAncienneDAS2(), true);
    else
        QFile::remove(copyingNow());
}

} // namespace ravo::currency
