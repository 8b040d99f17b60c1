// What a record has when nobody chose: of SaisieSalarie.
#include "core/payroll/staff/employee_edit.h"

#include "core/database/audit/audit_trail.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"

namespace ravo {

void SaisieSalarie::proposeUsages(const QString& etablissement)
{
    if (!creation_)
        return;
    const UsagesDesCollegues usages = usagesDesCollegues(etablissement);
    const auto propose = [](Byte& valeur, Byte& proposee, Byte sienne) {
        if (valeur == proposee)
            valeur = proposee = sienne;
    };
    propose(fiche.FP_CodeCaisseDeCongesPayes, propose_.usages.caisseDeConges,
            usages.caisseDeConges);
    propose(fiche.FP_AlsaceMoselle, propose_.usages.alsaceMoselle, usages.alsaceMoselle);
}

void SaisieSalarie::proposeExercice(const Operand& horaire)
{
    ContexteEvaluation contexte(owner_);
    proposeExerciceDuTravail(contexte, fiche, CALCCST_CalculUneConstante(contexte, horaire));
}

void SaisieSalarie::suisSonHoraireHebdomadaire()
{
    const Operand& semaine = valeurs.salaire.HoraireHebdo;
    Operand& mois = valeurs.salaire.HoraireBase;
    if (semaine.isCode() || semaine == valeursLues.salaire.HoraireHebdo || semaine.value() <= 0 ||
        semaine.value() >= Loi::heuresParSemaine || mois.isEntered())
        return;
    const bool isReference = valeurs.horaireReference == mois;
    mois = Operand::ofValue(
        ArrondiDecimales(2, semaine.value() * Loi::heuresParMois / Loi::heuresParSemaine));
    if (isReference)
        valeurs.horaireReference = mois;
    proposeExercice(mois);
}

void SaisieSalarie::proposeTitulaire()
{
    if (creation_)
        SAL_G_CompleteLibelleCompte(fiche, propose_.titulaire);
}

void SaisieSalarie::proposeNature()
{
    auto& nature = fiche.FP_Contrat_.Nature;
    const bool isChosen = fiche.FP_Salaire_.BulletinModele != lue.FP_Salaire_.BulletinModele;
    if (nature.isBlank() || nature.text() == natureProposee_) {
        nature.clear();
        nature = natureProposee_ = creation_  ? natureDuContrat(fiche)
                                   : isChosen ? natureDuModele(fiche)
                                              : QString();
    }
    proposeCaisseDeConges();
}

// An officer has no leave that a fund could pay. Whoever turns out to be none has his colleagues',
// as has whoever is back: they may have joined it while he was away.
void SaisieSalarie::proposeCaisseDeConges()
{
    Byte& caisse = fiche.FP_CodeCaisseDeCongesPayes;
    Byte& proposee = propose_.usages.caisseDeConges;
    const Byte avant = lue.FP_CodeCaisseDeCongesPayes;
    const bool isOfficer = estMandataire(fiche), wasOfficer = estMandataire(lue);
    const bool isBack =
        avant == 0 && lue.FP_Societe_.DateDepart != 0 && fiche.FP_Societe_.DateDepart == 0;
    if (caisse != proposee || (isOfficer == wasOfficer && !isBack && caisse == avant))
        return;
    caisse = proposee = isOfficer ? Byte(0)
                        : wasOfficer || isBack
                            ? usagesDesCollegues(fiche.FP_Etab_.Code).caisseDeConges
                            : avant;
}

// The returns to the funds count him there, until another is typed.
void SaisieSalarie::proposeCategorieDEffectif()
{
    constexpr Byte employe = 2;
    const auto given = [](const F_RENSSAL& f) {
        return categorieDEffectif(f).value_or(Byte(employe));
    };
    Byte& categorie = fiche.FP_DUCS_CategorieEffectifs;
    const Byte avant = categorieProposee_.value_or(given(lue));
    categorieProposee_ = given(fiche);
    if (categorie == avant)
        categorie = *categorieProposee_;
}

void SaisieSalarie::proposeStatuts()
{
    const auto statutsDuType = [](int type) {
        F_ORG statuts;
        setTypeDeCategorie(statuts, type);
        // The register of staff prints it: « Autre statut » would say nothing of a technician.
        if (type == TypeCategorie::Intermediaire)
            statuts.OR_StatutProf = "02";
        return statuts;
    };
    const F_ORG avant = statutsDuType(statutsProposes_ ? *statutsProposes_ : typeDeCategorie(lue));
    statutsProposes_ = typeDeCategorie(fiche);
    const F_ORG apres = statutsDuType(*statutsProposes_);
    const auto follow = [&](auto& statut, auto F_ORG::*given) {
        if (statut == avant.*given)
            statut = apres.*given;
    };
    follow(fiche.FP_CategorielConvention, &F_ORG::OR_CategorielConvention);
    follow(fiche.FP_InfosDADSU_.StatutCategoriel, &F_ORG::OR_StatutCategoriel);
    follow(fiche.FP_InfosDADSU_.StatutProf, &F_ORG::OR_StatutProf);
    follow(fiche.FP_DAS_.CategProfessionnelle, &F_ORG::OR_Nature);
}

// The days that he has earned are typed as a payslip shows them, in hundredths. Those of whole and
// of incomplete months alone are known better.
void SaisieSalarie::completeConges()
{
    constexpr double halfAHundredth = 0.005 + 1e-9;
    Real& acquis = fiche.FP_Conges_.AcquisEnCours;
    if (acquis == lue.FP_Conges_.AcquisEnCours || acquis == 0)
        return;
    ContexteEvaluation contexte(owner_);
    const Operand parMois = Operand::ofCode(u"CONGE1");
    if (!contexte.donnees->BSEL_D_LitConstante(parMois.code()))
        return;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const DayNumber fin =
        fiche.FP_Salaire_.EtaPaie == EtatPaie::Cloture ? mois.fin : addDays(mois.debut, -1);
    const DayNumber debut = std::max(
        debutDuContrat(fiche), debutAnneeConges(contexte.donnees->moisClotureConges(fiche), fin));
    const double exacts = CALCCST_CalculUneConstante(contexte, parMois) * moisDe({{debut, fin}});
    if (std::abs(acquis - exacts) <= halfAHundredth)
        acquis = exacts;
}

void SaisieSalarie::completeFiche()
{
    // A certificate that told of another departure is to be sent again. While he is back, it is
    // that of his former stay.
    const auto& presence = fiche.FP_Societe_;
    const auto& avant = lue.FP_Societe_;
    const bool comesBack = presence.DateDepart == 0 && HST_EstRetour(lue, presence.DateDEmbauche);
    if (lue.FP_AEDTransmise && !comesBack &&
        (presence.DateDepart != avant.DateDepart || presence.MotifDepart != avant.MotifDepart))
        fiche.FP_AEDTransmise = 0;
    fiche.FP_Etab_.LieuDifferent = fiche.FP_Etab_.AL_ != TAdresseCourte();
    // Whoever takes another name by a marriage was born with the former one. A divorce may give the
    // name of birth back.
    enum { Celibataire, Marie };
    auto& identite = fiche.FP_Identite_;
    if (!creation_ && lue.FP_Famille_.Situation == Celibataire &&
        fiche.FP_Famille_.Situation == Marie && identite.Nom != lue.FP_Identite_.Nom &&
        identite.NomJeuneFille.isBlank())
        identite.NomJeuneFille = lue.FP_Identite_.Nom;
    // The register of staff names his nationality. Whoever was born abroad has the one that is
    // typed.
    constexpr auto abroad = "99";
    if (creation_ && fiche.FP_.Nation == 0 && fiche.FP_Secu_.Numero.text().mid(5, 2) != abroad)
        fiche.FP_.Nation = nationaliteLocale();
    fiche.FP_Secu_.Numero = trimmedRight(fiche.FP_Secu_.Numero.text());
    // It is that of the contract, until it is typed apart.
    const Operand& salaire = valeurs.salaire.SalaireBase;
    Operand& moyen = fiche.FP_InfosDADSU_.SalaireMoyen;
    if ((creation_ || salaire.isEntered()) && moyen == lue.FP_InfosDADSU_.SalaireMoyen) {
        moyen = salaire;
        moyen.flags &= ~Operand::Entered;
    }
    // A monthly salary that goes with its type stays here, for whoever chose the type by mistake.
    const auto isMonthly = [](const F_RENSSAL& record) {
        return cumulDuSalaire(record.FP_Salaire_.Type) == Cumul::SalaireMensuel;
    };
    if (!creation_ && isMonthly(lue) && !isMonthly(fiche))
        moyen = valeursLues.salaire.SalaireBase;
}

} // namespace ravo
