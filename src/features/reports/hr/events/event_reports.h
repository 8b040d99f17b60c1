// The reports on the events of employees: absences, hours, rest. An event belongs to the period in
// which it ends.
#pragma once

#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/report-objects/event_lines.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Evenements = 30, Absences = 51;
}

struct LigneEvenement {
    const F_GHR* nature = nullptr;
    F_GHRSAL evenement = {}; // the one that it prints, or the first of those that it sums
    double realise = 0;
    double prevu = 0;
    bool sansReel = false;     // nobody noted what he did: nothing parts it from the planning
    double comparee = 0;       // of the nature that it is set beside
    QString absence = {};      // what he is away for
    QString groupe = {};       // the lines of a group follow each other, and then its totals
    int page = 1;              // a line of another page starts one
    QString sousGroupe = {};   // within its group
    bool sousTitre = false;    // the first of its sub-group
    QString regroupement = {}; // the total of the groups that it unites, which precede it
    std::array<double, 7> autres = {}; // of other natures, side by side
    std::array<double, LigneDEvenements::nombreDeColonnes> colonnes = {}; // by NE_CumulEdition
};

// Handler 141 prints the planned value of a line, 143 the real one, 145 what parts them. A pass of
// totals has a line for each nature.
class TObjetEditionEvenements : public TObjetEditionRien {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    void SupprimeFichiersTravail() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void EtapeAfficheFiche() override;
    void BlocsFicheVariante(Blocs& blocs) override;
    double ValeurCumul(const CelluleEdition& cellule) override;
    double ValeurRubriqueLigne(const CelluleEdition& cellule) override;
    double ValeurRubrique(const CelluleEdition& cellule) override;

    // What decides whether he is selected.
    virtual std::vector<F_GHRSAL> evenementsDe(const F_SAL& salarie) = 0;
    // The lines of the current employee.
    virtual std::vector<LigneEvenement> lignesDe(const F_SAL& salarie) = 0;
    virtual QString libelleDeGroupe(const LigneEvenement& ligne) const;
    // The hours that the planning filled in go without what the current employee was away for.
    std::vector<F_GHRSAL> sansLesAbsences(std::vector<F_GHRSAL> evenements);

    // By code; one that was deleted is blank.
    const std::map<QString, F_GHR>& natures();
    const F_GHR* nature(const QString& code);
    bool natureExclue(const F_GHR& nature) const
    {
        return exclus && exclus->contains(nature.NoEnreg);
    }
    // A nature that the screen asks for, and `nom`Libelle, what it is called.
    void bindNature(const QString& nom, ShortString<4>& code);
    // Asks for a nature that is proposed; empty is one too.
    Answer chooseNature(FieldCall& call);
    virtual bool propose(const F_GHR&) const { return true; }

    // Its lines have no nature of their own, and the totals have a single one.
    virtual bool naturesEnColonnes() const { return false; }

    double totalDe(const GroupeTotal& groupe, int type, int colonne = 0) const;
    // Of the current employee, or of one group of his lines.
    double sommeDeColonne(int colonne, const std::optional<QString>& groupe = {}) const;

    LigneEvenement ligne_;
    TBaseF apart_;

private:
    void take(std::size_t rang);

    std::map<QString, F_GHR> natures_;
    std::vector<LigneEvenement> lignes_;
    std::size_t rang_ = 0;
    File<F_GHR> naturePrinted_ = files().add<F_GHR>();
};

// The listing of events, in the variants of its sub-kind.
class TObjetEvStd : public TObjetEditionEvenements {
public:
    enum Variante {
        Tous,
        HeuresSup,
        Repos,
        ParAffectation,
        ParGroupeDeNatures,
        Automatiques,
        Absences,
        AbsencesPrevues,
        AuChoix = 255
    };

    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    std::vector<F_GHRSAL> evenementsDe(const F_SAL& salarie) override;
    std::vector<LigneEvenement> lignesDe(const F_SAL& salarie) override;
    QString libelleDeGroupe(const LigneEvenement& ligne) const override;

    bool naturesEnColonnes() const override { return classement_.enColonnes; }

    virtual bool retient(const F_GHRSAL& evenement, const F_GHR& nature) const;

    ClassementEvenements classement_;
    bool parNature_ = false;
    bool heuresDeRepos_ = false;

private:
    QString titreDeColonne(int colonne);
    // The balance that ends the list of his rest: it may come from his payslips alone.
    double soldeDeRepos(const F_SAL& candidat);

    F_GHR intituleDuSolde_;
    FileOwner ofBalance_;
};

// A letter to each employee, with what he took of two natures.
class TObjetLettreAbsences : public TObjetEvStd {
protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool propose(const F_GHR& nature) const override;
    bool retient(const F_GHRSAL& evenement, const F_GHR& nature) const override;

private:
    ShortString<4> premiere_;
    ShortString<4> seconde_;
};

} // namespace ravo
