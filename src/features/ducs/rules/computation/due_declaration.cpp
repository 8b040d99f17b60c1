#include "features/ducs/rules/computation/due_declaration.h"

#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_payments.h"

#include <algorithm>

namespace ravo {

DeclarationDue::DeclarationDue(const PlanDUCS::Partie& partie, bool edi)
    : edi(edi), partie(partie),
      rattachement(rattachementDUCS(partie.entete.ET_Etablissement, partie.entete.EC_Caisse))
{
}

std::vector<LigneDUCS> DeclarationDue::lignes() const
{
    std::vector<LigneDUCS> lignes;
    std::ranges::copy(lignes_ | std::views::values, std::back_inserter(lignes));
    return lignes;
}

DayNumber DeclarationDue::jourDePaie() const
{
    if (joursDePaie_.empty())
        return 0;
    const auto& jours = joursDePaie_.rbegin()->second | std::views::reverse;
    return std::ranges::max_element(jours, {}, &std::pair<const DayNumber, int>::second)->first;
}

int DeclarationDue::ordreDuTauxAT(int indice, double taux)
{
    const double arrondi = arrondiDUCS(taux, rattachement.EC_PDUCS_.Taux);
    std::vector<double>& known = tauxAT_[indice];
    const auto at = std::ranges::find(known, arrondi);
    const int ordre = int(at - known.begin());
    if (at == known.end())
        known.push_back(arrondi);
    return ordre;
}

F_DUCS2 DeclarationDue::newLigne(const PaieDUCS& paie, const QString& organisme,
                                 const PartDeLigne& part, const CleLigne& cle) const
{
    const F_RUB& rubrique = part.rubrique;
    F_DUCS2 fiche;
    fiche.D2_VentilationAOT = Byte(std::get<0>(cle));
    fiche.D2_IndiceTaux = Byte(part.indiceAT);
    fiche.D2_NumeroOrdre = Byte(part.ordreAT);
    fiche.D2_CodeOrganisme = organisme;
    fiche.D2_CodeDUCS = part.codeEcrit;
    fiche.D2_Taux = std::get<double>(cle);
    fiche.D2_IntituleDUCS = part.code->TA_Intitule;
    fiche.D2_CaissePourCodeDUCS = rubrique.RU_Caisse;
    fiche.D2_LigneDeclarationAT = part.estTauxAT;
    fiche.D2_DateChangementTaux = part.cotisation.date;
    if (part.indiceAT != sansIndice)
        fiche.D2_EtabCodeDUCS = paie.site.ET_Code;
    if (!edi)
        return fiche;
    fiche.D2_CodeCommune = rubrique.RU_CodeCommunePourCodeDucs;
    fiche.D2_TauxNominal = rubrique.RU_TauxNominalPourCodeDucs;
    if (TObjetDUCS::EstCaisse(organisme))
        fiche.D2_CodeCSC = part.code->TA_Variable.CodeTableLiee.isBlank()
                               ? ShortString<10>("SCS")
                               : part.code->TA_Variable.CodeTableLiee;
    return fiche;
}

void DeclarationDue::add(const PaieDUCS& paie, const F_KES& caisse, const PartDeLigne& part)
{
    const F_RUB& rubrique = part.rubrique;
    const CotisationDue& cotisation = part.cotisation;
    const QString organisme = caisse.KE_DUCS_.CodeOrganisme;
    const bool forfait = isForfait(part.code);
    const CleLigne cle(edi ? TABLE_DonneIndiceCodeDUCS(*part.code) : 0, part.indiceAT, part.ordreAT,
                       codeDucs(part.code->TA_Code),
                       edi ? codeDucs(rubrique.RU_CodeCommunePourCodeDucs) : QString(),
                       edi ? int(rubrique.RU_TauxNominalPourCodeDucs) : 0,
                       forfait ? 0 : arrondiDUCS(cotisation.taux, rattachement.EC_PDUCS_.Taux));
    const auto [at, isNew] = lignes_.try_emplace(cle);
    LigneDUCS& ligne = at->second;
    F_DUCS2& fiche = ligne.fiche;
    if (isNew)
        fiche = newLigne(paie, organisme, part, cle);
    ligne.rubriques.insert(rubrique.RU_Rubrique);
    ligne.bulletins.emplace(paie.salarie.SA_No_Salarie, cotisation.bulletin);
    ligne.couvre({std::min(cotisation.debut, cotisation.date), cotisation.date});
    if (isBefore(cotisation.date, fiche.D2_DateChangementTaux))
        fiche.D2_DateChangementTaux = cotisation.date;

    total += cotisation.montant;
    const DayNumber mois = DonneDebutDeMois(cotisation.date);
    premierMois = premierMois == 0 ? mois : std::min(premierMois, mois);
    if (cotisation.payeLe != 0)
        ++joursDePaie_[mois][cotisation.payeLe];
    countEmployee(paie, organisme);
    if (fiche.D2_LigneDeclarationAT) {
        ligne.baseAT += cotisation.base;
        ligne.montantAT += cotisation.montant;
        return;
    }
    // Of these funds, a flat line's base is the amount of each employee, when they have the same. A
    // reduction isn't a price by head.
    if (!forfait || !TObjetDUCS::EstCaisse(organisme))
        fiche.D2_BaseDUCS2 += cotisation.base;
    else if (isNew)
        fiche.D2_BaseDUCS2 = std::max(cotisation.montant, 0.0);
    else if (enCentimes(fiche.D2_BaseDUCS2) != enCentimes(cotisation.montant))
        fiche.D2_BaseDUCS2 = 0;
    fiche.D2_Montant += cotisation.montant;
    std::set<int>& assures = assures_[cle];
    assures.insert(paie.salarie.SA_No_Salarie);
    fiche.D2_NbAssures = int(assures.size());
}

void DeclarationDue::countEmployee(const PaieDUCS& paie, const QString& organisme)
{
    if (!salaries_.insert(paie.salarie.SA_No_Salarie).second)
        return;
    enum { Apprenti, Ouvrier, Employe, Cadre, AgentDeMaitrise };
    const DayNumber fin = PeriodeDUCS(partie.entete).fin;
    const F_RENSSAL sejour = sejourDu(paie.fiche, fin);
    const int categorie = sejour.FP_DUCS_CategorieEffectifs;
    const bool present = estPresent(sejour.FP_Societe_, fin);
    const bool counted =
        present && (!rattachement.EC_PDUCS_.ExclureApprenti || categorie != Apprenti);
    const bool woman = paie.salarie.SA_Civilite != 0;
    auto& whole = partie.entete.D1_Effectifs_;
    if (counted) {
        ++(woman ? whole.Femmes : whole.Hommes);
        ++whole.Total;
    }
    if (categorie == Apprenti)
        ++whole.Apprentis;
    else if (categorie == Ouvrier)
        ++whole.Ouvriers;
    else if (categorie == Employe || categorie == AgentDeMaitrise)
        ++whole.ETAM;
    else if (categorie == Cadre)
        ++whole.Cadres;
    ++whole.NbAssures;

    if (counted && TObjetDUCS::EstASSEDIC(organisme) &&
        paie.site.ET_Code != partie.entete.ET_Etablissement) {
        F_DUCS1EFF& place = effectifs[paie.site.ET_Code];
        place.D1E_Etablissement = paie.site.ET_Code;
        ++(woman ? place.D1E_Effectifs_Femmes : place.D1E_Effectifs_Hommes);
    }
}

} // namespace ravo
