// What the lines of a list may be: the class of each type.
#pragma once

#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/report-objects/event_lines.h"
#include "features/generator/list_report.h"

#include <set>

namespace ravo {

// The items that he was paid, by type, then by code.
class TObjetEditionGARubriques : public TObjetEditionGASimple {
protected:
    enum class Filtre : Byte { Toutes, Actives, ActivesEtImprimees, DuBulletin };

    void CreeEnvironnement() override;
    void PrepareSelection() override;
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    bool nameFiche(const F_CRT& champ) override;
    QString libelleDuGroupe(int groupe) override;

    // Of an item: the lines of each are together.
    virtual int groupeDe(const F_RUB& item) const;

    std::vector<F_RUB> rubriques_;

private:
    bool retient(const F_RUB& item) const;

    Filtre filtre_ = Filtre::Toutes;
};

// His contributions, by fund.
class TObjetEditionGARubriquesCaisses : public TObjetEditionGARubriques {
protected:
    void PrepareSelection() override;
    QString libelleDuGroupe(int groupe) override;
    int groupeDe(const F_RUB& item) const override;
};

// His cumuls, by code.
class TObjetEditionGAConstantes : public TObjetEditionGASimple {
protected:
    void PrepareSelection() override;
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    bool nameFiche(const F_CRT& champ) override;

private:
    std::vector<F_CST> constantes_;
};

// His closed payslips.
class TObjetEditionGAClotures : public TObjetEditionGASimple {
protected:
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    std::optional<ValeurGA> champDeLaFiche(const F_CRT& champ, const FicheGA& fiche) override;
};

// The situations that he was in, as the columns that have a history tell them apart.
class TObjetEditionGAHistoriques : public TObjetEditionGASimple {
protected:
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    std::optional<ValeurGA> champDeLaFiche(const F_CRT& champ, const FicheGA& fiche) override;

private:
    // The last days of these that some of his values held.
    std::set<DayNumber> finsDesValeurs(const EnsembleHistoriques& types, const Periode& jours);
};

// His events that end in the period.
class TObjetEditionGAEvenements : public TObjetEditionGASimple {
protected:
    void PrepareSelection() override;
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    std::optional<ValeurGA> champDeLaFiche(const F_CRT& champ, const FicheGA& fiche) override;
    bool nameFiche(const F_CRT& champ) override;
    QString libelleDuGroupe(int groupe) override;

private:
    // What the totals have a line for: a nature, within its group.
    struct Cle {
        QString groupe;
        const F_GHR* nature;
        bool operator==(const Cle&) const = default;
    };

    ClassementEvenements classement_;
    std::map<QString, F_GHR> natures_;
    std::vector<Cle> cles_;                    // by FicheGA::cle, from 1
    std::vector<QString> groupes_;             // by FicheGA::groupe, from 1
    std::vector<LigneDEvenements> evenements_; // of the current employee
};

void registerLists();

} // namespace ravo
