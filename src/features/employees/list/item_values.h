// The employee list that shows, for the selected employee, the values that the calculation would
// take: those of each item of his payslip, and those given to his cumuls.
#pragma once

#include "features/employees/list/list_screen.h"

namespace ravo {

class Class_BulletinModele;
struct F_RUB;

class ListeValeurs : public ListeSalaries {
public:
    ListeValeurs(const ProfilListe& profil, const QString& matricule);

private:
    static constexpr int nombreDElements = 11;

    struct Valeur {
        Operand operande;
        Answer etat = Answer::No;
    };
    struct Ligne {
        QString code;
        QString intitule;
        std::array<Valeur, nombreDElements> valeurs = {};
    };

    void ligneChoisie() override;
    void loadRubriques();
    void loadCumuls();
    Ligne SAL_L_ChargeLigneRubrique(const F_RUB& rubrique, const Class_BulletinModele& modele);

    std::vector<Ligne> rubriques_;
    std::vector<Ligne> cumuls_;
    Ligne ligne_;
};

} // namespace ravo
