// Who is paid, how, from which account to which, and how much.
#pragma once

#include "core/datamodel/records/F_CUM2SAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/periods/advances.h"
#include "core/payroll/periods/payments_made.h"
#include "core/report-objects/period_pay.h"

#include <set>

namespace ravo {

// ModeDePayement. The company names the others.
namespace ModePaiement {
constexpr int Virement = 0;
constexpr int Cheque = 1;
constexpr int Nombre = 5;
} // namespace ModePaiement

// An account as files and prints need it.
struct CompteBancaire {
    TRib rib;
    TRibCFONB cfonb;
    QString banque = {};
    QString guichet = {};
    QString titulaire = {};
    QString iban = {}; // without blanks; empty when it is not complete

    // What it lacks for a SEPA transfer, and for a French one.
    bool ibanValide() const;
    bool bicValide() const;
    bool ribValide() const;
    // Where the money goes.
    bool memeCompte(const CompteBancaire& other) const;
};

// What a payment gives of a payslip or an advance.
struct PartDePaiement {
    PieceVersee piece;
    double montant = 0;
    bool difference = false; // it had been paid, and has changed since
    bool autreMode = false;  // its payslip was to be paid in another way, and may have been
};

struct Paiement {
    F_SAL salarie;
    int mode = 0;
    CompteEmetteur emetteur;
    int banque = 0; // of the employee: 0 for the first
    CompteBancaire compte;
    double montant = 0;
    int modeDeLaFiche = 0; // today's, when a closed payslip has its own
    std::vector<PartDePaiement> parts = {};
    bool paye = false; // it is known to have been: its entry needs no account
    DayNumber sortiLe = 0;
    std::vector<Sortie> remplace = {}; // what went out before, whose place it takes
};

enum class FormatVirement { National = 0, Sepa = 1 };

struct OptionsPaiements {
    std::set<int> modes;
    std::optional<int> acompte = {}; // the number, from 0, of the advance that is paid
    bool bulletinEnCours = true;
    bool historique = false; // the payslips closed within the period too
    Periode periode = {};
    std::optional<CompteEmetteur> compteUnique = {}; // pays everybody
    // Leaves out what went out that way already: a list or a test file has everybody.
    std::optional<Voie> voie = {};
};

class ListeDesPaiements {
public:
    // Its files are apart from the report's.
    explicit ListeDesPaiements(OptionsPaiements options) : options_(std::move(options)) {}

    void add(const F_SAL& salarie);
    // By mode, then by paying account; else in the order in which they came.
    void sort();
    // Leaves the payments that transfers can make. The files pay these and the entries book these:
    // both ask here. Answers who has no account that would do.
    QStringList gardeLesVirements(FormatVirement format);
    // Notes what too much of one payslip gives of another, where nothing is left to pay: the
    // entries would count both.
    [[nodiscard]] bool noteCompensations();
    // What these accounts gave did not arrive: it is among the payments again.
    void refais(const std::vector<CompteEmetteur>& emetteurs);
    // These were noted. Somebody may be in the file of another account too.
    void relisLesSorties(std::span<const Paiement> notes);
    // Whose payslips, payments or bank details have changed since they were read.
    QStringList changesDepuis(std::span<const Paiement> lus) const;

    std::vector<Paiement> paiements;
    // What has gone out, by the account that gave it.
    std::vector<Paiement> dejaSortis;
    // Who has had more than his payslips now say, and by how much.
    QStringList tropPayes;
    // Who is left out: his payslips come to nothing or less, or that of the month is not printed.
    QStringList sansNet;
    QStringList nonEdites;
    // Who has a payslip closed within the month, which this run does not pay.
    QStringList clotures;
    // Whose closed payslip was to be paid in this way, which his record has changed since.
    QStringList autrement;
    // Who has left, and is no longer paid: worth a word only when nobody is.
    QStringList partis;
    // Who is paid an advance that is already noted as paid.
    QStringList dejaVerses;
    // Whose payslip of the open month doesn't take back an advance that he had.
    QStringList avecAcompte;

private:
    using Montants = std::array<double, 3>; // all, to the first bank, to the second

    // What one payslip or advance gives.
    struct Du {
        PieceVersee piece;
        Montants entier;
        DejaSorti sorti;
        DejaSorti verse = {}; // for the entries: what was paid
        bool autreMode = false;
        std::vector<Sortie> refaites = {}; // that went out, and are to go out again

        DejaSorti acquis() const;
        Montants reste() const;
    };
    // Of one employee: the payslips that are paid together, or an advance.
    struct Dossier {
        F_SAL salarie;
        int mode = 0;
        std::vector<Du> dus;
        std::optional<int> banqueDeLAcompte = {};
    };

    Du duDe(const PieceVersee& piece, Montants montants);
    void payNet(const F_SAL& salarie);
    CumulsPayes netOfOpenPayslip(const F_SAL& salarie);
    bool hasUnpaidClosedPayslip(const F_SAL& salarie);
    void payAdvance(const F_SAL& salarie);
    void addAdvance(const F_SAL& salarie, const Acompte& details, Du du);
    // False when it comes to nothing.
    bool add(Dossier dossier);
    bool pay(const Dossier& dossier);
    void nameSorties(const Dossier& dossier);
    void payTo(const Dossier& dossier, int rank, int banque, double rompu);
    std::map<CompteEmetteur, double> emetteursDe(const Dossier& dossier, const Du& du,
                                                 double montant, int rank, int banque);
    CompteEmetteur emetteurDe(const F_SAL& salarie, const Sortie& sortie);
    CompteEmetteur ownEmetteur(const F_SAL& salarie);
    Paiement paymentTo(const Dossier& dossier, int banque, const CompteEmetteur& emetteur);
    const F_RENSSAL& recordOf(const F_SAL& salarie);

    const OptionsPaiements options_;
    const std::set<int> acomptesEnAttente_ =
        options_.acompte ? std::set<int>() : employeesWithPendingAcompte();
    std::vector<Dossier> dossiers_;
    FileOwner owner_;
    LecteurDePaie paie_;
};

// "Oui" in a Boite::Avertissement, where Enter answers "Non".
constexpr int ouiMalgreTout = 0;

// As messages name him.
QString designation(const F_SAL& salarie);
// The first ones, on one line, then how many more there are.
QString quelquesUns(const QStringList& noms);

// Reads an establishment's account; nothing when there is none.
std::optional<F_RIB> readCompteEmetteur(FileOwner& owner, const CompteEmetteur& emetteur);
CompteBancaire compteDe(FileOwner& owner, const F_RIB& compte);

} // namespace ravo
