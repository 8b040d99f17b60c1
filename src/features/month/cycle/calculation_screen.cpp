// The calculation of the payslips of a selection, and the choice of what its journal shows.
#include "features/month/registration.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/month/batch_screen.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int ecranCalcul = 312;
constexpr int ecranJournal = 1495;
constexpr int droitCalcul = 14000;
constexpr int droitSaisirBulletins = 13100;
constexpr int droitEditerBulletins = 13300;
constexpr int requeteTri = 195;

constexpr int champDate = 40;

constexpr int messageAnomalies = 71;
constexpr int libelleCalcule = 520;
constexpr int libelleFin = 521;
constexpr int libelleAvecAnomalies = 553;
constexpr int libelleNonEnregistre = 565;

enum class Surveillance : Byte { Rubrique = 0, Constante = 1 };

class EcranCalcul : public EcranDeLot {
public:
    EcranCalcul() : EcranDeLot(14, 1)
    {
        traitement.tri.FixeTri(requeteTri, false);
        setFiltre([this](const F_SAL& candidat, bool messages) {
            return BCAL_G_FiltreSalarie(candidat, ignorerCalcules_, messages);
        });
        dateDePaie = jourDePaie();
        confirme = [this] {
            return !(memePeriode_ && EstModeTraitementLot()) || confirmeSocietesDuMois(finPeriode);
        };
        bind(209, 2, memePeriode_);
        bind(209, 3, ignorerCalcules_);
        bind(groupeLot, 10, typeBulletin_);
        onValidate(memePeriode_, [](FieldCall&) { return Answer::YesRedisplay; });
        onValidate(ignorerCalcules_, [this](FieldCall& call) {
            traitement.aReconstruire |= call.changed();
            return Answer::YesRedisplay;
        });
        onField(champDate, {.display =
                                [this](FieldCall& call) {
                                    return memePeriode_ || call.field.donnee == ValueRef(dateDePaie)
                                               ? Answer::Yes
                                               : Answer::Disabled;
                                },
                            .validate = [this](FieldCall& call) { return validateDate(call); }});
        declareJournal();
    }

    void chooseJournal() { WINSTD_OuvreEcranStandard(*this, ecranJournal); }

private:
    Answer validateDate(FieldCall& call)
    {
        jourChoisi_ |= call.changed() && call.field.donnee == ValueRef(dateDePaie);
        // Everybody's payslip would show a start that is mistyped.
        if (call.changed() && call.field.donnee == ValueRef(debutPeriode) &&
            !acceptDebutDePaie(typedDate(call), finPeriode))
            return Answer::No;
        return validateDateDeBulletin(call, {debutPeriode, finPeriode, dateDePaie, finChoisie_});
    }

    void declareJournal()
    {
        bind(groupeLot, 99, rubrique_);
        bind(groupeLot, 100, journal_);
        bind(groupeLot, 101, surveillance_);
        bind(groupeLot, 103, parties_);
        bind(groupeLot, 104, constante_);

        const auto watching = [this](Surveillance what) {
            return [=, this](FieldCall&) {
                return surveillance_ == what ? Answer::Yes : Answer::Disabled;
            };
        };
        // Whoever follows one of them wants its part alone, unless he has ticked others.
        const auto follow = [this](NatureCode nature, TypeJournal partie) {
            return [=, this](FieldCall& call) {
                const Answer answer = controlCode(call, nature);
                if (accepts(answer) && call.changed() && parties_.isEmpty())
                    parties_.set(int(partie));
                return answer;
            };
        };
        onField(rubrique_, {.display = watching(Surveillance::Rubrique),
                            .validate = follow(NatureCode::Rubrique, TypeJournal::Rubriques)});
        onField(constante_,
                {.display = watching(Surveillance::Constante),
                 .validate = follow(NatureCode::Constante, TypeJournal::ConstanteSurveillee)});
        onValidate(surveillance_, [this](FieldCall& call) {
            if (call.changed())
                forgetWatch();
            return Answer::YesRedisplay;
        });
        onValidate(avecCompteRendu, [this](FieldCall& call) {
            journal_ &= call.value.integer() != 0;
            return Answer::YesRedisplay;
        });
        onField(journal_, {.display =
                               [](FieldCall&) {
                                   return EstModeTraitementLot() ? Answer::Disabled : Answer::Yes;
                               },
                           .validate = [this](FieldCall& call) { return switchJournal(call); }});
    }

    Answer switchJournal(FieldCall& call)
    {
        if (call.value.integer() == 0) {
            forgetWatch();
        } else if (call.changed()) {
            avecCompteRendu = true;
            chooseJournal();
        }
        return Answer::YesRedisplay;
    }

    void forgetWatch()
    {
        rubrique_ = 0;
        constante_ = Operand::ofCode({});
    }

    // The run calculates everybody, but its report shows a payslip only to whoever may see it.
    bool showsPayslip() const
    {
        const int level = salarie->SA_Confidentialite;
        return UFILED_FonctionAutorisee(droitSaisirBulletins, level) ||
               UFILED_FonctionAutorisee(droitEditerBulletins, level);
    }

    void detailEmployee(ContexteLot& lot) const
    {
        const bool shown = showsPayslip();
        lot.journal = journal_ && shown;
        lot.constanteSurveillee.reset();
        if (shown && surveillance_ == Surveillance::Constante)
            lot.constanteSurveillee =
                constante_.isCode() ? constante_.code() : Operand::ofCode({}).code();
    }

    ContexteLot makeLot()
    {
        ContexteLot lot;
        lot.filtre = parties_;
        lot.rubriqueSurveillee = rubrique_;
        if (compteRendu)
            lot.imprime = [this](const QString& line) {
                return !showsPayslip() ||
                       (journal_ ? compteRendu.journal(line) : compteRendu.detail(line));
            };
        return lot;
    }

    // Of the employee who has just been calculated.
    QString total(int numero)
    {
        if (!showsPayslip())
            return "—";
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(*this), numero);
        return formatAmount(cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0,
                            parametresPaie().PP_NbDecimales_Montant);
    }

    void report(IssueCalcul issue, const QStringList& anomalies)
    {
        if (issue == IssueCalcul::Calcule) {
            if (compteRendu)
                compteRendu.resultat(
                    LibelleCodeC(libelleCalcule).arg(total(Cumul::Brut), total(Cumul::NetAPayer)));
        } else if (issue == IssueCalcul::AvecAnomalies) {
            // The report has them already, line by line.
            if (compteRendu && showsPayslip())
                return void(compteRendu.resultat(
                    programText(u"CALCAN").arg(total(Cumul::Brut), total(Cumul::NetAPayer))));
            const bool told = anomalies.isEmpty() || !showsPayslip();
            for (const QString& each :
                 told ? QStringList(LibelleCodeC(libelleAvecAnomalies)) : anomalies)
                noteProblem(each);
        } else if (issue == IssueCalcul::Echec) {
            noteProblem(LibelleCodeC(libelleNonEnregistre));
        } else if (issue == IssueCalcul::Verrouille) {
            compteRendu.resultat(LibelleCodeC(libelleVerrouille));
            refused_.add(salarie.recordNumber());
        }
    }

    // The report has his result already, and what was remarked: only the journal is another.
    void recalculate(CalculParLot& calcul, ContexteLot& lot)
    {
        detailEmployee(lot);
        const auto silent = [](const QString&) { return true; };
        const QScopedValueRollback printer(
            lot.imprime, lot.journal ? lot.imprime : decltype(lot.imprime)(silent));
        const IssueCalcul issue = calcul.BCAL_G_CalculeSalarie();
        if (lot.journal || issue == IssueCalcul::Verrouille || issue == IssueCalcul::Echec)
            report(issue, lot.anomalies);
    }

    void execute(CommandCall&) override
    {
        if (!parametresPaie().PP_Mois_Ouvert)
            return conclut({LibelleCodeC(libelleMoisNonOuvert)});
        if (memePeriode_ && estDUnAutreMois(finPeriode))
            return;
        OptionsCalcul options{.typeBulletin = typeBulletin_, .ignorerCalcules = ignorerCalcules_};
        if (memePeriode_)
            options.periodeCommune = {dateDePaie, debutPeriode, finPeriode};
        else if (jourChoisi_)
            options.jourDePaie = jourDePaieDansUnAutreMois(
                dateDePaie, mois_, SocieteCourante->DonnePAI().DonneMoisDePaie());
        ContexteLot lot = makeLot();
        BilanCalcul bilan;
        refused_.clear();
        sousProgression([&] {
            CalculParLot calcul(*this, lot, options);
            const auto step = [&] {
                detailEmployee(lot);
                const IssueCalcul issue = calcul.BCAL_G_CalculeSalarie();
                report(issue, lot.anomalies);
                return true;
            };
            parcourt(step, [&] { calcul.commit(); });
            bilan = calcul.finish([&] {
                const bool goesOn = avance(*salarie, nbSalaries);
                if (goesOn)
                    recalculate(calcul, lot);
                return goesOn;
            });
        });

        const auto donnees = donneesDePaie(*this);
        QStringList lines{libelle(libelleFin, QString::number(bilan.calcules)),
                          etapesOubliees(*donnees, bilan.calcules),
                          valeursDeLAnPasse(*donnees),
                          taxeDesAssociations(*donnees),
                          semainesDeLAnPasse(),
                          roulementsQuiFinissent(),
                          declarationsDepassees(bilan.cotisationsChangees),
                          bilan.taxe};
        if (bilan.calcules != 0) {
            const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
            lines << grillesAValider(fin) << pretsADebloquer(fin) << embauchesOubliees(fin)
                  << contratsProlonges() << departsASolder(*donnees) << partsSansLigne(*donnees)
                  << deuxEmplois(donnees);
        }
        if (lot.erreur)
            lines << numberedMessage(Boite::Information, messageAnomalies).text()
                  << (boxIsCut() ? programText(u"BULREL") : QString());
        if (!refused_.isEmpty())
            lines << programText(u"LOTVER").arg(refused_.count());
        conclut(lines);
        if (!refused_.isEmpty() && !compteRendu && !EstModeTraitementLot()) {
            bip_erreur();
            traitement.tri.marques() = refused_;
            EVT_AfficheListeEvenements(traitement.tri, SelectionManuelle::Mode::Revue);
        }
    }

    // That of the day that is typed. Some of the companies of a run may be ahead of it.
    const Periode mois_ = SocieteCourante->DonnePAI().DonneMoisDePaie();
    bool memePeriode_ = false;
    bool jourChoisi_ = false;
    Day finChoisie_;
    bool ignorerCalcules_ = false;
    Byte typeBulletin_ = 0;
    EnsembleMarques refused_;

    bool journal_ = false;
    BitSet<1> parties_;
    Surveillance surveillance_ = Surveillance::Rubrique;
    Int16 rubrique_;
    Operand constante_ = Operand::ofCode({});
};

} // namespace

void BCAL_G_LanceCalculBulletins()
{
    LanceEcranEdition<EcranCalcul>(ecranCalcul, droitCalcul);
}

void declareCalculationSamples()
{
    declareScreenSample(ecranJournal, [] { EcranCalcul().chooseJournal(); });
}

} // namespace ravo
