// What a payslip says: everything that the mask prints, gathered from a calculated employee.
#pragma once

#include "core/payroll/payslips/payslip_forms.h"
#include "core/runtime/stored_types.h"

#include <QStringList>

#include <array>
#include <vector>

namespace ravo {

class SalarieEnPaie;

struct LigneImprimee {
    // A comment goes with the item above it; notes end the payslip, under their title. The kinds
    // after them are those of the official model: its three headings with the titles of their
    // columns, a group and what is in it, and the amounts that stand out.
    enum Genre {
        Rubrique,
        Commentaire,
        SousTotal,
        TitreDesNotes,
        Note,
        TitreSalaire,
        TitreCotisations,
        TitreImpot,
        Groupe,
        Cotisation,
        CotisationDuGroupe,
        MontantCle,
        Impot,
        NetAPayer,
        ImpotPreleve // its rate prints even at 0 %, which isn't a missing one
    };

    Genre genre = Rubrique;
    int code = 0;
    QString libelle = {};
    double nombre = 0;
    double base = 0;
    double taux = 0;
    double gain = 0;
    double retenue = 0;
    double tauxPatronal = 0;
    double montantPatronal = 0; // under « Impôt sur le revenu », the sum of the year

    bool operator==(const LigneImprimee&) const = default;
};

struct CumulImprime {
    QString titre;
    double periode = 0;
    double annee = 0; // this payslip included

    bool operator==(const CumulImprime&) const = default;
};

// A label and its value, both blank when there is nothing to say.
struct Mention {
    QString titre;
    QString valeur;

    bool operator==(const Mention&) const = default;
};

struct ContenuBulletin {
    FormeBulletin forme = FormeBulletin::Officielle;

    // Blank on headed paper.
    QString employeur;
    QString adresseEmployeur;
    QString immatriculation;

    QString salarie;
    QString adresseSalarie;
    QString mois;
    Day debut;
    Day fin;
    QString paiement; // when and how
    QString monnaie;
    std::array<Mention, 8> situation; // those that have a value come first

    std::vector<LigneImprimee> lignes;
    double netAPayer = 0;
    QString netEnLettres;
    std::array<CumulImprime, 7> cumuls;

    double congesAcquis = 0;
    double congesPris = 0;
    double congesRestants = 0;
    double congesEnCours = 0;
    bool congesParLaCaisse = false; // which counts his days
    std::array<Mention, 3> zonesLibres;

    bool operator==(const ContenuBulletin&) const = default;
};

// The employee has been read, and is calculated.
ContenuBulletin composeBulletin(SalarieEnPaie& salarie,
                                FormeBulletin forme = FormeBulletin::Officielle);

} // namespace ravo
