// The reports that start from posts: what each needs beside what its holders have, and those that
// are vacant.
#pragma once

#include "features/reports/hr/skills/career_report.h"
#include "toolkit/common/code_range.h"

namespace ravo {

class TObjetEditionCompetencesRequises : public TObjetEditionCarrieres {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;

private:
    struct Exigence {
        F_DESCOMP ligne;
        F_TABGCC code;
    };

    static std::vector<Exigence> exigences(GenrePoste genre, const QString& code);
    void composePoste(const F_POSTE& poste, const QHash<QString, Acquise>& acquises);
    void composeEmploiType(const F_POSTE& type);
    Day depuisDansPoste(const Personne& personne) const;

    Byte emploisTypes_ = 0;
    bool sansTitulaire_ = false;
    bool pageParPoste_ = false;
    PlageDeCodes postes_;
    PlageDeCodes types_;

    F_POSTE poste_;
    Personne titulaire_;
    Day depuis_;
    Exigence exigence_;
    std::optional<Acquise> acquise_;
    int totalRequis_ = 0;
    int totalAcquis_ = 0;
};

// A post whose holders have all left, and one to be filled that nobody holds.
class TObjetPostesVacants : public TObjetEditionCarrieres {
public:
    bool EvenementCommande(int commande) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    bool composeRangs() override;

private:
    PlageDeCodes postes_;
    PlageDeCodes types_;
    std::vector<F_TABGCC> cherchees_;
    F_TABGCC competence_;

    F_POSTE poste_;
    QString emploiType_;
    QString superieur_;
    Day vacance_;
};

} // namespace ravo
