// The absences and other events of an employee's pay period, as a table that is edited in memory
// and then written back.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/constants/event_records.h"

#include <optional>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_RENSSAL;

class TTabABS {
public:
    static constexpr int capacity = 150;

    // On the employee of the owner's F_RENSSAL. The table takes the natures that have `option`:
    // OptionNature::AbsenceReelle or AbsencePrevue.
    TTabABS(FileOwner& fichiers, int option);

    void TABABS_ChargeAbsences();

    // A row is its event; one that has no nature is free. While there is room the last one is.
    int count() const { return int(rows_.size()); }
    const F_GHRSAL& ligne(int row) const { return rows_[row]; }
    bool modifiee() const { return changes_ > 0; }
    int changes() const { return changes_; }
    // Some row has a nature but lacks a date or its number, and would not be kept.
    bool hasIncompleteLine() const;

    // None when there is no such nature, or when it does not belong to this table.
    std::optional<F_GHR> nature(const ShortString<4>& code) const;
    bool accepte(const F_GHR& nature) const { return nature.NE_BaseDeCalcul.test(option_); }
    bool hasNatures() const;

    // The number as the user reads it: what his nature counts between his dates, not its code.
    Operand nombreAffiche(int row) const;
    // A closed payslip or a recording has taken it.
    bool estFigee(int row) const;
    bool datesModifiables(int row) const;
    bool validiteModifiable(int row) const;
    bool nombreModifiable(int row) const;
    bool motifModifiable(int row) const;
    // Whether a work stoppage made it, where it is then changed.
    bool vientDUnArret(int row) const;
    // Its days that closed payslips have withheld already; both are 0 when there are none.
    Periode joursPayes(int row);

    void setNature(int row, const F_GHR& nature);
    void setDebut(int row, DayNumber debut);
    // False for an end before the start.
    bool setFin(int row, DayNumber fin);
    void setDemiJournees(int row, bool apresMidi, bool matin);
    void setNombre(int row, const Operand& nombre);
    void setMotif(int row, const QString& motif);
    void setValidite(int row, DayNumber validite);
    void TABABS_SupprimeLigne(int row);
    // A planned absence that is alone of its nature goes on for three more weeks. Answers whether
    // rows were added.
    bool TABABS_GenereSuites(int row);

    // Asks the user about changed rows whose days or numbers are doubtful. Before any transaction.
    bool confirme();
    // Inside the caller's transaction. The table does not change, so a failed save can be tried
    // again; after a good one, value it and load it again.
    [[nodiscard]] bool TABABS_EnregistreAbsences();
    // `salarie` holds the same employee as the table's owner, or is that owner.
    [[nodiscard]] bool valorise(FileOwner& salarie);
    // How many changed rows the last save dropped because their event was deleted elsewhere.
    int lignesDisparues() const { return vanished_; }
    // Why the last save failed; nothing after a good one.
    const QStringList& refus() const { return refus_; }

private:
    const F_RENSSAL& fiche() const;
    DayNumber TABABS_LimiteDates(const F_GHRSAL& ligne) const;
    DayNumber validiteDe(const F_GHRSAL& ligne, DayNumber jour) const;
    F_GHRSAL& toRevalue(int row);
    void partageLeNombre(F_GHRSAL& ligne);
    void keepFreeRow();
    std::optional<F_GHRSAL> readAbsence(ContexteEvaluation& contexte, const F_GHRSAL& ligne);
    bool writeRow(ContexteEvaluation& contexte, F_GHRSAL ligne);
    bool cancelAbsence(ContexteEvaluation& contexte, const F_GHRSAL& ligne);

    FileOwner& fichiers_;
    const int option_;
    FileOwner cursors_;
    const File<F_GHR> natures_ = cursors_.files().add<F_GHR>();
    const File<F_GHRSAL> evenements_ = cursors_.files().add<F_GHRSAL>();
    std::vector<F_GHRSAL> rows_;
    std::vector<F_GHRSAL> loaded_;
    std::vector<F_GHRSAL> deleted_;
    int changes_ = 0; // since it was loaded
    int vanished_ = 0;
    QStringList refus_;
};

} // namespace ravo
