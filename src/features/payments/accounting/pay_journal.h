// The accounting entries of a selection's payslips, made from the company's models.
#pragma once

#include "core/forms/marks/marked_set.h"
#include "features/payments/accounting/analytic_shares.h"

#include <functional>
#include <set>

namespace ravo {

struct OptionsJournal {
    bool bulletinEnCours = false; // the open payslips too, once calculated
    bool dejaTransferes = false;  // those transferred before too, from `debut` on
    bool avecLesAnciens = true;   // those never transferred, however old, and not from `debut` on
    DayNumber debut = 0;
    DayNumber fin = 0;
    bool parMois = false; // each month has entries of its own, and not one sum for all
    bool ecrituresNulles = false;
    bool tousLesAxes = true;
    bool ordreAnalytique = false;                   // the shares of one account stay apart by order
    const EnsembleMarques* piecesExclues = nullptr; // record numbers
    const EnsembleMarques* lignesExclues = nullptr;
    // For an employee as he was placed on a payslip, whether it counts. All do without it.
    std::function<bool(const F_SAL& lieu)> accepte = {};
};

enum class Sens { Debit = 0, Credit = 1 };

struct EcritureAnalytique {
    int axe = 0;
    QString compte;
    Sens sens = Sens::Debit;
    double montant = 0;
};

struct ElementEcriture {
    const F_MOD* element;
    double montant = 0;
};

struct EcritureDePaie {
    const LigneEcriture* ligne = nullptr;
    Sens sens = Sens::Debit;
    double montant = 0;                // never negative: the side says it
    std::optional<F_SAL> salarie = {}; // of an entry for one employee
    QString compteAuxiliaire = {};     // of a collective account
    std::vector<ElementEcriture> elements = {};
    std::vector<EcritureAnalytique> analytiques = {};
};

struct PieceDePaie {
    const PieceEcriture* modele = nullptr;
    DayNumber mois = 0; // the first day of the one that it books; 0 unless they are apart
    std::vector<EcritureDePaie> ecritures;

    // Debit less credit.
    double solde() const;
};

// The account that the accounting program is told. It may want the accounts of employees made of
// the root of the collective one, then their own.
QString compteTransfere(const QString& general, const QString& auxiliaire);

// What the closed payslips still have for the accounting program.
struct ResteATransferer {
    std::optional<DayNumber> premier; // the date of the oldest payslip that a transfer would book
    // Those that were corrected once booked: record numbers, and whose they are.
    std::vector<RecordNumber> corriges;
    QStringList nomsDesCorriges;
};
ResteATransferer resteATransferer();
// How many closed payslips up to that day no transfer has booked, by the first day of their month.
// None in a company that has never made one here.
std::map<DayNumber, int> bulletinsATransferer(DayNumber limite);

class JournalDePaie {
public:
    explicit JournalDePaie(OptionsJournal options);

    // A line that has lost its selection, which would be booked for nobody.
    const LigneEcriture* ligneSansSelection() const;
    bool isEmpty() const { return pieces_.empty(); }

    void add(const F_SAL& salarie);
    // Ends the entries, once every employee is in.
    void finish();

    const std::vector<PieceDePaie>& pieces() const { return pieces_; }
    // The closed payslips that it holds, by record number.
    const std::vector<RecordNumber>& bulletins() const { return bulletins_; }
    // From the month of the oldest one, which may come before the period asked for.
    Periode periode() const { return {debut_, options_.fin}; }
    // The items of those payslips that the entries leave out: an employer's share that no line
    // takes, neither as a charge nor as a debt, so that they balance without it; and, when they
    // don't balance, what no line takes of the net.
    const std::set<int>& sansEcriture() const { return sansEcriture_; }
    // What goes to the analytic waiting account for want of shares that others have.
    QStringList sansParts() { return ventilation_.sansParts(); }
    // Whose collective account has no account of his own, as his colleagues have.
    QStringList sansAuxiliaire() const
    {
        return aDesAuxiliaires_ ? sansAuxiliaire_ : QStringList();
    }
    // The models and the lines that the user leaves out.
    const QStringList& modelesLaisses() const { return modelesLaisses_; }
    // Who has pay, or a part of it, that no line takes, those that the user leaves out included.
    const QStringList& salariesSansEcriture() const { return salariesSansEcriture_; }

private:
    // Those who make one entry of a line.
    struct Groupe {
        double montant = 0;
        std::optional<F_SAL> salarie;
        std::vector<double> elements;
        // By axis, side, order and account.
        std::map<std::tuple<int, bool, int, QString>, double> parts;
    };
    struct Ligne {
        const LigneEcriture* modele;
        std::map<DayNumber, std::map<QStringList, Groupe>>
            mois; // one in all, unless they are apart
    };

    std::vector<F_HAFF> payslipsOf(const F_SAL& salarie);
    // Answers what it adds to the balance of the piece.
    double add(Ligne& ligne, const F_SAL& salarie, const PaieDuBulletin& paie);
    // Under which its entries are; 0 when all are together.
    DayNumber monthOf(const F_HAFF& bulletin) const;
    PieceDePaie pieceOf(std::size_t modele, DayNumber mois);
    void noteHalfBooked(int piece);
    void noteForgotten(const PaieDuBulletin& paie);
    double valueOf(const F_MOD& element, const PaieDuBulletin& paie);
    EcritureDePaie entryOf(const LigneEcriture& modele, const Groupe& groupe);

    const OptionsJournal options_;
    FileOwner owner_;
    std::vector<PieceEcriture> modeles_;
    std::vector<std::vector<Ligne>> lignes_; // by piece
    std::map<QString, int> cumuls_;          // of the constants that lines name
    std::map<QString, bool> collectifs_;
    LecteurDePaie paie_;
    VentilationDeLaPaie ventilation_;
    std::vector<RecordNumber> bulletins_;
    DayNumber debut_ = options_.debut;
    std::set<std::pair<int, int>> prises_; // the items that lines take, by MO_TypeElement
    std::set<int> sansEcriture_;
    std::set<int> horsDuNet_;
    QStringList salariesSansEcriture_;
    int salaries_ = 0;
    std::vector<QStringList> desequilibres_; // by piece, whose entries don't balance
    bool lignesLaissees_ = false;            // the user has left some out
    QStringList modelesLaisses_;
    QStringList sansAuxiliaire_;
    bool aDesAuxiliaires_ = false;
    std::vector<PieceDePaie> pieces_;
};

} // namespace ravo
