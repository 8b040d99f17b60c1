// The profit sharing: for each employee, the bounds of his salary and the key of his share.
#include "core/datamodel/employee/employee_access.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/list/amount_lists.h"
#include "features/employees/list/list_messages.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

using namespace CommandeListe;

namespace {

constexpr int ecranValeursCommunes = 546;
constexpr int ecranSaisie = 1059;
constexpr int groupeLigne = 209;
constexpr int groupeSaisie = 214;
constexpr int groupeTitres = 215; // of the common values' constants

// Values of Beneficiaire.
constexpr Byte selonAnciennete = 0;
constexpr Byte beneficiaire = 1;

ValueRef champDe(Participation& participation, int numero)
{
    switch (numero) {
    case 1:
        return participation.ElementPlafond;
    case 2:
        return participation.ElementPlancher;
    case 3:
        return participation.ElementRepartition;
    case 4:
        return participation.ValeurSalaire;
    case 5:
        return participation.Beneficiaire;
    case 8:
        return participation.ValeurRepartition;
    default:
        return {};
    }
}

// What was settled for him by hand, commands for many leave as it is.
bool isLocked(TBaseF& set)
{
    const std::optional<Participation> participation = SAL_L_LitCumul271(set);
    return participation && participation->Verrouille;
}

} // namespace

ListeParticipation::ListeParticipation(const ProfilListe& profil) : ListeMontants(profil)
{
    bindGroup(groupeLigne, [this](int numero) { return champDe(ligne_, numero); });
    bind(groupeLigne, 6, verrou_);
    bind(groupeLigne, 7, modifie_);
    bind(groupeLigne, 11, communes_.ElementPlafond);
    bind(groupeLigne, 12, communes_.ElementPlancher);
    bind(groupeLigne, 13, communes_.ElementRepartition);
    bindTexts(*this, groupeTitres, [this](int numero) {
        return intituleConstante(*champDe(communes_, numero).operand());
    });

    offre(SaisirParticipation, true, [this] { enterParticipation(); });
    offre(VerrouillerParticipation, true, [this] {
        if (!exige(DroitListe::Participation))
            return;
        modify([this](TBaseF& set) {
            Participation participation = SAL_L_LitCumul271(set).value_or(defauts_);
            participation.Verrouille = !participation.Verrouille;
            return SAL_L_EcritCumul271(set, participation);
        });
    });
    surLesMarques(EffacerRepartition, [this] {
        if (MAIN_AfficheMessage(Boite::Confirmation, MessageListe::EffacerRepartition, choisis()) ==
            Reponse::Oui)
            editMarques([](TBaseF& set) { return isLocked(set) || clearRepartition(set); });
    });
    surLesMarques(ParticipationCommune, [this] {
        communes_ = defauts_;
        if (WINSTD_OuvreEcranStandard(*this, ecranValeursCommunes) != Commande::Valider)
            return;
        editMarques([this](TBaseF& set) {
            if (isLocked(set))
                return true;
            Participation participation = SAL_L_LitCumul271(set).value_or(defauts_);
            participation.ElementPlafond = communes_.ElementPlafond;
            participation.ElementPlancher = communes_.ElementPlancher;
            participation.ElementRepartition = communes_.ElementRepartition;
            return SAL_L_EcritCumul271(set, participation);
        });
    });
}

bool ListeParticipation::isBeneficiaire()
{
    if (ligne_.Beneficiaire != selonAnciennete)
        return ligne_.Beneficiaire == beneficiaire;
    return display(Operand::ofCode(programText(u"VAL008"))).value() == 1;
}

void ListeParticipation::loadLigne()
{
    ListeMontants::loadLigne();
    LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Participation);
    ligne_ = SAL_L_LitCumul271(files()).value_or(defauts_);
    verrou_ = ligne_.Verrouille ? programText(u"SLVERR") : QString();
    modifie_ = ligne_.SalaireModifie ? programText(u"SLOUI") : QString();
    if (!enMontants())
        return;
    ligne_.ElementPlafond = display(ligne_.ElementPlafond);
    ligne_.ElementPlancher = display(ligne_.ElementPlancher);
    ligne_.ElementRepartition = isBeneficiaire() ? display(ligne_.ElementRepartition) : Operand();
}

// Any list of amounts enters it.
void ListeMontants::declareParticipation()
{
    bindGroup(groupeSaisie, [this](int numero) { return champDe(participationSaisie_, numero); });
    offre(ParticipationDuSalarie, true, [this] { enterParticipation(); });
}

void ListeMontants::enterParticipation()
{
    if (!exige(DroitListe::Participation))
        return;
    const Participation defauts = SAL_L_ChargeDefautsCumul271();
    Participation& saisie = participationSaisie_;
    Participation lue{};
    enter(
        ecranSaisie, [&](TBaseF& set) { saisie = lue = SAL_L_LitCumul271(set).value_or(defauts); },
        [&] { return std::memcmp(&saisie, &lue, sizeof lue) != 0; },
        [&](TBaseF& set) { return SAL_L_EcritCumul271(set, saisie); });
}

} // namespace ravo
