// A mistake that is corrected equals a mistake that was never made: two copies of a company play
// the same months, and in one of them the user also makes mistakes and puts them right. At the end
// both hold the same. A new kind of correction is a line of the table below.
#include "corrected_company.h"

#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/payroll/staff/provident.h"
#include "core/runtime/dates.h"

#include <random>

namespace ravo::test {
namespace {

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

constexpr bool nextMonth = true; // the month is closed in between

// --- Kinds of correction

// Another value in a field of the personnel record, then the former one.
using Champ = std::function<ValueRef(SaisieSalarie&)>;
template <typename Value>
Correction field(const char* name, const char* employee, Champ champ, Value wrong,
                 bool acrossAClosing = false)
{
    const auto former = std::make_shared<ValueCopy>();
    const auto mistake = [=](SaisieSalarie& saisie) {
        if constexpr (std::is_arithmetic_v<Value>)
            champ(saisie).setNumber(wrong);
        else
            champ(saisie).setText(QString(wrong));
    };
    const auto remedy = [=](SaisieSalarie& saisie) { former->storeInto(champ(saisie)); };
    const auto look = [=](SaisieSalarie& saisie) { *former = ValueCopy(champ(saisie)); };
    return {name, [=] { editEmployee(employee, mistake); }, [=] { editEmployee(employee, remedy); },
            acrossAClosing, [=] { lookAtEmployee(employee, look); }};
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
                    bulletin.enter(rubrique, element, Operand::ofValue(wrong, Operand::Entered));
                });
            },
            [=] {
                enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                    bulletin.enter(itemOf(item), element, *former);
                });
            }};
}

Correction departure(const char* name, const char* employee, DayNumber wrong, DayNumber right = 0,
                     bool acrossAClosing = false)
{
    return state<DayNumber>(
        name, [=](DayNumber date) { leaves(employee, date); }, wrong, right, acrossAClosing);
}

Correction hireDate(const char* name, const char* employee, DayNumber wrong, DayNumber right)
{
    return state<DayNumber>(
        name,
        [=](DayNumber date) {
            editEmployee(employee, [=](SaisieSalarie& saisie) { saisie.changeEmbauche(date); });
        },
        wrong, right);
}

Correction pay(const char* name, const char* employee, Operand ValeursSalaire::*value, double wrong)
{
    const auto right = std::make_shared<Operand>();
    const auto type = [=](const Operand& typed) {
        editEmployee(employee, [&](SaisieSalarie& saisie) {
            Operand& valeur = saisie.valeurs.salaire.*value = typed;
            valeur.flags |= Operand::Entered;
        });
    };
    const auto look = [=](SaisieSalarie& saisie) { *right = saisie.valeurs.salaire.*value; };
    return {name, [=] { type(Operand::ofValue(wrong)); }, [=] { type(*right); }, false,
            [=] { lookAtEmployee(employee, look); }};
}

Correction providentContract(const char* name, const char* employee)
{
    const auto his = std::make_shared<F_PREVOYANCESALARIE>();
    const auto change = [=](const std::function<bool(ContratsDuSalarie&, const F_RENSSAL&)>& act) {
        TBaseF set;
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), employee)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Fiche));
        const F_RENSSAL& fiche = *set.add<F_RENSSAL>();
        ContratsDuSalarie contrats(fiche);
        EXPECT_TRUE(act(contrats, fiche) && contrats.PREVOYANCE_ValideContrats(false));
    };
    return {name,
            [=] {
                change([=](ContratsDuSalarie& contrats, const F_RENSSAL& fiche) {
                    *his = contrats.contrats().at(0);
                    return contrats.remove(*his, EffetPrevoyance{HST_DonneDateEffet(fiche)});
                });
            },
            [=] {
                change([=](ContratsDuSalarie& contrats, const F_RENSSAL&) {
                    F_PREVOYANCESALARIE again = *his;
                    again.PS_DateAffiliation = 0; // he does not type it again
                    return contrats.add(again);
                });
            }};
}

Correction typedInCumul(const char* name, const char* employee, int cumul, double wrong)
{
    return {name,
            [=] {
                enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                    EXPECT_TRUE(
                        bulletin.enterOneCumul(cumul, Operand::ofValue(wrong, Operand::Entered)));
                });
            },
            [=] {
                enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                    for (const VariableDePaie& variable : bulletin.variables()) {
                        if (variable.constante.CT_Operande1 == cumul) {
                            EXPECT_TRUE(bulletin.giveBackCumul(variable.constante));
                        }
                    }
                });
            }};
}

Correction endOfPeriod(const char* name, const char* employee, DayNumber wrong)
{
    return state<DayNumber>(
        name,
        [=](DayNumber end) {
            enterPayslip(employee, [=](BulletinEnSaisie& bulletin) { bulletin.entete.fin = end; });
        },
        wrong, day(28, 2));
}

// An advance that is typed, and noted as paid when `paid`.
Correction advance(const char* name, const char* employee, bool paid)
{
    const auto type = [=](double amount) {
        FileOwner owner;
        TBaseF& set = owner.files();
        const auto salaries = set.add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, employee)));
        ASSERT_TRUE(LIRE_SAL(set, salaries->SA_No_Salarie, LireSal::Tout));
        constexpr int numero = NumeroCumul::PremierAcompte;
        Acompte acompte = acompteASaisir(set, numero);
        acompte.ElementAVerser = Operand::ofValue(amount, Operand::Entered);
        EXPECT_TRUE(SAL_L_EcritAcompte(set, numero, acompte));
        EXPECT_TRUE(!paid || payAcompte(set, numero, amount, day(16, 2)));
        EXPECT_TRUE(saveSalarie(set));
    };
    return state<double>(name, type, 200, 0);
}

// A raise of the wrong employee, whose salary is then typed again.
Correction raise(const char* name, const char* employee, double wrong)
{
    Correction raised = pay(name, employee, &ValeursSalaire::SalaireBase, 0);
    raised.mistake = [=] {
        FileOwner owner;
        RegleAugmentation regle;
        regle.tranches[int(GenreSalaire::Mensuel)].montant = Operand::ofValue(wrong);
        AugmentationDesSalaires lot(owner, regle, {.simulation = false});
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), employee)));
        EXPECT_EQ(lot.augmente(GenreSalaire::Mensuel).issue, Augmentation::Augmente);
        EXPECT_TRUE(lot.commit());
    };
    return raised;
}

Correction presence(const char* name, const char* employee, int item, bool right)
{
    return state<bool>(
        name,
        [=](bool there) {
            enterPayslip(employee, [=](BulletinEnSaisie& bulletin) {
                const F_RUB rubrique = itemOf(item);
                if (!there)
                    return bulletin.removeRubrique(rubrique);
                EXPECT_TRUE(bulletin.addRubrique(rubrique));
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

Correction absence(const char* name, const char* employee, const char* nature, Periode jours,
                   double nombre)
{
    const auto known = std::make_shared<F_GHRSAL>();
    return {name,
            [=] {
                isAbsent(employee, nature, jours, nombre);
                for (const F_GHRSAL& each : records(openFile<F_GHRSAL>(), 5))
                    *known = each; // the highest identifier
            },
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    F_GHRSAL lu = *known;
                    const auto evenements = openFile<F_GHRSAL>();
                    if (hasRecord(readRecord(evenements, lu.NoEnreg)))
                        lu = *evenements;
                    return cancelEvenement(contexte, lu);
                });
            }};
}

Correction stoppage(const char* name, const char* employee, Periode jours)
{
    const auto arret = std::make_shared<F_ArretDeTravail>();
    return {name,
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    *arret = {};
                    arret->SA_NumeroSal = contexte.salarie->SA_No_Salarie;
                    arret->NE_CodeNature = "0110";
                    arret->ARR_DateDeDebut = jours.debut;
                    arret->ARR_DateDeFin = jours.fin;
                    return saveArret(contexte, *arret, {});
                });
            },
            [=] {
                onTime(employee, [=](ContexteEvaluation& contexte) {
                    const auto arrets = openFile<F_ArretDeTravail>();
                    for (const F_ArretDeTravail& each : records(arrets, 1)) {
                        if (each.IdArretDeTravail == arret->IdArretDeTravail)
                            return deleteArret(contexte, F_ArretDeTravail(each));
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
                EXPECT_TRUE(createPret(*pret));
            },
            [=] {
                const auto prets = openFile<F_PRET>();
                PrepareClePretNumero(*prets, pret->PR_NoPret);
                Transaction transaction;
                EXPECT_TRUE(found(SCHERCHER(prets, 1)) && deleteDependances(prets) &&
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
                EXPECT_TRUE(clearMonthAmounts(itemOf(item)) && transaction.commit());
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
        departure("a departure on the wrong employee", "0009", day(20, 2)),
        departure("the same, seen after the closing", "0009", day(31, 5), 0, nextMonth),
        departure("a departure put off by a week", "0012", day(24, 3), day(31, 3)),
        field("the reason of a departure", "0012", CHAMP(FP_Societe_.MotifDepart), "11"),
        hireDate("the hire date of an old employee", "0006", JourDepuisDate(2, 10, 2019),
                 JourDepuisDate(2, 9, 2019)),
        hireDate("the hire date of a new one", "0021", day(3, 2), day(1, 2)),
        field("the seniority", "0009", CHAMP(FP_Societe_.DateAnciennete),
              JourDepuisDate(1, 3, 2015)),
        field("the way he came", "0009", CHAMP(FP_Etab_.TypeDEntree), "TR"),
        field("the name", "0009", CHAMP(FP_Identite_.Nom), "GUERRIN"),
        field("the address", "0009", CHAMP(FP_Adr_.Commune), "Ailleurs"),
        field("the family", "0009", CHAMP(FP_Famille_.Situation), 1),
        field("the children", "0009", CHAMP(FP_Famille_.NbEnfants), 2),
        state<const char*>(
            "the establishment",
            [](const char* code) {
                editEmployee("0009", [=](SaisieSalarie& saisie) {
                    const auto etablissement = openFile<F_ETA>();
                    EXPECT_TRUE(ChercheEtablissement(etablissement, code));
                    followEtablissement(saisie.fiche, etablissement);
                    saisie.fiche.FP_Etab_.Code = code;
                });
            },
            "   2", "   1"),
        field("the department", "0009", CHAMP(FP_Affectation_.Departement), "COM"),
        field("the service", "0009", CHAMP(FP_Affectation_.Service), "VENT"),
        field("the job", "0009", CHAMP(FP_Affectation_.EmploiOccupe), "Dessinateur"),
        field("the coefficient", "0009", CHAMP(FP_Affectation_.Coefficient), "190"),
        field("the nature of the contract", "0009", CHAMP(FP_Contrat_.Nature), "02"),
        field("the end of the contract", "0009", CHAMP(FP_Contrat_.DateFint), day(30, 6)),
        field("the professional status", "0009", CHAMP(FP_InfosDADSU_.StatutProf), "01"),
        field("part time", "0009", CHAMP(FP_InfosDADSU_.CaractActivite), 2),
        field("dormant", "0009", CHAMP(FP_Etab_.MiseEnSommeil), 1),
        field("a suspension", "0009", CHAMP(FP_InfosDADSUBTP_.Activite), 1),
        field("the model", "0009", CHAMP(FP_Salaire_.BulletinModele), 2),
        pay("the salary", "0009", &ValeursSalaire::SalaireBase, 2280),
        pay("the hours", "0010", &ValeursSalaire::HoraireBase, 100),
        raise("a raise", "0010", 100),
        providentContract("a provident contract", "0010"),
        field("a complementary payslip", "0004", CHAMP(FP_EtatPaieComplementaire), 1),
        field("the hours of a part-timer", "0010", CHAMP(FP_DadsCRC_.DureeNombre), 80),
        state<Byte>(
            "the type of salary",
            [](Byte type) {
                editEmployee("0009",
                             [=](SaisieSalarie& saisie) { saisie.changeTypeDeSalaire(type); });
            },
            TypeSalaire::Horaire, 0),
        endOfPeriod("the end of a payslip's period", "0009", day(20, 2)),
        endOfPeriod("the same, after its month", "0010", day(10, 3)),
        advance("an advance", "0009", false),
        advance("an advance noted as paid", "0010", true),
        typedInCumul("hours typed, then emptied", "0009", Cumul::HeuresPeriode, 100),
        typedInCumul("days of leave typed, then emptied", "0009", Cumul::CongesAcquis, 9),
        field("the post", "0009", CHAMP(PCC_Poste), "ATELIER"),
        {"somebody hired by mistake", [] { EXPECT_TRUE(hireClerk("0099")); },
         [] { deletes("0099"); }},
        {"somebody deleted and hired again", [] { deletes("0022"); },
         [] { EXPECT_TRUE(hireClerk("0022")); }},
        field("the way he is paid", "0009", CHAMP(FP_Salaire_.ModeDePayement), 1),
        typedOn("an amount typed on an item", "0009", 310, Element::MontantSalarial, 3000),
        presence("an item that was not to be added", "0009", 8100, false),
        presence("an item that was not to be taken off", "0009", 2100, true),
        stoppage("a stoppage of somebody else", "0009", {day(16, 2), day(20, 2)}),
        loan("a loan of somebody else", "0009"),
        absence("an absence of somebody else", "0009", "0100", {day(9, 2), day(10, 2)}, 14),
        activity("an item deactivated", 4200),
        inModel("an item taken out of a model", 6200, ModeleNonCadre),
        state<const char*>(
            "the activity of a site, declared meanwhile",
            [](const char* code) {
                editRecord<F_ETA>([](const F_ETA& e) { return e.ET_Code == "   1"; },
                                  [=](F_ETA& e) { e.ET_APE = code; });
                declareTheQuarter();
            },
            "999Z", "203Z"),
        parameter<F_ETA>(
            "the accident rate", [](const F_ETA& e) { return e.ET_Code == "   1"; },
            [](F_ETA& e) { return ValueRef(e.ET_.AT_[0].Taux); }, 9),
        parameter<F_RUB>(
            "the rate of a contribution", [](const F_RUB& r) { return r.RU_Rubrique == 4200; },
            [](F_RUB& r) { return ValueRef(r.RU_Elements_.TauxPat); }, 50),
    };
    return all;
}

Everything played(const std::vector<const Correction*>& made)
{
    CorrectedCompany company;
    company.play(made);
    return company.everything();
}

void expectNoTrace(const std::vector<const Correction*>& made, const Everything& withoutMistakes)
{
    QStringList names;
    for (const Correction* each : made)
        names << each->name;
    SCOPED_TRACE(names.join(", then ").toStdString());
    const QString trace = played(made).differencesFrom(withoutMistakes);
    EXPECT_TRUE(trace.isEmpty()) << trace.toStdString();
}

// Of so many, in an order that is the same in each run. A mistake that a closing has seen is tried
// alone: the month was closed with the others too.
std::vector<const Correction*> mix(std::size_t count, unsigned seed)
{
    std::vector<const Correction*> chosen;
    for (const Correction& each : corrections()) {
        if (!each.acrossAClosing)
            chosen.push_back(&each);
    }
    std::ranges::shuffle(chosen, std::mt19937(seed));
    chosen.resize(std::min(count, chosen.size()));
    return chosen;
}

// On one employee, where what follows from the one meets the other.
constexpr std::pair<std::string_view, std::string_view> entangled[] = {
    {"the end of the contract", "a departure on the wrong employee"},
    {"a departure on the wrong employee", "the end of a payslip's period"},
    {"the way he is paid", "an advance"},
    {"the hours", "a raise"},
    {"the model", "an amount typed on an item"},
    {"dormant", "a departure on the wrong employee"},
};

const Correction* named(std::string_view name)
{
    return &*std::ranges::find(corrections(), name, &Correction::name);
}

// In parts that run side by side.
constexpr int parts = 6;
class Corrections : public ::testing::TestWithParam<int> {};

TEST_P(Corrections, LeaveNoTrace)
{
    const Everything withoutMistakes = played({});
    for (std::size_t each = GetParam(); each < corrections().size(); each += parts)
        expectNoTrace({&corrections()[each]}, withoutMistakes);
    expectNoTrace(mix(8, GetParam()), withoutMistakes);
    const auto& [one, other] = entangled[GetParam()];
    expectNoTrace({named(one), named(other)}, withoutMistakes);
    expectNoTrace({named(other), named(one)}, withoutMistakes);
}
INSTANTIATE_TEST_SUITE_P(Part, Corrections, ::testing::Range(0, parts));

TEST(CorrectionsOnAServer, LeaveNoTrace)
{
    const auto onAServer = [](const std::vector<const Correction*>& made) {
        const SqlServer server;
        return played(made);
    };
    const QString trace =
        onAServer(mix(corrections().size(), parts)).differencesFrom(onAServer({}));
    EXPECT_TRUE(trace.isEmpty()) << trace.toStdString();
}

} // namespace
} // namespace ravo::test
