// What the screens of the payroll batches share, on top of the launcher.
#pragma once

#include "core/runtime/texts.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {

// The values that a batch adds to the standard options.
constexpr int groupeLot = 210;

constexpr int libelleTenuAilleurs = 498;
constexpr int libelleVerrouille = 499;
constexpr int libelleMoisNonOuvert = 517;

// A label, with its "%1" filled.
QString libelle(int numero, const QString& argument);

// Whether a batch may take the employee; with `message` the user is told why not.
bool isInPay(const F_SAL& salarie, bool message);

class EcranDeLot : public ContexteEdition {
protected:
    // The report's mask is named by the message "I<groupe><letter>".
    EcranDeLot(int groupe, int lettre);

    // The work of command 1.
    virtual void execute(CommandCall& call) = 0;

    // What went wrong for the current employee: in the report, or else kept for the last box, since
    // none may open while the batch works.
    void noteProblem(const QString& texte);
    void retiens(const QString& texte);
    // Whether the last box names only some of them.
    bool boxIsCut() const;
    // Ends the report with these lines. They show in a box when there is no report, or `toujours`.
    void conclut(QStringList lignes, bool toujours = false);
    // For a batch that is one transaction, and so may ask nothing: false when the user stops it or
    // `etape` answers false.
    bool walkUnasked(const std::function<bool()>& etape);

    // A day that is the same for all, in a run on several companies, suits those that are in its
    // month. The others are named before it starts, and left out.
    static bool confirmeSocietesDuMois(DayNumber jour);
    bool estDUnAutreMois(DayNumber jour);

    // What was kept, as a report of its own; nothing is asked or printed when all went well.
    void editSignalements(const QStringList& conclusion);

private:
    using Abregement = std::function<QString(const QStringList& noms)>;
    QStringList details(const Abregement& abrege) const;
    QStringList details() const;

    struct Signalement {
        F_SAL salarie;
        QString texte;
    };
    std::vector<Signalement> signalements_;
};

} // namespace ravo
