#include "features/ducs/rules/computation/replacement.h"

#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"

namespace ravo {
namespace {

class Remplacement {
public:
    Remplacement(const DeclarationsDues& dues, const GardeesDUCS& gardees, ResultatDUCS& resultat)
        : dues_(dues), portee_(dues.portee), tables_(dues.portee.tables), gardees_(gardees),
          avant_(resultat.registre), registre_(resultat.registre), bilan_(resultat.bilan)
    {
    }

    void run()
    {
        nameEarlierMonths();
        removeOutdated();
        // The shortest periods first: the longer ones deduct them.
        for (const GenreDUCS genre : {GenreDUCS::Mois, GenreDUCS::Trimestre, GenreDUCS::Annee})
            putDeclarations(genre);
        for (const auto& [cle, plan] : dues_.plans)
            putYear(plan);
        nameOthers();
    }

private:
    void nameReprise(const F_DUCS1& entete, const Periode& periode)
    {
        bilan_.reprises << tables_.source(entete) + " : " + FormateDate(periode.debut) + " - " +
                               FormateDate(periode.fin);
    }

    // A quarter or a year holds all its months, also those of before the fund's first declaration
    // here, which another program may have declared.
    void nameEarlierMonths()
    {
        for (const auto& [cle, due] : dues_.declarations) {
            const F_DUCS1& entete = due.partie.entete;
            const DayNumber premiere = premiereDeclaration(entete.EC_Caisse, registre_);
            if (dues_.estFaite(entete) && !gardees_.contient(entete) &&
                isBefore(due.premierMois, premiere) && !isBefore(PeriodeDUCS(entete).fin, premiere))
                nameReprise(entete, {due.premierMois, addDays(premiere, -1)});
        }
    }

    // What becomes of a stored declaration that the run doesn't make again.
    enum class Sort { Reste, Disparait, EstNommee };

    Sort sortDe(const F_DUCS1& entete) const
    {
        const std::optional<F_DUCS1> demandee = portee_.demandee(entete);
        if (!demandee || dues_.estFaite(entete) || estRecapitulatif(entete, tables_))
            return Sort::Reste;
        const PlanDUCS& plan = dues_.planDe(*demandee);
        const Periode periode = PeriodeDUCS(entete);
        if (plan.annee && PeriodeDUCS(*plan.annee) == periode)
            return Sort::Reste; // it follows with the years
        bool itself = PeriodeDUCS(*demandee) == periode;
        bool part = false;
        bool deducted = plan.annee.has_value();
        for (const PlanDUCS::Partie& partie : plan.parties) {
            const bool within = !partie.dansLAnnee && covers(partie.entete, entete);
            itself |= !partie.dansLAnnee && PeriodeDUCS(partie.entete) == periode;
            part |= within;
            deducted |= within && dues_.estFaite(partie.entete);
        }
        return itself ? Sort::Disparait : part && !deducted ? Sort::EstNommee : Sort::Reste;
    }

    // What the payslips, as they now are, no longer lead to would be declared and paid twice. So
    // would the month that was paid in a way that its quarter doesn't deduct.
    void removeOutdated()
    {
        std::vector<F_DUCS1> outdated;
        for (const auto& [cle, own] : dues_.remplacees) {
            const std::optional<F_DUCS1> stored = registre_.find(own);
            if (stored && !dues_.estFaite(own))
                outdated.push_back(*stored);
        }
        for (const F_DUCS1& entete : registre_.entetes()) {
            const Sort sort = sortDe(entete);
            if (sort == Sort::Disparait)
                outdated.push_back(entete);
            else if (sort == Sort::EstNommee)
                autres_.push_back(entete);
        }
        for (const F_DUCS1& entete : outdated) {
            if (!estIntacte(entete, tables_))
                autres_.push_back(entete);
            else if (registre_.find(entete))
                registre_.remove(entete);
        }
    }

    void nameOthers()
    {
        for (const F_DUCS1& entete : autres_) {
            const std::optional<F_DUCS1> stored = registre_.find(entete);
            tables_.nomme(stored && stored->D1_DUCSPrincipale != 0 ? bilan_.deduites
                          : estPurgee(entete)                      ? bilan_.purgees
                                                                   : bilan_.autres,
                          entete);
        }
    }

    void putDeclarations(GenreDUCS genre)
    {
        for (const auto& [cle, due] : dues_.declarations) {
            const F_DUCS1& entete = due.partie.entete;
            if (genreDeDeclaration(entete) != genre || !dues_.estFaite(entete))
                continue;
            if (gardees_.contient(entete)) {
                noteGardee(due);
                continue;
            }
            const F_DUCS1 made = registre_.put(finish(due));
            noteRegroupees(made, made, registre_);
            bilan_.faites.push_back(made);
        }
    }

    void noteGardee(const DeclarationDue& due)
    {
        std::optional<F_DUCS1> stored = registre_.find(due.partie.entete);
        if (!gardees_.vues || !stored)
            return;
        if (estEnvoyee(*stored))
            stored->ZR_D1_FlagInfosGenerales |= transmise;
        setCounted(*stored, due);
        registre_.change(*stored);
    }

    // What follows from the declarations of its periods.
    void putYear(const PlanDUCS& plan)
    {
        if (plan.annee && !gardees_.contient(*plan.annee)) {
            putRegularisation(plan);
            return;
        }
        if (!plan.recapitulatif || gardees_.contient(*plan.recapitulatif))
            return;
        const auto former = dejaDeclare(*plan.recapitulatif, registre_).recapitulatif;
        if (!portee_.options.edi && (!former || !isAnnualEDI(former->D1_TypeDUCS)))
            recapitule(*plan.recapitulatif, portee_.options, registre_);
        else if (former) // how its rates changed is known to its own run alone
            tables_.nomme(bilan_.recapitulatifs, *former);
    }

    void putRegularisation(const PlanDUCS& plan)
    {
        std::vector<DeclarationEntiere> reste;
        for (const PlanDUCS::Partie& partie : plan.parties) {
            const auto due = dues_.declarations.find(cleDUCS(partie.entete));
            if (!partie.dansLAnnee || due == dues_.declarations.end() || due->second.estVide())
                continue;
            reste.push_back(finish(due->second));
            if (isBefore(partie.periode.fin, PeriodeDUCS(plan.demandee).debut))
                nameReprise(partie.entete, partie.periode);
        }
        regularise(*plan.annee, reste, optionsDe(*plan.annee), registre_);
        const std::optional<F_DUCS1> annee = registre_.find(*plan.annee);
        if (!annee)
            return;
        bilan_.faites.push_back(*annee);
        for (const DeclarationEntiere& periode : reste)
            noteRegroupees(periode.entete, *annee, registre_);
    }

    OptionsDUCS optionsDe(const F_DUCS1& entete) const
    {
        OptionsDUCS options = portee_.options;
        options.edi = dues_.estElectronique(entete);
        return options;
    }

    // Its lines as they are declared, and what it pays.
    DeclarationEntiere finish(const DeclarationDue& due)
    {
        DeclarationEntiere entiere{due.partie.entete, {}, {}};
        F_DUCS1& entete = entiere.entete;
        const F_KES& caisse = *tables_.caisse(entete.EC_Caisse);
        const QString organisme = caisse.KE_DUCS_.CodeOrganisme;
        DUCS_E_RemplitEntete(entete, due.rattachement, caisse);
        setJourDeVersement(entete, due.jourDePaie());
        if (const std::optional<F_DUCS1> former = dejaDeclare(entete, avant_).propre)
            reprendVersementsSaisis(entete, *former);
        entete.D1_.DateDeclaration = std::min(due.partie.periode.fin, finDesPaies());
        setCounted(entete, due);
        entete.D1_TypeDUCS = Byte(DUCS_E_TypeDeclaration(optionsDe(entete), organisme));
        entete.ZR_D1_FlagInfosGenerales |= calculeeEtIntacte;

        std::vector<LigneDUCS> lignes = due.lignes();
        for (const LigneDUCS& lost : DUCS_E_RegroupeLignes(lignes, tables_, caisse.KE_DUCS_.Racine,
                                                           due.rattachement.EC_PDUCS_, due.edi))
            reportLostRate(entete, lost);
        const bool tellsParts =
            entete.D1_TypeDUCS == TypeDUCS::EDI && TObjetDUCS::EstConnu(organisme);
        for (const LigneDUCS& ligne : lignes) {
            F_DUCS2& fiche = entiere.lignes.emplace_back(ligne.fiche);
            if (tellsParts && ligne.periode != PeriodeDUCS(entete)) {
                fiche.D2_DebutPeriode = ligne.periode.debut;
                fiche.D2_FinPeriode = ligne.periode.fin;
            }
        }
        std::ranges::copy(due.effectifs | std::views::values,
                          std::back_inserter(entiere.effectifs));
        if (!totalDUCS(entete, entiere.lignes, due.rattachement, organisme, registre_))
            tables_.nomme(bilan_.sansPaiement, entete);
        return entiere;
    }

    // What it counts of the payslips, or would if the user let it.
    void setCounted(F_DUCS1& entete, const DeclarationDue& due) const
    {
        const DayNumber comptes = attendDesBulletins(entete) ? dernierJourClos() : finDesPaies();
        entete.D1_BulletinsJusquAu = std::min(due.partie.periode.fin, comptes);
        entete.D1_TotalBulletins = enCentimes(due.total);
        entete.ZR_D1_FlagInfosGenerales &= Byte(~bulletinsARevoir);
        if (isBefore(dernierJourClos(), entete.D1_BulletinsJusquAu))
            entete.ZR_D1_FlagInfosGenerales |= bulletinsARevoir;
    }

    // Whether somebody whose contributions it declares is still to be calculated.
    bool attendDesBulletins(const F_DUCS1& entete) const
    {
        const std::set<QString>& sites = portee_.sitesACalculer;
        return !sites.empty() &&
               (sites.contains(entete.ET_Etablissement) ||
                std::ranges::any_of(tables_.declaresA(entete.ET_Etablissement, entete.EC_Caisse),
                                    [&](const F_ETC& rattachement) {
                                        return sites.contains(rattachement.ET_Code);
                                    }));
    }

    void reportLostRate(const F_DUCS1& entete, const LigneDUCS& ligne)
    {
        const auto item = std::ranges::find_if(tables_.cotisations, [&](const F_RUB& rubrique) {
            return rubrique.RU_Caisse == ligne.fiche.D2_CaissePourCodeDUCS &&
                   rubrique.RU_CodeDUCS == ligne.fiche.D2_CodeDUCS && rubrique.RU_DASRisque != 0;
        });
        bilan_.oublis[{entete.ET_Etablissement,
                       item == tables_.cotisations.end() ? 0 : int(item->RU_Rubrique),
                       MontantNonDeclare::TauxSansLigne}] += ligne.montantAT;
    }

    const DeclarationsDues& dues_;
    const PorteeDUCS& portee_;
    const TablesDUCS& tables_;
    const GardeesDUCS& gardees_;
    const RegistreDUCS avant_;
    RegistreDUCS& registre_;
    BilanDUCS& bilan_;
    std::vector<F_DUCS1> autres_; // that stay, though they are not of this run
};

} // namespace

std::map<CleDUCS, F_DUCS1> declarationsTouchees(const DeclarationsDues& dues,
                                                const RegistreDUCS& registre)
{
    std::map<CleDUCS, F_DUCS1> touchees;
    const auto look = [&](const F_DUCS1& entete) {
        const std::optional<F_DUCS1> stored = registre.find(entete);
        if (stored && !estIntacte(*stored, registre.tables()))
            touchees.emplace(cleDUCS(entete), *stored);
    };
    for (const auto& [cle, due] : dues.declarations) {
        if (dues.estFaite(due.partie.entete))
            look(due.partie.entete);
    }
    for (const auto& [cle, plan] : dues.plans) {
        for (const auto& annee : {plan.annee, plan.recapitulatif}) {
            if (annee)
                look(*annee);
        }
    }
    return touchees;
}

ResultatDUCS remplaceDeclarations(const DeclarationsDues& dues, const RegistreDUCS& registre,
                                  const GardeesDUCS& gardees, const BilanDUCS& bilan)
{
    ResultatDUCS resultat{registre, bilan};
    Remplacement(dues, gardees, resultat).run();
    return resultat;
}

} // namespace ravo
