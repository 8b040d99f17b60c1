#include "features/company/parameters/parameter_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/parameters/account_length.h"
#include "core/payroll/parameters/code_forms.h"
#include "core/payroll/parameters/parameter_checks.h"
#include "core/payroll/periods/first_month.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "toolkit/common/bounded_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/payslip_form_fields.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

namespace ravo {
namespace {

constexpr int ecranParametres = 4102;
constexpr int groupe = 200;
enum Champ {
    Masque = 11,
    Forme = 12,
    RubriqueAjustee = 30,
    CompteDePaie = 50,
    Decimales = 120,
    Maximum = 200
};
enum CommandeEnsemble {
    Travaillees = 201,
    Absences,
    Supplementaires,
    Remunerees,
    Participation,
    PremierGroupe = 211
};
enum Message { MaximumRefuse = 895, FormeRefusee = 896, PasUnCumul = 892 };
enum Fichier { Salaries = 5, Modeles = 28 };
constexpr int ComptesComposes = 1; // of PP_PNMPourAvantage
enum Historiques { SurDemande, Toujours, Jamais };

EditeurEnsembles editeurEnsembles;

bool holdsRecords(int fileNumber)
{
    FileOwner apart;
    return hasRecord(SPREMIERE(apart.files().add(fileNumber), 1));
}

// The lines of a model, those of a payslip and an employee's cumuls must each fit in one block of
// the stored format.
bool maximaFit(const F_PAI& paie)
{
    constexpr int block = 65000;
    return paie.PP_MaxiBNSMod > 0 && paie.PP_MaxiCOTMod > 0 && paie.PP_MaxiCumul > 0 &&
           paie.PP_MaxiBNSMod <= paie.PP_MaxiBNSSal && paie.PP_MaxiCOTMod <= paie.PP_MaxiCOTSal &&
           52 * paie.PP_MaxiBNSMod + 136 * paie.PP_MaxiCOTMod <= block &&
           140 * paie.PP_MaxiBNSSal + 496 * paie.PP_MaxiCOTSal <= block &&
           54 * paie.PP_MaxiCumul + 60 * paie.PP_MaxiCumul2 <= block;
}

class ParametresPaie : public Fiche<F_PAI> {
public:
    ParametresPaie(ModeParametres mode, PageParametres page, bool consultation)
        : Fiche({.record = SocieteCourante->DonnePAI().DonneNumeroEnregistrement(),
                 .consultation = consultation}),
          page_(page), withStaff_(mode == ModeParametres::Modification && holdsRecords(Salaries)),
          periodIsFree_(!withStaff_ || premierMoisModifiable())
    {
        declarePeriod();
        declareMasks();
        declareOptions();
        declareCumuls();
        declareFormeDesBulletins(*this, fiche.PP_TypeBulletin, fiche.PP_DefautBulletinPersonnalise);
        declareFormeDesBulletins(*this, fiche.PP_TypeBulletinPDF, fiche.PP_DefBulletinPersonnaPDF);
        declareAccounting();
        onValidate(Decimales, [this](FieldCall& call) {
            const Answer answer = upTo(mostDecimals)(call);
            return call.changed() && accepts(answer) ? yesIf(acceptsRounding(call)) : answer;
        });
        onValidate(Maximum, [this](FieldCall& call) { return takeMaximum(call); });
        declareTotal(Travaillees, fiche.PP_DefTotalHTrav_);
        declareTotal(Absences, fiche.PP_DefAbsence_);
        declareTotal(Remunerees, fiche.PP_DefHeuresRemunerees_);
        FIN_STD_DeclareCommande(Supplementaires, [this] {
            editeurEnsembles(*this, fiche.PP_DefHeuresSup.Ensembles, nullptr);
            return ScreenAnswer::Stay;
        });
        declareParticipation();
        declareGroupes();
        declareCompteurs();
        beforeSaving([this](CommandCall& call) {
            return checkPremierMois() ? checkPlafonds(call) : call.stay();
        });
        whileSaving([this] {
            const int longueur = std::exchange(longueurDesComptes_, 0);
            return (longueur == 0 || changeLongueurDesComptes(longueur)) &&
                   (!periodIsFree_ || followPremierMois());
        });
    }

    void init() override
    {
        Fiche::init();
        for (const int commande :
             {Travaillees, Absences, Supplementaires, Remunerees, Participation})
            MENU_RetireCommande(!editeurEnsembles, commande);
        for (std::size_t groupe = 0; groupe < fiche.PP_Groupes.size(); ++groupe)
            MENU_RetireCommande(!editeurEnsembles, PremierGroupe + int(groupe));
    }

    bool tabShown(int control, int index) override
    {
        return control != 0 || page_ == PageParametres::Toutes || index == int(page_);
    }

private:
    void showRecord() override
    {
        historiques_ = fiche.PP_HistoriquesAuto.test(0)  ? Toujours
                       : fiche.PP_HistoriquesNon.test(0) ? Jamais
                                                         : SurDemande;
        reportConges_ = fiche.PP_ReportConges & 1;
        for (CumulChoisi& each : cumulsChoisis_) {
            const F_CST* cumul = donnees_.constanteDuCumul(each.numero);
            each.code = cumul ? cumul->CT_Code.text().trimmed() : QString();
        }
    }

    // The calculation rounds to these decimals: what has more would change without a word.
    bool acceptsRounding(const FieldCall& call)
    {
        for (const auto parametre : {&F_PAI::PP_NbDecimales_Montant, &F_PAI::PP_NbDecimales_Base,
                                     &F_PAI::PP_NbDecimales_Taux, &F_PAI::PP_NbDecimales_Nombre,
                                     &F_PAI::PP_NbDecimales_Constante}) {
            if (call.field.donnee != ValueRef(fiche.*parametre))
                continue;
            const QStringList finer = valeursArrondies(parametre, int(call.value.integer()));
            return finer.isEmpty() || MAIN_AfficheBoite(Boite::Question, programText(u"PPDECI"),
                                                        listeAbregee(finer)) == Reponse::Oui;
        }
        return true;
    }

    // An emptied ceiling is 0, and what it limits would leave the payslips without a word.
    Check checkPlafonds(CommandCall& call)
    {
        if (!tranchesEnOrdre(fiche)) {
            MAIN_AfficheBoite(Boite::Information, programText(u"PPTRAN"));
            return call.stay();
        }
        const QStringList ecarts = plafondsSuspects(*fichier, fiche);
        return ecarts.isEmpty() ||
                       MAIN_AfficheBoite(Boite::Question, programText(u"CSTSAU").arg(
                                                              ecarts.join(" ; "))) == Reponse::Oui
                   ? Check::GoOn
                   : call.stay();
    }

    static Periode moisDe(const F_PAI& paie)
    {
        return periodOfMonths(paie.PP_MoisEnCours, paie.PP_AnneeEnCours, 1);
    }

    bool checkPremierMois()
    {
        const DayNumber repris = withStaff_ ? dernierJourRepris() : 0;
        const Periode mois = moisDe(fiche);
        if (mois.debut == moisDe(*fichier).debut || repris < mois.debut)
            return true;
        MAIN_AfficheBoite(Boite::Information, programText(u"PPREPR").arg(FormateDate(repris)));
        return false;
    }

    bool followPremierMois()
    {
        const Periode avant = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (!PARFOR_SuitPremiereAnnee(fiche.PP_AnneeEnCours))
            return false;
        SocieteCourante->DonnePAI().Charge();
        if (!withStaff_ || suitPremierMois(avant))
            return true;
        SocieteCourante->DonnePAI().FixeMoisEnCours(DateDepuisJour(avant.debut).mois);
        SocieteCourante->DonnePAI().FixeAnneeEnCours(DateDepuisJour(avant.debut).annee);
        return false;
    }

    static Answer month(FieldCall& call, bool enabled)
    {
        if (call.displaying())
            RetireCodes(call.field, 1); // "none"
        if (call.validating())
            return Answer::YesRedisplay;
        return enabled ? Answer::Yes : Answer::Disabled;
    }

    // Once a payslip is closed, only the closing and the opening move the period.
    void declarePeriod()
    {
        onField(fiche.PP_MoisEnCours,
                [this](FieldCall& call) { return month(call, periodIsFree_); });
        onField(fiche.PP_MoisClotureConges, [](FieldCall& call) { return month(call, true); });
        onField(fiche.PP_DebutAnnee, [this](FieldCall& call) {
            if (call.validating()) {
                const int debut = int(call.value.integer());
                fiche.PP_FinAnnee = (debut + 10) % 12 + 1;
                if (call.changed() && debut != 1)
                    explainAnnee(debut, fiche.PP_FinAnnee);
            }
            return month(call, !withStaff_);
        });
        onField(fiche.PP_AnneeEnCours,
                {.display =
                     [this](FieldCall&) { return periodIsFree_ ? Answer::Yes : Answer::Disabled; },
                 .validate =
                     [](FieldCall& call) {
                         return yesIf(JourDepuisDate(1, 1, int(call.value.integer())) != 0);
                     }});
    }

    static void explainAnnee(int debut, int fin)
    {
        constexpr int mois = 193;
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"PAIANN").arg(LibelleCodeTable(mois, debut + 1),
                                                     LibelleCodeTable(mois, fin + 1)));
    }

    void declareMasks()
    {
        const auto state = [](FieldCall& call) {
            return formeDesCodesFigee(call.field.CodeChamp / 10) ? Answer::Disabled : Answer::Yes;
        };
        onField(Masque, FieldEvents{.display = state});
        onField(Forme, {.display =
                            [state](FieldCall& call) {
                                const int masque = call.field.CodeChamp / 10;
                                return masque == NumeroMasque::CompteGeneral ? Answer::Yes
                                                                             : state(call);
                            },
                        .validate = [this](FieldCall& call) { return takeForm(call); }});
    }

    // The accounts of the plan follow another number of digits.
    bool takeLongueurDesComptes(const QString& forme)
    {
        const int longueur = int(forme.size());
        const QStringList refuses = comptesTropLongs(longueur);
        if (forme.count('E') != longueur || !refuses.isEmpty()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"PPCPTE"), listeAbregee(refuses));
            return false;
        }
        longueurDesComptes_ = longueur;
        for (auto* compte : {&fiche.PP_CollectifSalarie, &fiche.PP_GeneralAttente})
            *compte = compteSurChiffres(*compte, longueur);
        return true;
    }

    Answer takeForm(FieldCall& call)
    {
        const QString forme = call.value.text().toUpper();
        if (!call.changed())
            return Answer::Yes;
        const int masque = call.field.CodeChamp / 10;
        if (masque == NumeroMasque::CompteGeneral && formeDesCodesFigee(masque) &&
            !takeLongueurDesComptes(forme))
            return Answer::No;
        if (!setFormeDesCodes(fiche, masque, forme)) {
            MAIN_AfficheMessage(Boite::Information, FormeRefusee);
            return Answer::No;
        }
        call.value.setText(forme);
        return Answer::YesRedisplay;
    }

    // These keep the number of a cumul, and show its code.
    void declareCumuls()
    {
        for (CumulChoisi& choisi : cumulsChoisis_) {
            bind(choisi.nom, choisi.code);
            onValidate(choisi.code, [this, &choisi](FieldCall& call) {
                if (!call.changed() && !call.zoom())
                    return Answer::Yes;
                const Answer answer =
                    call.zoom() ? controlCode(call, NatureCode::Constante) : Answer::Yes;
                const QString code = call.value.text().trimmed();
                const F_CST* cumul = donnees_.BSEL_D_LitConstante(CodeConstante(code));
                const bool isCumul = cumul && cumul->CT_TypeCst == ConstanteCumul;
                if (answer == Answer::No)
                    return Answer::No;
                if (!isCumul && !code.isEmpty()) {
                    MAIN_AfficheMessage(Boite::Information, PasUnCumul, code);
                    return Answer::No;
                }
                choisi.numero = isCumul ? cumul->CT_Operande1 : Int16();
                return answer;
            });
        }
    }

    void declareAccounting()
    {
        bind("titreCollectif", titresDesComptes_[0]);
        bind("titreAttente", titresDesComptes_[1]);
        bind("titreAnalytique", titresDesComptes_[2]);
        const auto account = [this](const FieldKey& champ, NatureCode nature) {
            onField(champ,
                    {.display =
                         [this](FieldCall&) {
                             showAccounts();
                             return Answer::Yes;
                         },
                     .validate = [=](FieldCall& call) { return controlCode(call, nature); }});
        };
        account(CompteDePaie, NatureCode::CompteGeneral);
        account(fiche.PP_AnalytiqueAttente, NatureCode::CompteAnalytique);
        onValidate(fiche.PP_PNMPour6, [](FieldCall&) { return Answer::YesRedisplay; });
        onValidate(fiche.PP_PNMPourAvantage, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(fiche.PP_PNMPourAvantage, [this] { return fiche.PP_PNMPour6 != 0; });
        // A composed account is this root of the collective account, then the employee's own.
        enabledIf(fiche.PP_LgRacineCollectif, [this] {
            return fiche.PP_PNMPourAvantage == ComptesComposes && fiche.PP_PNMPour6 != 0;
        });
    }

    void showAccounts()
    {
        titresDesComptes_ = {libelleCode(NatureCode::CompteGeneral, fiche.PP_CollectifSalarie),
                             libelleCode(NatureCode::CompteGeneral, fiche.PP_GeneralAttente),
                             libelleCode(NatureCode::CompteAnalytique, fiche.PP_AnalytiqueAttente)};
    }

    void declareOptions()
    {
        bind("historisation", historiques_);
        onValidate(FieldKey::value(historiques_), [this](FieldCall& call) {
            if (call.changed()) {
                std::ranges::fill(ValueRef(fiche.PP_HistoriquesAuto).bytes(),
                                  call.value.integer() == Toujours ? 0xFF : 0);
                std::ranges::fill(ValueRef(fiche.PP_HistoriquesNon).bytes(),
                                  call.value.integer() == Jamais ? 0xFF : 0);
            }
            return Answer::Yes;
        });
        bind("titreRegularisation", titreRegularisation_);
        onField(fiche.PP_NatureDeRegularisationIJSS, [this](FieldCall& call) {
            if (call.displaying())
                titreRegularisation_ = libelleCode(NatureCode::NatureEvenement, call.value.text());
            return call.validating() ? controlCode(call, NatureCode::NatureEvenement) : Answer::Yes;
        });
        bind("reportConges", reportConges_);
        onValidate(reportConges_, [this](FieldCall& call) {
            ValueRef(fiche.PP_ReportConges).setBit(0, call.value.integer());
            return Answer::Yes;
        });
        for (int groupeLibre = 0; groupeLibre < std::ssize(fiche.PP_Groupes); ++groupeLibre)
            bind(groupe, 10 + groupeLibre, fiche.PP_Groupes[groupeLibre]);
        for (int mode = 0; mode < std::ssize(fiche.PP_CalculEnvers_.Modes); ++mode) {
            bind(groupe, 20 + mode, fiche.PP_CalculEnvers_.Modes[mode].Intitule);
            bind(groupe, RubriqueAjustee + mode, fiche.PP_CalculEnvers_.Modes[mode].Rubrique);
        }
        onValidate(RubriqueAjustee,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Rubrique); });
    }

    Answer takeMaximum(FieldCall& call)
    {
        constexpr int firstOfThePayslip = 202;
        const int champ = call.field.CodeChamp;
        F_PAI changed = fiche;
        PAI_ResoutChamp(changed, champ).setNumber(call.value.number());
        const bool lowered = call.value.number() < PAI_ResoutChamp(*fichier, champ).number();
        if (!call.changed() ||
            (maximaFit(changed) &&
             !(lowered && holdsRecords(champ < firstOfThePayslip ? Modeles : Salaries))))
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, MaximumRefuse);
        return Answer::No;
    }

    void declareTotal(int commande, std::array<TDefinitionHeures, 3>& total)
    {
        FIN_STD_DeclareCommande(commande, [this, &total] {
            EnsembleCumuls plus, moins;
            std::ranges::transform(total, plus.begin(), &TDefinitionHeures::Plus);
            std::ranges::transform(total, moins.begin(), &TDefinitionHeures::Moins);
            if (editeurEnsembles(*this, plus, &moins)) {
                for (std::size_t classe = 0; classe < total.size(); ++classe)
                    total[classe] = {plus[classe], moins[classe]};
            }
            return ScreenAnswer::Stay;
        });
    }

    void declareParticipation()
    {
        FIN_STD_DeclareCommande(Participation, [this] {
            EnsembleCumuls plus{fiche.PP_Part_CstAAjouter, fiche.PP_Part_CstAAjouterBis,
                                fiche.PP_Part_CstAAjouterUtilis};
            EnsembleCumuls moins{fiche.PP_Part_CstASoustraire, fiche.PP_Part_CstASoustraireBis,
                                 fiche.PP_Part_CstASoustraireUtilis};
            if (editeurEnsembles(*this, plus, &moins)) {
                fiche.PP_Part_CstAAjouter = plus[0];
                fiche.PP_Part_CstAAjouterBis = plus[1];
                fiche.PP_Part_CstAAjouterUtilis = plus[2];
                fiche.PP_Part_CstASoustraire = moins[0];
                fiche.PP_Part_CstASoustraireBis = moins[1];
                fiche.PP_Part_CstASoustraireUtilis = moins[2];
            }
            return ScreenAnswer::Stay;
        });
    }

    // A cumul is in one group. The list has those of the first, then those of the next.
    void declareGroupes()
    {
        for (std::size_t rang = 0; rang < fiche.PP_Groupes.size(); ++rang)
            FIN_STD_DeclareCommande(PremierGroupe + int(rang), [this, rang] {
                std::vector<std::vector<Byte>> groupes = cumulsDesGroupes();
                EnsembleCumuls choisis;
                for (const Byte cumul : groupes[rang])
                    BSEL_D_AjouteCumulEnsemble(choisis, cumul);
                if (editeurEnsembles(*this, choisis, nullptr)) {
                    for (std::vector<Byte>& groupe : groupes)
                        std::erase_if(groupe, [&](Byte cumul) { return choisis[0].test(cumul); });
                    groupes[rang].clear();
                    for (int cumul = 1; cumul < choisis[0].capacity; ++cumul) {
                        if (choisis[0].test(cumul))
                            groupes[rang].push_back(Byte(cumul));
                    }
                    store(groupes);
                    if (!choisis[1].isEmpty() || !choisis[2].isEmpty())
                        MAIN_AfficheBoite(Boite::Information, programText(u"TPS105"));
                }
                return ScreenAnswer::Stay;
            });
    }

    std::vector<std::vector<Byte>> cumulsDesGroupes() const
    {
        const auto& liste = fiche.PP_VarPaie_;
        std::vector<std::vector<Byte>> groupes(fiche.PP_Groupes.size());
        std::size_t place = 0;
        for (std::size_t rang = 0; rang < groupes.size(); ++rang) {
            for (int left = liste.NbItems[rang]; left > 0 && place < std::size(liste.Items.bytes);
                 --left)
                groupes[rang].push_back(liste.Items.bytes[place++]);
        }
        return groupes;
    }

    void store(const std::vector<std::vector<Byte>>& groupes)
    {
        auto& liste = fiche.PP_VarPaie_;
        liste.Items = {};
        std::size_t place = 0;
        for (std::size_t rang = 0; rang < groupes.size(); ++rang) {
            liste.NbItems[rang] = Byte(groupes[rang].size());
            for (const Byte cumul : groupes[rang])
                liste.Items.bytes[place++] = cumul;
        }
    }

    void declareCompteurs()
    {
        for (int rang = 0; rang < CompteurLibre::Nombre; ++rang) {
            const F_CST* acquis = donnees_.constanteDuCumul(CompteurLibre::PremierAcquis + rang);
            compteurs_[rang] = acquis ? acquis->CT_Intitule.text() : QString();
            bind(QString("compteur%1").arg(rang + 1), compteurs_[rang]);
        }
    }

    const PageParametres page_;
    const bool withStaff_;
    const bool periodIsFree_;
    int longueurDesComptes_ = 0; // to give them; 0 when it doesn't change
    DonneesDePaie donnees_;
    struct CumulChoisi {
        const char* nom;
        Int16& numero;
        ShortString<10> code{};
    };
    std::array<CumulChoisi, 7> cumulsChoisis_{
        {{"zoneLibre1", fiche.PP_BUL_Cst_ZonesLibres[0]},
         {"zoneLibre2", fiche.PP_BUL_Cst_ZonesLibres[1]},
         {"zoneLibre3", fiche.PP_BUL_Cst_ZonesLibres[2]},
         {"heuresDeChomage", fiche.PP_EA_ASSEDIC_NbHeuresTrav},
         {"joursDeChomage", fiche.PP_EA_ASSEDIC_NbJours},
         {"heuresDeMaladie", fiche.PP_EA_MALADIE_NbHReelles},
         {"heuresDuMoisComplet", fiche.PP_EA_MALADIE_NbHComplet}}};
    std::array<QString, 3> titresDesComptes_;
    std::array<QString, CompteurLibre::Nombre> compteurs_;
    int historiques_ = SurDemande;
    QString titreRegularisation_;
    bool reportConges_ = false;
};

} // namespace

bool PAI_G_AfficheParametresPaie(ModeParametres mode, PageParametres page, bool consultation)
{
    Class_PAI& paie = SocieteCourante->DonnePAI();
    paie.Charge();
    if (mode == ModeParametres::Creation) {
        const CalendarDate today = DateDepuisJour(DonneDateDuJour());
        paie.FixeMoisEnCours(today.mois);
        paie.FixeAnneeEnCours(today.annee);
        if (!paie.Sauve())
            paie.Charge();
    }
    const auto contexte = std::make_shared<ParametresPaie>(mode, page, consultation);
    OuvreEcran(ecranParametres, contexte);
    SocieteCourante->ChargeParametres();
    ActualiseLibellesSociete();
    return contexte->hasWritten();
}

void setEditeurEnsembles(EditeurEnsembles editeur)
{
    editeurEnsembles = std::move(editeur);
}

void registerPayrollParameters()
{
    const auto run = [](bool consultation) {
        PAI_G_AfficheParametresPaie(modeExecution() == ModeExecution::PlanStandard
                                        ? ModeParametres::PlanStandard
                                        : ModeParametres::Modification,
                                    PageParametres::Toutes, consultation);
    };
    registerCommand({.numero = 127,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::SocieteOuPlan,
                     .run = std::bind_front(run, false),
                     .droit = 12700});
    registerCommand({.numero = 149,
                     .prealables = {Prealable::FermerTout},
                     .run = std::bind_front(run, true),
                     .droit = 14900});
    const struct {
        int commande;
        PageParametres page;
        std::vector<Travail> travaux = {};
    } pages[] = {
        {206, PageParametres::BulletinImprime},
        {211, PageParametres::Calcul, {Travail::Seul}},
        {213, PageParametres::Codification, {Travail::Seul}},
    };
    for (const auto& [commande, page, travaux] : pages) {
        registerCommand(
            {.numero = commande,
             .prealables = {Prealable::Societe},
             .travaux = travaux,
             .run = [page =
                         page] { PAI_G_AfficheParametresPaie(ModeParametres::Modification, page); },
             .droit = commande * 100});
    }
    declareScreenSample(ecranParametres, std::bind_front(run, false));
}

} // namespace ravo
