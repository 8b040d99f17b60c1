// The accounting and the payments of the sample companies.
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo::sample {

namespace {

const QStringList unitKinds{"departement", "service", "unite", "categorie", "etablissement"};
constexpr std::array unitMasks{NumeroMasque::Departement, NumeroMasque::Service,
                               NumeroMasque::Unite, NumeroMasque::Categorie,
                               NumeroMasque::Etablissement};

void writePlan(PlanWriter& writer, const PlanEntry& entry)
{
    F_PLAN plan;
    plan.PLAN_Code = Byte(entry.number(10));
    plan.PLAN_Intitule = entry.titleWithin(plan.PLAN_Intitule.capacity);
    int length = 0;
    read(entry, {{"critere", into(plan.PLAN_Critere)}, {"longueur", into(length)}});
    plan.PLAN_Format_ = plainCodeMask(length);
    writer.create(entry, plan);
}

void writeAxis(PlanWriter& writer, const PlanEntry& entry)
{
    const auto axes = writer.file<F_AXE>();
    PrepareCleAxe(*axes, entry.number(dernierAxe));
    require(found(SCHERCHER(axes, 1)), entry);
    axes->AXE_Intitule = entry.titleWithin(axes->AXE_Intitule.capacity);
    axes->AXE_AxeActif = 1;
    read(entry, {{"plan", [&](const PlanClause& clause) {
                      axes->AXE_Plans[axes->AXE_NombreDePlans] = Byte(clause.integer(0, 0, 10));
                      ++axes->AXE_NombreDePlans;
                  }}});
    require(written(SMODIFIER(axes)), entry);
}

void writeSection(PlanWriter& writer, const PlanEntry& entry)
{
    F_CPA compte;
    read(entry, {{"plan", into(compte.CA_Plan)}});
    compte.CA_Compte =
        compte.CA_Plan == 0 ? inMask(NumeroMasque::CompteAnalytique, entry.code) : entry.code;
    compte.CA_Intitule = entry.titleWithin(compte.CA_Intitule.capacity);
    writer.create(entry, compte);
}

// "departement PROD plan 0 | part ATELIER 100": how a unit's pay is shared out.
void writeBreakdown(PlanWriter& writer, const PlanEntry& entry)
{
    F_VAN share;
    Byte plan = 0;
    const auto addShare = [&](const PlanClause& clause) {
        F_VAN part = share;
        part.AXE_Code = plan;
        part.VA_CptAnalytique =
            plan == 0 ? inMask(NumeroMasque::CompteAnalytique, clause.word(0)) : clause.word(0);
        part.VA_Pourcentage = clause.value(1).value();
        writer.create(entry, part);
    };
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "plan") {
            plan = Byte(clause.integer(0, 0, 10));
        } else if (clause.keyword == "part") {
            addShare(clause);
        } else {
            const int kind =
                PlanClause{clause.place, "genre", {clause.keyword}}.choice(0, unitKinds);
            share.VA_Ventilation = Byte(kind + 1);
            share.VA_CptGeneraux = inMask(unitMasks[kind], entry.code);
        }
    }
}

void completeBank(PlanWriter& writer, const PlanEntry& entry)
{
    const QString code = entry.code;
    QString bic, issuer;
    read(entry, {{"bic", into(bic)}, {"emetteur", into(issuer)}});
    const auto accounts = writer.file<F_RIB>();
    for (F_RIB& account : records(accounts, 1)) {
        if (account.RI_CFONB_.CodeBanque != ShortString<5>(code))
            continue;
        account.RI_.Bic = bic;
        account.RI_.CodePays = "FRA";
        account.RI_No_Emetteur = issuer;
        require(written(SMODIFIER(accounts)), entry);
    }
}

// Each has an auxiliary account, and the BIC of his bank.
void completeEmployees(PlanWriter& writer, const std::map<QString, QString>& bics)
{
    const PlanEntry nobody{"accounting", {}, {}, {}};
    Transaction transaction;
    std::vector<F_SAL> staff;
    for (const F_SAL& salarie : records(writer.file<F_SAL>(), 1))
        staff.push_back(salarie);
    for (const F_SAL& salarie : staff) {
        readEmployee(writer, PlanEntry{nobody.place, salarie.SA_Matricule, {}, {}}, LireSal::Fiche);
        F_RENSSAL& fiche = writer.file<F_RENSSAL>();
        if (!fiche.FP_Salaire_.CompteAuxiliaire.isEmpty())
            continue;
        F_CPX compte;
        compte.CX_Compte = inMask(NumeroMasque::CompteAuxiliaire, salarie.SA_Matricule);
        compte.CX_Intitule = nomComplet(salarie);
        compte.CX_Collectif = parametresPaie().PP_CollectifSalarie;
        writer.create(nobody, compte);
        fiche.FP_Salaire_.CompteAuxiliaire = compte.CX_Compte;
        TRib& rib = fiche.FP_Banque_.Sal_[0];
        rib.CodePays = "FRA";
        if (const auto bic = bics.find(fiche.FP_Banque._CFONB_[0].CodeBanque); bic != bics.end())
            rib.Bic = bic->second;
        require(bool(saveSalarie(writer.files(), LireSal::Fiche)), nobody);
    }
    require(transaction.commit(), nobody);
}

void choosePayment(PlanWriter& writer, const PlanEntry& entry)
{
    constexpr Byte deuxBanques = 2;
    readEmployee(writer, entry, LireSal::Fiche);
    F_RENSSAL& fiche = writer.file<F_RENSSAL>();
    TRib& second = fiche.FP_Banque_.Sal_[1];
    read(entry, {{"mode", into(fiche.FP_Salaire_.ModeDePayement)},
                 {"seconde-banque", accountInto(fiche.FP_Banque._CFONB_[1])},
                 {"bic", into(second.Bic)},
                 {"part", [&](const PlanClause& clause) {
                      second.CodePays = "FRA";
                      fiche.FP_Banque._SalChoixPaiement = deuxBanques;
                      fiche.FP_PaiementBanque = clause.value(0);
                      fiche.FP_ChoixPaiementBanque1Ou2 = 1;
                  }}});
    require(bool(saveSalarie(writer.files(), LireSal::Fiche)), entry);
}

// Salaries are broken down by department, and on the second axis by what its plans say.
void breakSalariesDown(PlanWriter& writer)
{
    const PlanEntry models{"accounting", {}, {}, {}};
    Transaction transaction;
    for (PieceEcriture& modele : lisModeles(writer.files())) {
        for (LigneEcriture& ligne : modele.lignes) {
            if (!ligne.ecriture.EG_CompteGeneral.text().startsWith(u"6411"))
                continue;
            ligne.ecriture.ZR_EG_IndiceAnalytique = 1;
            ligne.selection.SE_Ventilation = 1;
            ligne.selection.SE_Axes.set(1);
        }
        require(writeModele(writer.files(), modele), models);
    }
    require(transaction.commit(), models);
}

} // namespace

void addAccounting(Build& build)
{
    if (build.moment == Moment::Parameters) {
        build.writeAll("accounting/plans.txt", writePlan);
        build.writeAll("accounting/axes.txt", writeAxis);
        build.writeAll("accounting/sections.txt", writeSection);
        build.writeAll("accounting/ventilations.txt", writeBreakdown);
        build.writeAll("accounting/banques.txt", completeBank);
        breakSalariesDown(build.writer);
    }
    if (build.moment != Moment::Month)
        return;
    std::map<QString, QString> bics;
    for (const PlanEntry& entry : build.writer.entries("accounting/banques.txt"))
        read(entry, {{"bic", into(bics[entry.code])}, {"emetteur", [](const PlanClause&) {}}});
    completeEmployees(build.writer, bics);
    if (build.month == 1)
        build.writeAll("accounting/paiements.txt", choosePayment);
}

} // namespace ravo::sample
