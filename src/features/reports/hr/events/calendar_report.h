// The calendar of each employee, in a line of up to 62 days, and how many are there on each.
#pragma once

#include "core/payroll/events/company_calendar.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Calendrier = 53;
}

class TObjetCalendrier : public TObjetEditionRien {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void BlocsEtatDebut(Blocs&) override {}
    bool EtapeFinGroupeSansSuite() override;
    bool EtapeSpecifique() override;
    void BlocsSpecifiques(Blocs& blocs) override;

private:
    std::optional<std::size_t> rangDe(const DescripteurChamp& champ) const;
    Answer draw(FieldCall& call);
    Answer explain(FieldCall& call);
    Answer choosePlanning(FieldCall& call);
    QString moisAuDessusDe(int rang) const;
    QString mois() const;

    bool tousLesPlannings_ = true;
    ShortString<10> planning_;
    Byte type_ = 0; // of the events shown
    std::optional<AspectsDuCalendrier> aspects_;
    std::vector<JourDessine> jours_; // of the current employee
    std::vector<int> presents_;      // on each day
    int salaries_ = 0;
    TBaseF apart_;
};

} // namespace ravo
