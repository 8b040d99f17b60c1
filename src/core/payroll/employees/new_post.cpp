// Since when an employee has the post that an edit gives him.
#include "core/payroll/employees/situation_change.h"
#include "core/runtime/calendar.h"

namespace ravo {

DayNumber SuiviSituation::prisDePoste() const
{
    const auto& avant = ancienne_.FP_Affectation_;
    const auto& apres = nouvelle_.FP_Affectation_;
    // A promotion brings other statuses, and another payslip model.
    const EnsembleHistoriques ofAPost = EnsembleHistoriques()
                                            .set(TypeHistorique::Affectation)
                                            .set(TypeHistorique::Poste)
                                            .set(TypeHistorique::DADSU)
                                            .set(TypeHistorique::Salaire, !changesHisSalary());
    if ((detectes & ~ofAPost).any() || apres.DateEntree == avant.DateEntree)
        return 0;
    const auto lastChange = [this](int type, DayNumber date) {
        return HST_ChercheALaDate(owner_, type, ancienne_, date);
    };
    const DayNumber veille = addDays(avant.DateEntree, -1);
    const bool isAnother =
        apres.EmploiOccupe != avant.EmploiOccupe || nouvelle_.PCC_Poste != ancienne_.PCC_Poste;
    const auto isLater = [&](int type) {
        return apres.DateEntree > lastChange(type, DateSansFin - 1);
    };
    const bool known =
        isAnother
            ? isLater(TypeHistorique::Affectation) && isLater(TypeHistorique::Poste)
            : avant.DateEntree != 0 && lastChange(TypeHistorique::Affectation, veille) == veille;
    return known ? apres.DateEntree.get() : DayNumber(0);
}

DayNumber SuiviSituation::jourDuNouveauPoste(const DescriptionChangement& description) const
{
    const DayNumber entree = ancienne_.FP_Affectation_.DateEntree;
    const DayNumber embauche = nouvelle_.FP_Societe_.DateDEmbauche;
    // Lists complete the posts of everybody: a first code is no other post.
    if (ancienne_.PCC_Poste.isBlank() || nouvelle_.PCC_Poste.isBlank() ||
        ancienne_.PCC_Poste == nouvelle_.PCC_Poste || comesBack() || partChange() ||
        entree != nouvelle_.FP_Affectation_.DateEntree)
        return 0;
    if (description.types[TypeHistorique::Poste])
        return std::max(addDays(description.date, 1), embauche);
    // What is put right takes its day back with it.
    F_RENSSAL avant = ancienne_;
    HST_RestaureALaDate(
        owner_, avant, DayNumber(HST_DebutDesCorrections(ancienne_, nouvelle_) - 1),
        EnsembleHistoriques().set(TypeHistorique::Affectation).set(TypeHistorique::Poste));
    return avant.PCC_Poste == nouvelle_.PCC_Poste ? avant.FP_Affectation_.DateEntree.get()
                                                  : DayNumber(0);
}

} // namespace ravo
