// The organisation chart as lines of text, by the posts or by the employees' superiors.
#pragma once

#include <QString>

#include <functional>
#include <vector>

namespace ravo {

struct F_SAL;

struct LigneOrganigramme {
    enum Genre { Racine, Poste, Titulaire };

    Genre genre = Poste;
    QString texte; // indented by its depth
};

// It reads the staff and the posts once. A post, or an employee, is never printed twice, whatever
// circle their superiors make.
class Organigramme {
public:
    // Those whom the user may not see, and those who left before the month of pay, have no name.
    explicit Organigramme(const std::function<bool(const F_SAL&)>& montre);
    ~Organigramme();

    // A post and those under it.
    std::vector<LigneOrganigramme> duPoste(const QString& code) const;
    // The whole staff, `premier` and his people first.
    std::vector<LigneOrganigramme> desSalaries(const QString& premier = {}) const;

private:
    struct Donnees;
    std::unique_ptr<Donnees> donnees_;
};

} // namespace ravo
