// Which screen shows each kind of history, and the list of the kinds.
#include "features/employees/histories/history_screens.h"

#include "core/datamodel/employee/full_name.h"
#include "core/runtime/choice_tables.h"
#include "features/employees/histories/history_context.h"
#include "features/employees/record/employee_entry.h"
#include "features/employees/sample_employee.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

constexpr int ecranDesTypes = 245;
constexpr int ecranCarriere = 1141;
constexpr int tableDesTypes = 74;

struct Genre {
    int type;
    int ecran;
    int page;
};

std::vector<Genre> genres()
{
    using namespace TypeHistorique;
    constexpr int premierEcran = 335;
    std::vector<Genre> tous;
    for (int type = Adresse; type <= Poste; ++type)
        tous.push_back({type, premierEcran + type, PageSalarie::PremierHistorique + type});
    tous.push_back({BTP, 1190, PageSalarie::PremierHistorique + int(BTP)});
    tous.push_back({Commentaire, 359, PageSalarie::Commentaires});
    tous.push_back({Changement, 1429, PageSalarie::ChangementsSituation});
    return tous;
}

class ChoixDuType : public ContexteStandard {
public:
    ChoixDuType(const F_SAL& salarie, bool consultation) : salarie_(salarie)
    {
        constexpr int groupeLigne = 200;
        for (const Genre& genre : genres()) {
            if (genre.type != TypeHistorique::Changement &&
                pagePresente(commandeDePage(genre.page)))
                types_.push_back(genre.type);
        }
        setSubtitle(identiteSalarie(salarie));
        bind(groupeLigne, 50, renseigne_);
        bind(groupeLigne, 51, libelle_);
        MemoryRows::declare(*this, 1, types_, [this](int type) { load(type); });
        onValidate(champCommandes, [this, consultation](FieldCall& call) {
            if (call.command != Commande::Modifier)
                return Answer::Yes;
            HST_GereHistoriqueSalarie(salarie_, type_, consultation);
            return Answer::YesRedisplay;
        });
    }

private:
    void load(int type)
    {
        type_ = type;
        renseigne_ = hasHistorique(type_, salarie_.SA_Matricule);
        libelle_ = LibelleCodeTable(tableDesTypes, type_ + 1);
    }

    const F_SAL salarie_;
    std::vector<int> types_;
    int type_ = 0;
    bool renseigne_ = false;
    QString libelle_;
};

} // namespace

void HST_GereHistoriqueSalarie(const F_SAL& salarie, int type, bool consultation)
{
    for (const Genre& genre : genres()) {
        if (genre.type == type)
            OuvreEcran(genre.ecran,
                       std::make_shared<EcranHistorique>(salarie, type, consultation, false),
                       {.alwaysModal = true});
    }
}

void HST_GereCarriere(const F_SAL& salarie)
{
    OuvreEcran(ecranCarriere,
               std::make_shared<EcranHistorique>(salarie, TypeHistorique::Poste, false, false),
               {.alwaysModal = true});
}

void HST_ChoisitTypeHistorique(const F_SAL& salarie, bool consultation)
{
    OuvreEcran(ecranDesTypes, std::make_shared<ChoixDuType>(salarie, consultation),
               {.alwaysModal = true});
}

void registerHistories()
{
    for (const Genre& genre : genres()) {
        const auto cree = [genre](const DemandeModule& module) {
            return std::make_shared<EcranHistorique>(module.salarie, genre.type,
                                                     module.consultation, true);
        };
        registerEmployeeModule({genre.page}, {[genre](int) { return genre.ecran; }, cree});
        declareScreenSample(genre.ecran, [genre] {
            const int commande = commandeDePage(genre.page);
            if (pagePresente(commande))
                OuvreSalarieMulti(
                    {.record = sampleEmployee<F_SAL>().NoEnreg, .commande = commande});
            else
                HST_GereHistoriqueSalarie(sampleEmployee<F_SAL>(), genre.type, false);
        });
    }
    declareScreenSample(ecranCarriere, [] { HST_GereCarriere(sampleEmployee<F_SAL>()); });
    declareScreenSample(ecranDesTypes,
                        [] { HST_ChoisitTypeHistorique(sampleEmployee<F_SAL>(), false); });
}

} // namespace ravo
