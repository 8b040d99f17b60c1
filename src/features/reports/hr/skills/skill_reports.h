// The reports that start from skills: who has each, and who has all that are wanted.
#pragma once

#include "features/reports/hr/skills/career_report.h"
#include "toolkit/common/code_range.h"

namespace ravo {

class TObjetEditionCompetencesAcquises : public TObjetEditionCarrieres {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    bool composeRangs() override;

private:
    PlageDeCodes competences_;
    std::array<ShortString<5>, 2> memos_;
    std::array<Byte, 2> niveaux_{0, 9};

    F_TABGCC competence_;
    Acquise acquise_;
    QString nom_;
    QString emploi_;
    QString anciennete_;
};

// The employees who have every skill of a set: those that the user ticked, or those that a post or
// a job type needs. An empty set takes whoever has a skill.
class TObjetCompetencesRecherche : public TObjetEditionCarrieres {
public:
    bool EvenementCommande(int commande) override;

protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;

private:
    Answer enterCode(FieldCall& call, GenrePoste genre);

    Byte mode_ = 0; // a GenrePoste, the other way round: 0 by post
    bool detail_ = false;
    ShortString<10> poste_;
    ShortString<10> emploiType_;
    QString libellePoste_;
    QString libelleEmploiType_;
    std::vector<F_TABGCC> cherchees_;

    F_TABGCC competence_;
    Acquise acquise_;
    QString nom_;
    QString emploi_;
    QString origine_; // the post or the job type whose skills are searched
};

} // namespace ravo
