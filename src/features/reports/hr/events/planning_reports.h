// The reports that set the planning of one nature, day by day, beside what was really done.
#pragma once

#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/employees/stays.h"
#include "features/reports/hr/events/event_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Positions = 31, BordereauDesTemps = 32, FeuilleDeTemps = 33, TableauDeBord = 34;
}

// The base has no days without events; the dashboard has them all.
class TObjetEditionEvt : public TObjetEditionEvenements {
protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool ValideEvenement(const F_SAL& candidat, bool force) override;
    std::vector<F_GHRSAL> evenementsDe(const F_SAL& salarie) override;
    std::vector<LigneEvenement> lignesDe(const F_SAL& salarie) override;
    QString libelleDeGroupe(const LigneEvenement& ligne) const override;
    void BlocsEtatDebut(Blocs& blocs) override;
    void BlocsFicheVariante(Blocs& blocs) override;

    // By nature, then by day. The value of several days is shared out among them.
    using ParJour = std::map<QString, std::map<DayNumber, double>>;

    // Whether the columns are of the planning.
    virtual bool colonnesPrevues() const { return false; }
    virtual bool jourRetenu(DayNumber jour, const ParJour& prevu, const ParJour& realise) const;
    virtual double valeurPrevue(DayNumber jour, const ParJour& prevu);
    DayNumber debutDeSemaine(DayNumber jour) const;
    // The upright page has room for two other natures.
    QString masqueSelonLesNatures(const QString& large);

    ShortString<4> natureChoisie_;
    ShortString<4> natureComparee_;
    bool coupureSemaine_ = true;
    bool naturesSurPages_ = false;

private:
    ParJour parJour(const std::vector<F_GHRSAL>& evenements);
    std::map<DayNumber, QString> absencesDe(const F_SAL& salarie);
    double somme(const ParJour& valeurs, int liste, DayNumber jour);
    double valeurDeColonne(const ParJour& valeurs, const F_GHR& colonne, DayNumber jour);
    std::vector<const F_GHR*> autresNatures();
    std::optional<std::size_t> autreEnColonne(int colonne);
    double valeurEnColonne(int colonne);
    QString titreDeColonne(int colonne);
    QString libelleTotal() const;

    std::vector<const F_GHR*> colonnes_;
};

class TObjetEvtPOS : public TObjetEditionEvt {
protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool colonnesPrevues() const override { return true; }

private:
    bool totauxSeuls_ = false;
};

class TObjetEvtBor : public TObjetEditionEvt {
protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;

private:
    bool avecPrevu_ = false;
};

class TObjetEvtFeu : public TObjetEditionEvt {
protected:
    Lancement LanceImpression() override;
};

class TObjetEvtTaBor : public TObjetEditionEvt {
protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    std::vector<LigneEvenement> lignesDe(const F_SAL& salarie) override;
    bool jourRetenu(DayNumber jour, const ParJour& prevu, const ParJour& realise) const override;
    double valeurPrevue(DayNumber jour, const ParJour& prevu) override;

private:
    enum Source : Byte { ModelesHebdo = 1, Planning = 2 };

    bool vueHebdomadaire_ = false;
    bool cumuls_ = false;
    bool affichePrevu_ = false;
    bool afficheRealise_ = true;
    bool ecarts_ = false;
    Source sourcePrevu_ = ModelesHebdo;
    std::vector<TPresenceSociete> presences_; // of the employee, in the period
};

} // namespace ravo
