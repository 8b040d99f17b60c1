// The lines of the exchange file about an employee: who he is, what a declaration asks of him, and
// what has changed.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "features/exchange/rules/exchange_data.h"
#include "features/exchange/rules/history_changes.h"

#include <optional>
#include <vector>

namespace ravo {

class SectionSalaries {
public:
    SectionSalaries(DonneesEchange& donnees, SalarieEchange& salarie)
        : donnees_(donnees), courant_(salarie)
    {
    }

    // The current one.
    void write();

private:
    void writeIdentite();
    void writeInformations();
    void writeEvenements();
    void writeHistorique();

    QString valeurDe(const InformationSalarie& information, const ChangementsSalarie::Etat& etat);
    const TTarifAT* tarif(const F_RENSSAL& fiche, const QString& etablissement, DayNumber date);
    double horaireDeLEtablissement(const QString& code);
    double horaireDuContrat(int numero);
    double congesRestants();
    QString adhesionConges();
    const std::vector<F_RUB>& rubriquesDeConges();

    DonneesEchange& donnees_;
    SalarieEchange& courant_;
    std::map<QString, double> horaires_; // by establishment
    std::optional<std::vector<F_RUB>> rubriquesDeConges_;

    // Of the current employee, whatever the date.
    double contractuel_ = 0;
    double horaireMensuel_ = 0;
    double congesRestants_ = 0;
    QString adhesionConges_;
};

// His provident contracts, with their changes, and the pension funds that he is attached to.
void writePrevoyance(DonneesEchange& donnees, SalarieEchange& salarie);

} // namespace ravo
