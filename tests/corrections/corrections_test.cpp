// A mistake that is corrected equals a mistake that was never made: two copies of a company play
// the same months, and in one of them the user also makes mistakes and puts them right. At the end
// both hold the same. A new kind of correction is a line of the table below.
#include "corrected_company.h"

#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/dates.h"

#include <random>

namespace ravo::test {
namespace {

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

// --- Kinds of correction

// Another value in a field of the personnel record, then the former one.
using Champ = std::function<ValueRef(SaisieSalarie&)>;
template <typename Value>
Correction field(const char* name, const char* employee, Champ champ, Value wrong,
                 bool acrossAClosing = false)
{
    const auto former = std::make_shared<ValueCopy>();
    return {name,
            [=] {
                editEmployee(employee, [&](SaisieSalarie& saisie) {
                    const ValueRef value = champ(saisie);
                    *former = ValueCopy(value);
                    if constexpr (std::is_arithmetic_v<Value>)
                        value.setNumber(wrong);
                    else
                        value.setText(QString(wrong));
                });
            },
            [=] {
                editEmployee(employee,
                             [&](SaisieSalarie& saisie) { former->storeInto(champ(saisie)); });
            },
            acrossAClosing};
}
#define CHAMP(name) [](SaisieSalarie& saisie) { return ValueRef(saisie.fiche.name); }

// Two states of something that a function sets.
template <typename State>
Correction state(const char* name, std::function<void(State)> set, State wrong, State right,
                 bool acrossAClosing = false)
{
    return {name, [=] { set(wrong); }, [=] { set(right); }, acrossAClosing};
}

// The former operand comes back as it was: none, or the one that was typed before.
Correction typedOn(const char* name, const char* employee, int item, Element element, double wrong)
{
    const auto former = std::make_shared<Operand>();
    return {name,
            [=] {
                enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                    const F_RUB rubrique = itemOf(item);
                    *former = bulletin.ligne(rubrique).operande(element);
                    bulletin.saisit(rubrique, element, Operand::ofValue(wrong, Operand::Entered));
                });
            },
            [=] {
                enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                    bulletin.saisit(itemOf(item), element, *former);
                });
            }};
}

Correction presence(const char* name, const char* employee, int item, bool right)
{
    return state<bool>(
        name,
        [=](bool there) {
            enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                const F_RUB rubrique = itemOf(item);
                if (!there)
                    return bulletin.retireRubrique(rubrique);
                EXPECT_TRUE(bulletin.ajouteRubrique(rubrique));
            });
        },
        !right, right);
}

// A field of a parameter, then the former one.
template <DictionaryRecord R>
Correction parameter(const char* name, std::function<bool(const R&)> isIt,
                     std::function<ValueRef(R&)> champ, double wrong)
{
    const auto former = std::make_shared<ValueCopy>();
    return {name,
            [=] {
                editRecord<R>(isIt, [&](R& record) {
                    *former = ValueCopy(champ(record));
                    champ(record).operand() ? champ(record).operand()->setValue(wrong)
                                            : void(champ(record).setNumber(wrong));
                });
            },
            [=] { editRecord<R>(isIt, [&](R& record) { former->storeInto(champ(record)); }); }};
}

void onTime(const char* employee, const TravailDeTemps& work)
{
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), employee)));
    LotDeTemps lot(owner);
    EXPECT_EQ(lot.traite(work), IssueTemps::Fait) << lot.anomalies().join(' ').toStdString();
    lot.valide();
}

Correction absence(const char* name, const char* employee, const char* nature, Periode jours,
                   double nombre)
{
    const auto known = std::make_shared<F_GHRSAL>();
    return {name,
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    F_GHRSAL evenement;
                    evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
                    evenement.NE_CodeNature = nature;
                    evenement.EV_PeriodeDebut = jours.debut;
                    evenement.EV_PeriodeFin = evenement.EV_DateValidite = jours.fin;
                    evenement.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
                    return creeEvenementSaisi(contexte, evenement, false);
                });
                for (const F_GHRSAL& each : records(openFile<F_GHRSAL>(), 5))
                    *known = each; // the highest identifier
            },
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    F_GHRSAL lu = *known;
                    const auto evenements = openFile<F_GHRSAL>();
                    if (hasRecord(readRecord(evenements, lu.NoEnreg)))
                        lu = *evenements;
                    return annuleEvenement(contexte, lu);
                });
            }};
}

Correction stoppage(const char* name, const char* employee, Periode jours)
{
    const auto arret = std::make_shared<F_ArretDeTravail>();
    return {name,
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    arret->SA_NumeroSal = contexte.salarie->SA_No_Salarie;
                    arret->NE_CodeNature = "0110";
                    arret->ARR_DateDeDebut = jours.debut;
                    arret->ARR_DateDeFin = jours.fin;
                    return enregistreArret(contexte, *arret, {});
                });
            },
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    const auto arrets = openFile<F_ArretDeTravail>();
                    for (const F_ArretDeTravail& each : records(arrets, 1)) {
                        if (each.IdArretDeTravail == arret->IdArretDeTravail)
                            return supprimeArret(contexte, F_ArretDeTravail(each));
                    }
                    return false;
                });
            }};
}

Correction loan(const char* name, const char* employee)
{
    const auto pret = std::make_shared<F_PRET>();
    return {name,
            [=] {
                *pret = {};
                pret->SA_Matricule = employee;
                pret->TG_TypeDePret = "AVANCE";
                pret->PR_DateDecision = day(2, 2);
                pret->PR_MontantPret = 600;
                pret->PR_DureePret = 6;
                pret->PR_DatePremierEcheance = day(28, 2);
                compteEcheances(*pret);
                proposeMontantEcheance(*pret);
                EXPECT_TRUE(creePret(*pret));
            },
            [=] {
                const auto prets = openFile<F_PRET>();
                PrepareClePretNumero(*prets, pret->PR_NoPret);
                Transaction transaction;
                EXPECT_TRUE(found(SCHERCHER(prets, 1)) && supprimeDependances(prets) &&
                            written(SDETRUIRE(prets)) && transaction.commit());
            }};
}

void deletes(const char* employee)
{
    TBaseF set;
    ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), employee)));
    set.add<F_RENSSAL>();
    EXPECT_TRUE(SupprimeSalarie(set, *set.file<F_SAL>()));
}

Correction activity(const char* name, int item)
{
    return state<bool>(
        name,
        [=](bool active) {
            const auto isIt = [=](const F_RUB& r) { return r.RU_Rubrique == item; };
            editRecord<F_RUB>(isIt, [=](F_RUB& r) { r.RU_activite = active; });
            if (!active) {
                Transaction transaction;
                EXPECT_TRUE(effaceMontantsDuMois(itemOf(item)) && transaction.commit());
            }
        },
        false, true);
}

Correction inModel(const char* name, int item, int model)
{
    return state<bool>(
        name,
        [=](bool there) {
            const F_RUB rubrique = itemOf(item);
            std::set<int> models = modelesDeLaRubrique(rubrique);
            there ? void(models.insert(model)) : void(models.erase(model));
            Transaction transaction;
            EXPECT_TRUE(placeRubriqueDansModeles(rubrique, models, true) && transaction.commit());
        },
        false, true);
}

const std::vector<Correction>& corrections()
{
    static const std::vector<Correction> all{
        field("the post", "0009", CHAMP(PCC_Poste), "ATELIER"),
        {"somebody hired by mistake", [] { EXPECT_TRUE(hireClerk("0099")); },
         [] { deletes("0099"); }},
        {"somebody deleted and hired again", [] { deletes("0021"); },
         [] { EXPECT_TRUE(hireClerk("0021")); }},
        field("the way he is paid", "0009", CHAMP(FP_Salaire_.ModeDePayement), 1),
        typedOn("an amount typed on an item", "0009", 310, Element::MontantSalarial, 3000),
        presence("an item that was not to be added", "0009", 8100, false),
        presence("an item that was not to be taken off", "0009", 2100, true),
        stoppage("a stoppage of somebody else", "0009", {day(16, 2), day(20, 2)}),
        loan("a loan of somebody else", "0009"),
        absence("an absence of somebody else", "0009", "0100", {day(9, 2), day(10, 2)}, 14),
        activity("an item deactivated", 4200),
        inModel("an item taken out of a model", 6200, ModeleNonCadre),
        parameter<F_ETA>(
            "the accident rate", [](const F_ETA& e) { return e.ET_Code == "   1"; },
            [](F_ETA& e) { return ValueRef(e.ET_.AT_[0].Taux); }, 9),
        parameter<F_RUB>(
            "the rate of a contribution", [](const F_RUB& r) { return r.RU_Rubrique == 4200; },
            [](F_RUB& r) { return ValueRef(r.RU_Elements_.TauxPat); }, 50),
    };
    return all;
}

const Everything& withoutMistakes()
{
    static const Everything content = [] {
        CorrectedCompany company;
        company.play({});
        return company.everything();
    }();
    return content;
}

void expectNoTrace(const std::vector<const Correction*>& made)
{
    QStringList names;
    for (const Correction* each : made)
        names << each->name;
    SCOPED_TRACE(names.join(", then ").toStdString());
    CorrectedCompany company;
    company.play(made);
    const QString trace = company.everything().differencesFrom(withoutMistakes());
    EXPECT_TRUE(trace.isEmpty()) << trace.toStdString();
}

TEST(Corrections, LeaveNoTrace)
{
    for (const Correction& each : corrections())
        expectNoTrace({&each});
}

} // namespace
} // namespace ravo::test
