// The breakdowns of the units, establishments and employees, by the code that the user picks: those
// of today, and those that closed payslips keep.
#include "features/company/accounting/accounting.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <set>

namespace ravo {
namespace {

constexpr int ecranChoix = 5641;
constexpr int premiereCommande = 163; // one for each of the six kinds, from 1
constexpr int premiereCommandeHistorique = 386;
constexpr int genreCount = 6;
constexpr int tableDesGenres = 5605;
constexpr int ventiler = 201;
constexpr int familleHistorique = 1;

std::pair<NatureCode, int> natureOf(int genre)
{
    return genre == GenreVentilation::Salarie ? std::pair(NatureCode::Salarie, 0)
           : genre == GenreVentilation::Etablissement
               ? std::pair(NatureCode::Etablissement, 0)
               : std::pair(NatureCode::UniteOrganisation, genre - 1);
}

class ChoixDuCode : public ContexteStandard {
public:
    ChoixDuCode(int genre, bool historique) : genre_(genre), historique_(historique)
    {
        bind("genre", libelle_ = LibelleCodeTable(tableDesGenres, genre + 1));
        bind("code", code_);
        bind("titre", titre_);
        bind("date", date_);
        onField(code_, {.display =
                            [this](FieldCall&) {
                                const auto [nature, type] = natureOf(genre_);
                                titre_ = genre_ == GenreVentilation::Salarie
                                             ? nomDuSalarie(code_).value_or("")
                                             : libelleCode(nature, code_, type);
                                return Answer::Yes;
                            },
                        .validate =
                            [this](FieldCall& call) {
                                const auto [nature, type] = natureOf(genre_);
                                const Answer answer = controlCode(call, nature, type);
                                return answer == Answer::Yes ? Answer::YesRedisplay : answer;
                            }});
        if (historique_)
            bulletins_.beforeFill = [this] { readPayslips(); };
        FIN_STD_DeclareCommande(ventiler, [this] {
            open();
            return ScreenAnswer::Redisplay;
        });
    }

private:
    using Bulletin = std::pair<DayNumber, int>; // date and type

    // Those that he had, or that were paid there: shares may still be typed for them.
    void readPayslips()
    {
        std::set<Bulletin> found;
        const auto bulletins = files().add<F_HAFF>();
        const auto salarie = files().add<F_SAL>();
        const bool one = genre_ == GenreVentilation::Salarie;
        const int numero =
            one && ravo::found(ChercheSalarie(salarie, code_)) ? salarie->SA_No_Salarie.get() : 0;
        SVIDER(bulletins);
        bulletins->SA_No_Salarie = numero;
        for (const F_HAFF& bulletin : recordsFromKey(bulletins, 1)) {
            if (code_.isEmpty() || (one && bulletin.SA_No_Salarie != numero))
                break;
            if (bulletin.HA_Date != DateSansFin &&
                (one || lieuDe(bulletin).trimmed() == code_.trimmed()))
                found.emplace(bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
        }
        const auto parts = files().add<F_HVAN>();
        SVIDER(parts);
        parts->VA_Ventilation = Byte(genre_);
        parts->VA_CptGeneraux = code_;
        for (const F_HVAN& part : recordsOf(parts, 1, &F_HVAN::VA_Ventilation)) {
            if (part.VA_CptGeneraux.text() != code_)
                break;
            found.emplace(part.KE_DateEffet, part.HV_TypeBulletin);
        }
        dates_.assign(found.rbegin(), found.rend());
    }

    QString lieuDe(const F_HAFF& bulletin) const
    {
        const std::array<QString, 5> lieux{bulletin.OR_Departement, bulletin.OR_Service,
                                           bulletin.OR_Unite, bulletin.OR_Categorie,
                                           bulletin.ET_Etablissement};
        return lieux.at(genre_ - 1);
    }

    void open()
    {
        if (code_.isEmpty() || (historique_ && !bulletins_.hasCurrent()))
            return bip_erreur();
        const Bulletin bulletin = historique_ ? dates_[bulletins_.current()] : Bulletin();
        ANA_VentilationEntite(genre_, code_, 0, bulletin.second, bulletin.first);
    }

    const int genre_;
    const bool historique_;
    QString libelle_;
    QString code_;
    QString titre_;
    Day date_;
    std::vector<Bulletin> dates_;
    MemoryRows& bulletins_ = MemoryRows::declare(
        *this, 1, dates_, [this](const Bulletin& bulletin) { date_ = bulletin.first; });
};

void chooseOneCode(int genre, bool historique)
{
    OuvreEcran(ecranChoix, std::make_shared<ChoixDuCode>(genre, historique),
               {.modes = historique ? JeuModes{0, familleHistorique} : JeuModes{0}});
}

} // namespace

void registerBreakdowns()
{
    for (int genre = 1; genre <= genreCount; ++genre) {
        for (const bool historique : {false, true}) {
            const int numero =
                (historique ? premiereCommandeHistorique : premiereCommande) + genre - 1;
            registerCommand({.numero = numero,
                             .travaux = {Travail::Ventilation},
                             .run = [=] { chooseOneCode(genre, historique); },
                             .droit = numero * 100});
        }
    }
    declareScreenSample(ecranChoix, [] { chooseOneCode(1, true); });
    declareBreakdownSample();
}

} // namespace ravo
