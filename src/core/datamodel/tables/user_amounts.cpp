#include "core/datamodel/tables/user_amounts.h"

#include "core/datamodel/helpers/record_marks.h"

#include <bit>

namespace ravo {

int PremierIndicateur(Byte indicateurs)
{
    const unsigned bits = indicateurs & 0b111;
    return bits == 0 ? 0 : std::countr_zero(bits);
}

Appartenance CodeAppartenanceDepuisLibelle(const QString& libelle)
{
    if (libelle == u"Retraite")
        return Appartenance::Retraite;
    if (libelle == u"Prévoyance")
        return Appartenance::Prevoyance;
    return libelle == u"Enuméré" ? Appartenance::Enumere : Appartenance::Cumul;
}

bool SupprimeLignesMontantDef(const File<F_MONTANTDEF>& lignes, int idMontant)
{
    PrepareCleMontantDef(lignes, idMontant, 0, 0);
    const auto ofAmount = [&](const F_MONTANTDEF& ligne) {
        return ligne.MDF_IdMontant == idMontant;
    };
    return deleteTogether(lignes, 3, ofAmount);
}

} // namespace ravo
