#include "support/payroll/payroll_fixture.h"
#include "support/database/sql_server.h"

#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/amounts.h"

#include <stdexcept>

namespace ravo::test {

namespace {

File<F_RUB> storedItem(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    EXPECT_TRUE(found(SCHERCHER(rubriques, 2))) << code;
    return rubriques;
}

} // namespace

PayrollCompany::PayrollCompany(int annee, int mois) : OpenCompany(annee, mois)
{
    // Without it nothing that follows would make sense.
    for (const ResultatPlan& plan : {ChargePlanStandard(), ChargeModelesStandard()}) {
        if (!plan)
            throw std::runtime_error("data/plan/" + plan.erreur.toStdString());
    }
}

int PayrollCompany::hirePaid(const QString& matricule, double salaire, int modele)
{
    EXPECT_TRUE(embaucheSalarie(files(), {.matricule = matricule,
                                          .nom = "DUPONT",
                                          .modele = modele,
                                          .salaire = salaire,
                                          .impot = 0}));
    return fiche().SA_No_Salarie;
}

LigneBulletin PayrollCompany::line(int rubrique)
{
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(files());
    const F_RUB item = *storedItem(rubrique);
    if (item.RU_type == RubriqueCotisation)
        bulletin.LigneLibre<F_COTSAL>(rubrique)->CB_Rub_.Sal_Active = 1;
    else
        bulletin.LigneLibre<F_BNSSAL>(rubrique)->RB_Rub_.Sal_Active = 1;
    const LigneBulletin ligne(bulletin, item);
    ligne.store();
    return ligne;
}

void PayrollCompany::enter(int rubrique, Element element, double valeur)
{
    line(rubrique).operande(element) = saisiePour(fiche(), fiche().FP_Salaire_.DebutPeriodePaie,
                                                  Operand::ofValue(valeur, Operand::Entered));
}

void PayrollCompany::enterCumul(int numero, double valeur)
{
    ContexteEvaluation contexte(owner());
    cumulAModifier(contexte, numero)->VB_.ElementCum = Operand::ofValue(valeur, Operand::Entered);
}

F_GHRSAL PayrollCompany::addEvent(const QString& nature, Periode jours, double nombre,
                                  const std::function<void(F_GHRSAL&)>& adjust)
{
    return create<F_GHRSAL>([&](F_GHRSAL& evenement) {
        PrepareCleEvenement(evenement, fiche().SA_No_Salarie, nature, jours.debut, 0);
        evenement.EV_PeriodeFin = evenement.EV_DateValidite = jours.fin;
        evenement.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
        if (adjust)
            adjust(evenement);
    });
}

ResultatCalcul PayrollCompany::calculate(ListeResultat* resultat)
{
    return SUPERCAL_CalculeBulletinSalarie(
        owner(), {.lot = &lot, .dates = datesDePaie(fiche()), .resultat = resultat});
}

void PayrollCompany::save()
{
    EXPECT_TRUE(saveSalarie(files()));
}

BilanCalcul PayrollCompany::calculateAll(const OptionsCalcul& options)
{
    CalculParLot calcul(owner(), lot, options);
    for ([[maybe_unused]] const F_SAL& salarie : records(files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    return calcul.finish();
}

QString PayrollCompany::remarksOfAll()
{
    QStringList remarks;
    CalculParLot calcul(owner(), lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(files().add<F_SAL>(), 1)) {
        calcul.BCAL_G_CalculeSalarie();
        remarks << lot.anomalies;
    }
    calcul.finish();
    return remarks.join('\n');
}

double PayrollCompany::value(int rubrique, Element element)
{
    const LigneBulletin ligne(Get_PBulletinSalarie(files()), *storedItem(rubrique));
    return ligne ? ArrondiDecimales(6, ligne.valeur(element)) : 0;
}

double PayrollCompany::cumul(int numero)
{
    return ArrondiDecimales(6, CALCCST_LitValeurCumul(ContexteEvaluation(owner()), numero));
}

double PayrollCompany::constant(const QString& code)
{
    ContexteEvaluation contexte(owner());
    const DatesDePaie dates = datesDePaie(fiche());
    contexte.dateDePaie = dates.dateDePaie;
    contexte.debutPeriode = dates.debut;
    contexte.finPeriode = dates.fin;
    return ArrondiDecimales(6, CALCCST_CalculConstanteParCode(contexte, nullptr, code, 0));
}

void PayrollCompany::defineConstant(const QString& code, int type,
                                    const std::function<void(F_CST&)>& fill)
{
    F_CST constante;
    constante.CT_Code = code;
    constante.CT_TypeCst = Byte(type);
    fill(constante);

    const auto constantes = openFile<F_CST>();
    *constantes = constante;
    const bool exists = found(SCHERCHER(constantes, 1));
    constante.NoEnreg = constantes->NoEnreg;
    *constantes = constante;
    EXPECT_TRUE(written(exists ? SMODIFIER(constantes) : SCREER(constantes)));
}

void PayrollCompany::defineItem(int code, int type, int formule,
                                const std::function<void(F_RUB&)>& fill)
{
    create<F_RUB>([&](F_RUB& rubrique) {
        PrepareCleRubriqueType(rubrique, Byte(type), code);
        rubrique.RU_Formule = Byte(formule);
        rubrique.RU_activite = 1;
        rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(rubrique);
        setDefautsDuType(rubrique);
        if (fill)
            fill(rubrique);
    });
}

void PayrollCompany::changeItem(int code, const std::function<void(F_RUB&)>& change)
{
    const auto rubrique = storedItem(code);
    change(*rubrique);
    EXPECT_TRUE(written(SMODIFIER(rubrique)));
}

void PayrollCompany::changeNature(const QString& code, const std::function<void(F_GHR&)>& change)
{
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(*natures, code);
    ASSERT_TRUE(found(SCHERCHER(natures, 1)));
    change(*natures);
    EXPECT_TRUE(written(SMODIFIER(natures)));
}

ChildProcess PayrollCompany::holdElsewhere(const QString& matricule)
{
    return ChildProcess([&](const auto& ready) {
        takeOwnSession();
        reopen();
        select(matricule);
        if (SLOCK(files().add<F_SAL>()) == Status::Done)
            ready();
    });
}

} // namespace ravo::test
