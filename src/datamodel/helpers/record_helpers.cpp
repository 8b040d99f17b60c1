#include "datamodel/helpers/record_helpers.h"

#include "database/transaction.h"
#include "datamodel/company/payroll_parameters.h"
#include "datamodel/helpers/record_groups.h"
#include "datamodel/records/TAdresse.h"
#include "forms/input_masks.h"

#include <bit>

namespace ravo {
namespace {

constexpr int codeLength = 10;

double conventionTotal(const F_FORMATION& formation, Real F_FORMATION::T_FO_::*column)
{
    double total = 0;
    for (const auto& line : formation.FO_)
        total += line.*column;
    return total;
}

} // namespace

ValueRef DonneChampAdresse(int numero, TAdresse& adresse)
{
    const ValueRef fields[] = {
        adresse.Rue1,       adresse.Rue2,       adresse.Commune,     adresse.BureauDistributeur,
        adresse.CodePostal, adresse.Telephone1, adresse.Telephone2,  adresse.Telex,
        adresse.Fax,        adresse.Pays,       adresse.Commentaire,
    };
    return numero >= 1 && numero <= int(std::size(fields)) ? fields[numero - 1] : ValueRef();
}

void InitialiseMasqueCodeDefaut(TMasqueCode& masque)
{
    FixeStructureMasque(masque, codeLength, QString(codeLength, u'A'), 0);
}

void DefinitMasqueCode(const QString& forme, QChar alphanumerique, QChar numerique,
                       QChar alphabetique, int justification)
{
    MASQUE_Definit(masqueDesCodes, forme.left(codeLength), alphanumerique, numerique, alphabetique,
                   justification);
}

bool TypeTableAvecFiltre(int type)
{
    // Reasons for absence and for leaving, nationalities, DUCS codes, company functions.
    constexpr std::array types = {0, 1, 4, 6, 13};
    return std::ranges::find(types, type) != types.end();
}

int PremierIndicateur(Byte indicateurs)
{
    const unsigned bits = indicateurs & 0b111;
    return bits == 0 ? 0 : std::countr_zero(bits);
}

bool FormationExiste(const File<F_FORMATION>& formations, const QString& code, bool memeVide)
{
    if (code.isEmpty() && !memeVide)
        return false;
    PrepareCleFormation(formations, code);
    return found(SCHERCHER(formations, 2));
}

bool FichierFormationPlaceLibre(const FileOwner& owner)
{
    const File<F_FORMATION> formations = OFIC_DonneFichier<F_FORMATION>(owner);
    return formations && SFINFO(formations).freePlaces > 0;
}

double TotalHeuresConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::Heures);
}

double TotalJoursConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::Jours);
}

double TotalHeuresAbsenceConvention(const F_FORMATION& formation)
{
    return conventionTotal(formation, &F_FORMATION::T_FO_::HeuresAbsenceSociete);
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
    if (!lignes)
        return true;
    Transaction transaction(lignes);
    PrepareCleMontantDef(lignes, idMontant, 0, 0);
    const auto ofAmount = [&](const F_MONTANTDEF& ligne) {
        return ligne.MDF_IdMontant == idMontant;
    };
    return deleteGroup(lignes, 3, ofAmount) && transaction.commit();
}

} // namespace ravo
