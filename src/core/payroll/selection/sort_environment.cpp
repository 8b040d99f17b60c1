#include "core/payroll/selection/sort_environment.h"

#include "core/payroll/constants/owner_files.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/payroll/selection/hand_selection.h"

namespace ravo {
namespace {

constexpr int matriculeLength = decltype(F_SAL::SA_Matricule)::capacity;

// As if the user ticked them again. Whoever the run's filter now refuses is left out.
void tickAgain(TClasseEnvironnementTri& tri, const EnsembleMarques& choisis)
{
    const auto chosen = [&](const F_SAL& salarie) { return choisis.contains(salarie.NoEnreg); };
    SelectionManuelle(tri, SelectionManuelle::Mode::Choix).toutDemarquer([&](const F_SAL& salarie) {
        return !chosen(salarie);
    });
    SelectionManuelle(tri, SelectionManuelle::Mode::Choix, [&](const F_SAL& salarie, bool) {
        return !tri.filtre || tri.filtre(salarie);
    }).toutMarquer(chosen);
}

} // namespace

TClasseEnvironnementTri::TClasseEnvironnementTri(FileOwner& owner)
    : TClasseEnvironnementTri(owner, std::make_unique<TClasseTriPourTraitement>(owner))
{
}

TClasseEnvironnementTri::TClasseEnvironnementTri(FileOwner& owner,
                                                 std::unique_ptr<TClasseTriStandard> tri)
    : owner_(owner), tri_(std::move(tri))
{
}

bool TClasseEnvironnementTri::Prepare()
{
    marques_ = {};
    horsNiveau_ = 0;
    tri_->parPeriode = tri_->periode.debut != 0 && tri_->periode.fin != 0;
    work_ = TRIS_TrieSalaries(owner_, *ownerFile<F_SEL>(owner_),
                              {fonction, filtre, tri_->periode, &marques_, selectionGACourante(),
                               candidats(), &horsNiveau_});
    if (!work_)
        marques_ = {};
    return work_.isOpen();
}

CandidatsTri TClasseEnvironnementTri::candidats()
{
    tri_->codeDebut.clear();
    tri_->codeFin.clear();
    Initialise();
    return std::exchange(tri_->candidats, {});
}

void TClasseEnvironnementTri::Libere()
{
    tri_->codeDebut.clear();
    tri_->codeFin.clear();
    SFERMER(std::exchange(work_, RecordFile()));
    marques_ = {};
}

void TClasseEnvironnementTri::Trie()
{
    const bool bornesDonnees = !marques_.dernierCode.isEmpty();
    if (bornesDonnees || tri_->parPeriode) {
        FixeCodeDebut(marques_.premierCode);
        FixeCodeFin(marques_.dernierCode);
    }
    tri_->Execute(bornesDonnees);
}

void TClasseEnvironnementTri::InitialiseSiDemande()
{
    if (aReconstruire)
        Initialise();
}

void TClasseEnvironnementTri::FixeTri(int requete, bool parPeriode)
{
    tri_->numeroRequete = requete;
    tri_->parPeriode = parPeriode;
}

void TClasseEnvironnementTri::FixeCodeDebut(const QString& matricule)
{
    tri_->codeDebut = matricule.left(matriculeLength);
}

void TClasseEnvironnementTri::FixeCodeFin(const QString& matricule)
{
    tri_->codeFin = matricule.left(matriculeLength);
}

void TClasseEnvironnementTri::FixeOptionChargement(bool option)
{
    if (auto* tri = dynamic_cast<TClasseTriPourTraitement*>(tri_.get()))
        tri->optionChargement = option;
}

TEnvGestReqBLVP* TClasseEnvironnementTri::DonneEnvGestReq() const
{
    return dynamic_cast<TEnvGestReqBLVP*>(tri_.get());
}

bool TRIS_PrepareSelection(TClasseEnvironnementTri& tri, bool& aReconstruire,
                           const OptionsSelection& options)
{
    tri.aReconstruire = aReconstruire;
    tri.FixeOptionChargement(options.optionChargement);
    {
        const SELGA_Suspend suspension(!options.garderSelectionGA);
        if (!options.preparer) {
            tri.InitialiseSiDemande();
            return true;
        }
        if (aReconstruire) {
            tri.Libere();
            tri.FixePeriodeDebut(options.periode.debut);
            tri.FixePeriodeFin(options.periode.fin);
            TEnvGestReqBLVP* requests = tri.DonneEnvGestReq();
            if ((requests && !requests->relance(TypeRequete::Selection)) || !tri.Prepare())
                return false;
            if (options.choisis)
                tickAgain(tri, *options.choisis);
            aReconstruire = false;
        }
    }
    if (!options.sansTri)
        tri.Trie();
    return true;
}

} // namespace ravo
