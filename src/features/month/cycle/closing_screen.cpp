// The closing of the month, and of the payslips of some employees within it.
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/events/unpaid_hours.h"
#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/periods/employee_closing.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/month/batch_screen.h"
#include "toolkit/common/outdated_payslips.h"
#include "toolkit/launcher/company_runs.h"

namespace ravo {

namespace {

constexpr int ecranIndividuel = 289;
constexpr int ecranMensuel = 290;
constexpr int boiteSecondePasse = 388;
constexpr int droitIndividuel = 13800;
constexpr int droitMensuel = 13900;
constexpr int droitEditerBulletins = 13300;

constexpr int requeteTriMensuel = 193;
constexpr int requeteTriIndividuel = 194;

namespace Libelle {
constexpr int MoisCloture = 500;
constexpr int Restants = 501;
constexpr int ClotureSansHistorique = 502;
constexpr int NonEdite = 503;
constexpr int DejaCloture = 504;
constexpr int Cloture = 505;
constexpr int Nombre = 506;
constexpr int MoisOuvert = 510;
constexpr int Echec = 511;
constexpr int Acompte = 512;
constexpr int HorsPaie = 513;
constexpr int Acomptes = 514;
constexpr int Erreur = 515;
constexpr int Complete = 516;
constexpr int Perime = 519;
constexpr int HorsAnnee = 566;
constexpr int AcompteAVerser = 567;
constexpr int AnneePrecedente = 569;
} // namespace Libelle

enum class Detail : Byte { Aucun = 0, Complet = 1, Anomalies = 2 };

// A report of the anomalies waits for the end, since there is usually none; but a run on several
// companies cannot stop to ask where to print it.
bool reportsAsItGoes(Detail detail)
{
    return detail == Detail::Complet || (detail == Detail::Anomalies && EstModeTraitementLot());
}

class EcranCloture : public EcranDeLot {
public:
    explicit EcranCloture(ModeCloture mode)
        : EcranDeLot(15, mode == ModeCloture::Mensuelle ? 1 : 2), mode_(mode)
    {
        traitement.tri.FixeTri(monthly() ? requeteTriMensuel : requeteTriIndividuel, false);
        setFiltre(isInPay);
        avecCompteRendu = reportsAsItGoes(detail_);
        lanceSansSalarie = monthly();
        dateDePaie = finPeriode;
        confirme = [this] {
            return !(usesDate() && EstModeTraitementLot()) || confirmeSocietesDuMois(dateDePaie);
        };
        bind(209, 2, nouveauType_);
        bind(groupeLot, 3, detail_);
        bind(groupeLot, 5, memeDate_);

        choixVide = !monthly();
        if (!monthly() && !EstModeTraitementLot())
            proposeLesPayes();
        onValidate(detail_, [this](FieldCall& call) {
            avecCompteRendu = reportsAsItGoes(Detail(call.value.integer()));
            return Answer::Yes;
        });
        onField(
            dateDePaie,
            {.display = [this](FieldCall&) { return usesDate() ? Answer::Yes : Answer::Disabled; },
             .validate =
                 [this](FieldCall& call) {
                     // On a day of another month nobody would be closed for this one.
                     const auto day = DayNumber(call.value.integer());
                     if (monthly())
                         return yesIf(day >= debutPeriode && day <= finPeriode);
                     return yesIf(day != 0 && (!call.changed() || acceptDateDeCloture(day)));
                 }});
        onValidate(memeDate_, [](FieldCall&) { return Answer::YesRedisplay; });
    }

private:
    bool monthly() const { return mode_ == ModeCloture::Mensuelle; }
    // Several companies need not be in the same month.
    bool usesDate() const { return monthly() ? !EstModeTraitementLot() : memeDate_; }

    // Whoever is paid before the others is closed before them.
    void proposeLesPayes()
    {
        const std::set<int> payes = salariesPayes();
        if (payes.empty())
            return;
        const NiveauxVisibles visibles(droitIndividuel);
        EnsembleMarques choisis;
        bool others = false;
        for (const F_SAL& candidat : records(openFile<F_SAL>(), 1)) {
            if (!isInPay(candidat, false) || !visibles.contient(candidat.SA_Confidentialite))
                continue;
            if (payes.contains(candidat.SA_No_Salarie))
                choisis.add(candidat.NoEnreg);
            else
                others = true;
        }
        if (others && !choisis.isEmpty()) {
            traitement.choisis = choisis;
            pickedByHand_ = true;
        }
    }

    void report(IssueCloture issue)
    {
        using enum IssueCloture;
        static const std::map<IssueCloture, int> problems = {
            {Complete, Libelle::Complete},     {NonEdite, Libelle::NonEdite},
            {AcompteOuvert, Libelle::Acompte}, {AcompteAVerser, Libelle::AcompteAVerser},
            {HorsAnnee, Libelle::HorsAnnee},   {AnneePrecedente, Libelle::AnneePrecedente},
            {Verrouille, libelleVerrouille},   {Echec, Libelle::Echec}};
        static const std::map<IssueCloture, int> usual = {{Cloture, Libelle::Cloture},
                                                          {DejaCloture, Libelle::DejaCloture},
                                                          {Inactif, Libelle::HorsPaie}};
        // Whose first payslip of the month is kept must not be thought to lose it.
        const bool isSecond =
            issue == NonEdite && salarie->SA_Cloture & IndicateurCloture::MensuelleDue;
        if (issue == NonEdite && UFILED_FonctionAutorisee(droitEditerBulletins) &&
            !UFILED_FonctionAutorisee(droitEditerBulletins, salarie->SA_Confidentialite))
            ++horsNiveau_;
        if (issue == NonEdite)
            nonEdites_ << identiteSalarie(*salarie) +
                              (isSecond ? " — " + programText(u"CLODEJ") : QString());
        if (isSecond)
            noteProblem(programText(u"CLODEJ"));
        else if (problems.contains(issue))
            noteProblem(LibelleCodeC(problems.at(issue)));
        else if (detail_ == Detail::Complet)
            compteRendu.resultat(
                issue == Cloture && !monthly()
                    ? programText(u"CLODAT").arg(FormateDate(salarie->SA_DateDeCloture))
                    : LibelleCodeC(usual.at(issue)));
    }

    void execute(CommandCall& call) override
    {
        if (!parametresPaie().PP_Mois_Ouvert)
            return conclut({LibelleCodeC(libelleMoisNonOuvert)});
        if (usesDate() && estDUnAutreMois(dateDePaie))
            return;
        const std::optional<BulletinsTries> perimes = sortBulletinsPerimes(*this);
        if (!perimes) {
            call.result = ScreenAnswer::Redisplay;
            return;
        }
        ClotureParLot cloture(*this,
                              {mode_, usesDate() ? dateDePaie.get() : DayNumber(0), nouveauType_});
        BilanCloture bilan;
        nonEdites_.clear();
        horsNiveau_ = 0;
        sousProgression([&] {
            const auto step = [&] {
                if (perimes->contains(salarie->SA_No_Salarie)) {
                    noteProblem(LibelleCodeC(Libelle::Perime));
                    return true;
                }
                const IssueCloture issue = cloture.BCLO_G_ClotureSalarie();
                report(issue);
                return issue != IssueCloture::Echec;
            };
            parcourt(step, [&] { cloture.commit(); });
            bilan = cloture.BCLO_G_TermineCloture();
        });

        QStringList lines{libelle(Libelle::Nombre, QString::number(bilan.clotures))};
        if (userForces(bilan)) {
            const int closed = bilan.clotures;
            sousProgression([&] {
                bilan = cloture.BCLO_G_SecondePasse(std::bind_front(&EcranCloture::avance, this));
            });
            lines << libelle(Libelle::ClotureSansHistorique,
                             QString::number(bilan.clotures - closed));
        }
        lines += outcome(bilan);
        conclut(lines, true);
        if (detail_ == Detail::Anomalies && !avecCompteRendu)
            editSignalements(lines);
    }

    // It would erase payslips that somebody else has yet to print.
    bool userForces(const BilanCloture& bilan) const
    {
        if (!bilan.secondePassePossible || EstModeTraitementLot())
            return false;
        if (horsNiveau_ > 0) {
            MAIN_AfficheBoite(Boite::Information, programText(u"CLONIV").arg(horsNiveau_));
            return false;
        }
        return MAIN_AfficheBoite(boiteSecondePasse, programText(u"CLONON").arg(bilan.clotures) +
                                                        '\n' + listeAbregee(nonEdites_)) ==
               Reponse::Oui;
    }

    QStringList outcome(const BilanCloture& bilan) const
    {
        QStringList lines{libelle(bilan.moisCloture ? Libelle::MoisCloture : Libelle::MoisOuvert,
                                  duMoisDePaie())};
        if (bilan.erreur)
            lines << LibelleCodeC(Libelle::Erreur);
        if (bilan.avecAcompte > 0)
            lines << libelle(Libelle::Acomptes, QString::number(bilan.avecAcompte));
        if (bilan.restants > 0)
            lines << libelle(Libelle::Restants, QString::number(bilan.restants));
        if (!bilan.heuresSupOubliees.isEmpty())
            lines << programText(u"CLOHSO") + '\n' + listeAbregee(bilan.heuresSupOubliees);
        if (!bilan.heuresSupDesPartis.isEmpty())
            lines << programText(u"CLOHSP") + '\n' + listeAbregee(bilan.heuresSupDesPartis);
        if (!bilan.evenementsAEnregistrer.isEmpty())
            lines << programText(u"CLOENR") + '\n' + listeAbregee(bilan.evenementsAEnregistrer);
        if (!bilan.saisiesEffacees.isEmpty())
            lines << programText(u"CLOEFF") + '\n' + listeAbregee(bilan.saisiesEffacees);
        if (bilan.moisCloture && !bilan.acomptesHorsPaie.isEmpty())
            lines << programText(u"CLOACO") + '\n' + listeAbregee(bilan.acomptesHorsPaie);
        if (!bilan.echeancesManquees.isEmpty())
            lines << programText(u"CLOPRE") + '\n' + listeAbregee(bilan.echeancesManquees);
        if (bilan.moisCloture) {
            const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
            const QStringList nets = netsARegler(mois, droitMensuel);
            if (!nets.isEmpty())
                lines << programText(u"NETREG").arg(duMoisDePaie()) + '\n' + listeAbregee(nets);
            const QStringList oublies = moisPayes(mois.fin).contains(mois.debut)
                                            ? moisOublies(mois.debut, droitMensuel)
                                            : QStringList();
            if (!oublies.isEmpty())
                lines << programText(u"NETOUB") + '\n' + listeAbregee(oublies);
        }
        return lines;
    }

    const ModeCloture mode_;
    Detail detail_ = Detail::Anomalies;
    bool memeDate_ = false;
    bool nouveauType_ = parametresPaie().PP_TypeDeCloture == 1;
    QStringList nonEdites_;
    int horsNiveau_ = 0; // of them, whom the user's level alone keeps him from printing
};

} // namespace

void BCLO_G_LanceCloture(ModeCloture mode)
{
    // Whoever may close the month closes everybody, whatever their confidentiality.
    if (mode == ModeCloture::Individuelle)
        LanceEcranEdition<EcranCloture>(ecranIndividuel, droitIndividuel, mode);
    else if (requireRight(droitMensuel))
        LanceEcranEdition<EcranCloture>(ecranMensuel, 0, mode);
}

} // namespace ravo
