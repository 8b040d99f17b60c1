// An input grid: events typed by the dozen, for one nature and many employees or the reverse.
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/period_fields.h"
#include "features/time/parameters/table_fields.h"
#include "features/time/parameters/time_fields.h"
#include "features/time/planning/working_time.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/groups.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/grids/list_grid.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <map>

namespace ravo {

namespace {

enum Ecran { DesSalaries = 885, DesNatures = 886 };
constexpr int droitDesGrilles = 30100;
constexpr int groupeColonnes = 210;
constexpr int groupeTextes = 211;
constexpr int requeteLigne = 200;
constexpr int tableMotifs = 0;
enum Message { ToutEffacer = 361, Valider, Preparer = 367, FichierRefuse };
// clang-format off
enum Champ { NatureDeLigne = 21, SalarieDeLigne, DateDeLigne, Nombre = 25, Motif, Texte,
             Affectation = 34, NumeroAffectation };
enum Action { Inserer = 113, Retirer = 115, Copier = 130, Vider = 131 };

// The columns, by their number in the catalogue.
enum Colonne { Matricule = 1, NomDuSalarie, CodeNature, IntituleNature, Du, ApresMidi, HeureDebut, Au,
               Matin, HeureFin, LeNombre, LeMotif, Commentaire, PremiereAffectation = 36,
               PremierNumero = 40, Complete = 98, Incomplete };

struct FormatDeColonne {
    FieldKind type;
    int longueur;
    int fonction = 0;
    bool zoom = false;
};

const std::map<int, FormatDeColonne> formats{
    {Matricule, {FieldKind::Text, 10, SalarieDeLigne, true}}, {NomDuSalarie, {FieldKind::Text, 24}},
    {CodeNature, {FieldKind::Text, 4, NatureDeLigne, true}},  {IntituleNature, {FieldKind::Text, 26}},
    {Du, {FieldKind::Date, 10, DateDeLigne}},                 {Au, {FieldKind::Date, 10, DateDeLigne}},
    {ApresMidi, {FieldKind::Boolean, 1, Texte}},              {Matin, {FieldKind::Boolean, 1, Texte}},
    {HeureDebut, {FieldKind::Time, 5, Texte}},                {HeureFin, {FieldKind::Time, 5, Texte}},
    {LeNombre, {FieldKind::Constant, 10, Nombre, true}},      {LeMotif, {FieldKind::Text, 10, Motif, true}},
    {Commentaire, {FieldKind::Text, 30, Texte}},              {Complete, {FieldKind::Text, 1}},
    {Incomplete, {FieldKind::Text, 1}},
};
// clang-format on

FormatDeColonne formatOf(int numero)
{
    if (numero >= PremierNumero && numero < PremierNumero + TableTemps::NombreAffectations)
        return {FieldKind::LongInt, 8, NumeroAffectation};
    if (numero >= PremiereAffectation &&
        numero < PremiereAffectation + TableTemps::NombreAffectations)
        return {FieldKind::Text, 13, Affectation, true};
    return formats.at(numero);
}

class EcranDeGrille : public ContexteStandard {
public:
    explicit EcranDeGrille(const F_PARFOR_GHR_PGRI& grille)
        : grille_(grille), lignes_(grille), nature_(grille.GG_.Gril_.NatureEvenement)
    {
        declareHeader();
        declareColumns();
        declareCommands();
        if (lignes_)
            prepare();
    }

    bool ouverte() const { return bool(lignes_); }

    void init() override
    {
        ContexteStandard::init();
        setSubtitle(grille_.GG_.Gril_.Intitule);
        if (std::exchange(colonnesAjoutees_, true))
            return;
        auto* control = TMyMDIChild::current()->find<TTableurL>();
        for (const ColonneDeGrille& colonne : colonnesDe(grille_)) {
            const FormatDeColonne format = formatOf(colonne.numero);
            control->AjouteColonne({.LG = format.longueur,
                                    .TypeChamp = format.type,
                                    .Decimales = GenreDecimales::Constantes,
                                    .Signe = format.type == FieldKind::Constant,
                                    .CodeFile = groupeColonnes,
                                    .CodeChamp = colonne.numero,
                                    .NoFonction = format.fonction != 0 ? format.fonction : Lecture},
                                   titleOf(colonne), format.zoom);
        }
    }

private:
    static constexpr int Lecture = 36;

    bool parNature() const { return grille_.GG_.Gril_.InfosEntete == EnTeteNature; }
    bool avecPeriode() const { return grille_.GG_.Gril_.AvecPeriode; }
    LigneDeGrille& ligne() { return lignes_.lignes[rows_.current()]; }
    F_GHRSAL& evenement() { return ligne().evenement; }

    static QString titleOf(const ColonneDeGrille& colonne)
    {
        const bool numbered = colonne.numero >= PremierNumero && colonne.numero < Complete;
        const int rang = colonne.numero - (numbered ? PremierNumero : PremiereAffectation);
        const QString own =
            rang >= 0 && rang < TableTemps::NombreAffectations ? titreAffectation(rang) : QString();
        return own.isEmpty() ? colonne.titre : numbered ? "N° " + own : own;
    }

    // --- The header

    void declareHeader()
    {
        bind("nature", nature_);
        bind("salarie", salarie_);
        bind("debut", debut_);
        bind("fin", fin_);
        debut_ = lignes_.periode.debut;
        fin_ = lignes_.periode.fin;
        findEnTete();
        bindTexts(*this, groupeTextes, [this](int numero) {
            return numero == 1   ? intituleNature(nature_)
                   : numero == 2 ? nomDe(salarie_)
                                 : programText(u"TPSGRL").arg(lignes_.lignes.size());
        });
        onValidate(nature_, [this](FieldCall& call) {
            const Answer answer = saisieNature(call);
            if (accepts(answer) && call.changed())
                changeEnTete(call.value);
            return answer;
        });
        onValidate(salarie_, [this](FieldCall& call) {
            const Answer answer = saisieSalarie(call);
            if (accepts(answer) && call.changed())
                changeEnTete(call.value);
            return answer;
        });
        const auto period = [this](Day& jour, std::function<Answer(FieldCall&)> saisie) {
            onField(jour, {.display =
                               [this](FieldCall&) {
                                   return avecPeriode() ? Answer::Yes : Answer::Hidden;
                               },
                           .validate =
                               [this, saisie](FieldCall& call) {
                                   const Answer answer = saisie(call);
                                   if (answer == Answer::YesRedisplay)
                                       changePeriode(call);
                                   return answer;
                               }});
        };
        period(debut_, [this](FieldCall& call) { return saisieDebut(call, fin_, poussee_); });
        period(fin_, [this](FieldCall& call) { return saisieFin(call, debut_); });
    }

    // That of the lines, until which the definition gives it. Until something is typed, they follow
    // it.
    void findEnTete()
    {
        const std::vector<LigneDeGrille>& lignes = lignes_.lignes;
        const auto typed = std::ranges::find_if(
            lignes, [this](const LigneDeGrille& each) { return lignes_.isBegun(each); });
        const bool periodeTypee = avecPeriode() && debut_ != 0;
        if (typed != lignes.end())
            enTete().setText(enTeteDe(*typed));
        else if (!lignes.empty() && (periodeTypee || enTete().text().isEmpty()))
            enTete().setText(enTeteDe(lignes.front()));
    }

    void changePeriode(const FieldCall& call)
    {
        const auto jour = DayNumber(call.value.integer());
        const bool first = call.field.donnee == ValueRef(debut_);
        lignes_.periode = {first ? jour : debut_.get(), first ? fin_.get() : jour};
        for (LigneDeGrille& each : lignes_.lignes)
            written(lignes_.reecrit(each));
    }

    // Of an employee whom the user may see, and who is in the payroll.
    std::optional<F_SAL> salarieDe(const QString& matricule) const
    {
        const auto salaries = openFile<F_SAL>();
        const bool usable = found(ChercheSalarie(salaries, matricule)) &&
                            salaries->SA_Etat_Paie != EtatPaie::HorsPaie &&
                            salaries->SA_Etat_Paie != EtatPaie::Parti &&
                            UFILED_FonctionAutorisee(droitDesGrilles, salaries->SA_Confidentialite);
        return usable ? std::optional<F_SAL>(*salaries) : std::nullopt;
    }

    QString nomDe(const QString& matricule) const
    {
        const std::optional<F_SAL> salarie = salarieDe(matricule);
        return salarie ? nomComplet(*salarie) : QString();
    }

    Answer saisieSalarie(FieldCall& call) const
    {
        const Answer answer = controlCode(call, NatureCode::Salarie);
        if (!accepts(answer) || !needsCheck(call) || call.value.text().trimmed().isEmpty())
            return answer;
        return salarieDe(call.value.text()) ? Answer::YesRedisplay
                                            : refuseAvec(call, programText(u"TPSINT"));
    }

    ValueRef enTete() { return parNature() ? ValueRef(nature_) : ValueRef(salarie_); }

    QString enTeteDe(const LigneDeGrille& ligne) const
    {
        return parNature() ? ligne.evenement.NE_CodeNature.text() : ligne.matricule.text();
    }

    QString nomDeLEnTete(const QString& code) const
    {
        return parNature() ? intituleNature(code) : nomDe(code);
    }

    // The columns don't tell whose a line is, so the lines of one header go before the next one's
    // come. What was typed in them goes only as the user says; otherwise the header stays too.
    void changeEnTete(const ValueRef& saisi)
    {
        const QString nouveau = saisi.text();
        const auto isOfAnother = [&](const LigneDeGrille& ligne) {
            const QString sien = enTeteDe(ligne);
            return !sien.isEmpty() && sien != nouveau;
        };
        if (finishLines(isOfAnother) && acceptsLinesFor(nouveau, isOfAnother) &&
            written(lignes_.remove(isOfAnother))) {
            enTete().setText(nouveau);
            for (LigneDeGrille& each : lignes_.lignes) {
                completeParLEnTete(each);
                written(lignes_.reecrit(each));
            }
            if (lignes_.lignes.empty())
                prepare();
        }
        saisi.setText(enTete().text());
    }

    // False when lines that the user typed in are left.
    bool finishLines(const std::function<bool(const LigneDeGrille&)>& visee)
    {
        const auto isTyped = [&](const LigneDeGrille& ligne) {
            return visee(ligne) && (lignes_.complete(ligne) || lignes_.isBegun(ligne));
        };
        if (std::ranges::none_of(lignes_.lignes, isTyped))
            return true;
        if (nbCompletes() != 0)
            validate();
        else
            vide();
        return std::ranges::none_of(lignes_.lignes, isTyped);
    }

    // Asked only where there are none yet.
    bool acceptsLinesFor(const QString& nouveau,
                         const std::function<bool(const LigneDeGrille&)>& isOfAnother) const
    {
        return nouveau.isEmpty() || !std::ranges::all_of(lignes_.lignes, isOfAnother) ||
               MAIN_AfficheMessage(Boite::Question, Preparer, nomDeLEnTete(nouveau)) ==
                   Reponse::Oui;
    }

    // A line typed before the header keeps its number.
    void completeParLEnTete(LigneDeGrille& ligne) const
    {
        F_GHRSAL& e = ligne.evenement;
        const auto nature = readItsNature(nature_);
        if (parNature() && nature && e.NE_CodeNature.isBlank()) {
            const Operand saisi = e.CT_Nombre;
            giveNatureTo(e, *nature);
            if (saisi != Operand())
                e.CT_Nombre = saisi;
        }
        const auto salarie = salarieDe(salarie_);
        if (!parNature() && salarie && ligne.matricule.isBlank()) {
            ligne.matricule = salarie->SA_Matricule;
            e.SA_No_Salarie = salarie->SA_No_Salarie;
        }
    }

    void prepare()
    {
        const auto nature = readItsNature(nature_);
        const auto salarie = salarieDe(salarie_);
        if (parNature() && nature)
            written(lignes_.propose(*nature, droitDesGrilles));
        else if (!parNature() && salarie)
            written(lignes_.propose(*salarie));
    }

    // --- The columns

    void declareColumns()
    {
        bindGroup(groupeColonnes, [this](int numero) { return valueOf(numero); });
        onField(Lecture, {.display = [](FieldCall&) { return Answer::Yes; },
                          .enter = [](FieldCall&) { return Answer::LockCell; }});
        onField(Texte, [](FieldCall&) { return Answer::Yes; });
        onValidate(NatureDeLigne, [this](FieldCall& call) {
            const Answer answer = saisieNature(call);
            if (const auto nature = readItsNature(call.value.text());
                nature && accepts(answer) && call.changed())
                giveNatureTo(evenement(), *nature);
            return answer;
        });
        onValidate(SalarieDeLigne, [this](FieldCall& call) {
            const Answer answer = saisieSalarie(call);
            if (accepts(answer) && needsCheck(call)) {
                const auto salarie = salarieDe(call.value.text());
                evenement().SA_No_Salarie = salarie ? salarie->SA_No_Salarie.get() : 0;
                evenement().EV_NoLot = 0; // no validation made this one's event
            }
            return answer;
        });
        champSi(
            *this, DateDeLigne, [this] { return !avecPeriode(); },
            [this](FieldCall& call) {
                F_GHRSAL& e = evenement();
                if (call.field.CodeChamp == Du)
                    return saisieDebut(call, e.EV_PeriodeFin, poussee_);
                return saisieFin(call, e.EV_PeriodeDebut);
            });
        onField(Nombre,
                {.enter =
                     [this](FieldCall&) {
                         const auto nature = readItsNature(evenement().NE_CodeNature);
                         const bool given =
                             nature && nature->NE_NombreDefaut.flags & NombreNonSaisissable;
                         return given ? Answer::LockCell : Answer::Yes;
                     },
                 .validate = [](FieldCall& call) { return CST_ControleCodeConstante(call); }});
        onField(Motif, {.enter =
                            [this](FieldCall&) {
                                const auto nature = readItsNature(evenement().NE_CodeNature);
                                return nature && nature->NE_SaisieMotifArret >= MotifSaisi
                                           ? Answer::Yes
                                           : Answer::LockCell;
                            },
                        .validate =
                            [](FieldCall& call) {
                                return controlCode(call, NatureCode::CodeTable, tableMotifs);
                            }});
        onField(Affectation, {.enter =
                                  [](FieldCall& call) {
                                      const int rang = call.field.CodeChamp - PremiereAffectation;
                                      return titreAffectation(rang).isEmpty() ? Answer::LockCell
                                                                              : Answer::Yes;
                                  },
                              .validate =
                                  [this](FieldCall& call) {
                                      const int rang = call.field.CodeChamp - PremiereAffectation;
                                      const Answer answer = saisieTableTemps(call, rang);
                                      const auto entree = readTableTemps(rang, call.value.text());
                                      if (accepts(answer) && !(entree && entree->GT_SaisieNumero))
                                          numeroDAffectation(evenement(), rang) = 0;
                                      return answer;
                                  }});
        onField(NumeroAffectation, {.enter = [this](FieldCall& call) {
                    const int rang = call.field.CodeChamp - PremierNumero;
                    const auto entree = readTableTemps(rang, affectationDe(evenement(), rang));
                    return entree && entree->GT_SaisieNumero ? Answer::Yes : Answer::LockCell;
                }});
        // A changed row is left.
        FIN_STD_DeclareCommande(requeteLigne, [this] {
            written(lignes_.reecrit(ligne()));
            return ScreenAnswer::Redisplay;
        });
    }

    ValueRef valueOf(int numero)
    {
        if (!rows_.hasCurrent())
            return {};
        F_GHRSAL& e = evenement();
        if (numero >= PremierNumero && numero < PremierNumero + TableTemps::NombreAffectations)
            return numeroDAffectation(e, numero - PremierNumero);
        if (numero >= PremiereAffectation &&
            numero < PremiereAffectation + TableTemps::NombreAffectations)
            return affectationDe(e, numero - PremiereAffectation);
        switch (numero) {
        case Matricule:
            return ligne().matricule;
        case CodeNature:
            return e.NE_CodeNature;
        case Du:
            return e.EV_PeriodeDebut;
        case ApresMidi:
            return e.EV_ApresMidi;
        case HeureDebut:
            return e.EV_HeureDebut;
        case Au:
            return e.EV_PeriodeFin;
        case Matin:
            return e.EV_Matin;
        case HeureFin:
            return e.EV_HeureFin;
        case LeNombre:
            return e.CT_Nombre;
        case LeMotif:
            return e.TA_Motif;
        case Commentaire:
            return e.EV_Commentaire;
        default:
            return textOf(numero);
        }
    }

    ValueRef textOf(int numero)
    {
        const bool complete = lignes_.complete(ligne());
        return textes_[numero] = numero == NomDuSalarie ? nomDe(ligne().matricule)
                                 : numero == IntituleNature
                                     ? intituleNature(evenement().NE_CodeNature)
                                 : (numero == Complete) == complete ? QString(QChar(0x2713))
                                                                    : QString();
    }

    // --- Commands

    // False, and the user is told, when the work file refuses.
    static bool written(bool done)
    {
        if (!done)
            MAIN_AfficheMessage(Boite::Information, FichierRefuse);
        return done;
    }

    void declareCommands()
    {
        const auto declare = [this](int commande, std::function<void()> action) {
            FIN_STD_DeclareCommande(commande, [action] {
                action();
                return ScreenAnswer::Redisplay;
            });
        };
        declare(Inserer, [this] { add({}); });
        declare(Copier, [this] {
            if (rows_.hasCurrent())
                add(ligne());
        });
        declare(Retirer, [this] {
            if (rows_.hasCurrent())
                written(lignes_.takeOff(ligne().position));
        });
        declare(Vider, [this] { vide(); });
        declare(Commande::Valider, [this] { validate(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [] { return ScreenAnswer::Close; });
    }

    void vide()
    {
        if (MAIN_AfficheMessage(Boite::Question, ToutEffacer) == Reponse::Oui &&
            written(lignes_.remove([](const LigneDeGrille&) { return true; })))
            recommence();
    }

    void recommence()
    {
        nature_ = grille_.GG_.Gril_.NatureEvenement;
        salarie_ = {};
        debut_ = fin_ = lignes_.periode.debut = lignes_.periode.fin = 0;
        prepare();
    }

    void add(LigneDeGrille nouvelle)
    {
        nouvelle.position = 0;
        completeParLEnTete(nouvelle);
        if (written(lignes_.add(nouvelle)))
            rows_.select(int(lignes_.lignes.size()) - 1);
    }

    int nbCompletes() const
    {
        return int(std::ranges::count_if(
            lignes_.lignes, [this](const LigneDeGrille& each) { return lignes_.complete(each); }));
    }

    void validate()
    {
        const Reservation reservation = ReserveTraitement2024();
        if (!reservation)
            return;
        const int complete = nbCompletes();
        if (complete == 0) {
            MAIN_AfficheBoite(Boite::Information, programText(u"TPSGRV"));
            return;
        }
        QStringList pour;
        QStringList abandonnees;
        for (std::size_t rank = 0; rank < lignes_.lignes.size(); ++rank) {
            const LigneDeGrille& each = lignes_.lignes[rank];
            if (lignes_.complete(each))
                pour << nomDeLEnTete(enTeteDe(each));
            if (lignes_.complete(each) || !lignes_.isBegun(each))
                continue;
            const QString nom =
                parNature() ? nomDe(each.matricule) : intituleNature(each.evenement.NE_CodeNature);
            abandonnees << (nom.isEmpty() ? programText(u"TPSGRN").arg(rank + 1) : nom);
        }
        pour.removeDuplicates();
        QString count = programText(u"TPSGRQ").arg(complete).arg(pour.join(", "));
        if (!abandonnees.isEmpty())
            count += u'\n' + programText(u"TPSGRI") + u'\n' + listeAbregee(abandonnees);
        if (MAIN_AfficheMessage(Boite::Question, Valider, count) != Reponse::Oui)
            return;
        LignesDeGrille::Bilan bilan;
        // The grid is then ready for the next ones; lines that were refused stay.
        if (written(lignes_.validate(droitDesGrilles, bilan)) && lignes_.lignes.empty())
            recommence();
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSGRC").arg(bilan.evenements),
                          listeAbregee(bilan.refus));
    }

    const F_PARFOR_GHR_PGRI grille_;
    LignesDeGrille lignes_;
    ShortString<4> nature_;
    ShortString<10> salarie_;
    Day debut_;
    Day fin_;
    PushedEnd poussee_;
    std::map<int, QString> textes_;
    bool colonnesAjoutees_ = false;
    MemoryRows rows_{*this, 1, [this] { return int(lignes_.lignes.size()); }, [](int) {}};
};

} // namespace

void GRS_G_Entree(int place)
{
    F_PARFOR_GHR_PGRI grille;
    if (!requireRight(droitDesGrilles) || !Get_PARFOR(grilleDuMenu(place), grille))
        return;
    const auto ecran = std::make_shared<EcranDeGrille>(grille);
    if (!ecran->ouverte())
        MAIN_AfficheMessage(Boite::Information, FichierRefuse);
    else
        OuvreEcran(grille.GG_.Gril_.InfosEntete == EnTeteNature ? DesSalaries : DesNatures, ecran,
                   {.workspace = true});
}

} // namespace ravo
