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

private:
    std::uint16_t levels_ = 0xFFFF;
};

// The matricules of the others. A user who may see every level costs no reading.
QSet<QString> salariesCaches(int fonction);

// For a code that the user typed and that brings the employee's own data, or changes it: an
// employee whom that function hides is refused, and the missing right told.
bool exigeSalarieVisible(const QString& matricule, int fonction);

} // namespace ravo
