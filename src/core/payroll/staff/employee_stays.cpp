// His hire and his departure, and which of his stays they are about.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/amendments.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/told_stay.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

void SaisieSalarie::changeEmbauche(DayNumber date, bool gardeSesConges)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool wasLeaver = depart != 0;
    const bool neverLeft =
        (depart == 0 || !isBefore(depart, date)) && revientSansEtreParti(lue, date);
    std::optional<RefusSalarie::Motif> retour;
    if (neverLeft || revientAvantSonSolde(fiche, date))
        retour = RefusSalarie::RetourAvantSolde;
    else if (!gardeSesConges && congesDeSonDepart(date) != 0)
        retour = RefusSalarie::CongesDuDepart;
    // A record may have been saved before its hiring date was known.
    const auto& presence = fiche.FP_Societe_;
    if (presence.DateDEmbauche == 0 && (creation_ || presence.DateAnciennete == 0)) {
        const ShortString<10>& duModele = lue.FP_Etab_.TypeDEntree;
        fiche.FP_Etab_.TypeDEntree = duModele.isBlank() ? entreeParEmbauche : duModele.text();
    }
    putDateDEmbauche(owner_, fiche, lue, date);
    // Another date of the same return changes nothing: his departure is no longer on the record.
    if (wasLeaver || neverLeft || fiche.FP_Societe_.DateDepart != 0)
        retour_ = retour;
    proposeCaisseDeConges();
}

double SaisieSalarie::congesDeSonDepart(DayNumber embauche)
{
    return congesDUnDepartTardif(fiche, Get_PCumulSalarie(set_), embauche);
}

void SaisieSalarie::changeDepart(DayNumber date)
{
    departDit_ = true;
    putDateDeDepart(owner_, fiche, lue, date);
    proposeCaisseDeConges();
}

std::optional<RefusSalarie::Motif> SaisieSalarie::situeSonSejour()
{
    const SejourDit sejour = sejourDit(lue, fiche, departDit_);
    sejourPasse_ = sejour == SejourDit::Passe;
    switch (sejour) {
    case SejourDit::Sien:
        return std::nullopt;
    case SejourDit::Ancien:
    case SejourDit::Passe:
        finitSonAncienContrat();
        return std::nullopt;
    case SejourDit::SansFin:
        return RefusSalarie::ContratSansDepart;
    case SejourDit::Remplace:
        return RefusSalarie::ContratRemplace;
    case SejourDit::Partage:
        return RefusSalarie::ContratsReunis;
    }
    return std::nullopt;
}

bool SaisieSalarie::proposeSonTerme()
{
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (fiche.FP_Societe_.DateDepart != 0 || fin == 0 || isBefore(fin, mois.debut) ||
        isBefore(mois.fin, fin) || !isFixedTerm(fiche))
        return false;
    changeDepart(fin);
    proposeFinDeContrat();
    return true;
}

void SaisieSalarie::proposeFinDeContrat()
{
    const auto codes = openFile<F_TAB>();
    if (fiche.FP_Societe_.MotifDepart.isBlank() &&
        TABLE_ChercheCode(codes, TypeTable::MotifDepart,
                          codeDeTableComplet(TypeTable::MotifDepart, "FIN")))
        putMotifDeDepart(fiche, codes->TA_Code);
}

// One that his present contract follows has ended, whatever else was told of it. With an end, it
// was no permanent one.
void SaisieSalarie::finitSonAncienContrat()
{
    const auto codes = openFile<F_TAB>();
    const bool hasEnd = fiche.FP_Contrat_.DateFint != lue.FP_Contrat_.DateFint;
    changeDepart(finDite(lue, fiche));
    proposeFinDeContrat();
    auto& nature = fiche.FP_Contrat_.Nature;
    if (hasEnd && nature == lue.FP_Contrat_.Nature && !isFixedTerm(fiche) &&
        TABLE_ChercheCode(codes, TypeTable::NatureContrat,
                          codeDeTableComplet(TypeTable::NatureContrat, "CDD")))
        nature = codes->TA_Code;
}

// Whoever doesn't tell its salary has not told that it was today's.
void SaisieSalarie::annonceLeSejourPasse()
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    aSavoir_ << programText(u"SAISEJ").arg(FormateDate(embauche),
                                           FormateDate(fiche.FP_Societe_.DateDepart));
    const auto salaireDe = [this](ValeursDuContrat& contrat) -> Operand& {
        return *contrat.operande(cumulDuSalaire(fiche.FP_Salaire_.Type));
    };
    if (fiche.FP_Salaire_.Type != lue.FP_Salaire_.Type ||
        salaireDe(valeurs) != salaireDe(valeursLues))
        return;
    F_RENSSAL alors = lue;
    ValeursDuContrat siennes = valeursLues;
    HST_RestaureALaDate(owner_, alors, addDays(embauche, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &siennes.salaire);
    if (alors.FP_Salaire_.Type == fiche.FP_Salaire_.Type)
        salaireDe(valeurs) = salaireDe(siennes);
    if (!salaireDe(valeurs).isCode())
        aSavoir_ << programText(u"SAISES").arg(formatAmount(salaireDe(valeurs).value()));
}

// All that he was paid was before it. He may also have left, which nobody noted.
void SaisieSalarie::annonceSonEmbaucheReportee()
{
    const DayNumber avant = lue.FP_Societe_.DateDEmbauche;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber cloture = lue.FP_Salaire_.DateDeCloture;
    if (avant != 0 && avant <= cloture && cloture < embauche && !HST_EstRetour(lue, embauche))
        aSavoir_ << programText(u"SAIEMB").arg(FormateDate(avant), FormateDate(embauche));
}

// The amendment that he left with ended before he came back: nobody has agreed on its hours for
// another contract. What is told of these comes first.
void SaisieSalarie::retireSonDernierAvenant()
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    Operand* const salaire = valeurs.operande(cumulDuSalaire(fiche.FP_Salaire_.Type));
    Operand& heures = valeurs.salaire.HoraireBase;
    if (finAvenantLue_ == 0 || finAvenantLue_ >= embauche || !HST_EstRetour(lue, embauche) ||
        !salaire || salaire->isEntered() || heures.isEntered())
        return;
    const auto contrat = Avenants(owner_, lue, valeursLues.salaire).contrat();
    if (!contrat)
        return;
    aSavoir_ << programText(u"SAIAVR").arg(
        FormateDate(finAvenantLue_), formatAmount(contrat->heures), formatAmount(contrat->salaire));
    heures = Operand::ofValue(contrat->heures, Operand::Entered);
    *salaire = Operand::ofValue(ArrondiDecimales(2, contrat->salaire), Operand::Entered);
    proposeExercice(heures);
}

// As if he had been in it once more, and were back.
bool SaisieSalarie::writeSejourPasse()
{
    F_RENSSAL passe = fiche;
    const ValeursSalaire salaire = valeurs.salaire;
    if (!situation_->save(passe))
        return false;
    cancel();
    fiche = lue;
    valeurs = valeursLues;
    Day& appris = fiche.FP_SejourApprisDepuis;
    const DayNumber debut = passe.FP_Societe_.DateDEmbauche;
    appris = appris == 0 ? debut : std::min(appris.get(), debut);
    SuiviSituation retour(owner_, passe, fiche, salaire, &Get_PCumulSalarie(set_));
    F_RENSSAL presente = fiche;
    if (!retour.save(presente))
        return false;
    *stockee_ = fiche;
    return bool(saveSalarie(set_));
}

} // namespace ravo
