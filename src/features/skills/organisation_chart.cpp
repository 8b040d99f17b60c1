#include "features/skills/organisation_chart.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/skills/organisation_chart.h"
#include "core/payroll/skills/posts.h"
#include "core/report-objects/report.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int ecran = 1142;
constexpr int commande = 401;
constexpr int droitOrganigramme = commande * 100;
constexpr int groupeDesMasques = 69;

enum Choix : Byte { ToutLePersonnel, UnPoste, UnSalarie };
enum Bloc { BlocPoste = 2, BlocTitulaire, BlocRacine };
enum Message { SansPoste = 442, SansSalarie, SansPosteNiType };

class EditionOrganigramme : public TObjetEdition {
public:
    explicit EditionOrganigramme(const QString& depart)
    {
        bind("choix", choix_);
        bind("poste", poste_);
        bind("libellePoste", libellePoste_);
        bind("salarie", salarie_);
        bind("nomSalarie", nomSalarie_);
        bind("ligne", ligne_.texte);
        if (const auto poste = readPoste(GenrePoste::Poste, depart)) {
            choix_ = UnPoste;
            poste_ = poste->PCC_Poste;
            libellePoste_ = poste->PCC_Intitule;
        }
        onValidate(choix_, [](FieldCall&) { return Answer::YesRedisplay; });
        onField(poste_, [this](FieldCall& call) {
            if (!call.validating()) {
                definitMasqueDesPostes(GenrePoste::Poste);
                ReformateChamp(call.field);
                return choix_ == UnPoste ? Answer::Yes : Answer::Disabled;
            }
            const Answer answer = controlCode(call, NatureCode::Poste);
            if (accepts(answer))
                libellePoste_ = libelleCode(NatureCode::Poste, call.value.text());
            return answer;
        });
        onField(salarie_, [this](FieldCall& call) {
            if (!call.validating())
                return choix_ == UnSalarie ? Answer::Yes : Answer::Disabled;
            const Answer answer = controlCode(call, NatureCode::Salarie);
            if (accepts(answer))
                nomSalarie_ = nomDuSalarie(call.value.text()).value_or("");
            return answer;
        });

        setMasque(groupeDesMasques);
    }

private:
    bool composeRangs() override
    {
        if (const int refus = compose(); refus != 0) {
            tell(refus);
            return false;
        }
        for (const LigneOrganigramme& ligne : lignes_)
            addRang(ligne.genre == LigneOrganigramme::Racine  ? BlocRacine
                    : ligne.genre == LigneOrganigramme::Poste ? BlocPoste
                                                              : BlocTitulaire,
                    [this, &ligne] { ligne_ = ligne; });
        return true;
    }

    // The message that refuses the print; 0 when the lines are ready.
    int compose()
    {
        if (choix_ == UnPoste && !readPoste(GenrePoste::Poste, poste_))
            return SansPoste;
        if (choix_ == UnSalarie && salarie_.isBlank())
            return SansSalarie;
        const Organigramme organigramme([](const F_SAL& salarie) {
            return UFILED_FonctionAutorisee(droitOrganigramme, salarie.SA_Confidentialite);
        });
        if (choix_ == UnPoste) {
            lignes_ = organigramme.duPoste(poste_);
        } else if (choix_ == ToutLePersonnel) {
            lignes_ = organigramme.desSalaries();
        } else {
            const auto salaries = openFile<F_SAL>();
            const auto personnel = openFile<F_RENSSAL>();
            if (!found(ChercheSalarie(salaries, salarie_)))
                return SansSalarie;
            PrepareCleFichePersonnel(*personnel, salaries->SA_No_Salarie);
            if (readPoste(GenrePoste::Poste, salaries->PCC_poste))
                lignes_ = organigramme.duPoste(salaries->PCC_poste);
            else if (found(SCHERCHER(personnel, 1)) &&
                     readPoste(GenrePoste::EmploiType, personnel->FP_EmploiType))
                lignes_ = organigramme.desSalaries(salarie_);
            else
                return SansPosteNiType;
        }
        return 0;
    }

    Byte choix_ = ToutLePersonnel;
    ShortString<10> poste_;
    QString libellePoste_;
    ShortString<10> salarie_;
    QString nomSalarie_;
    std::vector<LigneOrganigramme> lignes_;
    LigneOrganigramme ligne_;
};

} // namespace

void ImprimeOrganigrammePostes(const QString& depart)
{
    if (requireRight(droitOrganigramme))
        OuvreEcran(ecran, std::make_shared<EditionOrganigramme>(depart));
}

void registerOrganisationChart()
{
    const auto ouvre = [] { ImprimeOrganigrammePostes(); };
    registerCommand({.numero = commande, .prealables = {Prealable::Societe}, .run = ouvre});
    declareScreenSample(ecran, ouvre);
}

} // namespace ravo
