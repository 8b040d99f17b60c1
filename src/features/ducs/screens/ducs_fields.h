// What the screens of the declarations share.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "features/ducs/rules/ducs_names.h"
#include "features/ducs/rules/ducs_range.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

class DeclarationsPlusLongues;

// The fields of data/screens/ducs/plage.xml: handlers 1 and 2, commands 200 and 201.
void declarePlage(ContexteStandard& contexte, PlageDUCS& plage);

// What became of the longer declarations, once a change by hand is saved.
void ditPlusLongues(const DeclarationsPlusLongues& longues);
// What is left to pay of one that had gone out.
void ditChangementApresRemise(const F_DUCS1& avant, double montantAvant, double montant);
// Declarations that had gone out on paper or in a file, and ask for another amount.
namespace MessageDUCS {
enum : int { ChangeesApresEnvoi = 6439, ChangeesApresImpression = 6440 };
} // namespace MessageDUCS

QString nomEtablissement(const QString& code);
// The establishment's own, since the declaration keeps only the former one.
QString codeAPEDe(const F_DUCS1& entete);

// An annual recapitulation takes the place of the period that was chosen. When it is no longer
// asked for, that period is back.
class PeriodeRemplacee {
public:
    // True when the year has just come in: its dates are still to be proposed.
    bool follow(bool recapitulatif, Byte& genre, Day& debut, Day& fin);

private:
    std::optional<std::tuple<Byte, Day, Day>> choisie_;
};

// Another kind of period proposes its own dates, but for a user who typed some: he gets the whole
// periods around his, and his own again with the first kind. Emptied, they are proposed again.
class PeriodeTapee {
public:
    // `around`: what the new kind makes of the typed ones.
    template <typename Around>
    void follow(const Periode& proposed, Around around, Day& debut, Day& fin)
    {
        const Periode shown{debut, fin};
        if (debut == 0 || fin == 0)
            typed_.reset();
        else if (shown != given_)
            typed_ = shown;
        given_ = typed_ ? around(*typed_) : proposed;
        debut = given_.debut;
        fin = given_.fin;
    }

private:
    std::optional<Periode> typed_;
    Periode given_;
};

} // namespace ravo
