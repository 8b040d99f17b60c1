#include "core/maintenance/company/template_copy.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_BNSMOD.h"
#include "core/datamodel/records/F_COTMOD.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/forms/character_sets.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/payroll/transfer/transfer.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/rights.h"

#include <QSet>

#include <map>

namespace ravo {
namespace {

constexpr int droitModele = 19100;
enum Message { ModeleInutilisable = 34, ParametresIllisibles = 114 };
enum JeuDeCaracteres { Lettres = 2, Chiffres = 3, LettresEtChiffres = 4 };

// The files that are copied as they are, by when they are.
// clang-format off
const char* const accounts[] = {"F_PLAN", "F_CPG", "F_CPA"};
const char* const payroll[] = {"F_TAB", "F_RUB", "F_CST_RUBRIQUE", "F_CST_CUMUL", "F_GROUPE",
                               "F_COL"};
const char* const models[] = {"F_BMOD", "F_GROUPEBMOD", "F_CSTBMOD"};
const char* const questions[] = {"F_QUESTION", "F_CHOIX"};
const char* const workingTime[] = {"F_PARFOR_GHR_TST", "F_PARFOR_GHR_PSEM", "F_GHRTAB",
                                   "F_TABGRH", "F_ACUMULERGHR", "F_PARFOR_GHR_PGEN",
                                   "F_PARFOR_GHR_PHS", "F_PARFOR_GHR_PRC", "F_PARFOR_GHR_PGRI",
                                   "F_PARFOR_GHR_TCOEF", "F_PARFOR_GHR_CCTRL"};
const char* const auxiliaryAccounts[] = {"F_CPX"};
const char* const entries[] = {"F_JNL", "F_AXE", "F_ECR", "F_ENT", "F_ANA", "F_VAN", "F_SEL", "F_MOD"};
// clang-format on

bool refuse(Message message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return false;
}

// Old user plans may hold anything in the mask of the establishments.
void SOC_T_CorrigeMasque(TMasqueCode& masque)
{
    const auto fills = [](char character, JeuDeCaracteres jeu) {
        return character == ' ' || SUNT_JeuCaracteres(jeu).contains(QLatin1Char(character));
    };
    if (masque.Justification < 2 && fills(masque._Numerique, Chiffres) &&
        fills(masque._Alphanum, LettresEtChiffres) && fills(masque._Alphabetique, Lettres))
        return;
    masque._Numerique = masque._Alphanum = masque._Alphabetique = ' ';
    masque.Justification = 0;
}

template <typename R, typename Test>
bool deleteWhere(Test unwanted)
{
    const File<R> file = openFile<R>();
    if (!file)
        return false;
    for (const R& record : records(file, 0)) {
        if (unwanted(record) && !written(SDETRUIRE(file)))
            return false;
    }
    return true;
}

bool isOfEmployee(const F_GHRCAL& jour)
{
    return jour.CL_TypeCalendrier == TypeCalendrier::Salarie ||
           jour.CL_TypeCalendrier == TypeCalendrier::PlanningSalarie;
}

// By code: one that is a formula may take several records.
using ConstantesPropres = std::map<QString, std::vector<F_CST>>;

ConstantesPropres constantesPropres(const TDescripteurBase* societe,
                                    bool (*sontPropres)(const QString&))
{
    ConstantesPropres found;
    for (const F_CST& constante : records(openFile<F_CST>(societe), 1)) {
        if (sontPropres(constante.CT_Code.text()))
            found[constante.CT_Code.text()].push_back(constante);
    }
    return found;
}

class TemplateCopy {
public:
    TemplateCopy(const TDescripteurBase& modele, const CopieModele& copie)
        : modele_(modele), copie_(copie)
    {
    }

    bool run() const
    {
        const bool accounting = copie_.genre == GenreCopie::PaieEtComptabilite;
        return (!accounting || copyFiles(accounts)) && copyFunds() && copyContracts() &&
               copyConstants() && copyFiles(payroll) && copyParameters() && copyAmounts() &&
               (copie_.choix == ModeleChoisi::PlanStandard || copyModels()) &&
               (!copie_.sansSalarie || copyFiles(questions)) && copyFiles(workingTime) &&
               copyCalendars() && copyNatures() &&
               (!accounting || !copie_.sansSalarie || copyFiles(auxiliaryAccounts)) &&
               (!accounting || copyFiles(entries));
    }

    // A line names its model by a counter, which a server gives anew.
    bool copyModels() const
    {
        if (!copyFiles(models))
            return false;
        const File<F_BMOD> theirs = openFile<F_BMOD>(&modele_);
        const File<F_BMOD> ours = openFile<F_BMOD>();
        const auto renumber = [&](UInt16& numero) {
            PrepareCleBulletinModeleCompteur(theirs, int(numero));
            if (found(SCHERCHER(theirs, 2))) {
                PrepareCleBulletinModele(ours, theirs->BM_Code);
                if (found(SCHERCHER(ours, 1)))
                    numero = std::uint16_t(ours->BM_CompteurNumero);
            }
            return true;
        };
        return theirs && ours && SOC_T_CopieEnregistrements<F_BNSMOD>([&](F_BNSMOD& ligne) {
                   return renumber(ligne.RM_NumMod);
               }) &&
               SOC_T_CopieEnregistrements<F_COTMOD>(
                   [&](F_COTMOD& ligne) { return renumber(ligne.CM_NumMod); });
    }

private:
    bool copyFiles(std::span<const char* const> names) const
    {
        return std::ranges::all_of(
            names, [this](const char* name) { return GSOC_CopieFichier(name, &modele_, nullptr); });
    }

    // `adapt` may change the record, and answers false to leave it out.
    template <typename R, typename Rule>
    bool SOC_T_CopieEnregistrements(Rule adapt) const
    {
        const File<R> source = openFile<R>(&modele_);
        const File<R> target = openFile<R>();
        if (!source || !target || !deleteAllRecords(target))
            return false;
        for (const R& record : records(source, R::table().indexes.empty() ? 0 : 1)) {
            *target = record;
            if (adapt(*target) && !written(SCREER(target)))
                return false;
        }
        return source.status() != Status::Failed;
    }

    // A company's own are its numbers with its funds, and the accounts that pay them.
    bool copyFunds() const
    {
        std::map<int, F_KES> own;
        for (const F_KES& caisse : records(openFile<F_KES>(), 1))
            own[caisse.KE_Code] = caisse;
        return SOC_T_CopieEnregistrements<F_KES>([&](F_KES& caisse) {
            const F_KES& ours = own[caisse.KE_Code];
            const auto keep = [&](auto... fields) { ((caisse.*fields = ours.*fields), ...); };
            keep(&F_KES::KE_No_Affiliation, &F_KES::KE_NumRattachement, &F_KES::KE_EDI_,
                 &F_KES::KE_Banque_, &F_KES::KE_CodeContact);
            return true;
        });
    }

    // The insurer gives a contract its number, and the codes that go with it.
    bool copyContracts() const
    {
        std::map<QString, F_PREVOYANCE> own;
        for (const F_PREVOYANCE& contrat : records(openFile<F_PREVOYANCE>(), 1))
            own[contrat.CP_Code] = contrat;
        return SOC_T_CopieEnregistrements<F_PREVOYANCE>([&](F_PREVOYANCE& contrat) {
            const F_PREVOYANCE& ours = own[contrat.CP_Code];
            contrat.CP_Reference = ours.CP_Reference;
            contrat.CP_CodeOption = ours.CP_CodeOption;
            contrat.CP_CodePopulation = ours.CP_CodePopulation;
            return true;
        });
    }

    // The headcount and the rates of another company would be paid without a word. A new one starts
    // with the standard plan's, which its first calculation asks to check. How Sundays, nights or
    // overtime are paid is what it takes over, unless it already pays somebody in its own way.
    bool copyConstants() const
    {
        const auto propres = copie_.sansSalarie ? decritLaSociete : estPropreALaSociete;
        ConstantesPropres own = constantesPropres(nullptr, propres);
        if (copie_.choix == ModeleChoisi::AutreSociete) {
            ScopedBases plan;
            if (!openPlanStandard(plan))
                return false;
            own.merge(constantesPropres(&plan, propres)); // leaves the company's
        }
        QSet<QString> theirs;
        if (!SOC_T_CopieEnregistrements<F_CST>([&](const F_CST& constante) {
                const QString code = constante.CT_Code.text();
                if (own.contains(code))
                    theirs << code;
                return !theirs.contains(code);
            }))
            return false;
        const File<F_CST> constantes = openFile<F_CST>();
        for (const QString& code : theirs) {
            for (const F_CST& fiche : own[code]) {
                *constantes = fiche;
                if (!written(SCREER(constantes)))
                    return false;
            }
        }
        return true;
    }

    // An employee's weeks and days are those of his own company.
    bool copyCalendars() const
    {
        const File<F_GHRCAL> source = openFile<F_GHRCAL>(&modele_);
        const File<F_GHRCAL> target = openFile<F_GHRCAL>();
        if (!source || !target || !deleteWhere<F_GHRCAL>(std::not_fn(isOfEmployee)))
            return false;
        for (const F_GHRCAL& jour : records(source, 1)) {
            *target = jour;
            if (!isOfEmployee(jour) && !written(SCREER(target)))
                return false;
        }
        return source.status() != Status::Failed;
    }

    bool copyParameters() const
    {
        return SOC_T_CopieEnregistrements<F_PAI>([this](F_PAI& pai) {
            if (copie_.choix == ModeleChoisi::PlanUtilisateur)
                SOC_T_CorrigeMasque(pai.PP_.Masque[NumeroMasque::Etablissement - 1]);
            if (copie_.genre == GenreCopie::PaieSeule) {
                pai.PP_CollectifSalarie.clear();
                pai.PP_GeneralAttente.clear();
                pai.PP_AnalytiqueAttente.clear();
            }
            return true;
        });
    }

    bool copyNatures() const
    {
        return SOC_T_CopieEnregistrements<F_GHR>([](F_GHR& nature) {
            if (nature.NE_TypeNombre == 0)
                NormaliseTypeNombreNature(nature);
            return true;
        });
    }

    // The company numbers its amounts afresh, so their lines find them again by code.
    bool copyAmounts() const
    {
        const auto renumber = [](F_MONTANT& montant) {
            montant.IdMontant = 0;
            return true;
        };
        if (!SOC_T_CopieEnregistrements<F_MONTANT>(renumber))
            return false;
        const File<F_MONTANT> montants = openFile<F_MONTANT>();
        return montants && SOC_T_CopieEnregistrements<F_MONTANTDEF>([&](F_MONTANTDEF& ligne) {
                   PrepareCleMontant(montants, ligne.MDF_CodeDAppartenance, ligne.MDF_CodeMontant);
                   const bool known = found(SCHERCHER(montants, 1));
                   ligne.IdMontantDef = 0;
                   ligne.MDF_IdMontant = int(montants->IdMontant);
                   return known;
               });
    }

    const TDescripteurBase& modele_;
    const CopieModele& copie_;
};

// The company's own codes that the template lacks. Those that its employees, payslips and funds
// hold come back after the copy, with the codes that they hold in turn.
class CodesEnUsage {
public:
    explicit CodesEnUsage(const TDescripteurBase& modele)
    {
        const char* const others[] = {"F_KES", "F_GHR", "F_CST", "F_PREVOYANCE"};
        for (const std::span<const char* const> names :
             {std::span<const char* const>(others), std::span<const char* const>(payroll),
              std::span<const char* const>(workingTime)}) {
            for (const char* name : names)
                collect(modele, *GSOC_Dictionnaire()->byName(name));
        }
    }

    bool putBack()
    {
        const ReadGuard reads;
        for (bool some = true; std::exchange(some, false);) {
            for (const RecordFile& file : files_) {
                auto& codes = codes_[&file.table()];
                for (auto code = codes.begin(); code != codes.end();) {
                    std::ranges::copy(*code, file.buffer().begin());
                    if (!premierEmploi(file)) {
                        ++code;
                        continue;
                    }
                    if (!written(SCREER(file)))
                        return false;
                    code = codes.erase(code);
                    some = true;
                }
            }
        }
        return !reads.failed();
    }

private:
    void collect(const TDescripteurBase& modele, const TableDescription& table)
    {
        const RecordFile ours, theirs;
        if (!openTable(nullptr, ours, table) || !openTable(&modele, theirs, table))
            return;
        const auto isFree = [&] {
            for (int index = 1; index <= int(table.indexes.size()); ++index) {
                std::ranges::copy(ours.buffer(), theirs.buffer().begin());
                if (table.indexes[index - 1].unique && found(SCHERCHER(theirs, index)))
                    return false;
            }
            return true;
        };
        auto& codes = codes_[&table];
        for (SPREMIERE(ours, 0); hasRecord(ours.status()); SAVANCER(ours, 0)) {
            if (isFree())
                codes.emplace_back(ours.buffer().begin(), ours.buffer().end());
        }
        if (!codes.empty())
            files_.push_back(ours);
    }

    std::vector<RecordFile> files_;
    std::map<const TableDescription*, std::vector<std::vector<Byte>>> codes_;
};

bool dropUnusedAccounts()
{
    const File<F_ECR> ecritures = openFile<F_ECR>();
    if (!ecritures)
        return false;
    QSet<QString> used;
    for (const F_ECR& ecriture : records(ecritures, 0))
        used << ecriture.CX_Compte.text();
    return deleteWhere<F_CPX>(
        [&](const F_CPX& compte) { return !used.contains(compte.CX_Compte); });
}

bool useChosenAccount(const CopieModele& copie)
{
    const File<F_ECR> ecritures = openFile<F_ECR>();
    const File<F_CPX> comptes = openFile<F_CPX>();
    if (!ecritures || !comptes)
        return false;
    for (F_ECR& ecriture : records(ecritures, 0)) {
        if (ecriture.CX_Compte.isEmpty())
            continue;
        ecriture.CX_Compte = copie.compte;
        if (!written(SMODIFIER(ecritures)))
            return false;
    }
    for (F_CPX& compte : records(comptes, 0)) {
        compte.CX_Collectif.clear();
        if (!written(SMODIFIER(comptes)))
            return false;
    }
    PrepareCleCompte(comptes, copie.compte);
    if (found(SCHERCHER(comptes, 1)))
        return true;
    *comptes = {};
    comptes->CX_Compte = copie.compte;
    comptes->CX_Intitule = copie.intituleCompte;
    return written(SCREER(comptes));
}

// What belonged to the template's own users and employees goes.
bool SOC_T_NettoieSociete(const CopieModele& copie)
{
    return deleteWhere<F_SEL>([](const F_SEL& selection) {
               return selection.SE_TypeSelect == 1 || selection.SE_TypeSelect == 2;
           }) &&
           (copie.sansSalarie ? dropUnusedAccounts() : useChosenAccount(copie)) &&
           deleteWhere<F_VAN>([](const F_VAN& part) { return part.VA_Ventilation != 0; }) &&
           deleteWhere<F_GHRCAL>([](const F_GHRCAL& jour) {
               return jour.CL_TypeCalendrier == TypeCalendrier::Societe;
           });
}

} // namespace

bool SOC_T_OuvreModele(TDescripteurBase& modele, const QString& path)
{
    if (!openBases(&modele, path))
        return false;
    if (needsUpgrade(&modele))
        return refuse(ModeleInutilisable);

    Class_PSC psc(&modele);
    Class_PAI pai(&modele);
    psc.Charge();
    pai.Charge();
    if (!psc.EnregistrementPresent() || !pai.EnregistrementPresent())
        return refuse(ParametresIllisibles);
    if (psc.DonneNoVersion() != VersionProgramme || pai->PP_EtatSociete == etatSocieteARefaire)
        return refuse(ModeleInutilisable);
    return requireRight(droitModele, psc.DonneConfidentialite());
}

bool copyBulletinsModeles(const TDescripteurBase& plan)
{
    return TemplateCopy(plan, {}).copyModels();
}

bool SOC_T_CopieModele(const TDescripteurBase& modele, const CopieModele& copie)
{
    Transaction transaction;
    std::optional<CodesEnUsage> own;
    if (!copie.sansSalarie)
        own.emplace(modele);
    return TemplateCopy(modele, copie).run() && (!own || own->putBack()) &&
           (copie.genre == GenreCopie::PaieSeule || SOC_T_NettoieSociete(copie)) &&
           transaction.commit();
}

} // namespace ravo
