// The date fields of the employee record, and the questions that go with them.
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/told_stay.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/field_numbers.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {
namespace {

constexpr int boxDefaultingToNo = 4951;
constexpr int messageReporterDepart = 130;
constexpr int messageRecalculerAnciennete = 911;

RegleDate ruleOf(F_RENSSAL& fiche, const FieldCall& call)
{
    return regleDeDate(fiche, *reinterpret_cast<Day*>(call.field.donnee.bytes().data()));
}

} // namespace

Answer FicheSalarie::enterDate(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    const RegleDate regle = ruleOf(personnel_, call);
    if (!dateInOrder(regle.check(typedDate(call))))
        return Answer::No;

    const bool asks =
        regle.anciennete && !creating() && regle.date != &personnel_.FP_InfosDADSU_.DateEntreeProf;
    const bool recalcule =
        !asks || MAIN_AfficheMessage(Boite::Question, messageRecalculerAnciennete) == Reponse::Oui;
    putDebut(regle, typedDate(call));
    if (recalcule)
        regle.recomputeAnciennete();
    return Answer::YesRedisplay;
}

// The end that goes with a mistyped start comes back when that one is put right.
void FicheSalarie::putDebut(const RegleDate& regle, DayNumber jour)
{
    const auto* fiche = reinterpret_cast<const Byte*>(&personnel_);
    const int key = -1 - int(reinterpret_cast<const Byte*>(regle.date) - fiche);
    if (const Day* fin = regle.finSeule(); fin && *fin == 0)
        rends(key);
    retires_.erase(key);
    retire(key, [&] { regle.putDebut(jour); });
}

Answer FicheSalarie::enterEmbauche(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    if (revientAvantSonSolde(personnel_, typedDate(call)) ||
        (personnel_.FP_Societe_.DateDepart == 0 && revientSansEtreParti(lue_, typedDate(call)))) {
        MAIN_AfficheMessage(Boite::Information, RefusSalarie::RetourAvantSolde);
        return Answer::No;
    }
    if (const double jours = saisie_.congesDeSonDepart(typedDate(call));
        jours != 0 &&
        MAIN_AfficheBoite(boxDefaultingToNo, programText(u"SALRET").arg(formatAmount(jours))) !=
            Reponse::Oui)
        return Answer::No;
    // In another stay, the other dates are his to give.
    const bool returns = HST_EstRetour(personnel_, typedDate(call));
    constexpr bool gardeSesConges = true;
    saisie_.changeEmbauche(typedDate(call), gardeSesConges);
    if (embaucheSortDeLaPaie(lue_, personnel_))
        MAIN_AfficheBoite(Boite::Information, programText(u"SALSOR").arg(duMoisDePaie()));
    else if (returns)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::VerifierLesDates);
    return Answer::YesRedisplay;
}

Answer FicheSalarie::enterDepart(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    const DayNumber depart = typedDate(call);
    if (!dateInOrder(regleDeDate(personnel_, personnel_.FP_Societe_.DateDepart).check(depart)))
        return Answer::No;
    saisie_.changeDepart(depart);
    const bool reporte =
        depart != 0 && !departReporte(personnel_) &&
        MAIN_AfficheMessage(Boite::Question, messageReporterDepart) == Reponse::Oui;
    if (reporte && !carryDateDeDepart(personnel_))
        MAIN_AfficheMessage(Boite::Information, MessageStandard::VerifierLesDates);
    // A former contract that goes to his histories has no payslip of its own yet.
    if (sejourDit(lue_, personnel_, true) != SejourDit::Passe && attendUnComplementaire(personnel_))
        proposeSonComplementaire();
    return Answer::YesRedisplay;
}

void FicheSalarie::proposeSonComplementaire()
{
    if (MAIN_AfficheMessage(Boite::Question, MessageStandard::DepartDejaPaye) == Reponse::Oui)
        personnel_.FP_EtatPaieComplementaire = etatComplementairePour(personnel_);
}

void FicheSalarie::declareDates()
{
    const auto date = [this](const FieldKey& champ, const FieldHandler& valide) {
        onField(champ, [this, valide](FieldCall& call) {
            if (call.validating())
                return valide(call);
            // While a complementary payslip is due, his dates are those of its calculation. But the
            // departure that it pays may have been mistyped.
            const RegleDate regle = ruleOf(personnel_, call);
            const bool isDepart = regle.date == &personnel_.FP_Societe_.DateDepart;
            const bool open = (isDepart || !attendSonComplementaire(lue_)) && regle.ouverte();
            return open ? Answer::Yes : Answer::Disabled;
        });
    };
    const auto ordinaire = [this](FieldCall& call) { return enterDate(call); };
    date(ChampFiche::DateDeCarriere, ordinaire);
    onValidate(ChampFiche::DateLibre, ordinaire);

    date(personnel_.FP_Societe_.DateDEmbauche,
         [this](FieldCall& call) { return enterEmbauche(call); });
    date(personnel_.FP_Societe_.DateDepart, [this](FieldCall& call) { return enterDepart(call); });
}

// They are kept in months, and also shown in years.
void FicheSalarie::declareAnciennetes()
{
    constexpr int groupeAnnees = 205;
    constexpr int premierChampAnnees = 20;
    bindGroup(groupeAnnees, [this, &p = personnel_](int numero) {
        const std::array<float, 4> mois{p.FP_Conges_.AncienneteSociete, p.FP_Conges_.AncienneteEtab,
                                        p.FP_Conges_.AnciennetePoste,
                                        p.FP_InfosDADSU_.AncienneteProf};
        const int rang = numero - premierChampAnnees;
        return ValueRef(annees_.at(rang) = mois.at(rang) / 12);
    });
}

} // namespace ravo
