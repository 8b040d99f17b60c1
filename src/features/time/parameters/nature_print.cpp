// The print of the natures: a list, a sheet for each, or their analytic breakdowns.
#include "features/time/parameters/natures.h"

#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/code_tables.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranEdition = 567;
constexpr int groupeMasques = 60;
constexpr int tableElements = 55;
constexpr int champUneParPage = 83;
enum Genre { Liste = 0, Detail, Ventilations };
enum Masque { MasqueDetail = 1, MasqueVentilations, MasqueExport = 5, MasqueListe };

class EditionNatures : public EditionIntervalle {
public:
    EditionNatures()
    {
        std::vector<Borne> codes, planned;
        for (const F_GHR& each : records(nature_, 1)) {
            if (isStub(each.ZR_NE_FlagInfosGenerales))
                continue;
            codes.push_back({each.NE_Code, each.NE_Intitule});
            if (each.NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
                planned.push_back(codes.back());
        }
        declareRange(codes,
                     [](QString& code, const QString&) { return GHR_M_ChoisitElement(code); });
        // At first from the first nature of the grid to the last.
        if (!planned.empty())
            plage_.fixe(planned.front(), planned.back());
        bind("genre", genre_);
        bind("uneParPage", uneParPage_);
        bind("sousType", sousType_);
        bind("cible", shown_.cible);
        bind("signe", shown_.signe);
        bindRecord(shown_.ligne, "ligne");
        enabledIf(champUneParPage, [this] { return genre_ == Detail; });
        InitEdition({.groupe = groupeMasques, .fichier = nature_});
        onLevel(0, [this, read = lectureDuFichier(nature_, 1, [this] { return wanted(); })](
                       DemandeFiche demande) {
            const int answer = read(demande);
            const bool turns = genre_ == Detail && uneParPage_ && demande == DemandeFiche::Suivante;
            return answer == ReponseFiche::Prete && turns ? ReponseFiche::SurNouvellePage : answer;
        });
    }

private:
    struct Cible {
        F_ACUMULERGHR ligne;
        QString cible;
        QString signe;
    };

    bool prepare() override
    {
        if (genre_ == Ventilations) {
            FixeNumeroMasqueEdition(MasqueVentilations);
            onLevel(1, lectureVentilations(files(), GenreVentilation::Nature,
                                           [this] { return nature_->NE_Code.text(); }));
            return requireVentilations(files(), GenreVentilation::Nature,
                                       [this](const QString& code) { return inRange(code); });
        }
        FixeNumeroMasqueEdition(export_            ? MasqueExport
                                : genre_ == Detail ? MasqueDetail
                                                   : MasqueListe);
        onLevel(1, lectureDuTableau(cibles_, [this](const Cible& cible) { shown_ = cible; }));
        return hasRecord(SPREMIERE(nature_, 1)) || nothingToPrint();
    }

    bool wanted()
    {
        if (isStub(nature_->ZR_NE_FlagInfosGenerales) || !inRange(nature_->NE_Code))
            return false;
        if (genre_ == Ventilations)
            return aDesVentilations(GenreVentilation::Nature, nature_->NE_Code);
        sousType_ = libelleSousType(nature_->NE_TypeNombre, nature_->NE_SousType);
        cibles_.clear();
        for (const F_ACUMULERGHR& ligne : donnees_.accumulations(nature_->NE_Code)) {
            const int sens = sensDeLAccumulation(ligne);
            cibles_.push_back({ligne, nameOf(ligne), sens > 0 ? "+" : sens < 0 ? "-" : ""});
        }
        return true;
    }

    QString nameOf(const F_ACUMULERGHR& ligne)
    {
        if (ligne.ACG_Type != VersCumul)
            return QString("%1 %2 (%3)")
                .arg(ligne.ACG_Rubrique.get())
                .arg(intituleRubrique(ligne.ACG_Rubrique),
                     LibelleCodeTable(tableElements, ligne.ACG_Element + 1));
        const F_CST* cumul = donnees_.constanteDuCumul(ligne.ACG_Constante);
        return cumul ? cumul->CT_Code.text() + ' ' + cumul->CT_Intitule.text() : QString();
    }

    const File<F_GHR> nature_ = files().add<F_GHR>();
    DonneesDePaie donnees_;
    Genre genre_ = Liste;
    bool uneParPage_ = false;
    QString sousType_;
    std::vector<Cible> cibles_;
    Cible shown_;
};

} // namespace

void GHR_M_LanceEdition()
{
    OuvreEcran(ecranEdition, std::make_shared<EditionNatures>());
}

} // namespace ravo
