#include "core/maintenance/sample/sample_company.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/funds.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/plan/plan_writer.h"
#include "core/payroll/plan/standard_plan.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"

#include <QScopeGuard>

namespace ravo {
namespace {

using namespace sample;

constexpr int sampleYear = 2026;
constexpr int openDemoMonth = 2;
constexpr int lastMonth = 12;

void writeIdentity(PlanWriter& writer, const PlanEntry& entry)
{
    const auto societe = writer.file<F_PSC>();
    require(hasRecord(SPREMIERE(societe, 1)), entry);
    read(entry, withAddress(societe->PS_Adr, {{"forme", into(societe->PS_FormeJuridique)},
                                              {"capital", into(societe->PS_Capital)},
                                              {"siret", into(societe->PS_Siret)},
                                              {"courriel", into(societe->PS_Mel)},
                                              {"ape", into(societe->PS_CodeNAF2008)},
                                              {"ancien-ape", into(societe->PS_Ape)},
                                              {"prenom", into(societe->PS_Responsable)},
                                              {"nom", into(societe->PS_NomResponsable)},
                                              {"qualite", into(societe->PS_QualiteResponsable)}}));
    require(written(SMODIFIER(societe)), entry);
    SocieteCourante->ChargeParametres();
}

void writeAgreement(PlanWriter& writer, const PlanEntry& entry)
{
    F_COL convention;
    convention.CO_Code = entry.code;
    convention.CO_Intitule = entry.title;
    read(entry, {{"dadsu", into(convention.CO_CodeDADSU)}});
    writer.create(entry, convention);
}

void typeConstant(PlanWriter& writer, const PlanEntry& entry)
{
    const auto constante = writer.file<F_CST>();
    BSEL_D_PoseCleConstante(*constante, entry.code, 0);
    require(found(SCHERCHER(constante, 1)), entry);
    read(entry, {{"valeur",
                  [&](const PlanClause& clause) { constante->CT_Constante1 = clause.value(0); }}});
    require(written(SMODIFIER(constante)), entry);
}

// Each starts from the main one, which the new company has with its defaults.
void writeEstablishment(PlanWriter& writer, const PlanEntry& entry)
{
    const auto eta = writer.file<F_ETA>();
    require(hasRecord(SPREMIERE(eta, 1)), entry);
    const QString code = inMask(NumeroMasque::Etablissement, entry.code);
    const bool isMain = code == QString(eta->ET_Code);
    eta->ET_Code = code;
    eta->ET_Intitule = entry.title;
    read(entry, withAddress(eta->ET_Adr, {{"siren", into(eta->ET_SIREN)},
                                          {"nic", into(eta->ET_NIC)},
                                          {"ape", into(eta->ET_CodeNAF2008)},
                                          {"activite", into(eta->ET_Activite)},
                                          {"convention", into(eta->CO_Convention)}}));
    require(written(isMain ? SMODIFIER(eta) : SCREER(eta)), entry);
}

void writeBank(PlanWriter& writer, const PlanEntry& entry)
{
    F_RIB banque;
    banque.RI_Numero = Byte(entry.number(255));
    banque.RI_.CodePays = "FRA";
    banque.RI_NomBanque = entry.title;
    banque.RI_TitulaireCompte = QString(parametresSociete().PS_Raison);
    read(entry, {{"etablissement", codeInto(NumeroMasque::Etablissement, banque.ET_Code)},
                 {"guichet", into(banque.RI_NomGuichet)},
                 {"libelle", into(banque.RI_LibelleCompte)},
                 {"rib", accountInto(banque.RI_CFONB_)}});
    writer.create(entry, banque);
}

void completeFund(PlanWriter& writer, const PlanEntry& entry)
{
    const auto caisse = writer.file<F_KES>();
    PoseCleNumero(*caisse, entry.number(LargestCode));
    require(found(SCHERCHER(caisse, 1)), entry);
    bool isMain = false;
    read(entry,
         withAddress(caisse->KE_Adr, {{"affiliation", into(caisse->KE_No_Affiliation)},
                                      {"siret", into(caisse->KE_Siret)},
                                      {"rib", accountInto(caisse->KE_CFONB_)},
                                      {"destinataire", into(caisse->KE_OrgDestin)},
                                      {"contrat", into(caisse->KE_NumRattachement)},
                                      {"principale", [&](const PlanClause&) { isMain = true; }}}));
    require(written(SMODIFIER(caisse)), entry);
    if (!isMain)
        return;
    const auto eta = writer.file<F_ETA>();
    for (F_ETA& etablissement : records(eta, 1)) {
        setCaissePrincipale(etablissement, *caisse);
        require(written(SMODIFIER(eta)), entry);
    }
}

void writeUnit(PlanWriter& writer, const PlanEntry& entry)
{
    F_ORG unite;
    const auto ofKind = [&](int mask) {
        return [&, mask](const PlanClause&) {
            unite.OR_Type = Byte(mask - NumeroMasque::Departement);
            unite.OR_Code = inMask(mask, entry.code);
        };
    };
    read(entry, {{"departement", ofKind(NumeroMasque::Departement)},
                 {"service", ofKind(NumeroMasque::Service)},
                 {"categorie", ofKind(NumeroMasque::Categorie)},
                 {"type", into(unite.OR_CategorielConvention)}});
    if (unite.OR_CategorielConvention != 0)
        setTypeDeCategorie(unite, unite.OR_CategorielConvention);
    unite.OR_Intitule = entry.title;
    writer.create(entry, unite);
}

void typeElement(PlanWriter& writer, Element element, const PlanClause& clause)
{
    const int code = clause.integer(0, 1, LargestCode);
    const auto rubrique = writer.file<F_RUB>();
    PrepareCleRubrique(*rubrique, code);
    if (!found(SCHERCHER(rubrique, 2)))
        clause.refuse("la rubrique n'existe pas");
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(writer.files());
    // The models lack the rare ones.
    if (rubrique->RU_type != RubriqueCotisation && !bulletin.contains(code)) {
        if (F_BNSSAL* nouvelle = BSal_x_Free_rub_sal<F_BNSSAL>(bulletin, code)) {
            nouvelle->RB_Rub_.Sal_Active = 1;
            BSal_x_ecr_rub_sal(bulletin, *nouvelle);
        }
    }
    const LigneBulletin ligne(bulletin, *rubrique);
    if (!ligne)
        clause.refuse("la rubrique n'est pas sur le bulletin");
    ligne.operande(element) = Operand::ofValue(clause.value(1).value(), Operand::Entered);
    ligne.store();
}

void addEvent(PlanWriter& writer, const PlanClause& clause)
{
    const auto evenement = writer.file<F_GHRSAL>();
    PrepareCleEvenement(*evenement, writer.file<F_SAL>()->SA_No_Salarie, clause.word(0),
                        dateAt(clause, 1), 0);
    evenement->EV_PeriodeFin = evenement->EV_DateValidite = dateAt(clause, 2);
    const auto nature = writer.file<F_GHR>();
    if (readNature(nature, clause.word(0)))
        evenement->TA_Motif = nature->TA_MotifArret;
    evenement->CT_Nombre = Operand::ofValue(clause.value(3).value(), Operand::Entered);
    Horodatage stamp;
    if (!GHR_CreeEvenement(evenement, stamp))
        clause.refuse("ne peut être écrit");
}

void hireArrivals(const Build& build)
{
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    parametres.FixeNumAutoSal(1);
    // "1" is their "0001".
    parametres->PP_.Masque[NumeroMasque::Matricule - 1]._Numerique = '0';
    if (!parametres.Sauve())
        throw Error("Les paramètres de la société d'exemple ne peuvent être écrits.");
    applyCompanyFormats();
    Periode arrivals = parametres.DonneMoisDePaie();
    if (build.month == 1)
        arrivals.debut = 0;
    build.writeAll("salaries.txt", [&](PlanWriter& writer, const PlanEntry& entry) {
        hire(writer, entry, arrivals);
    });
}

bool calculateMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    return calcul.finish().echecs.isEmpty();
}

void runSteps(Build& build, Moment moment)
{
    build.moment = moment;
    for (const Step step : steps())
        step(build);
}

void payMonth(Build& build)
{
    const int month = build.month;
    const bool done = calculateMonth();
    runSteps(build, Moment::Calculated);
    if (!done || !emetTousLesBulletins().refus.isEmpty() || !closeMois().moisCloture ||
        (month < lastMonth && !openNextMonth()))
        throw Error(QString("La paie du mois %1 de l'exemple ne peut être faite.").arg(month));
}

void requireLoaded(const ResultatPlan& loaded)
{
    if (!loaded)
        throw Error(loaded.erreur);
}

QString sampleFolder()
{
    return dataFolder() + "sample/";
}

PlanEntry companyEntry()
{
    return readPlanFile(sampleFolder() + "societe.txt").at(0);
}

} // namespace

namespace sample {

void enterPay(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Tout);
    read(entry,
         {{"montant", std::bind_front(typeElement, std::ref(writer), Element::MontantSalarial)},
          {"nombre", std::bind_front(typeElement, std::ref(writer), Element::Nombre)},
          {"evenement", std::bind_front(addEvent, std::ref(writer))}});
    require(bool(saveSalarie(writer.files())), entry);
}

void addCompany(Build& build)
{
    if (build.moment != Moment::Parameters)
        return;
    build.writeAll("societe.txt", writeIdentity);
    build.writeAll("constantes.txt", typeConstant);
    build.writeAll("conventions.txt", writeAgreement);
    build.writeAll("etablissements.txt", writeEstablishment);
    build.writeAll("banques.txt", writeBank);
    build.writeAll("caisses.txt", completeFund);
    build.writeAll("organisation.txt", writeUnit);
    build.writeAll("questions.txt", writeQuestion);
}

void addStaff(Build& build)
{
    if (build.inMonth(1)) {
        hireArrivals(build);
        build.writeAll("janvier.txt", enterPay);
    } else if (build.inMonth(2)) {
        hireArrivals(build);
        build.writeAll("fevrier.txt", enterPay);
        build.writeAll("enfants.txt", addChild);
        build.writeAll("diplomes.txt", addDiploma);
        build.writeAll("permis.txt", addLicence);
        build.writeAll("prevoyance.txt", writeProvidentContract);
        build.writeAll("historiques.txt", addHistory);
    }
}

} // namespace sample

QString sampleCompanyPath(SampleCompany company)
{
    return productPath((company == SampleCompany::Annual ? "AN2026" : companyEntry().code) +
                       ".RVB");
}

void createSampleCompany(SampleCompany company)
{
    const PlanEntry societe = companyEntry();
    require(
        createCompany(sampleCompanyPath(company), {.raison = societe.title, .annee = sampleYear}),
        societe);
    const auto closing = qScopeGuard(closeCompany);
    requireLoaded(ChargePlanStandard());
    requireLoaded(ChargeModelesStandard());

    PlanWriter writer(sampleFolder());
    Build build{company, writer};
    runSteps(build, Moment::Parameters);
    while (build.month < (build.annual() ? lastMonth : openDemoMonth)) {
        ++build.month;
        runSteps(build, Moment::Month);
        if (build.annual() || build.month < openDemoMonth)
            payMonth(build);
    }
    runSteps(build, Moment::End);
}

} // namespace ravo
