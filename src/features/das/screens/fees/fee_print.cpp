// The fees of a range of beneficiaries, as they were typed or as they are declared.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "features/das/screens/fees/fee_screens.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Verses = 512, Declares = 518 };

struct LigneHonoraire {
    QString beneficiaire;
    QString nom;
    QString etablissement;
    Day date;
    std::array<double, naturesDHonoraires + 1> montants{};
    double total = 0;
    double tva = 0;
};

class EditionHonoraires : public EditionIntervalle {
public:
    explicit EditionHonoraires(bool declares) : declares_(declares)
    {
        bind("beneficiaire", shown_.beneficiaire);
        bind("nom", shown_.nom);
        bind("etablissement", shown_.etablissement);
        bind("versement", shown_.date);
        bind("total", shown_.total);
        bind("tva", shown_.tva);
        bind("sommeTotal", somme_.total);
        bind("sommeTva", somme_.tva);
        for (std::size_t nature = 0; nature < shown_.montants.size(); ++nature) {
            bind(QString("montant%1").arg(nature + 1), shown_.montants[nature]);
            bind(QString("somme%1").arg(nature + 1), somme_.montants[nature]);
        }
        std::vector<Borne> codes;
        for (const F_BEN& each : records(openFile<F_BEN>(), 1))
            codes.push_back({each.BN_Code, nomDuBeneficiaire(each.BN_Code)});
        declareRange(codes,
                     [](QString& code, const QString&) { return BEN_L_ChoisitBeneficiaire(code); });
        setMasque(31, declares ? 1 : 0);
        onLevel(0,
                lectureDuTableau(lignes_, [this](const LigneHonoraire& ligne) { shown_ = ligne; }));
    }

private:
    bool composeRangs() override
    {
        lignes_.clear();
        somme_ = {};
        if (declares_)
            take<F_DASHONO>(&F_DASHONO::DH_DateHONO, &F_DASHONO::DH_TVANette);
        else
            take<F_HONO>(&F_HONO::HO_DateHonoraire, &F_HONO::HO_TVANette);
        return !lignes_.empty() || nothingToPrint();
    }

    template <typename R>
    void take(Day R::*date, Real R::*tva)
    {
        for (const R& fee : records(openFile<R>(), 1)) {
            if (!inRange(fee.BN_Beneficiaire))
                continue;
            LigneHonoraire& ligne = lignes_.emplace_back();
            ligne.beneficiaire = fee.BN_Beneficiaire;
            ligne.nom = nomDuBeneficiaire(fee.BN_Beneficiaire);
            ligne.etablissement = fee.ET_Etablissement;
            ligne.date = fee.*date;
            ligne.tva = fee.*tva;
            ligne.total = totalVerse(fee);
            for (std::size_t nature = 0; nature < ligne.montants.size(); ++nature) {
                ligne.montants[nature] = fee.*MontantsHonoraires<R>::montants[nature];
                somme_.montants[nature] += ligne.montants[nature];
            }
            somme_.total += ligne.total;
            somme_.tva += ligne.tva;
        }
        std::ranges::stable_sort(lignes_, {}, &LigneHonoraire::beneficiaire);
    }

    const bool declares_;
    std::vector<LigneHonoraire> lignes_;
    LigneHonoraire shown_;
    LigneHonoraire somme_;
};

} // namespace

void HONO_E_LanceEcran(bool declares)
{
    OuvreEcran(declares ? Declares : Verses, std::make_shared<EditionHonoraires>(declares));
}

void declareFeePrintSamples()
{
    declareScreenSample(Verses, [] { HONO_E_LanceEcran(false); });
    declareScreenSample(Declares, [] { HONO_E_LanceEcran(true); });
}

} // namespace ravo
