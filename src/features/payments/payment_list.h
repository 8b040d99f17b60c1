// How what is due (payments_due.h) is paid: from which account to which, and how much.
#pragma once

#include "features/payments/bank_account.h"
#include "features/payments/payments_due.h"

namespace ravo {

// What a payment gives of a payslip or an advance.
struct PartDePaiement {
    PieceVersee piece;
    double montant = 0;
    Doute doute = Doute::Aucun;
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
    bool paye = false;     // it is known to have been: its entry needs no account
    DayNumber sortiLe = 0; // of an entry that is due: the day of the payment that it books
    DayNumber prevuLe = 0; // as his payslip says
    std::vector<Sortie> remplace = {}; // what went out before, whose place it takes
};

// From which account, and for an entry or a statement on which day; a run that pays leaves 0.
using Depart = std::pair<CompteEmetteur, DayNumber>;

double totalDe(std::span<const Paiement> paiements);
// Those of each paying account, by which they are sorted.
std::vector<std::span<const Paiement>> parEmetteur(std::span<const Paiement> paiements);
// They have gone out that way, each on its day: all are noted, or none.
[[nodiscard]] bool noteLesSorties(std::span<const Paiement> paiements, Voie voie);

// The open month, unless only closed payslips are paid.
DayNumber dernierMoisPaye(std::span<const Paiement> paiements);

enum class FormatVirement { National = 0, Sepa = 1 };

class ListeDesPaiements {
public:
    // Its files are apart from the report's.
    explicit ListeDesPaiements(OptionsPaiements options)
        : options_(std::move(options)), dus_(owner_, options_)
    {
    }

    void add(const F_SAL& salarie);
    // By mode, then by paying account; else in the order in which they came.
    void sort();
    // Leaves the payments that transfers can make. The files pay these and the entries book these:
    // both ask here.
    void gardeLesVirements(FormatVirement format);
    // Notes what too much of one payslip gives of another, where nothing is left to pay: the
    // entries would count both.
    [[nodiscard]] bool noteCompensations();
    // What these accounts gave did not arrive: it is among the payments again.
    void refais(const std::vector<CompteEmetteur>& emetteurs);
    // These were noted. Somebody may be in the file of another account too.
    void relisLesSorties(std::span<const Paiement> notes);
    // Whose payslips, payments or bank details have changed since they were read.
    RemarquesPaiement changesDepuis(std::span<const Paiement> lus) const;

    // The payments of several employees to one account, though they don't live together: a slip, or
    // a fraud. One for each of them.
    std::vector<std::vector<Paiement>> comptesPartages();
    // Whether somebody is paid, was paid, or waits for a payslip that can be.
    bool concerneQuelquun() const;
    // Who has that remark. It is taken off, so that each is told once.
    RemarquesPaiement prends(RemarquePaiement::Motif motif);

    std::vector<Paiement> paiements;
    // What has gone out, by the account that gave it.
    std::vector<Paiement> dejaSortis;

private:
    void nameSorties(const PaiementDu& du);
    void pay(const PaiementDu& du);
    RemarquePaiement::Motif tropPaye() const;
    void payNet(const PaiementDu& du);
    void payTo(const PaiementDu& du, int rank, int banque, double rompu);
    std::vector<Paiement> byDepart(const PaiementDu& du, int rank, int banque);
    void prendLaPlace(const PaiementDu& du, int rank, std::vector<Paiement>& payments);
    std::map<Depart, double> departsDe(const PaiementDu& du, const PieceDue& piece, double montant,
                                       int rank, int banque);
    CompteEmetteur emetteurDe(const F_SAL& salarie, const Sortie& sortie);
    // Of that establishment, or else of the one where he is.
    CompteEmetteur ownEmetteur(const F_SAL& salarie, const QString& etablissement = {});
    Paiement paymentTo(const PaiementDu& du, int banque, const CompteEmetteur& emetteur);

    const OptionsPaiements options_;
    FileOwner owner_;
    PaiementsDus dus_;
    std::vector<PaiementDu> examines_; // paid or not
};

// "Oui" in a Boite::Avertissement, where Enter answers "Non".
constexpr int ouiMalgreTout = 0;

} // namespace ravo
