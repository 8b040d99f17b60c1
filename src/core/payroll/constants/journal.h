// The journal of a calculation, which shows every constant, operator and value, and the owner of a
// run: what a batch or a screen gives the calculation and reads back from it.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

#include <functional>
#include <optional>

namespace ravo {

enum class TypeJournal { Cumuls = 0, Rubriques, FinDeCalcul, Temps, ConstanteSurveillee };

struct ContexteLot {
    // The payslip is not going to be stored: the caller's copies of the employee are stamped
    // instead of the file buffers, and failures are shown at once.
    bool simulation = false;

    // Prints one line of the run's report; empty when there is none. It answers false when the
    // report is stopped, and is then dropped. Failures always go to it.
    std::function<bool(const QString& line)> imprime;

    // The journal switch, and what narrows the journal.
    bool journal = false;
    BitSet<1> filtre; // of TypeJournal; empty lets every kind through
    int rubriqueSurveillee = 0;
    std::optional<FixedText<10>> constanteSurveillee; // blank: every constant

    TypeJournal typeEnCours = TypeJournal::Cumuls;
    // In a run on events, the blocks of the report that the line being printed takes.
    std::uint64_t genreDeLigne = 0;

    // Set by a failure that was neither printed nor shown. The caller clears it.
    bool erreur = false;
    // Every failure of the last payslip, printed or not.
    QStringList anomalies;
};

// Labels of the journal, for LibelleCodeC.
namespace LibelleCalcul {
constexpr int CumulNonEcrit = 507;
constexpr int LigneNonEcrite = 508;
constexpr int CumulNonCree = 509;
constexpr int RubriqueAbsente = 518;
constexpr int DivisionParZero = 522;
constexpr int Depassement = 523;
constexpr int HoraireNul = 524;
constexpr int CumulsPredefinis = 525;
constexpr int Rubriques = 526;
constexpr int Nombre = 527;
constexpr int Base = 528;
constexpr int TauxSalarial = 529;
constexpr int TauxPatronal = 530;
constexpr int MontantSalarial = 531;
constexpr int MontantPatronal = 532;
constexpr int Plafond = 533;
constexpr int Plancher = 534;
constexpr int TrancheB = 535;
constexpr int TrancheC = 536;
constexpr int BaseCotisation = 537;
constexpr int TropDeNiveaux = 538;
constexpr int ReferenceCirculaire = 539;
constexpr int ConstanteInconnue = 540;
constexpr int CumulsDeFin = 549;
constexpr int Temps = 564;
} // namespace LibelleCalcul

// Builds the lines for an owner, or for nobody. Test active() before formatting anything: a batch
// evaluates hundreds of constants for each payslip.
class Journal {
public:
    explicit Journal(ContexteLot* lot) : lot_(lot) {}

    bool active() const
    {
        return lot_ && lot_->journal && lot_->imprime &&
               (lot_->filtre.isEmpty() || lot_->filtre.test(int(lot_->typeEnCours)));
    }

    void CALCCST_FixeTypeJournal(TypeJournal type);

    // Goes in front of the next line.
    void setPrefix(QStringView prefix);
    void CALCCST_PrefixeLibelle(int label, QStringView sign = {});

    QString CALCCST_FormeLigne(int level, const QString& text);
    void CALCCST_EcritLigne(int level, const QString& text);
    void CALCCST_EcritValeur(int level, double value, const QString& suffix = {});
    void writeHeading(int label);

    // Sends a line to the owner's report, whatever the switch; false when there is no report.
    bool print(const QString& line);

    // Puts the owner's switch and kind back as they were when it was made.
    class Saved {
    public:
        explicit Saved(Journal& journal);
        ~Saved();
        Saved(const Saved&) = delete;

    private:
        ContexteLot* lot_;
        bool journal_ = false;
        TypeJournal type_ = TypeJournal::Cumuls;
    };

private:
    ContexteLot* lot_;
    QString prefix_;
};

// With a decimal comma, right-aligned in `width`.
QString CALCCST_FormateReel(int width, int decimals, double value);

} // namespace ravo
