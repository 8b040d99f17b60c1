#include "core/payroll/employees/situation_change.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/runtime/dates.h"

namespace ravo {

SuiviSituation::SuiviSituation(FileOwner& owner, const F_RENSSAL& ancienne,
                               const F_RENSSAL& nouvelle, const ValeursSalaire& anciennesValeurs,
                               const Class_CumulSalarie* cumuls, bool valeursSaisies)
    : detectes(HST_DetecteChangements(ancienne, nouvelle, true, valeursSaisies ? cumuls : nullptr)),
      types(detectes), owner_(owner), ancienne_(ancienne), nouvelle_(nouvelle),
      anciennesValeurs_(anciennesValeurs), cumuls_(cumuls)
{
    if (detectes.none())
        return;
    if (misEnSommeilOuReveille())
        activite = nouvelle.FP_Etab_.MiseEnSommeil ? Activite::Interrompue : Activite::Reprise;
    proposeMotif();
    calculeDates();
    proposeActivite();
    aDeclarer = !motif.isEmpty() || misEnSommeilOuReveille();
    sansDeclaration = !aDeclarer && parametresPaie().PP_HistoriquesNon.isEmpty();
}

bool SuiviSituation::aConfirmer() const
{
    return aDeclarer || (sansDeclaration && parametresPaie().PP_HistoriquesAuto.isEmpty());
}

bool SuiviSituation::misEnSommeilOuReveille() const
{
    return ancienne_.FP_Etab_.MiseEnSommeil != nouvelle_.FP_Etab_.MiseEnSommeil;
}

bool SuiviSituation::dateImposee() const
{
    return natures_ & (MotifChangement::Entree | MotifChangement::Sortie);
}

bool SuiviSituation::activiteModifiable() const
{
    const bool unchanged =
        ancienne_.FP_AutresDADSU_.MotifChangSit == nouvelle_.FP_AutresDADSU_.MotifChangSit &&
        ancienne_.FP_PortabiliteCouverture == nouvelle_.FP_PortabiliteCouverture &&
        ancienne_.FP_EtatPaieComplementaire == nouvelle_.FP_EtatPaieComplementaire;
    return !unchanged && aDeclarer && !motif.isEmpty();
}

bool SuiviSituation::coupeLeBulletin() const
{
    const auto& paie = nouvelle_.FP_Salaire_;
    return detectes[TypeHistorique::Salaire] && paie.DebutPeriodePaie != 0 &&
           dateEffet >= paie.DebutPeriodePaie && dateEffet < paie.FinPeriodePaie;
}

void SuiviSituation::proposeMotif()
{
    const MotifChangement propose = HST_CodeChangementEmploye(
        owner_, {ancienne_, nouvelle_, dateChangement, cumuls_, anciennesValeurs_.HoraireBase});
    motif = propose.code;
    natures_ = propose.natures;
}

void SuiviSituation::proposeActivite()
{
    const Byte complementaire = nouvelle_.FP_EtatPaieComplementaire;
    if (complementaire != ancienne_.FP_EtatPaieComplementaire) {
        if (complementaire == EtatComplementaire::Aucun)
            activite = Activite::Interrompue;
        else if (complementaire == EtatComplementaire::EnCours &&
                 !nouvelle_.FP_PortabiliteCouverture)
            activite = Activite::Reprise;
    }
    if (ancienne_.FP_Societe_.DateDepart != nouvelle_.FP_Societe_.DateDepart ||
        ancienne_.FP_Societe_.MotifDepart != nouvelle_.FP_Societe_.MotifDepart)
        activite = Activite::Interrompue;
}

void SuiviSituation::calculeDates()
{
    const auto& presence = nouvelle_.FP_Societe_;
    const auto& paie = nouvelle_.FP_Salaire_;
    if (!effetSaisi_) {
        const DayNumber lendemain = changementSaisi_ ? dateChangement.get()
                                    : natures_ & MotifChangement::Entree
                                        ? presence.DateDEmbauche.get()
                                    : natures_ & MotifChangement::Sortie ? presence.DateDepart.get()
                                                                         : DayNumber();
        dateEffet = lendemain != 0 ? addDays(lendemain, -1) : HST_DonneDateEffet(ancienne_);
    }
    if (changementSaisi_)
        return;
    if (activite == Activite::Interrompue && paie.DateDeCloture != 0)
        dateChangement = paie.DateDeCloture;
    else if (dateEffet == 0 || dateEffet == DateSansFin)
        dateChangement = addDays(HST_DonneDateEffet(nouvelle_), 1);
    else
        dateChangement =
            paie.DebutPeriodePaie != 0 ? paie.DebutPeriodePaie.get() : addDays(dateEffet, 1);
}

void SuiviSituation::declare(bool declaration)
{
    aDeclarer = declaration;
    sansDeclaration = !declaration;
    if (declaration)
        proposeMotif();
    else
        motif.clear();
}

void SuiviSituation::fixeDateChangement(DayNumber date)
{
    dateChangement = date;
    changementSaisi_ = true;
    calculeDates();
}

void SuiviSituation::fixeDateEffet(DayNumber date)
{
    dateEffet = date;
    effetSaisi_ = true;
    calculeDates();
}

void SuiviSituation::fixeActivite(Byte valeur)
{
    activite = valeur;
    calculeDates();
}

void SuiviSituation::abandonne()
{
    aDeclarer = sansDeclaration = false;
}

bool SuiviSituation::enregistre(F_RENSSAL& fiche) const
{
    if (!aDeclarer && !sansDeclaration)
        return true;

    F_RENSSAL declaree = nouvelle_;
    if (aDeclarer && !motif.isEmpty()) {
        declaree.FP_InfosDADSUBTP_.Activite = activite;
        declaree.FP_AutresDADSU_DateChangSit = dateChangement;
    }
    if (misEnSommeilOuReveille())
        fiche.FP_AutresDADSU_.MotifChangSit = declaree.FP_AutresDADSU_.MotifChangSit = motif;

    DescriptionChangement description{
        .types = types, .date = dateEffet, .salaire = anciennesValeurs_};
    for (std::size_t line = 0; line < commentaires.size(); ++line)
        description.commentaires[line] = commentaires[line].text();
    const ChangementSituation motifs{ancienne_, declaree, dateChangement, cumuls_,
                                     anciennesValeurs_.HoraireBase};
    return HST_EnregistreChangements(owner_, ancienne_, description, aDeclarer ? &motifs : nullptr);
}

} // namespace ravo
