// The interviews of a period, and the employees who had none.
#pragma once

#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "features/reports/hr/skills/career_report.h"

namespace ravo {

// In the period, whoever has seen the employee; only the professional ones if he asks so.
class TObjetSansEntretien : public TObjetEditionCarrieres {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void EnregistreGestionnaires() override;
    bool composeRangs() override;

private:
    QString responsableDe(const Personne& personne, const F_ENTREVAL& dernier);

    bool professionnels_ = false;
    Personne personne_;
    QString emploi_;
    QString anciennete_;
    F_ENTREVAL dernier_;
    QString responsable_;
};

// By employee, or by whoever held them. A list, or with `fiches` the whole of each interview.
// `sousGenre` is the record number of the only employee, unless others are chosen by hand.
class TObjetEntretiens : public TObjetEditionCarrieres {
public:
    void CreeEnvironnement() override;

protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;

private:
    QString posteDuResponsable(const F_ENTREVAL& entretien);
    void addDemandes(const F_ENTREVAL& entretien);

    Byte parResponsable_ = 0;
    bool detail_ = false;

    QString groupe_; // the person whose interviews follow
    F_ENTREVAL entretien_;
    QString salarie_;
    QString responsable_;
    QString poste_;
    QString posteResponsable_;
    F_COMPETENCESDEMANDEES demande_;
};

} // namespace ravo
