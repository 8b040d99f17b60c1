// Fills the work base with one declaration: its heading, fees, employees and establishments.
//
// A period of activity is made whole in memory, then written with what hangs from it. Everything is
// one transaction: a refused write, or a file that cannot be read, leaves the base as it was.
#pragma once

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/dates.h"
#include "features/dadsu/rules/declarations_base.h"
#include "features/dadsu/rules/generation/amounts.h"
#include "features/dadsu/rules/records/F_TDU_BASEBRUTE.h"
#include "features/dadsu/rules/records/F_TDU_BASEPLAFONNEE.h"
#include "features/dadsu/rules/records/F_TDU_BASEPREV.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/rules/records/F_TDU_EVENEMENT.h"
#include "features/dadsu/rules/records/F_TDU_EXONERATION.h"
#include "features/dadsu/rules/records/F_TDU_ISOLEE.h"
#include "features/dadsu/rules/records/F_TDU_MONTANT.h"
#include "features/dadsu/rules/records/F_TDU_MOTIFPREV.h"
#include "features/dadsu/rules/records/F_TDU_ORGANISME.h"
#include "features/dadsu/rules/records/F_TDU_PREAVIS.h"
#include "features/dadsu/rules/records/F_TDU_PREVOYANCE.h"
#include "features/dadsu/rules/records/F_TDU_PRIME.h"
#include "features/dadsu/rules/records/F_TDU_RAPPEL.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"

#include <any>
#include <set>

namespace ravo {

struct F_HST_CHANGEMENT;
struct F_HST_PREVOYANCE;
struct F_PREVOYANCESALARIE;
struct F_TDU_ETABLISSEMENT;
struct F_TDU_PREVETAB;

// Gives up the generation.
struct EchecGeneration {
    int code;
};

// What a period of activity starts and ends with.
struct Coupure {
    Periode jours;
    std::array<ShortString<3>, 4> motifsDebut;
    std::array<ShortString<3>, 4> motifsFin;
    // Where he was on its last day, if another period follows at once.
    QString etablissement = {};

    // What was still paid to somebody who had left.
    bool apresDepart() const { return motifsDebut[0] == "095" && motifsFin[0] == "096"; }
};

// Who has no contract of employment has neither unemployment insurance nor the guarantee of
// salaries.
constexpr Byte nonAssujetti = 1;
inline bool isOfficer(const F_TDU_PERIODE& periode)
{
    return periode.NatureContrat == "90";
}

struct ContratDeLaPeriode {
    F_TDU_PREVOYANCE contrat;
    std::vector<F_TDU_MOTIFPREV> motifs;
    std::vector<F_TDU_BASEPREV> bases;
};

struct PeriodeComplete {
    F_TDU_PERIODE periode;
    bool apresDepart = false;
    Periode paie; // the days of the payslips that it sums
    TotauxPeriode totaux;
    std::array<double, 11> annuels{}; // its part of the employee's annual values, not rounded
    std::vector<F_TDU_ORGANISME> organismes;
    std::map<QString, F_TDU_BASEBRUTE> basesBrutes;
    std::map<QString, F_TDU_BASEPLAFONNEE> basesPlafonnees;
    std::map<QString, F_TDU_ISOLEE> isolees;
    std::map<QString, F_TDU_EXONERATION> exonerations;
    std::vector<F_TDU_MONTANT> montants;
    std::vector<F_TDU_PREAVIS> preavis;
    std::vector<F_TDU_PRIME> primes;
    std::vector<F_TDU_RAPPEL> rappels;
    std::vector<ContratDeLaPeriode> contrats;
};

constexpr Byte NaturePrevoyance = 0; // of a contract, with NatureRetraiteSupplementaire

// What a recipient organisation is, by TA_TypeOrganismeDestinataire (code table 866).
enum NatureOrganisme : Byte {
    RetraiteComplementaire = 0,
    CongesPayes = 2,
    RetraitePublique = 3,
    AutreRetraite = 4,
    RetraiteCadresEtendue = 6,
};

// How a fund is declared: what an establishment knows of it comes before what the company does.
struct CaisseDeclaree {
    struct Destinataire {
        QString organisme;
        QString contrat;
    };
    std::vector<Destinataire> destinataires;
    QString affiliation;
    QString gestionnaire;
    QString prevoyance;
};

QString familyCode(int situation);
QString shiftCode(bool decale, const F_RENSSAL& fiche);
// The dates of the payslips that pay for those days, after the last that counts elsewhere. One of
// them may be dated later, unless it was made in another establishment than this one. Up to the
// last day that is declared, those that take hours of these days back count with them.
Periode payslipsOf(const HistoriqueDePaie& paie, const Periode& jours, DayNumber counted,
                   const QString& etablissement = {}, DayNumber declared = DernierJour);
// In the order of PeriodeComplete::annuels.
inline constexpr std::array sommesAnnuelles{
    &F_TDU_SALARIE::BaseFiscaleAnnuelle,   &F_TDU_SALARIE::BruteAnnuelle,
    &F_TDU_SALARIE::PlafonneeAnnuelle,     &F_TDU_SALARIE::CSGAnnuelle,
    &F_TDU_SALARIE::CRDSAnnuelle,          &F_TDU_SALARIE::NetImposableAnnuel,
    &F_TDU_SALARIE::FraisAnnuels,          &F_TDU_SALARIE::AvantagesAnnuels,
    &F_TDU_SALARIE::HeuresPayeesAnnuelles, &F_TDU_SALARIE::HeuresTravailleesAnnuelles,
    &F_TDU_SALARIE::HeuresChomageAnnuelles};
// "NN - label" in a code table gives "NN".
QString UGENUTIL_CodeListe(int table, int rang, int longueur = 2);
// Upper case, without accents.
QString enCapitales(const QString& texte);
// The day before the first of the month that holds `date` + `jours` - 1.
DayNumber DADSU_DateReference(DayNumber date, int jours);
double arrondi(double valeur, int decimales = 0);
// To whole units. A sum of cents is never quite whole: 1200 may be 1199.9999999.
double DADSU_Tronque(double valeur);

class Generateur {
public:
    Generateur(const TParamGenerationDADSU& parametres, const BaseDADSU& base);

    // DADSU_GenereDeclaration. Answers 0 or a CodeGeneration.
    int generate();
    // paiesChangees, for the declaration of the parameters.
    std::optional<QStringList> changedSince();

private:
    // An employee's record, and the pay agreed with him.
    struct Situation {
        F_RENSSAL fiche;
        ValeursSalaire salaire;
    };
    // One employee, while he is declared.
    struct Salarie {
        F_SAL salarie;
        Situation actuelle;
        const HistoriqueDePaie& paie;
        std::map<DayNumber, Situation> anciennes; // what asOf() answered
        bool decale = false;                      // hired in the last month, and paid in the next
        std::vector<Coupure> coupures;
        std::vector<PeriodeComplete> periodes;
        Periode actif;          // from his first to his last declared day
        std::set<int> annonces; // the headings of the report that were given

        // The one that also bears the values of the year; null for none.
        PeriodeComplete* dernierePeriode();
    };

    // --- driver.cpp
    void generateNew();
    void completeExisting();
    bool openExisting();
    void readRules();
    void createDeclaration();
    void writeCodeMasks();
    void walkEmployees(const std::function<void(Salarie&)>& then);
    // Of the declared period, unless the user left his establishment out.
    void reportMissingPay(Salarie& employee);
    bool isDeclared(Salarie& employee);
    int groupOf(Salarie& employee);
    // As he was on that day.
    const Situation& asOf(Salarie& employee, DayNumber date);
    void completeFormer(F_RENSSAL& then, const F_RENSSAL& now);
    void declareEmployee(Salarie& employee);
    void reportPeriods(Salarie& employee);
    void report(Salarie& employee, LigneRapportDADSU::Code code, LigneRapportDADSU ligne);
    void writeEstablishments();
    F_TDU_ETABLISSEMENT establishmentRecord(const F_ETA& site);
    void identifyEstablishment(F_TDU_ETABLISSEMENT& bloc, const F_ETA& site);
    bool isExcluded(const F_ETA& etablissement) const;

    // --- heading.cpp
    // As it was in the declared year.
    F_ETA inItsYear(F_ETA etablissement);
    F_ETA siteOrBlank(const QString& code);
    void writeHeading();
    void giveSender(F_TDU_ENTETE& entete);
    void giveHeadOffice(F_TDU_ENTETE& entete);
    void writeFees();

    // --- employee.cpp
    F_TDU_SALARIE employeeRecord(Salarie& employee);
    std::vector<F_HST_CHANGEMENT> changesOf(Salarie& employee);
    void cutPeriods(Salarie& employee);
    // Those that became payable on these days.
    std::vector<F_GHRSAL> eventsOf(const Salarie& employee, const Periode& jours);
    struct PeriodeDAbsence {
        bool avant = false; // it began before he was declared
        QString contrat = {};
    };
    // Null for an absence that no period holds.
    std::optional<PeriodeDAbsence> periodOfAbsence(Salarie& employee, const Periode& absence);
    struct Absence {
        F_GHRSAL evenement;
        QString code;
        PeriodeDAbsence periode = {};
        int jours = 0;
    };
    struct Absences {
        std::vector<Absence> declarees;
        int jours = 0; // of all, declared or not
        int joursDeChomage = 0;
    };
    Absences absencesOf(Salarie& employee);
    void findShortTime(const Salarie& employee, std::vector<Absence>& absences);
    void correctStoppages(std::vector<Absence>& absences);
    static void takeOutGivenBack(std::vector<Absence>& absences);
    bool isPartOfADay(const Absence& absence);
    // Whether it is the rest of one of them, which then has it.
    bool continueAbsence(Salarie& employee, std::vector<Absence>& declared, const Absence& next);
    bool isOfDeclaredOrigin(const F_GHRSAL& event);
    F_TDU_EVENEMENT absenceRecord(const Salarie& employee, const Absence& absence);
    void writeAbsences(Salarie& employee);
    void reportAbsence(Salarie& employee, const Absence& absence);
    void giveTotalsOfTheYear(Salarie& employee);
    void giveEntitlements(Salarie& employee, F_TDU_PERIODE& last);
    std::array<ShortString<3>, 4> motifsOf(const F_HST_CHANGEMENT& change, bool start);

    // --- period.cpp
    PeriodeComplete buildPeriod(Salarie& employee, const Coupure& coupure);
    void describeEstablishment(F_TDU_PERIODE& periode, const F_RENSSAL& fiche);
    void writePeriod(PeriodeComplete& complete);
    double evaluate(const Operand& operand, DayNumber date);
    double collectiveHours(const QString& etablissement, DayNumber date);

    // --- period_job.cpp
    void describeJob(F_TDU_PERIODE& periode, const F_RENSSAL& fiche);
    void describeSchemes(F_TDU_PERIODE& periode, const F_RENSSAL& fiche);
    void describeWorkingTime(F_TDU_PERIODE& periode, const Situation& situation, DayNumber fin);
    void describeDeparture(PeriodeComplete& complete, const F_RENSSAL& fiche);
    void describeSeniority(F_TDU_PERIODE& periode, const Salarie& employee, const F_RENSSAL& fiche);

    // --- period_amounts.cpp
    void giveAccidentRate(PeriodeComplete& complete, const Salarie& employee,
                          const F_RENSSAL& fiche);
    void sumAmounts(PeriodeComplete& complete, const Salarie& employee);
    void sumItems(PeriodeComplete& complete, const Salarie& employee);
    void addTrainingBases(const F_RUB& rubrique, const Salarie& employee, const Periode& jours);
    void sumOtherAmounts(PeriodeComplete& complete, const Salarie& employee);
    void sumBonuses(PeriodeComplete& complete, const Salarie& employee);

    // --- period_kinds.cpp
    void giveElection(F_TDU_PERIODE& periode, const F_RENSSAL& fiche);
    void giveKindFields(PeriodeComplete& complete, Salarie& employee, const Situation& situation);
    void giveMonthlyFields(PeriodeComplete& complete, Salarie& employee, const F_RENSSAL& fiche);
    void givePaidLeaveFields(PeriodeComplete& complete, Salarie& employee,
                             const Situation& situation);
    int yearsInTheTrade(const Salarie& employee, const F_RENSSAL& fiche, DayNumber end);

    // --- organisations.cpp
    bool paysOrganisationOf(int kind, const Salarie& employee, const Periode& jours);
    const CaisseDeclaree& fundIn(const QString& etablissement, int caisse);
    // Its code in the declaration, which its own entry may replace.
    QString declaredCode(const QString& organisme);
    void addOrganisations(PeriodeComplete& complete, Salarie& employee);
    void addSpecificBases(PeriodeComplete& complete, Salarie& employee);
    void addExemption(PeriodeComplete& complete, Salarie& employee, const F_RUB& rubrique);

    // --- provident.cpp
    std::vector<F_PREVOYANCESALARIE> contractsOf(const Salarie& employee);
    std::vector<F_HST_PREVOYANCE> contractChanges(const Salarie& employee, DayNumber from);
    bool hasProvidentContract(const Salarie& employee, int nature);
    void addProvidentContracts(PeriodeComplete& complete, const Salarie& employee);
    void addProvidentContract(PeriodeComplete& complete, const Salarie& employee,
                              const ShortString<10>& code,
                              const std::vector<F_HST_PREVOYANCE>& changes);
    // `termes` is what his contract says, now or before a change.
    void describeContract(F_TDU_PREVOYANCE& contrat, const F_HST_PREVOYANCE& termes);
    void sumProvidentBases(F_TDU_BASEPREV& bases, const Salarie& employee,
                           const ShortString<10>& contrat, const Periode& jours) const;
    void writeSupplementaryPensions(Salarie& employee);
    void writeSupplementaryPension(Salarie& employee, const F_PREVOYANCESALARIE& contrat);
    void writePensionAmounts(Salarie& employee, const ShortString<10>& contrat,
                             const Periode& jours, const F_HST_PREVOYANCE& termes);
    double sumPension(F_TDU_PREVETAB& pension, const Salarie& employee,
                      const ShortString<10>& contrat, const Periode& jours) const;

    // --- Shared
    template <DictionaryRecord R>
    R create(R record)
    {
        const File<R> file = work<R>();
        record.NoEnreg = {};
        *file = record;
        if (!written(SCREER(file)))
            throw EchecGeneration{CodeGeneration::EcritureRefusee};
        return *file;
    }
    template <DictionaryRecord R>
    File<R> work()
    {
        std::any& kept = workFiles_[R::table().structure];
        if (!kept.has_value())
            kept = base_.fichier<R>();
        return std::any_cast<File<R>&>(kept);
    }
    template <DictionaryRecord R>
    File<R> file()
    {
        return owner_.files().add<R>();
    }
    // The record of a company's table, read once; null when it does not exist.
    const F_TAB* code(int type, const QString& code);
    const F_ETA* establishment(const QString& code);
    const F_KES* fund(int code);
    // Code and name of a country other than France.
    std::pair<QString, QString> country(const QString& code);
    // Of a record with a "Complement" and an "Adresse".
    void copyAddress(auto& target, const auto& source, const QString& commune)
    {
        target.Complement = source.Rue2;
        fillAddress(target.Adresse, source, commune);
    }
    void fillAddress(TAdresseDADSU& target, const auto& source, const QString& commune)
    {
        target.Voie = source.Rue1.text();
        target.CodeCommune = commune;
        target.Commune = enCapitales(source.Commune);
        target.CodePostal = source.CodePostal;
        target.BureauDistributeur = enCapitales(source.BureauDistributeur);
        const auto [code, nom] = country(source.Pays);
        target.CodePays = code;
        target.NomPays = nom;
    }
    double sumOfCumuls(const HistoriqueDePaie& paie, const std::array<TDefinitionHeures, 3>& cumuls,
                       const Periode& jours, const HistoriqueDePaie::Filtre& filtre = {});
    bool silent() const { return parametres_.compteRenduSeul != 0; }

    const TParamGenerationDADSU& parametres_;
    const BaseDADSU& base_;
    FileOwner owner_;
    std::map<int, std::any> workFiles_;
    std::map<std::pair<int, QString>, std::optional<F_TAB>> codes_;
    std::map<QString, std::optional<F_ETA>> establishments_;
    std::map<int, std::optional<F_KES>> funds_;
    std::map<std::pair<QString, int>, CaisseDeclaree> caissesDeclarees_;

    Byte genre_ = GenreDADSU::Complete;
    Periode declaree_;
    DayNumber reference_ = 0; // the last day of the month after the declared period
    F_TDU_DECLARATION declaration_;
    F_TDU_ENTETE entete_;
    F_DAS0 das_;
    std::vector<RubriqueDeclaree> rubriques_; // in the order of their codes
    std::vector<F_PREVOYANCE> contrats_;
    std::vector<int> cumuls_; // every one that the company defines

    int groupe_ = 0; // of the two-group declarations: 1 farm workers, 2 the others
    bool filtreGroupe_ = false;
    bool autreGroupe_ = false; // somebody waits for the second pass
    bool secondePasse_ = false;
    bool sansMontant_ = false; // the employees are added to a declaration that exists

    std::set<QString> rencontres_; // establishments to declare
    std::set<QString> avecSalaries_;
    // What each is taxed on.
    struct BasesEtablissement {
        double apprentissage = 0;
        double formationCDD = 0;
        double formation = 0;
        double contributionApprentissage = 0;
    };
    std::map<QString, BasesEtablissement> basesEtablissements_;
    struct Recapitulatif {
        double base = 0;
        double montant = 0;
    };
    std::map<std::array<QString, 3>, Recapitulatif> recapitulatifs_;
    QString premierEtablissement_; // of the insurances, when nobody is at the head office
    bool siegeDeclare_ = false;
};

// The employees whose payslips now give another pay than that declaration; nothing when they could
// not be read.
std::optional<QStringList> paiesChangees(const BaseDADSU& base, int declaration);

} // namespace ravo
