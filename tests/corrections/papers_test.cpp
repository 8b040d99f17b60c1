// Papers that are handed out say the same, however his life was told.
#include "compared_lives.h"

#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/stoppage_events.h"

namespace ravo::test {
namespace {

struct Vie {
    const char* nom;
    Recit recit;
    Recit autreRecit;
};

Geste stoppedBy(const char* nature, Periode jours)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            F_ArretDeTravail arret;
            arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
            arret.NE_CodeNature = nature;
            arret.ARR_DateDeDebut = jours.debut;
            arret.ARR_DateDeFin = jours.fin;
            return saveArret(contexte, arret, {});
        });
    };
}

Geste givesBack(double heures)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            for (const F_ArretDeTravail& arret : records(openFile<F_ArretDeTravail>(), 1)) {
                if (arret.SA_NumeroSal != contexte.salarie->SA_No_Salarie)
                    continue;
                F_ArretRegul regularisation;
                regularisation.ARG_MontantDeLaRegul = -heures;
                return regulariseArret(contexte, arret, regularisation);
            }
            return false;
        });
    };
}
void takesItBack(const QString& matricule)
{
    onTime(matricule, [](ContexteEvaluation& contexte) {
        for (const F_ArretDeTravail& arret : records(openFile<F_ArretDeTravail>(), 1)) {
            if (arret.SA_NumeroSal == contexte.salarie->SA_No_Salarie)
                return annuleArret(contexte, arret);
        }
        return false;
    });
}

Geste paidByTheHour(double rate)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(rate, Operand::Entered);
    });
}

Geste raisedFrom(DayNumber depuis, double salaire)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
    });
}

Figures papersOf(const QString& matricule)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    EXPECT_TRUE(found(ChercheSalarie(salaries, matricule)));
    DossierSalarie dossier(*salaries);
    Figures figures;
    const auto add = [&](const QString& name, double value) { figures[name] += value; };
    const DayNumber last = day(31, 5);
    AttestationChomage chomage(dossier);
    chomage.image.FA_.DernierJour = last;
    chomage.compute(true);
    for (const auto& line : chomage.image.FA_.Sal_12mois_) {
        if (line.PeriodeDebut == 0)
            continue;
        const QString mois = "chomage " + moisEnLettres(line.PeriodeFin);
        add(mois + " brut", line.SalaireBrut);
        add(mois + " heures", line.NbHeuresTrav);
        add(mois + " jours", line.NbJours);
    }
    AttestationMaladie maladie(dossier);
    for (int mois = 3; mois <= 5; mois += 2) {
        maladie.image.FM_.AM_TypePaie = 0;
        maladie.image.FM_.AM_CerfaL = 2;
        maladie.image.FM_.AM_MotifArret = 1;
        maladie.corrige({.dernierJour = addDays(day(1, mois + 1), 4)});
        maladie.proposePeriodes();
        maladie.compute(true);
        for (const auto& line : maladie.image.FM_.AM_) {
            if (line.PeriodeDebut == 0)
                continue;
            const QString nom = QString("maladie%1 ").arg(mois) + moisEnLettres(line.PeriodeFin);
            add(nom + " soumis", line.MontantSoumis);
            add(nom + " rétabli", line.SalBrutRetabli);
            add(nom + " heures", line.NbHReelles);
            add(nom + " complet", line.NbHComplet);
        }
    }
    // Arrears that are paid after the month before an accident are none of its pay.
    for (int mois = 3; mois <= 5; ++mois) {
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = addDays(day(1, mois + 1), 4)});
        accident.proposeReference();
        accident.compute(true);
        const auto& zones = accident.image.AAT_;
        const QString nom = QString("accident %1").arg(mois);
        for (const auto& line : zones.AAT_TabSalRef_) {
            add(nom + " brut", line.MtBrut);
            add(nom + " avantages", line.AvPourb);
            add(nom + " primes", line.IndPrGrat);
        }
        for (const auto& line : zones.AAT_TabPerRefNAcc_)
            add(nom + " absences", line.MtBrut);
        for (const auto& line : zones.AAT_TabRapSal_)
            add(nom + " rappels", line.MtBrut);
    }
    return figures;
}

Recit with(Recit recit, const Recit& later)
{
    std::ranges::copy(later, std::back_inserter(recit));
    return recit;
}

// An accident of one week, which was told as one of two and put right once February was closed, and
// others that were learnt late.
std::vector<Vie> lives()
{
    const Periode week{day(9, 2), day(13, 2)}, both{day(9, 2), day(20, 2)};
    const Periode second{day(16, 2), day(20, 2)};
    constexpr double hours = 35;
    const Recit monthly{{1, hired(day(1, 1, 2024))}};
    const Recit withBonus =
        with(monthly, {{1, typed(300, Element::Base, 200)}, {1, typed(604, Element::Base, 4)}});
    const Recit hourly = with(monthly, {{1, paidByTheHour(20)}});
    const auto typedHours = [&](double worked) {
        return with(hourly, {{2, typed(Cumul::HeuresPeriode, worked)}});
    };
    const char* accident = "0120";
    std::vector<Vie> lives{
        {"typed hours", with(typedHours(116.67), {{2, stoppedBy(accident, week)}}),
         with(typedHours(81.67), {{2, stoppedBy(accident, both)}, {3, givesBack(hours)}})},
        {"a raise", with(monthly, {{2, raisedFrom(day(1, 2), 2700)}}),
         with(monthly,
              {{3, raisedFrom(day(1, 2), 2700)}, {3, typed(110, Element::MontantSalarial, 200)}})},
    };
    for (const Recit& start : {monthly, withBonus, hourly}) {
        const Recit inTime = with(start, {{2, stoppedBy(accident, week)}});
        const Recit tooLong = with(start, {{2, stoppedBy(accident, both)}});
        lives.push_back({"some days given back", inTime, with(tooLong, {{3, givesBack(hours)}})});
        lives.push_back({"taken back and told again", inTime,
                         with(tooLong, {{3, takesItBack}, {3, stoppedBy(accident, week)}})});
        lives.push_back({"taken back", start, with(tooLong, {{3, takesItBack}})});
        lives.push_back({"learnt late", inTime, with(start, {{3, stoppedBy(accident, week)}})});
        lives.push_back({"prolonged late", with(start, {{2, stoppedBy("0110", both)}}),
                         with(start, {{2, stoppedBy("0110", week)},
                                      {3, stoppedBy("0110", {day(14, 2), second.fin})}})});
    }
    return lives;
}

TEST(ToldLater, HasTheSamePapers)
{
    const std::vector<Vie> all = lives();
    std::vector<Employe> employes;
    for (const Vie& vie : all) {
        for (const Recit* recit : {&vie.recit, &vie.autreRecit})
            employes.push_back(
                {QString::number(employes.size() + 1).rightJustified(4, '0'), *recit});
    }
    ToldLives company;
    forgetDatesOfRates();
    constexpr int months = 5;
    company.play(employes, months);
    for (std::size_t rank = 0; rank < all.size(); ++rank) {
        const QStringList unlike = differences(papersOf(employes[2 * rank].matricule),
                                               papersOf(employes[2 * rank + 1].matricule));
        EXPECT_TRUE(unlike.isEmpty()) << all[rank].nom << ' ' << rank << '\n'
                                      << unlike.join('\n').toStdString();
    }
}

} // namespace
} // namespace ravo::test
