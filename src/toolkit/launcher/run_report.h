// The report that a batch writes a line at a time while it works, and that shows when it ends.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/printing/print_job.h"

namespace ravo {

class ContexteEcran;

// Whole words, within that length each; those that follow the first line stand in by `retrait`.
QStringList enLignes(const QString& texte, int longueur, const QString& retrait = {});

// The first few, for a box, then how many more there are.
QString listeAbregee(const QStringList& lignes, const QString& separateur = "\n");

// The blocks of data/masks/reports/run_report.inc.
namespace BlocCompteRendu {
constexpr int Salarie = 1;
constexpr int Resultat = 2;
constexpr int ResultatSurDeuxLignes = 3;
constexpr int ResultatSurTroisLignes = 5;
constexpr int Detail = 10;
constexpr int Conclusion = 11;
constexpr int Journal = 12;
} // namespace BlocCompteRendu

// The mask finds its values in the context; the text of the line is the field 209/1. While the
// report is not open, as after a failure of its job, lines are dropped and the batch goes on.
class CompteRendu {
public:
    explicit CompteRendu(ContexteEcran& contexte);

    explicit operator bool() const { return bool(travail_); }

    // Asks for the destination, so it comes before any transaction. So does the end.
    ResultatEdition open(const QString& masque);
    ResultatEdition finish();

    // False when the report is not open.
    bool ligne(const Blocs& blocs, const QString& texte = {});

    // On the employee whom the context's F_SAL stands on: any number of details, which come under
    // his name, then how it ended for him.
    bool detail(const QString& texte);
    // A detail whose columns are made of blanks.
    bool journal(const QString& texte);
    bool resultat(const QString& texte);
    bool conclusion(const QString& texte);

private:
    // As many lines as it takes.
    bool paragraphe(int bloc, const QString& texte);
    void nameHim();
    ResultatEdition resume(JobOptions options = {});

    ContexteEcran& contexte_;
    TravailEdition travail_;
    QString masque_;
    Blocs blocs_;
    QString texte_;
    QString matricule_; // of a result, unless they stand just above
    QString nom_;
    int named_ = 0;            // the employee whose name stands above the details
    bool withJournal_ = false; // which may have put his name pages away
    bool ending_ = false;
};

} // namespace ravo
