// The coded fields of a training record, each with its label beside it: training/code.xml.
//
//     CodesDeFormation codes{*this, [this] { return !clos(); }};
//     codes.declare("domaine", NatureCode::CodeTableGRH, fiche.TG_Domaine, Domaine);
#pragma once

#include "core/forms/screen_context.h"
#include "core/session/choosers.h"

#include <array>
#include <deque>

namespace ravo {

struct F_SOUHAIT;

// As its file holds a code that was typed: in the form that the company has chosen.
QString codeDeFormation(NatureCode nature, int type, const QString& code);
// Validates a code typed in a cell or a field of its own.
Answer checkCodeDeFormation(FieldCall& call, NatureCode nature, int type = 0);
// Empty when unknown.
QString libelleDeFormation(NatureCode nature, const QString& code, int type = 0);

// The skill that an interview asked for, and the day of that interview. Empty when unknown.
QString libelleDeCompetenceDemandee(int numero);
// What somebody asks for, as precisely as it is known.
QString objetDuSouhait(const F_SOUHAIT& souhait);

class CodesDeFormation {
public:
    CodesDeFormation(ContexteEcran& ecran, std::function<bool()> modifiable)
        : ecran_(ecran), modifiable_(std::move(modifiable))
    {
    }

    // `nom` is the value that shows the label; `suite` runs when another code has been stored.
    void declare(const char* nom, NatureCode nature, ValueRef code, int type = 0,
                 std::function<void()> suite = {});
    // What describes a course and its sessions alike: the domain, theme, objective, action,
    // classification, framework and agreement.
    void declareDescription(const std::array<ValueRef, 7>& codes,
                            std::function<void()> autreConvention);
    // A theme brings its domain, and a domain that is not its own clears it.
    void linkThemeAuDomaine(ValueRef domaine, ValueRef theme);
    // Shows the field of that code as `etat` says, unless it answers Yes.
    void restreins(ValueRef code, std::function<Answer()> etat);
    // After the record has changed.
    void reread();

private:
    struct Code {
        NatureCode nature;
        int type;
        ValueRef code;
        std::function<void()> suite;
        QString libelle;
        std::function<Answer()> restriction = {};
    };

    Code& codeAt(ValueRef code);
    Answer validate(FieldCall& call, Code& code);
    static void reread(Code& code);

    ContexteEcran& ecran_;
    std::function<bool()> modifiable_;
    std::deque<Code> codes_; // which the handlers refer to
};

} // namespace ravo
