#include "features/time/parameters/general_parameters.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/control_page.h"
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/overtime_pages.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/grids/list_grid.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QColorDialog>
#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int tableEtatsDuJour = 157;
constexpr int SubTypesShown = 10;
enum Ecran { DuBulletin = 1016, Complet = 1145 };
enum CommandePrincipale { Generaux = 234, Bulletin = 356 };
enum Message { ImpactActive = 1508, ImpactRetire };
enum Groupe { Textes = 206, SousType = 215, JourChome };
enum Liste { SousTypes = 1, JoursChomes };
// clang-format off
enum Champ { SansCode = 11, Forme = 170, CouleurDuSousType = 191, CouleurDuJour,
             ControleDuJour = 210, ControleDeLaPeriode };
// clang-format on

// What is written with the general sheet.
struct FichesLiees {
    ParametresControle controles;
    ParametresHeuresSup groupe;

    bool operator==(const FichesLiees& o) const
    {
        return controles.cumuls == o.controles.cumuls && controles.types == o.controles.types &&
               groupe.heuresSup == o.groupe.heuresSup && groupe.repos == o.groupe.repos;
    }
};

ValueRef letterOf(TAffichageJour& affichage)
{
    return {ValueRef::Type::FixedText, &affichage.Caract, 1};
}

QColor colourOf(const TAffichageJour& affichage)
{
    return affichage.Couleur == 0 ? QColor(Qt::white)
                                  : QColor(inverseRougeEtBleu(affichage.Couleur));
}

// A cell painted in its colour, which is typed as "#rrggbb" or picked.
Answer colourCell(FieldCall& call, TAffichageJour& affichage)
{
    if (call.displaying())
        ColoreCellule(call.field, colourOf(affichage));
    if (!needsCheck(call))
        return Answer::Yes;
    const QColor colour = call.zoom()
                              ? QColorDialog::getColor(colourOf(affichage), TMyMDIChild::current())
                              : QColor(call.value.text().trimmed());
    if (!colour.isValid())
        return call.zoom() ? Answer::No : refuseAvec(call, programText(u"TPSCOU"));
    affichage.Couleur = inverseRougeEtBleu(int(colour.rgb()));
    call.value.setText(colour.name());
    return Answer::YesRedisplay;
}

class ParametresGeneraux : public Fiche<F_PARFOR_GHR_PGEN> {
public:
    ParametresGeneraux()
        : Fiche({.record = SocieteCourante->DonneParforGHR().DonneNumeroEnregistrement()})
    {
        bindTexts(*this, Textes, [this](int numero) {
            return intituleNature(numero == 1 ? temps_.NatureHTrav : temps_.NaturePause);
        });
        declareRegleDeFin(*this, temps_.DateFinEnregistrement, temps_.JSemaineEnregistrement);
        declareRegleDeFin(*this, temps_.FinPeriodeEditionCalendrier,
                          temps_.JrFinPerEditionCalendrier);
        declareAssignments();
        declareTypes();
        declareDaysOff();
        beforeSaving([this](CommandCall& call) { return complete() ? Check::GoOn : call.stay(); });
        editBeside<FichesLiees>(programText(u"TPSFIC"), fiches_, stored_, readFiches);
        whileSaving([this] { return writeSheets() && recode(); });
        afterClosing([this](CommandCall& call) {
            if (call.outcome != Outcome::Done)
                return;
            recordLoaded();
            SocieteCourante->DonneParforGHR().Charge();
            ActualiseLibellesSociete();
        });
    }

private:
    void recordLoaded() override
    {
        stored_ = fiches_ = readFiches();
        avant_ = temps_;
    }

    static FichesLiees readFiches()
    {
        FichesLiees fiches;
        fiches.controles = parametresDeControle();
        Get_PARFOR(0, fiches.groupe.heuresSup);
        Get_PARFOR(0, fiches.groupe.repos);
        return fiches;
    }

    bool otherChanges() override { return fiches_ != stored_; }

    bool complete()
    {
        if (!heuresSup_.completes() ||
            !checkRegleDeFin(temps_.DateFinEnregistrement, temps_.JSemaineEnregistrement) ||
            (temps_.PeriodeEditionCalendrier && !checkRegleDeFin(temps_.FinPeriodeEditionCalendrier,
                                                                 temps_.JrFinPerEditionCalendrier)))
            return false;
        Byte& direct = temps_.ImpactDirectSurBulletin;
        if (direct != avant_.ImpactDirectSurBulletin &&
            MAIN_AfficheMessage(Boite::Question, direct ? ImpactActive : ImpactRetire) !=
                Reponse::Oui)
            direct = avant_.ImpactDirectSurBulletin;
        return true;
    }

    bool writeSheets() const
    {
        const auto writeAll = [](const auto& fiches) {
            int indice = 0;
            return std::ranges::all_of(fiches,
                                       [&](auto& each) { return Set_PARFOR(++indice, each); });
        };
        return writeAll(fiches_.controles.types) && writeAll(fiches_.controles.cumuls) &&
               Set_PARFOR(0, fiches_.groupe.heuresSup) && Set_PARFOR(0, fiches_.groupe.repos);
    }

    bool recode() const
    {
        for (int rang = 0; rang < TableTemps::NombreAffectations; ++rang) {
            const TMasqueCode& masque = temps_.Affectations[rang];
            if (masque != avant_.Affectations[rang] && affectationADesCodes(rang) &&
                !recodeAffectation(rang, masque))
                return false;
        }
        return true;
    }

    // --- Assignments

    // Of the assignment whose mask holds the field.
    int rankOf(const FieldCall& call) const
    {
        const auto* first = reinterpret_cast<const Byte*>(temps_.Affectations.data());
        return int((call.field.donnee.bytes().data() - first) / sizeof(TMasqueCode));
    }

    void declareAssignments()
    {
        onValidate(Forme, [this](FieldCall& call) { return changeForm(call); });
        onField(SansCode, [this](FieldCall& call) {
            if (call.validating() || !affectationADesCodes(rankOf(call)))
                return Answer::Yes;
            return call.displaying() ? Answer::Disabled : Answer::No;
        });
    }

    // The codes that exist must still fit.
    Answer changeForm(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const int rang = rankOf(call);
        const QString forme = call.value.text().trimmed();
        const QString ancienne = avant_.Affectations[rang].Forme;
        if (!forme.contains(QRegularExpression("^[ELA]{1,13}$")))
            return refuseAvec(call, programText(u"TPSFOR"));
        if (!elargitLaForme(ancienne, forme) && affectationADesCodes(rang))
            return refuseAvec(call, programText(u"TPSELA"));
        temps_.Affectations[rang].Longueur = Byte(forme.size());
        return Answer::YesRedisplay;
    }

    // --- Types of events and days off

    using Type = decltype(F_PARFOR_GHR_TST::TT_.SousType);
    Type& type() { return fiches_.controles.types[type_].TT_.SousType; }
    decltype(Type::SousTypes)::value_type& sousType()
    {
        return type().SousTypes[sousTypes_.current()];
    }
    TAffichageJour& jourChome()
    {
        TAffichageJour* const jours[] = {&temps_.Ferie_, &temps_.Ferme_, &temps_.Erreur_};
        return *jours[joursChomes_.current()];
    }

    void declareTypes()
    {
        bind("type", type_);
        bind("couleurDuSousType", couleurDuSousType_);
        bind("titreDuJour", titreDuJour_);
        bind("titreDeLaPeriode", titreDeLaPeriode_);
        onField(type_, reaffiche);
        bindGroup(SousType, [this](int numero) {
            auto& s = sousType();
            return std::array<ValueRef, 9>{
                type().Libelle,      s.Libelle,           letterOf(s.Affiche),
                s.IncompatibleFerie, s.IncompatibleFerme, s.ActifJour,
                s.ControleJour,      s.ActifPeriode,      s.ControlePeriode}[numero - 1];
        });
        onField(CouleurDuSousType,
                [this](FieldCall& call) { return colourCell(call, sousType().Affiche); });
        // Its title is beside it at once.
        const auto constant = [](Operand& controle, QString& titre, FieldCall& call) {
            const Answer answer = CST_ControleCodeConstante(call);
            if (!call.validating() || answer == Answer::No || !call.changed())
                return answer;
            controle = *call.value.operand();
            titre = intituleConstante(controle);
            return Answer::YesRedisplay;
        };
        champSi(
            *this, ControleDuJour, [this] { return sousType().ActifJour; },
            [=, this](FieldCall& call) {
                return constant(sousType().ControleJour, titreDuJour_, call);
            });
        champSi(
            *this, ControleDeLaPeriode, [this] { return sousType().ActifPeriode; },
            [=, this](FieldCall& call) {
                return constant(sousType().ControlePeriode, titreDeLaPeriode_, call);
            });
    }

    void declareDaysOff()
    {
        bind("jourChome", jourChome_);
        bind("couleurDuJour", couleurDuJour_);
        bindGroup(JourChome, [this](int) { return letterOf(jourChome()); });
        onField(CouleurDuJour, [this](FieldCall& call) { return colourCell(call, jourChome()); });
    }

    ParametresTemps& temps_ = fiche.PG_.GHR_ParametresGeneraux;
    ParametresTemps avant_;
    FichesLiees fiches_;
    FichesLiees stored_;
    PagesHeuresSup heuresSup_{*this, fiches_.groupe.heuresSup, fiches_.groupe.repos};
    PageDesControles controles_{*this, fiches_.controles};

    Byte type_ = TypeNature::Absences - 1;
    QString couleurDuSousType_;
    QString titreDuJour_;
    QString titreDeLaPeriode_;
    MemoryRows sousTypes_{*this, SousTypes, [] { return SubTypesShown; },
                          [this](int) {
                              couleurDuSousType_ = colourOf(sousType().Affiche).name();
                              titreDuJour_ = intituleConstante(sousType().ControleJour);
                              titreDeLaPeriode_ = intituleConstante(sousType().ControlePeriode);
                          }};
    QString jourChome_;
    QString couleurDuJour_;
    MemoryRows joursChomes_{*this, JoursChomes, [] { return 3; },
                            [this](int row) {
                                jourChome_ = row == 2 ? programText(u"FOR010")
                                                      : LibelleCodeTable(tableEtatsDuJour,
                                                                         JourFerie + row + 1);
                                couleurDuJour_ = colourOf(jourChome()).name();
                            }};
};

} // namespace

void PARFOR_G_GereParametres(PagesDuTemps pages)
{
    SocieteCourante->DonneParforGHR().Charge();
    OuvreEcran(pages == PagesDuTemps::Toutes ? Complet : DuBulletin,
               std::make_shared<ParametresGeneraux>());
}

void registerGeneralParameters()
{
    const auto declare = [](MainCommand command, int ecran, PagesDuTemps pages) {
        command.travaux = {Travail::Planning};
        command.run = [pages] { PARFOR_G_GereParametres(pages); };
        command.droit = 100 * command.numero;
        declareScreenSample(ecran, command.run);
        registerCommand(std::move(command));
    };
    using enum Prealable;
    declare({.numero = Generaux, .prealables = {Societe, FermerTout}, .libreSurServeur = true},
            Complet, PagesDuTemps::Toutes);
    declare({.numero = Bulletin, .prealables = {FermerTout}, .besoin = Besoin::SocieteSeule},
            DuBulletin, PagesDuTemps::Bulletin);
}

} // namespace ravo
