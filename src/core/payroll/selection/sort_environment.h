// The employees of one batch run or report, selected and ordered by the owner's selection record
// (the buffer of its file 25).
//
//     TClasseEnvironnementTri tri(owner);
//     tri.fonction = 13102;
//     if (tri.Prepare())
//         for (const F_SAL& copie : records(tri.fichier(), IndexSelection::Tri)) ...
//
// A run with a screen goes through ContexteTraitement, which holds one of these.
#pragma once

#include "core/forms/marks/marked_set.h"
#include "core/payroll/selection/employee_sort.h"
#include "core/payroll/selection/sort_requests.h"
#include "core/payroll/selection/work_file.h"

namespace ravo {

class TClasseEnvironnementTri {
public:
    explicit TClasseEnvironnementTri(FileOwner& owner);
    virtual ~TClasseEnvironnementTri() = default;

    // Builds the selection. True even when nobody is selected: see nombre().
    bool Prepare();
    void Libere();
    // After the selection is made, by criteria or by hand: narrows the server's request to it.
    void Trie();

    // Closed until Prepare() has succeeded.
    File<F_SAL> fichier() const { return work_.as<F_SAL>(); }
    // Records of the work file. Over periods, an employee may have several.
    int nombre() const { return work_ ? SFINFO(work_).used : 0; }
    // Who would be in it too, were he not above the user's level of confidentiality.
    int horsNiveau() const { return horsNiveau_; }
    // The F_SAL records of the selected employees.
    EnsembleMarques& marques() { return marques_; }
    FileOwner& owner() const { return owner_; }

    void FixePeriodeDebut(DayNumber jour) { tri_->periode.debut = jour; }
    void FixePeriodeFin(DayNumber jour) { tri_->periode.fin = jour; }
    DayNumber DonnePeriodeDebut() const { return tri_->periode.debut; }
    DayNumber DonnePeriodeFin() const { return tri_->periode.fin; }

    int fonction = 0; // see DemandeTri
    FiltreSalarie filtre;
    bool aReconstruire = true; // the criteria have changed since the last request

    // The rest matters in SQL mode only.
    // Whom the server finds for the present criteria.
    CandidatsTri candidats();
    void Initialise() { tri_->Initialise(); }
    void InitialiseSiDemande();
    void Reinitialise() { tri_->Reinitialise(); }
    void FixeTri(int requete, bool parPeriode);
    void FixeCodeDebut(const QString& matricule);
    void FixeCodeFin(const QString& matricule);
    void FixeListeFichiers(std::vector<RecordFile> files) { tri_->fichiers = std::move(files); }
    void FixeOptionChargement(bool option);
    void FixeCompletion(bool completion) { tri_->completion = completion; }
    void RemplaceEnvGestReq(std::unique_ptr<TEnvGestReqBLVP> tri) { tri_ = std::move(tri); }
    // Null unless one was given.
    TEnvGestReqBLVP* DonneEnvGestReq() const;

protected:
    TClasseEnvironnementTri(FileOwner& owner, std::unique_ptr<TClasseTriStandard> tri);

private:
    FileOwner& owner_;
    std::unique_ptr<TClasseTriStandard> tri_;
    RecordFile work_;
    EnsembleMarques marques_;
    int horsNiveau_ = 0;
};

// The environment of an employee list: see user_selections.h.
class TClasseEnvironnementTriSurliste : public TClasseEnvironnementTri {
public:
    explicit TClasseEnvironnementTriSurliste(FileOwner& owner)
        : TClasseEnvironnementTri(owner, std::make_unique<TClasseTriSurListe>(owner))
    {
    }
};

struct OptionsSelection {
    bool preparer = true; // false: only the server's request
    bool sansTri = false;
    Periode periode = {};
    bool optionChargement = false;
    bool garderSelectionGA = false;           // otherwise a report-generator selection is ignored
    const EnsembleMarques* choisis = nullptr; // whom the user ticked by hand, if he did
};

// What a report screen calls. The selection is built again only while `aReconstruire` is set, which
// a success clears.
bool TRIS_PrepareSelection(TClasseEnvironnementTri& tri, bool& aReconstruire,
                           const OptionsSelection& options = {});

} // namespace ravo
