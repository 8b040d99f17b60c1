// The dated changes of an employee's situation. A history record holds what was in force up to its
// date: it becomes an entry of that date, under which come the values that changed with it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "features/exchange/rules/informations.h"

namespace ravo {

class FileOwner;

// Goes through an employee's records of a kind, from that day on, with the file on each.
void walkHistorique(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber debut,
                    const std::function<void(const RecordFile&)>& traite);

struct EntreeHistorique {
    DayNumber date = 0;
    QString code; // of the reason, if it has one
    bool fin = false;
};

struct ValeurChangee {
    DayNumber date = 0;
    const InformationSalarie* information = nullptr;
    QString valeur;
};

class ChangementsSalarie {
public:
    // A value of the personnel record as it was up to a date, in the establishment where he then
    // was; the operand is the contractual one of a salary history.
    struct Etat {
        F_RENSSAL fiche;
        DayNumber date = 0;
        QString etablissement = {};
        std::optional<Operand> contractuel = {};
    };
    using Encode = std::function<QString(const InformationSalarie&, const Etat&)>;

    // From the first day of `periode` on. `annee` is the payroll year, at whose bounds the
    // declared situation is always given.
    ChangementsSalarie(FileOwner& owner, const F_RENSSAL& fiche, const Periode& periode,
                       const Periode& annee, CodesEchange& codes, Encode encode);

    const std::vector<EntreeHistorique>& entrees() const { return entrees_; }
    // Those of an entry.
    std::vector<const ValeurChangee*> changements(const EntreeHistorique& entree) const;
    bool hasChanges() const { return !changements_.empty(); }

private:
    std::vector<Etat> etats(FileOwner& owner, int type);
    void bornesDeLAnnee(std::vector<Etat>& etats);
    void Exter_ParcourtHistorique(FileOwner& owner, int type);
    void Exter_NoteChangement(const ValeurChangee& valeur, const QString& precedente,
                              DayNumber datePrecedente, bool force);
    void motifs(FileOwner& owner);
    void note(DayNumber date, const QString& code, bool fin);
    QString etablissementAu(DayNumber date) const;

    const F_RENSSAL& fiche_;
    const Periode periode_;
    const Periode annee_;
    CodesEchange& codes_;
    const Encode encode_;
    std::vector<EntreeHistorique> entrees_;
    std::vector<ValeurChangee> changements_;
};

} // namespace ravo
