// Who may see what concerns an employee, his pay above all. Lists, prints and runs on employees all
// ask here, by the function that opens them.
#pragma once

#include <QSet>
#include <QString>

#include <cstdint>

namespace ravo {

// The levels of confidentiality that a function shows the user. One that has no levels of its own
// goes by those of the employees' records, and so does one that its line of the function list marks
// "[fiche]". One marked "[tous]" must count everybody, as the calculation does; so must 0.
class NiveauxVisibles {
public:
    explicit NiveauxVisibles(int fonction);

    bool tous() const { return levels_ == 0xFFFF; }
    bool contient(int niveau) const { return tous() || (niveau < 16 && (levels_ >> niveau & 1)); }
    // Whoever has no record any more has no level: only who may see every one sees what is left of
    // him. A blank matricule is nobody's.
    bool montre(const QString& matricule) const;

    NiveauxVisibles& operator&=(const NiveauxVisibles& other);

private:
    std::uint16_t levels_ = 0xFFFF;
};

// The others, for a list that asks by matricule again and again.
class SalariesCaches {
public:
    // Those whom either function hides. A user who may see every level costs no reading.
    explicit SalariesCaches(int fonction = 0, int autre = 0);

    bool isEmpty() const { return niveaux_.tous(); }
    bool contains(const QString& matricule) const;

private:
    NiveauxVisibles niveaux_;
    mutable QSet<QString> visibles_; // that are known to be
};

// For a code that the user typed and that brings the employee's own data, or changes it: an
// employee whom that function hides is refused, and the missing right told.
bool exigeSalarieVisible(const QString& matricule, int fonction);

} // namespace ravo
