// The reports of the building trade, whose employers declare their workers' pay to a leave fund.
// The items say which of its counters they feed: see Declaration::Divers2.
#pragma once

#include "core/datamodel/records/F_HST_BTP.h"
#include "core/datamodel/records/F_KES.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int HistoriqueBTP = 43, CertificatBTP = 44, EtatAnnuelBTP = 45;
}

// What an employee was paid, by the counter that the items feed.
struct CompteursBTP {
    static constexpr int nombreDeColonnes = 23;

    std::array<double, 32> nombres = {};
    std::array<double, 32> bases = {};
    std::array<double, 32> montants = {};
    double heures = 0;

    // As the statements number them, from 1.
    double colonne(int numero) const;
    CompteursBTP& operator+=(const CompteursBTP& autres);
};

// The days of the period when he was there.
Periode joursDe(const TPresenceSociete& presence, Periode jours);

class TObjetBTPEtatsSimples : public TObjetEditionRien {
public:
    // Those whom the fund knows.
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    void SupprimeFichiersTravail() override;
    bool FicheSuivante(bool premiere) override;
    void AvantColonneSalarie(Colonne& colonne) override;

    // Over these days; what a leaver is paid afterwards may count too.
    CompteursBTP compteursDe(const F_SAL& salarie, Periode jours, bool apresLeDepart = true);
    // The items that feed a counter.
    const std::vector<F_RUB>& rubriquesSuivies();

    bool avecBulletinEnCours_ = false;
    CompteursBTP compteurs_; // of the current employee
    CompteursBTP totaux_;
    // The leave fund that an item of his payslip is for; 0 without such an item.
    int caisseDesConges(TBaseF& employee);

    // The days of the period when he was employed, and from the first to the last.
    std::vector<Periode> presences_;
    Periode presence_;
    File<F_KES> caisse_ = files().add<F_KES>(); // the leave fund
    TBaseF apart_;

private:
    std::vector<F_RUB> rubriques_;
    LecteurDePaie paie_;
};

// A line for each employee, and their totals.
class TObjetBTPEtatAnnuel : public TObjetBTPEtatsSimples {
public:
    TObjetBTPEtatAnnuel() { avecBulletinEnCours_ = true; }
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    bool EtapeFinGroupeSansSuite() override;
    bool EtapeSpecifique() override;
    void BlocsSpecifiques(Blocs& blocs) override;
};

// A certificate for each employee. Unless `formulaire`, the quarters of the company follow.
class TObjetBTPCongesPayes : public TObjetBTPEtatsSimples {
public:
    TObjetBTPCongesPayes() { avecBulletinEnCours_ = true; }
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void PrepareSelection() override;
    bool SelectionAutorisee() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    void EtapeFinGroupe() override;
    bool EtapeFinGroupeSansSuite() override;
    bool EtapeSpecifique() override;
    void BlocsSpecifiques(Blocs& blocs) override;

private:
    struct Trimestre {
        Periode jours = {};
        CompteursBTP compteurs = {};
    };

    int present(Periode jours);
    // What the clerk alone can give, and that the certificates would lack.
    QStringList manques();
    double dernierMontant(int bit);
    void readContrat();
    double salaireDuContrat();
    const Trimestre& trimestre() const;

    bool formulaire_ = false;
    std::vector<Trimestre> trimestres_;
    std::size_t rang_ = 0; // of the quarter being printed; after the last, their total
    Trimestre total_;
    int presents_ = 0;
    int presentsFinMars_ = 0;
    // As they were on the last of these days.
    struct Contrat {
        double mensuel = 0, horaire = 0, heures = 0, heuresHebdo = 0;
    };
    Contrat contrat_;
    double salaireHoraire_ = 0;
};

// The counters of each period in which an employee's trade information stayed the same.
class TObjetEditionHistoriqueBTP : public TObjetBTPEtatsSimples {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;

private:
    std::vector<F_HST_BTP> tranchesDe(const F_RENSSAL& personne);
    std::vector<F_HST_BTP> tranchesDuSejour(const F_RENSSAL& personne);

    std::vector<F_HST_BTP> tranches_; // their dates are their first and last days
    std::size_t rang_ = 0;
    F_HST_BTP tranche_;
};

} // namespace ravo
