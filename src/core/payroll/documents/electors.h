// The declaration of the employees who vote for the labour court: a file of fixed records, grouped
// by establishment.
//
//     DeclarationPrudhommes declaration;
//     for (each elector, by establishment)
//         declaration.add(dossier);
//     done = declaration.write("TRANSFERT/PRUD2002.TXT");
#pragma once

#include "core/payroll/documents/employee_dossier.h"

namespace ravo {

// At that date. The others work elsewhere or have no college.
bool isElecteur(const F_RENSSAL& fiche, DayNumber date);

// The MSA number, else the SIRET.
QString identifiantPrudhommes(const F_ETA& etablissement);

class DeclarationPrudhommes {
public:
    struct Electeur {
        QString matricule;
        QString nom;
        QString secu;
        Day naissance;
        int college = 0;
        int section = 0;
    };
    struct Etablissement {
        F_ETA fiche;
        std::vector<Electeur> electeurs = {};
    };

    void add(const DossierSalarie& dossier);
    // The whole file, or none.
    [[nodiscard]] bool write(const QString& chemin);

    const std::vector<Etablissement>& etablissements() const { return sites_; }
    int electeurs() const;

private:
    void closeEstablishment();
    void add(QString record);

    std::vector<Etablissement> sites_;
    QByteArray records_;
};

} // namespace ravo
