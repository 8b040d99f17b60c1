// Who is to be paid, and how much: an employee's printed and closed payslips, or one of his
// advances, less what has gone out already. Whoever gets nothing has a remark that says why.
//
// What a payslip or an advance gives him is, one after the other:
//   due         the payslip is printed or closed, or the advance typed, and the run pays its mode:
//               PieceDue
//   proposed    as far as nothing has gone out of it: Paiement, in payment_list.h. The run of a
//               list or of a trial file ends here
//   gone out    its file is written or its cheque printed, or the user noted the advance as paid:
//               Sortie, in payments_made.h
//   made again  the user says that it did not arrive. All of it is due again, and its new payment
//               takes the place of the old one: PieceDue::refaites
//   changed     its payslip was corrected since. The user is asked about what it lacks, and told
//               what is too much: Doute::Difference, RemarquePaiement::TropPaye
// Its entry in the accounts goes the same way, on its own, as Voie::Ecriture.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/report-objects/period_pay.h"

#include <functional>
#include <set>

namespace ravo {

// ModeDePayement. The company names the others.
namespace ModePaiement {
constexpr int Virement = 0;
constexpr int Cheque = 1;
constexpr int Nombre = 5;
} // namespace ModePaiement

constexpr int deuxBanques = 2; // _SalChoixPaiement, which else is the one that is paid

struct OptionsPaiements {
    std::set<int> modes;
    std::optional<int> acompte = {}; // the number, from 0, of the advance that is paid
    bool bulletinEnCours = true;
    bool historique = false; // the payslips closed within the period too
    Periode periode = {};
    std::optional<CompteEmetteur> compteUnique = {}; // pays everybody
    // Leaves out what went out that way already: a list or a test file has everybody.
    std::optional<Voie> voie = {};
    // Says how and from where each was paid. A run that pays in one way follows today's record.
    bool etat = false;
    // Leaves out the payslips of other places; those that are closed were made where he was then.
    std::function<bool(const F_SAL& lieu)> accepte = {};
};

struct RemarquePaiement {
    // Why somebody is not paid, or not just what his payslips say: the numbers of the messages.
    enum Motif {
        Parti = 0,               // worth a word only when nobody is paid
        SansNet = 5621,          // his payslips or his advance come to nothing
        NonEdite = 5623,         // his payslip of the open month is not printed
        DejaVerse = 5626,        // paid, though his advance is noted as paid
        Cloture = 5627,          // a payslip closed within the month is not paid by this run
        AcompteNonRetenu = 5628, // paid, though his payslip leaves out an advance that he had
        SansCompte = 5630,       // no transfer can reach him
        SansBic = 5631,          // paid all the same
        TropPaye = 5636,         // he has had that much more than his payslips now say
        TropComptabilise = 5637, // and his entries, more than he was paid
        AutreMoyen = 5639,       // his closed payslip was to be paid so, his next ones are not
        Change = 5645,           // his payslip, his account or his payments, since they were read
    };

    F_SAL salarie;
    Motif motif;
    double montant = 0;
};
using RemarquesPaiement = std::vector<RemarquePaiement>;

// What the user is asked about before it is paid.
enum class Doute {
    Aucun,
    Difference, // it had been paid, and has changed since
    AutreMode,  // its payslip was to be paid in another way, and may have been
};

using MontantsParBanque = std::array<double, 3>; // all, to the first bank, to the second

// What one payslip or advance gives.
struct PieceDue {
    PieceVersee piece;
    MontantsParBanque entier;
    DejaSorti sorti = {};
    DejaSorti verse = {}; // for the entries: what was paid
    bool autreMode = false;
    QString etablissement = {};        // of a statement: where he was then; else where he is now
    DayNumber prevuLe = 0;             // as the payslip says
    std::vector<Sortie> refaites = {}; // that went out, and are to go out again

    // Without what is to go out again.
    DejaSorti acquis() const;
    MontantsParBanque reste() const;
    Doute doute() const;
    // As it was read, whatever the user has answered since.
    bool memeLecture(const PieceDue& other) const;
};

// Of one employee: the payslips that are paid together, or an advance.
struct PaiementDu {
    enum Etat {
        APayer,
        Solde,    // it has gone out
        TropPaye, // and was more than is due
        SansNet,  // it comes to nothing
    };

    F_SAL salarie;
    int mode = 0;
    std::vector<PieceDue> pieces = {};
    std::optional<int> banqueDeLAcompte = {}; // of the employee: 0 for the first
    double rompuPrecedent = 0;                // what is left of an earlier payment

    Etat etat() const;
    // All that is left to pay; below nothing when he has had too much.
    double reste() const;
    // What his payslips have left of these amounts.
    double resteDe(int rank) const;
    // It goes with a payslip, once.
    double rompu() const;
};

class PaiementsDus {
public:
    // Moves the owner's records of the employee.
    PaiementsDus(FileOwner& owner, const OptionsPaiements& options)
        : owner_(owner), options_(options)
    {
    }

    // One for each way in which his payslips are paid, or for each payment of the advance. None
    // when there is nothing that this run pays.
    std::vector<PaiementDu> de(const F_SAL& salarie);
    const F_RENSSAL& fiche(const F_SAL& salarie);

    RemarquesPaiement remarques;

private:
    struct Bulletin {
        PieceVersee piece;
        MontantsParBanque montants;
        int mode = 0;
        bool autreMode = false; // than when it was closed
        QString etablissement = {};
        DayNumber prevuLe = 0;
    };

    std::vector<PaiementDu> nets(const F_SAL& salarie);
    std::vector<Bulletin> bulletinsAPayer(const F_SAL& salarie);
    void addClosedPayslips(const F_SAL& salarie, std::vector<Bulletin>& bulletins);
    CumulsPayes netOfOpenPayslip(const F_SAL& salarie);
    bool attendSonEdition(const F_SAL& salarie);
    bool isClosedThisMonth(const F_SAL& salarie) const;
    bool hasUnpaidClosedPayslip(const F_SAL& salarie);
    std::optional<PieceDue> netDu(const F_SAL& salarie, const Bulletin& bulletin);

    std::vector<PaiementDu> acomptes(const F_SAL& salarie);
    std::vector<PieceDue> acomptesRepris(int salarie);
    std::optional<PieceDue> acompteEnCours(const F_SAL& salarie, const Acompte& acompte);
    double valeurDeLaConstante(const F_SAL& salarie, const QString& code);

    PieceDue pieceDue(const PieceVersee& piece, const MontantsParBanque& montants);

    FileOwner& owner_;
    const OptionsPaiements options_;
    const std::set<int> acomptesEnAttente_ =
        options_.acompte ? std::set<int>() : employeesWithPendingAcompte();
    LecteurDePaie paie_;
};

// In the decimals of the company's amounts.
double montantArrondi(double montant);
// As much of `voulu` as `total` has, whatever their sign.
double partDe(double total, double voulu);

// With the amount, when there is one.
QStringList designations(const RemarquesPaiement& remarques);
// The first ones, on one line, then how many more there are.
QString quelquesUns(const QStringList& noms);

} // namespace ravo
