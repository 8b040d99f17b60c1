// In SQL mode a selection first asks the server for the employees that it may hold. These objects
// turn the owner's selection record (file 25) into that request; on the engine they do nothing.
//
// The rows go to file variables of their own, which the employee sort reads. The owner's F_SAL
// keeps showing everybody: a run writes through it, and its user may pick anyone by hand.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/requests/query_manager.h"
#include "core/payroll/selection/employee_sort.h"

namespace ravo {

class TClasseTriStandard {
public:
    virtual ~TClasseTriStandard() = default;

    virtual void Initialise() { Reinitialise(); }
    // Narrows the request once the selection is made: to the matricules `codeDebut` to `codeFin`
    // when they were given by hand.
    virtual void Execute(bool /*bornesDonnees*/) {}
    virtual void Reinitialise() { AppliqueRequete(ConstruitRequete(false)); }
    // With `parCodes`, for `codeDebut` to `codeFin` and not for the bounds of the criteria.
    virtual SqlRequest ConstruitRequete(bool parCodes) const = 0;
    virtual void AppliqueRequete(const SqlRequest& request);

    int numeroRequete;
    bool parPeriode = false; // by the places where the employees were paid during `periode`
    bool completion = false; // also join the levels that no criterion names
    Periode periode;
    QString codeDebut;
    QString codeFin;
    // The next request also fills these files.
    std::vector<RecordFile> fichiers;
    CandidatsTri candidats;

protected:
    TClasseTriStandard(FileOwner& owner, int request) : numeroRequete(request), owner_(owner) {}

    F_SEL selection() const;

    FileOwner& owner_;
};

class TClasseTriPourTraitement : public TClasseTriStandard {
public:
    explicit TClasseTriPourTraitement(FileOwner& owner);

    void Initialise() override;
    void Execute(bool bornesDonnees) override;
    SqlRequest ConstruitRequete(bool parCodes) const override;

    // Asks for the assignment history of the periods.
    virtual void ChargeSalariesPeriode();
    // The part of the request that gives each employee the places where he was paid.
    virtual SqlFragment ChargeSelection() const;
    // Whether the periods take in the current pay month.
    virtual bool DonneModePeriode() const;
    // The last day of the periods that lies in that month; 0 when none does.
    DayNumber DonneDateReference() const;

    bool optionChargement = false;
};

// For a list, which knows no periods.
class TClasseTriSurListe : public TClasseTriStandard {
public:
    explicit TClasseTriSurListe(FileOwner& owner);

    SqlRequest ConstruitRequete(bool parCodes) const override;
};

// With requests of its own: those of kind TypeRequete::Selection run before each selection.
class TEnvGestReqBLVP : public TClasseTriPourTraitement {
public:
    explicit TEnvGestReqBLVP(FileOwner& owner) : TClasseTriPourTraitement(owner), requetes(owner) {}

    // Marks the requests of a kind, then runs them.
    bool relance(int type)
    {
        requetes.MarqueRequetesType(type);
        return requetes.ExecuteRequetesType(type);
    }

    TGestionnaireRequetes requetes;
};

} // namespace ravo
