// The base of the reports on posts, skills and interviews. Each reads the staff and the skills
// once, then composes its lines.
#pragma once

#include "core/datamodel/records/F_TABGCC.h"
#include "core/payroll/skills/posts.h"
#include "core/report-objects/computed_report.h"

#include <QHash>

namespace ravo {

namespace GenreEdition {
constexpr int EntretiensSuivi = 35, CompetencesAcquises = 36, CompetencesRequises = 37,
              SansEntretien = 38, Entretiens = 39, RechercheDeCompetences = 42, PostesVacants = 47;
}

class TObjetEditionCarrieres : public TObjetEditionCalculee {
protected:
    struct Personne {
        QString matricule;
        QString nom;
        QString poste;
        QString emploiType;
        Day embauche;
        double anciennete = 0; // in his post, in months
    };

    // A skill that an employee has.
    struct Acquise {
        QString matricule;
        QString code;
        int niveau = 0;
        int ponderation = 0;
        Day depuis;
        bool declaree = false; // by himself
    };

    // The blocks that these reports share.
    enum Bloc { Ligne = 2, Titre = 28, Total = 29 };

    // The selected employees, in its order. False when the user stops it.
    bool recueille();
    const Personne* selectionnee(const QString& matricule) const;
    // Those that the employee's record shows as his.
    static std::vector<Acquise> competencesAcquises();
    static std::vector<F_TABGCC> competences();

    // Whether the user may see him on this report.
    bool isShowable(const F_SAL& salarie) const;
    // The name of an employee whom he may see; empty otherwise.
    QString nomVisible(const QString& matricule);
    // "2 ans 6 mois"
    static QString duree(double mois);
    // The title of his job type, else of his post.
    QString emploiDe(const Personne& personne);
    QString titreDe(GenrePoste genre, const QString& code);

    std::vector<Personne> personnes;

private:
    QHash<QString, std::size_t> rangs_;
    QHash<QString, QString> noms_;
    std::map<std::pair<GenrePoste, QString>, QString> titres_;
};

} // namespace ravo
