#include "features/ducs/rules/ducs_lines.h"

#include "features/ducs/rules/ducs_payments.h"

namespace ravo {
namespace {

// What the lines that may become one have in common.
auto groupKey(const F_DUCS2& ligne)
{
    return std::tuple(int(ligne.D2_VentilationAOT), int(ligne.D2_IndiceTaux),
                      int(ligne.D2_NumeroOrdre), ligne.D2_CodeOrganisme.text(),
                      int(ligne.D2_Rupture), codeDucs(ligne.D2_CodeDUCS));
}

bool sameFamily(const F_DUCS2& ligne, const F_DUCS2& other, int racine)
{
    return ligne.D2_IndiceTaux == other.D2_IndiceTaux &&
           ligne.D2_NumeroOrdre == other.D2_NumeroOrdre &&
           codeDucs(ligne.D2_CodeDUCS).left(racine) == codeDucs(other.D2_CodeDUCS).left(racine);
}

bool isDeduction(const F_DUCS2& ligne)
{
    return ligne.D2_Montant * ligne.D2_BaseDUCS2 < 0;
}

// Whether two lines are shares of one contribution: of two months, the rates must not be added.
bool areShares(const LigneDUCS& ligne, const LigneDUCS& other)
{
    const auto isIn = [&](int rubrique) { return other.rubriques.contains(rubrique); };
    return ligne.bulletins == other.bulletins || std::ranges::none_of(ligne.rubriques, isIn);
}

// No rate gives its amount, which somebody typed.
bool standsAsItIs(const F_DUCS2& ligne)
{
    return ligne.D2_Taux == 0 && ligne.D2_Montant != 0;
}

// Of two lines of one code, makes one when `value` is the same in both: the other value is added.
// Only the codes that are detailed by commune keep their lines apart, and the flat ones.
template <typename Round>
void mergeLines(std::vector<LigneDUCS>& lignes, const TablesDUCS& tables, Real F_DUCS2::*value,
                Real F_DUCS2::*added, const Round& round)
{
    std::vector<LigneDUCS> merged;
    for (const LigneDUCS& ligne : lignes) {
        const F_TAB* code = tables.code(ligne.fiche);
        const bool apart = ligne.fiche.D2_LigneDeclarationAT || isForfait(code) ||
                           standsAsItIs(ligne.fiche) ||
                           (code && code->TA_CodeASS.text().startsWith(u'D'));
        const bool addsRates = added == &F_DUCS2::D2_Taux;
        const auto joins = [&](const LigneDUCS& other) {
            return !standsAsItIs(other.fiche) && groupKey(ligne.fiche) == groupKey(other.fiche) &&
                   ligne.fiche.*value == other.fiche.*value &&
                   isDeduction(ligne.fiche) == isDeduction(other.fiche) &&
                   (!addsRates || areShares(ligne, other));
        };
        auto same = std::ranges::find_if(merged, [&](const LigneDUCS& other) {
            return ligne.bulletins == other.bulletins && joins(other);
        });
        if (same == merged.end())
            same = std::ranges::find_if(merged, joins);
        if (apart || same == merged.end()) {
            merged.push_back(ligne);
            continue;
        }
        same->fiche.*added += ligne.fiche.*added;
        same->fiche.D2_NbAssures = std::max(same->fiche.D2_NbAssures, ligne.fiche.D2_NbAssures);
        same->absorbe(ligne);
        round(same->fiche);
    }
    lignes = std::move(merged);
}

// EDI: of a family with an accident rate, the first code shows that rate and the second shows none.
void showAccidentRates(std::vector<LigneDUCS>& lignes, int racine)
{
    std::vector<LigneDUCS> shown;
    std::optional<F_DUCS2> accident;
    QString carrier;
    for (LigneDUCS& ligne : lignes) {
        F_DUCS2& fiche = ligne.fiche;
        if (fiche.D2_LigneDeclarationAT) {
            accident = fiche;
            carrier.clear();
            continue;
        }
        if (accident && sameFamily(fiche, *accident, racine)) {
            if (carrier.isEmpty())
                carrier = codeDucs(fiche.D2_CodeDUCS);
            fiche.D2_Taux = carrier == codeDucs(fiche.D2_CodeDUCS) ? accident->D2_Taux.get() : 0;
        }
        shown.push_back(ligne);
    }
    lignes = std::move(shown);
}

} // namespace

void LigneDUCS::couvre(const Periode& part)
{
    periode.debut = periode.debut == 0 ? part.debut : std::min(periode.debut, part.debut);
    periode.fin = std::max(periode.fin, part.fin);
}

void LigneDUCS::absorbe(const LigneDUCS& autre)
{
    rubriques.insert(autre.rubriques.begin(), autre.rubriques.end());
    bulletins.insert(autre.bulletins.begin(), autre.bulletins.end());
    couvre(autre.periode);
}

void DUCS_E_RecalculeLigne(F_DUCS2& ligne, bool forfait, const TParametresDUCS& arrondis)
{
    ligne.D2_Taux = arrondiDUCS(ligne.D2_Taux, arrondis.Taux);
    ligne.D2_BaseDUCS2 =
        arrondiDUCS(ligne.D2_BaseDUCS2, forfait ? arrondis.Forfait : arrondis.Base);
    if (!forfait && ligne.D2_BaseDUCS2 != 0 && ligne.D2_Taux != 0)
        ligne.D2_Montant =
            std::copysign(ligne.D2_BaseDUCS2 * ligne.D2_Taux / 100, ligne.D2_Montant);
    ligne.D2_Montant = arrondiDUCS(ligne.D2_Montant, arrondis.Montant);
}

std::vector<LigneDUCS> DUCS_E_RegroupeLignes(std::vector<LigneDUCS>& lignes,
                                             const TablesDUCS& tables, int racine,
                                             const TParametresDUCS& arrondis, bool edi)
{
    const auto round = [&](F_DUCS2& ligne) {
        DUCS_E_RecalculeLigne(ligne, isForfait(tables.code(ligne)), arrondis);
    };
    for (LigneDUCS& ligne : lignes)
        round(ligne.fiche);

    // The accident rate is paid with the next code of its family, on the same base.
    std::vector<LigneDUCS> lost;
    for (const LigneDUCS& accident : lignes) {
        if (!accident.fiche.D2_LigneDeclarationAT)
            continue;
        const F_TAB* code = tables.code(accident.fiche);
        const F_TAB* next = code ? tables.codeSuivant(*code, racine) : nullptr;
        const double base = arrondiDUCS(accident.baseAT, arrondis.Base);
        LigneDUCS* carrier = nullptr;
        for (LigneDUCS& ligne : lignes) {
            const bool follows = next && !ligne.fiche.D2_LigneDeclarationAT &&
                                 !standsAsItIs(ligne.fiche) &&
                                 sameFamily(ligne.fiche, accident.fiche, racine) &&
                                 codeDucs(ligne.fiche.D2_CodeDUCS) == codeDucs(next->TA_Code);
            if (follows && (!carrier || (carrier->fiche.D2_BaseDUCS2 != base &&
                                         ligne.fiche.D2_BaseDUCS2 == base)))
                carrier = &ligne;
        }
        if (!carrier) {
            lost.push_back(accident);
            continue;
        }
        carrier->fiche.D2_Taux += accident.fiche.D2_Taux;
        round(carrier->fiche);
    }

    mergeLines(lignes, tables, &F_DUCS2::D2_BaseDUCS2, &F_DUCS2::D2_Taux, round);
    mergeLines(lignes, tables, &F_DUCS2::D2_Taux, &F_DUCS2::D2_BaseDUCS2, round);
    if (edi)
        showAccidentRates(lignes, racine);
    return lost;
}

} // namespace ravo
