// The dated lines of an employee: each is the hours that a time clock counts of a day, or an
// absence or another event.
#pragma once

#include "core/forms/field_descriptor.h"
#include "features/import/rules/kinds/pay/absences.h"
#include "features/import/rules/kinds/pay/clockings.h"

namespace ravo {

class EvenementsLus {
public:
    explicit EvenementsLus(SalarieLu& lu) : lu_(lu), absences_(lu), pointages_(lu) {}

    void declare();
    // `parBadge`: its date will say who has the badge.
    void commence(bool parBadge);
    ValueRef champ(const DescripteurChamp& champ);
    // The line gives this field.
    void mark(const DescripteurChamp& champ) { heuresLues_ += champ.TypeChamp == FieldKind::Time; }
    DayNumber jour() const { return evenement_.EV_PeriodeDebut; }
    // The line is accepted. One that a time clock gives takes the place of the one that it gave
    // before.
    void take(bool pointage);

    // What a time clock gives waits for the end of the file.
    bool empty() const { return absences_.empty(); }
    void clear() { absences_.clear(); }
    QStringList matriculesEnAttente() const { return absences_.matriculesEnAttente(); }
    void reprends(const QString& matricule) { absences_.reprends(matricule); }
    QStringList matriculesPointes() const { return pointages_.matricules(); }
    // False when a write failed.
    [[nodiscard]] bool write(ContexteEvaluation& contexte);
    [[nodiscard]] bool writePointages(ContexteEvaluation& contexte);
    void finish()
    {
        absences_.finish();
        pointages_.finish();
    }

private:
    void prendLesHeuresTravaillees();
    int refus(bool pointage);
    int lisLesHeures(bool& pointage);
    bool isSeuil(const ShortString<4>& nature);

    SalarieLu& lu_;
    AbsencesLues absences_;
    PointagesLus pointages_;
    F_GHRSAL evenement_;
    bool parBadge_ = false;
    bool horaires_ = false;                   // its hours are those of its times
    int heuresLues_ = 0;                      // midnight is stored as an hour that is missing
    std::optional<std::set<QString>> seuils_; // the natures that overtime is worked out under
};

} // namespace ravo
