#include "features/payslips/entry/calculation_screens.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/reverse_calculation.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/payslips/entry/line_screen.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int ecranCalculEnvers = 311;
constexpr int ecranAnomalie = 314;
constexpr int ecranConfirmation = 135;
constexpr int ecranValeur = 1361;
constexpr int ecranDate = 137;
constexpr int reponseConfirmee = 200;

constexpr int groupePeriode = 201;
constexpr int champPeriode = 19;

class CalculEnvers : public ContexteStandard {
public:
    CalculEnvers(BulletinEnSaisie& bulletin, int rubrique) : bulletin_(bulletin)
    {
        cible_ = bulletin.cumul(Cumul::NetAPayer).VB_.ValeurCum_.Intermediaire;
        for (const auto& mode : parametresPaie().PP_CalculEnvers_.Modes) {
            const F_RUB* own = plan_.rubrique(mode.Rubrique);
            if (!own || !isEligible(*own))
                continue;
            rubriquesDesModes_.push_back(mode.Rubrique);
            modes_ << (mode.Intitule.isBlank() ? own->RU_Intitule : mode.Intitule);
        }
        modes_ << programText(u"BSAUTR");
        choose(rubrique);

        bind(200, 2, code_);
        bind(200, 3, cible_);
        bind(200, 4, mode_);
        bind(200, 10, intitule_);
        bind(200, 11, iteration_);
        bind(200, 12, montant_);
        bind(200, 13, net_);
        declarePeriode(*this, bulletin.entete);
        onValidate(FieldKey::value(code_), [this](FieldCall& call) { return validateItem(call); });
        onField(FieldKey::value(mode_), [this](FieldCall& call) { return modeField(call); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return search(); });
    }

private:
    bool isEligible(const F_RUB& rubrique) const
    {
        return isAdjustableRubrique(rubrique, Get_PBulletinSalarie(bulletin_));
    }

    // Says why it does not.
    bool suits(int code)
    {
        const F_RUB* rubrique = plan_.rubrique(code);
        int refusal = 0;
        if (!rubrique || !isEligible(*rubrique))
            refusal = MessageCalculEnvers::RubriqueNonEligible;
        else if (rubrique->RU_BulletinsInterdits >> bulletin_.entete.type & 1)
            refusal = MessageCalculEnvers::RubriqueInterdite;
        if (refusal != 0)
            MAIN_AfficheMessage(Boite::Information, refusal);
        return refusal == 0;
    }

    void choose(int code)
    {
        code_ = code;
        intitule_ = plan_.rubrique(code)->RU_Intitule;
        mode_ = int(std::ranges::find(rubriquesDesModes_, code) - rubriquesDesModes_.begin());
    }

    Answer modeField(FieldCall& call)
    {
        if (call.displaying())
            FixeLignesCombo(call.field, modes_);
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        if (const auto mode = std::size_t(call.value.integer()); mode < rubriquesDesModes_.size())
            choose(rubriquesDesModes_[mode]);
        return Answer::YesRedisplay;
    }

    Answer validateItem(FieldCall& call)
    {
        if (call.zoom()) {
            const auto chosen = chooseRubrique(code_, [this](auto& r) { return isEligible(r); });
            if (!chosen)
                return Answer::No;
            call.value.setNumber(chosen->RU_Rubrique);
        }
        if (!call.changed())
            return Answer::Yes;
        if (!suits(int(call.value.integer())))
            return Answer::No;
        choose(int(call.value.integer()));
        return Answer::YesRedisplay;
    }

    ScreenAnswer search()
    {
        if (!suits(code_))
            return ScreenAnswer::Stay;
        const auto show = [this](int iteration, double montant, double net) {
            iteration_ = iteration;
            montant_ = montant;
            net_ = net;
            ecran().Reaffiche();
            keepWindowsAlive();
        };
        const BSEL_D_ChargeConstantesLocales constantes(bulletin_);
        return SUPERCAL_RechercheMontant(bulletin_, bulletin_.askCalcul(), code_, cible_, show)
                   ? ScreenAnswer::Close
                   : ScreenAnswer::Redisplay;
    }

    BulletinEnSaisie& bulletin_;
    DonneesDePaie plan_;
    std::vector<int> rubriquesDesModes_; // the usable modes; the last choice is any other item
    QStringList modes_;
    int mode_ = 0;
    int code_ = 0;
    QString intitule_;
    double cible_ = 0;
    int iteration_ = 0;
    double montant_ = 0;
    double net_ = 0;
};

// Answers the value of the screen when the user confirmed.
std::optional<double> ask(int numero, QString texte, DayNumber dateDePaie)
{
    constexpr int groupe = 209;
    double valeur = 0;
    Day date = dateDePaie;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, 1, texte);
    contexte->bind(groupe, 2, valeur);
    contexte->bind(groupe, 3, date);
    if (OuvreEcran(numero, contexte, {.alwaysModal = true}) != reponseConfirmee)
        return std::nullopt;
    return valeur;
}

} // namespace

bool SUPERCAL_CalculEnversEcran(BulletinEnSaisie& bulletin, const F_RUB* courante)
{
    Class_BulletinSalarie& lignes = Get_PBulletinSalarie(bulletin);
    const auto choix = choixCalculEnvers(lignes, bulletin.entete.type);
    if (!choix) {
        MAIN_AfficheMessage(Boite::Information, MessageCalculEnvers::AucuneRubrique);
        return false;
    }
    // Return leaves a typed bonus for the next row, which may be a deduction.
    const bool onCurrent = courante && isAdjustableRubrique(*courante, lignes) &&
                           sensDuCumul(*courante, Cumul::NetAPayer) > 0;
    const auto contexte = std::make_shared<CalculEnvers>(
        bulletin, onCurrent ? int(courante->RU_Rubrique) : choix->rubrique);
    if (OuvreEcran(ecranCalculEnvers, contexte, {.alwaysModal = true}) != Commande::Valider)
        return false;
    bulletin.markModifie();
    return true;
}

void declarePeriode(ContexteEcran& contexte, EnteteBulletin& entete)
{
    contexte.bind(groupePeriode, 1, entete.debut);
    contexte.bind(groupePeriode, 2, entete.fin);
    contexte.bind(groupePeriode, 3, entete.dateDePaie);
    contexte.bind(groupePeriode, 4, entete.type);
    contexte.onValidate(champPeriode, [&entete](FieldCall& call) {
        if (call.value.type() != ValueRef::Type::Day)
            return redisplayIfChanged(call);
        return validateDateDeBulletin(
            call, {entete.debut, entete.fin, entete.dateDePaie, entete.finChoisie});
    });
}

void installCalculationScreens()
{
    const auto confirmation = [](int numero) {
        return [numero](const QString& question, DayNumber date) {
            return ask(numero, question, date).has_value();
        };
    };
    ecransDuCalcul() = {.montreAnomalie = std::bind_front(ask, ecranAnomalie),
                        .confirme = confirmation(ecranConfirmation),
                        .enterValeur = std::bind_front(ask, ecranValeur),
                        .confirmeDate = confirmation(ecranDate)};

    for (const int numero : {ecranAnomalie, ecranConfirmation, ecranValeur, ecranDate}) {
        declareScreenSample(numero, [numero] {
            ask(numero, "Intitulé de la constante",
                SocieteCourante->DonnePAI().DonneMoisDePaie().fin);
        });
    }
}

} // namespace ravo
