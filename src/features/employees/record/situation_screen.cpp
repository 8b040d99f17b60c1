#include "features/employees/record/situation_screen.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/employees/situation_change.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/employees/declaration_codes.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupe = 200;

enum Champ {
    Types = 1,
    DateChangement = 2,
    DateEffet = 3,
    PremierCommentaire = 10,
    Libelle = 30,
    Declarer = 31,
    Motif = 33,
    CodeActivite = 34,
    Remarque = 40
};
enum Fonction { Commentaire = 1, Type = 3 };

// The kinds from which the annual declaration reads the former situation.
bool servesDeclaration(int type)
{
    using namespace TypeHistorique;
    constexpr std::array<int, 7> types{Etablissement, Contrat, Salaire, InfosSociete,
                                       Prevoyance,    DADSU,   BTP};
    return std::ranges::find(types, type) != types.end();
}

class ContexteSituation : public ContexteEcran {
public:
    explicit ContexteSituation(SuiviSituation& suivi)
        : suivi_(suivi), types_(std::bit_cast<BitSet<4>>(std::uint32_t(suivi.types.to_ulong())))
    {
        bind(groupe, Types, types_);
        bind(groupe, DateChangement, suivi.dateChangement);
        bind(groupe, DateEffet, suivi.dateEffet);
        bind(groupe, Declarer, suivi.aDeclarer);
        bind(groupe, Motif, suivi.motif);
        bind(groupe, CodeActivite, suivi.activite);
        for (int line = 0; line < std::ssize(suivi.commentaires); ++line)
            bind(groupe, PremierCommentaire + line, suivi.commentaires[line]);
        bindGroup(groupe, [this](int numero) {
            if (numero == Remarque) {
                remarque_ = suivi_.coupeLeBulletin()
                                ? programText(suivi_.changeDeType() ? u"HSTCOU" : u"HSTDEU")
                                      .arg(FormateDate(suivi_.dateEffet))
                            : suivi_.precedeLaCloture() ? programText(u"HSTPAS")
                            : suivi_.annonce() != 0
                                ? programText(u"HSTANN").arg(FormateDate(suivi_.annonce()))
                                : QString();
                return ValueRef(remarque_);
            }
            const bool known = TABLE_ChercheCode(tables_, TypeTable::MotifPeriode, suivi_.motif);
            libelle_ = known ? tables_->TA_Intitule.text() : libelleDNA_;
            return numero == Libelle ? ValueRef(libelle_) : ValueRef();
        });

        onValidate(Commentaire, [this](FieldCall& call) { return enterCommentaire(call); });
        onField(Type, [this](FieldCall& call) { return etatDuType(call); });
        bind("codeDNA", codeDNA_);
        onField(codeDNA_, [this](FieldCall& call) { return enterDNA(call); });
        onField(suivi.motif, [this](FieldCall& call) { return enterMotif(call); });
        reglage(
            suivi.dateChangement, [this] { return suivi_.aDeclarer && !suivi_.dateImposee(); },
            [this](int date) { suivi_.setDateChangement(date); },
            [this](int date) { return suivi_.acceptDateEffet(addDays(date, -1)); });
        reglage(
            suivi.dateEffet, [this] { return suivi_.sansDeclaration; },
            [this](int date) { suivi_.setDateEffet(date); },
            [this](int date) { return suivi_.acceptDateEffet(date); });
        reglage(
            suivi.aDeclarer, [] { return true; }, [this](int oui) { suivi_.declare(oui); });
        reglage(
            suivi.activite, [this] { return suivi_.activiteModifiable(); },
            [this](int activite) { suivi_.setActivite(activite); });
    }

    EnsembleHistoriques types() const { return std::bit_cast<std::uint32_t>(types_); }

private:
    void reglage(const FieldKey& champ, std::function<bool()> modifiable,
                 std::function<void(int)> fixe, std::function<bool(int)> accepte = {})
    {
        onField(champ, [=](FieldCall& call) {
            if (!call.validating())
                return modifiable() ? Answer::Yes : Answer::Disabled;
            if (!call.changed())
                return Answer::Yes;
            if (call.field.TypeChamp == FieldKind::Date && call.value.integer() == 0)
                return Answer::No;
            if (accepte && !accepte(int(call.value.integer())))
                return Answer::No;
            fixe(int(call.value.integer()));
            return Answer::YesRedisplay;
        });
    }

    Answer etatDuType(FieldCall& call) const
    {
        const int type = call.field.Valeur;
        if (call.validating())
            return Answer::Yes;
        if (type == TypeHistorique::BTP && !parametresPaie().PP_DossierBTP)
            return Answer::Erased;
        const bool imposed = suivi_.aDeclarer && suivi_.detectes[type] && servesDeclaration(type);
        return imposed ? Answer::Disabled : Answer::Yes;
    }

    Answer enterCommentaire(FieldCall& call)
    {
        if (!call.value.testBit(TypeHistorique::Commentaire))
            suivi_.commentaires = {};
        else if (call.changed())
            WINSTD_OuvreEcranStandard(*this, EcranCommentaireHistorique);
        return Answer::Yes;
    }

    Answer enterMotif(FieldCall& call)
    {
        if (!call.validating()) {
            TABLE_DefinitMasqueCode(TypeTable::MotifPeriode);
            ReformateChamp(call.field);
            return suivi_.misEnSommeilOuReveille() ? Answer::Yes : Answer::Disabled;
        }
        if (!call.changed() && !call.zoom())
            return Answer::Yes;
        const IssueCode issue = enterMotifDePeriode(call);
        if (issue == IssueCode::Vide)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::MotifObligatoire);
        return hasCode(issue) ? Answer::YesRedisplay : Answer::No;
    }

    // A reason of the norm that the company's table need not have.
    Answer enterDNA(FieldCall& call)
    {
        if (!call.validating())
            return suivi_.misEnSommeilOuReveille() ? Answer::Yes : Answer::Hidden;
        const Answer answer = enterCodeDNA(call, libelleDNA_);
        if (answer == Answer::YesRedisplay && !call.value.text().isEmpty())
            suivi_.motif = call.value.text();
        return answer;
    }

    SuiviSituation& suivi_;
    ShortString<3> codeDNA_;
    QString libelleDNA_;
    BitSet<4> types_;
    const File<F_TAB> tables_ = files().add<F_TAB>();
    QString libelle_;
    QString remarque_;
};

} // namespace

bool OuvreEcranChangementSituation(SuiviSituation& suivi, int ecran)
{
    constexpr int sansHistorique = 2;
    const auto contexte = std::make_shared<ContexteSituation>(suivi);
    const int answer = OuvreEcran(ecran, contexte, {.alwaysModal = true});
    if (answer == Commande::Valider)
        suivi.types = contexte->types();
    else if (answer == sansHistorique)
        suivi.abandonne();
    else
        return false;
    return true;
}

bool SaisitChangementSituation(SuiviSituation& suivi, bool demande)
{
    if (demande) {
        suivi.ask();
        return OuvreEcranChangementSituation(suivi, EcranChangementSituation);
    }
    const bool reglees = !parametresPaie().PP_HistoriquesAuto.isEmpty() ||
                         !parametresPaie().PP_HistoriquesNon.isEmpty();
    return !suivi.needsConfirmation() ||
           OuvreEcranChangementSituation(suivi, reglees ? EcranDeclarationChangement
                                                        : EcranChangementSituation);
}

} // namespace ravo
