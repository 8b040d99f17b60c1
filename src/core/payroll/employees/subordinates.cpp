#include "core/payroll/employees/subordinates.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/histories/histories.h"
#include "core/forms/lists/file_position.h"

namespace ravo {
namespace {

constexpr int parSuperieur = 3;

// An empty `nouveau` only frees the employee from `superieur`, should he still report to him.
IssueSubordonnes changeSuperieur(RecordNumber position, const QString& superieur,
                                 const QString& nouveau)
{
    FileOwner owner;
    const File<F_SAL> salarie = owner.files().add<F_SAL>();
    const File<F_RENSSAL> fiche = owner.files().add<F_RENSSAL>();
    if (!readAt(salarie, position))
        return IssueSubordonnes::Ecrits;
    const RecordLock lock(salarie);
    if (!lock)
        return IssueSubordonnes::Verrouille;
    if ((salarie->SA_MatriculeSuperieurHie == superieur) != nouveau.isEmpty())
        return IssueSubordonnes::Ecrits;

    bool done = false;
    if (LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Fiche)) {
        const F_RENSSAL ancienne = fiche;
        fiche->FP_MatriculeSuperieurHie = nouveau;
        done = HST_EcritHistoriques(owner, ancienne,
                                    {.types = EnsembleHistoriques().set(TypeHistorique::Poste),
                                     .date = HST_DonneDateEffet(ancienne),
                                     .nouvelle = &*fiche}) &&
               saveSalarie(owner.files(), LireSal::Fiche);
    } else {
        salarie->SA_MatriculeSuperieurHie = nouveau;
        done = written(SMODIFIER(salarie));
    }
    return done ? IssueSubordonnes::Ecrits : IssueSubordonnes::Echec;
}

} // namespace

Subordonnes subordonnesDe(const QString& superieur)
{
    Subordonnes found;
    if (superieur.isEmpty())
        return found;
    FileOwner owner;
    const File<F_SAL> salaries = owner.files().add<F_SAL>();
    PrepareCleSalarieSuperieur(salaries, superieur);
    for ([[maybe_unused]] const F_SAL& salarie :
         recordsOf(salaries, parSuperieur, &F_SAL::SA_MatriculeSuperieurHie))
        found.insert(salaries.recordNumber());
    return found;
}

QStringList ligneHierarchique(const QString& matricule)
{
    QStringList ligne;
    const auto salarie = openFile<F_SAL>();
    for (QString code = matricule; !code.trimmed().isEmpty() && !ligne.contains(code);) {
        ligne << code;
        code = found(ChercheSalarie(salarie, code)) ? salarie->SA_MatriculeSuperieurHie.text()
                                                    : QString();
    }
    return ligne;
}

IssueSubordonnes changeSubordonnes(const QString& superieur, const Subordonnes& ajoutes,
                                   const Subordonnes& retires)
{
    Transaction transaction;
    for (const Subordonnes* group : {&ajoutes, &retires}) {
        for (const RecordNumber position : *group) {
            const IssueSubordonnes issue =
                changeSuperieur(position, superieur, group == &ajoutes ? superieur : QString());
            if (issue != IssueSubordonnes::Ecrits)
                return issue;
        }
    }
    return transaction.commit() ? IssueSubordonnes::Ecrits : IssueSubordonnes::Echec;
}

} // namespace ravo
