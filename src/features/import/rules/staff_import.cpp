#include "features/import/rules/staff_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/field_checks.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

namespace Droit {
constexpr int Creer = 11701;
constexpr int Modifier = 11702;
constexpr int Importer = 11705;
} // namespace Droit

// The groups of fields that are the import's own.
constexpr int groupeSalaires = 205; // numbered as the cumuls
constexpr int groupeBanque = 246;
constexpr int premiereZoneBancaire = 100;

} // namespace

ImportSalaries::ImportSalaries(JournalImportation& journal, Byte mode,
                               std::function<bool(const QString&)> confirme)
    : journal_(journal), mode_(mode), confirme_(std::move(confirme))
{
}

ValueRef ImportSalaries::champ(const DescripteurChamp& champ)
{
    if (champ.CodeFile == groupeSalaires) {
        if (Operand* operande = saisie_.valeurs.operande(champ.CodeChamp))
            return *operande;
    }
    if (champ.CodeFile == groupeBanque) {
        const int zone = champ.CodeChamp - premiereZoneBancaire;
        if (zone == ZoneBancaire::IbanFormate)
            return iban_;
        if (zone == ZoneBancaire::Bic)
            return saisie_.fiche.FP_Banque_.Sal_[0].Bic;
    }
    const NamedField& named = namedField(champ.NomDonnee);
    if (named.table != &F_RENSSAL::table())
        return {};
    return fieldValue({reinterpret_cast<Byte*>(&saisie_.fiche), sizeof saisie_.fiche},
                      *named.field);
}

// --- The employee

int ImportSalaries::ouvre(const QString& matricule)
{
    iban_.clear();
    QString code = codeSousMasque(NumeroMasque::Matricule, matricule.trimmed());
    if (matricule.startsWith('$')) {
        bool number = false;
        const int numero = matricule.mid(1).trimmed().toInt(&number);
        const auto fiches = openFile<F_RENSSAL>();
        fiches->FP_NumeroSQL = numero;
        if (number && found(SCHERCHER(fiches, 3)))
            code = fiches->SA_Matricule;
        else
            code = number && parametresPaie().PP_NumAutoSal ? proposeMatricule().value_or(QString())
                                                            : QString();
    }
    if (code.trimmed().isEmpty())
        return Matricule;
    if (found(ChercheSalarie(salarie_, code)))
        return ouvreExistant();
    if (!UFILED_FonctionAutorisee(Droit::Importer, 0) || !UFILED_FonctionAutorisee(Droit::Creer))
        return DroitManquant;
    saisie_.commence();
    saisie_.fiche.SA_Matricule = code;
    return 0;
}

int ImportSalaries::ouvreExistant()
{
    const int niveau = salarie_->SA_Confidentialite;
    if (!UFILED_FonctionAutorisee(Droit::Importer, niveau) ||
        !UFILED_FonctionAutorisee(Droit::Modifier, niveau))
        return DroitManquant;
    const bool ours = ecrits_.contains(salarie_->SA_Matricule);
    if (!ours &&
        (mode_ == ModeImportation::Conserve ||
         (mode_ == ModeImportation::Demande &&
          !confirme_(salarie_->SA_Matricule.text().trimmed() + ' ' + salarie_->SA_Nom.text()))))
        return SalarieConserve;
    // Held until the transaction ends.
    if (!found(SLOCK(salarie_)))
        return SalarieVerrouille;
    return saisie_.charge() ? 0 : int(SalarieInconnu);
}

bool ImportSalaries::ecrit()
{
    poseIBAN();
    const std::vector<RefusSalarie> refus = saisie_.controle();
    for (const RefusSalarie& each : refus)
        journal_.refuse(each.texte());
    if (!refus.empty())
        return false;
    if (saisie_.cleSecuPerimee())
        journal_.note(LigneImportation::Avertissement, programText(textKey(u"RAP", CleSecu, 3)));
    if (const auto refusal = saisie_.prepare()) {
        journal_.refuse(refusal->texte());
        return false;
    }
    const bool hired = saisie_.creation();
    if (!saisie_.ecrit()) {
        saisie_.annule();
        journal_.echec = true;
        return false;
    }
    ecrits_.insert(saisie_.fiche.SA_Matricule);
    saisie_.termine();
    journal_.crees += hired;
    return true;
}

void ImportSalaries::poseIBAN()
{
    if (iban_.isBlank())
        return;
    F_RENSSAL& fiche = saisie_.fiche;
    TIBANClass compte(fiche.FP_Banque_.Sal_[0], fiche.FP_Banque._CFONB_[0]);
    compte.FixeFormatIBAN(true);
    compte.FixeIBANTexte(iban_.text().toUpper());
}

// --- The checks

void ImportSalaries::declare()
{
    constexpr int typed = 100;
    constexpr int name = 101;
    constexpr int plusGrandRang = 2;
    controleChamp(typed, [](const ChampLu& champ) {
        return champ.valeur.integer() <= plusGrandRang || refuseChamp(Valeur);
    });
    // A name that the width of its column has cut keeps its end.
    controleChamp(name, [this](const ChampLu& champ) {
        const QString stored = saisie_.lue.FP_Identite_.Nom;
        if (!saisie_.creation() && stored.startsWith(champ.valeur.text()))
            champ.valeur.setText(stored);
        return true;
    });
    declareCodes();
    declareDates();
    declareSalaire();
}

// What is unknown only warns, and changes nothing.
void ImportSalaries::declareCodes()
{
    struct Unite {
        int controle;
        int type; // of F_ORG
        int erreur;
    };
    for (const Unite& unite : {Unite{60, 0, Departement},
                               {61, 1, Service},
                               {62, 2, UniteInconnue},
                               {63, 3, Categorie}}) {
        controleChamp(unite.controle, [unite](const ChampLu& champ) {
            const QString code =
                codeSousMasque(UTILGA_ConvertitTypeUnite(unite.type), champ.valeur.text());
            const auto unites = openFile<F_ORG>();
            return !code.isEmpty() && UTILGA_ChercheTable(unites, unite.type, code)
                       ? champ.valeur.setText(code)
                       : garde(champ, unite.erreur);
        });
    }

    struct Table {
        int controle;
        int type;
        int erreur;
    };
    for (const Table& table : {Table{65, TypeTable::MotifDepart, MotifDepart},
                               {66, TypeTable::NatureContrat, NatureContrat},
                               {67, TypeTable::TypeEntree, 147},
                               {69, TypeTable::Pays, 251},
                               {74, TypeTable::FonctionEntreprise, 197},
                               {98, TypeTable::EmploiInsee, 246},
                               {185, TypeTable::RegimeChomage, 276},
                               {1273, TypeTable::PeriodeTravailBTP, CodeGRH},
                               {1274, TypeTable::QualificationBTP, CodeGRH},
                               {1323, TypeTable::MotifPeriode, CodeGRH},
                               {1346, TypeTable::StatutProfessionnel, CodeGRH}}) {
        controleChamp(table.controle, [table](const ChampLu& champ) {
            const QString code = codeDeTableComplet(table.type, champ.valeur.text());
            return TABLE_ChercheCode(openFile<F_TAB>(), table.type, code)
                       ? champ.valeur.setText(code)
                       : garde(champ, table.erreur);
        });
    }

    constexpr int agreement = 68;
    controleChamp(agreement, [](const ChampLu& champ) {
        return UTILGA_ChercheCode(openFile<F_COL>(), champ.valeur.text()) || garde(champ, 148);
    });
    constexpr int establishment = 70;
    controleChamp(establishment, [](const ChampLu& champ) {
        const QString code = codeSousMasque(NumeroMasque::Etablissement, champ.valeur.text());
        return !code.isEmpty() && ChercheEtablissement(openFile<F_ETA>(), code)
                   ? champ.valeur.setText(code)
                   : garde(champ, Etablissement);
    });
    constexpr int model = 71;
    controleChamp(model, [this](const ChampLu& champ) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(*modeles, int(champ.valeur.integer()));
        if (!found(SCHERCHER(modeles, 1)))
            return garde(champ, Modele);
        saisie_.changeModele(*modeles);
        return true;
    });
}

void ImportSalaries::declareDates()
{
    // A period that ends before it starts
    struct Suite {
        int controle;
        Day& debut;
    };
    F_RENSSAL& fiche = saisie_.fiche;
    for (const Suite& suite : {Suite{37, fiche.FP_Etab_.DateDEntree},
                               {39, fiche.FP_Societe_.DateDEmbauche},
                               {47, fiche.FP_Affectation_.DateEntree},
                               {48, fiche.FP_Contrat_.DateDebutt},
                               {49, fiche.FP_Societe_.DateDEmbauche},
                               {51, fiche.FP_Societe_.DateDEmbauche},
                               {136, fiche.FP_Armee_.DateDebut}}) {
        controleChamp(suite.controle, [&debut = suite.debut](const ChampLu& champ) {
            return !isBefore(DayNumber(champ.valeur.integer()), debut) ||
                   refuseChamp(OrdreDesDates);
        });
    }
    constexpr int hiring = 30;
    constexpr int departure = 50;
    // The same day again is no new hire: it would bring a leaver back.
    controleChamp(hiring, [this](const ChampLu& champ) {
        const auto date = DayNumber(champ.valeur.integer());
        champ.reprend();
        if (date != saisie_.fiche.FP_Societe_.DateDEmbauche)
            saisie_.changeEmbauche(date);
        return true;
    });
    controleChamp(departure, [this](const ChampLu& champ) {
        const auto date = DayNumber(champ.valeur.integer());
        champ.reprend();
        if (isBefore(date, saisie_.fiche.FP_Societe_.DateDEmbauche))
            return refuseChamp(OrdreDesDates);
        poseDateDeDepart(saisie_.fiche, date);
        return true;
    });
}

void ImportSalaries::declareSalaire()
{
    constexpr int amount = 150;
    controleChamp(amount, [](const ChampLu& champ) {
        return constanteExiste(*champ.valeur.operand()) || refuseChamp(Constante);
    });
}

} // namespace ravo
