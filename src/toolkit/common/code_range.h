// From a code to a code: two fields of a screen, and the test that they make. A range starts as the
// whole of the codes that exist, and shows their labels:
//
//     PlageDeCodes postes_;
//     postes_.declare(*this, "poste", choisit); // "posteDe", "posteA", "posteDeLibelle"...
//     postes_.setAllCodes(tous);
//
// or as two empty bounds, which let everything through:
//
//     declareBornes(*this, "stages", selection.stages, controle); // "stagesDe" and "stagesA"
#pragma once

#include "core/forms/screen_context.h"
#include "core/payroll/constants/code_range.h"

#include <optional>

namespace ravo {

// As the keys of a file sort them.
bool codeBefore(const QString& a, const QString& b);

class PlageDeCodes {
public:
    struct Code {
        QString code;
        QString libelle;
    };
    // Runs the list of the codes from the second one on, and stores the chosen one in the first.
    using Choix = std::function<bool(QString& code, const QString& depart)>;

    void declare(ContexteEcran& contexte, const QString& nom, Choix choisit);

    // All that exist, in order; the range becomes the whole of them.
    void setAllCodes(std::vector<Code> codes);
    void set(Code de, Code a);
    void limitTo(const QString& code);
    bool contient(const QString& code) const;

    std::function<bool(const QString& a, const QString& b)> avant = codeBefore;
    // "A_", which is no code, stands for the first or the last of those that begin with "A".
    bool bornesAbregees = false;
    // Emptying a bound empties the range, which then keeps everything.
    bool facultative = false;
    // Greyed while this answers false.
    std::function<bool()> active;
    // Either bound was changed.
    std::function<void()> change;

private:
    Answer enter(FieldCall& call, bool premiere);
    std::optional<Code> find(const QString& code) const;
    std::optional<Code> findAbregee(const QString& saisie, bool premiere) const;

    std::vector<Code> codes_;
    Choix choisit_;
    Code de_;
    Code a_;
    std::array<QString, 2> montres_; // their codes, without the blanks that justify them
};

// `controle` validates either bound. With `libelle`, "stagesDeLibelle" and "stagesALibelle" show
// what they mean.
void declareBornes(ContexteEcran& contexte, const QString& nom, IntervalleCodes& intervalle,
                   const FieldHandler& controle,
                   const std::function<QString(const QString& code)>& libelle = {});

// Validates one of two bounds of another kind, `autre` being the second one: the first pushes the
// last, which may not precede it.
Answer validateBorne(FieldCall& call, ValueRef autre, bool premiere,
                     bool (*avant)(ValueRef a, ValueRef b));
bool numberBefore(ValueRef a, ValueRef b);
bool textBefore(ValueRef a, ValueRef b);
// Where an empty last bound leaves the range open.
bool openTextBefore(ValueRef a, ValueRef b);
bool dateBefore(ValueRef a, ValueRef b);

} // namespace ravo
