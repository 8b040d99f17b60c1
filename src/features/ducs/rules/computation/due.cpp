#include "features/ducs/rules/computation/due.h"

#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"

namespace ravo {

// The codes that begin alike share the accident rate of one of them.
struct DeclarationsDues::Famille {
    int indice = sansIndice;
    CotisationsDues accidents;

    // That of the same payslip, else the last one.
    double tauxDe(const CotisationDue& cotisation) const
    {
        const auto same =
            std::ranges::find(accidents, cotisation.bulletin, &CotisationDue::bulletin);
        return same == accidents.end() ? accidents.back().taux : same->taux;
    }
};

DeclarationsDues::DeclarationsDues(const PorteeDUCS& portee, const RegistreDUCS& registre,
                                   BilanDUCS& bilan)
    : portee(portee), registre_(registre), bilan_(bilan)
{
    // Those that nobody is paid for any more follow too.
    for (const F_DUCS1& entete : registre.entetes()) {
        if (const std::optional<F_DUCS1> demandee = portee.demandee(entete))
            makePlan(*demandee);
    }
}

const PlanDUCS& DeclarationsDues::makePlan(const F_DUCS1& demandee)
{
    const auto [at, isNew] = plans.try_emplace(cleDUCS(demandee));
    PlanDUCS& plan = at->second;
    if (!isNew)
        return plan;
    const OptionsDUCS& options = portee.options;
    const DayNumber fin = options.genre == GenreDUCS::SelonCaisse
                              ? std::min(PeriodeDUCS(demandee).fin, finDesPaies())
                              : options.periode.fin;
    plan = planDUCS(demandee, fin, registre_);
    if (plan.dejaDeclaree)
        portee.tables.nomme(bilan_.dejaDeclarees, demandee);
    if (plan.declareeAilleurs)
        portee.tables.nomme(bilan_.ailleurs, demandee);
    return plan;
}

Periode DeclarationsDues::periodeALire() const
{
    Periode read = portee.options.periode;
    const auto extendTo = [&read](const Periode& periode) {
        read = {std::min(read.debut, periode.debut), std::max(read.fin, periode.fin)};
    };
    for (const auto& [cle, plan] : plans) {
        for (const PlanDUCS::Partie& partie : plan.parties)
            extendTo(partie.periode);
    }
    const DayNumber fin = portee.options.periode.fin;
    const Periode annee = TObjetDates::DonneBornesPeriode(TypePeriode::Annee, fin, false);
    const bool settlesYear =
        std::ranges::any_of(portee.tables.rattachements(), [](const F_ETC& rattachement) {
            return demandeRegularisation(rattachement.EC_PDUCS_.Periodicite);
        });
    if (settlesYear && DonneFinDeMois(fin) == annee.fin)
        extendTo(annee);
    return read;
}

bool DeclarationsDues::estFaite(const F_DUCS1& entete) const
{
    const auto at = declarations.find(cleDUCS(entete));
    return at != declarations.end() && !at->second.partie.dansLAnnee && !at->second.estVide();
}

bool DeclarationsDues::estElectronique(const F_DUCS1& entete) const
{
    const std::optional<F_DUCS1> stored =
        portee.options.genre == GenreDUCS::SelonCaisse ? registre_.find(entete) : std::nullopt;
    return stored && estRemise(*stored) ? !isPaper(stored->D1_TypeDUCS) : portee.options.edi;
}

void DeclarationsDues::add(const PaieDUCS& paie)
{
    for (const F_RUB& rubrique : portee.tables.cotisations)
        add(paie, rubrique);
}

void DeclarationsDues::addSansDu()
{
    const auto isElsewhere = [this](const F_DUCS1& entete) {
        return remplacees.contains(cleDUCS(entete)) ||
               std::ranges::any_of(declarations | std::views::values, [&](const auto& due) {
                   const F_DUCS1& other = due.partie.entete;
                   return !due.estVide() && other.ET_Etablissement == entete.ET_Etablissement &&
                          other.EC_Caisse == entete.EC_Caisse &&
                          PeriodeDUCS(other) == PeriodeDUCS(entete);
               });
    };
    for (const F_DUCS1& entete : registre_.entetes()) {
        const std::optional<F_DUCS1> demandee = portee.demandee(entete);
        const bool counted =
            !entete.D1_DeclarationNeant && (entete.D1_BulletinsJusquAu != 0 || estRemise(entete));
        if (!demandee || !counted || estPurgee(entete) || estIntacte(entete, portee.tables) ||
            estRecapitulatif(entete, portee.tables) || isElsewhere(entete))
            continue;
        for (const PlanDUCS::Partie& partie : planDe(*demandee).parties) {
            if (partie.dansLAnnee || cleDUCS(partie.entete) != cleDUCS(entete))
                continue;
            DeclarationDue& due =
                declarations.try_emplace(cleDUCS(entete), partie, estElectronique(entete))
                    .first->second;
            due.sansDu = true;
            due.premierMois = partie.periode.debut;
        }
    }
}

void DeclarationsDues::addOubli(const PaieDUCS& paie, const F_RUB& rubrique,
                                MontantNonDeclare::Raison raison, const Periode& periode)
{
    double montant = 0;
    for (const CotisationDue& cotisation : paie.cotisations(rubrique, periode))
        montant += cotisation.montant;
    if (enCentimes(montant) != 0)
        bilan_.oublis[{paie.site.ET_Code, rubrique.RU_Rubrique, raison}] += montant;
}

void DeclarationsDues::add(const PaieDUCS& paie, const F_RUB& rubrique)
{
    const TablesDUCS& tables = portee.tables;
    const F_KES* caisse = tables.caisse(rubrique.RU_Caisse);
    if (!caisse && portee.toutesLesCaisses)
        addOubli(paie, rubrique, MontantNonDeclare::SansCaisse, portee.options.periode);
    if (!caisse || !portee.options.plage.contient(*caisse))
        return;
    const F_ETC* rattachement = tables.rattachement(paie.site.ET_Code, rubrique.RU_Caisse);
    if (!rattachement || !tables.estDeclaree(rubrique)) {
        addOubli(paie, rubrique,
                 rubrique.RU_CodeDUCS.isBlank() ? MontantNonDeclare::SansCode
                 : !rattachement                ? MontantNonDeclare::SansRattachement
                                                : MontantNonDeclare::CodeInconnu,
                 portee.periodeDe(rattachement ? portee.genreDe(*rattachement)
                                               : portee.genreDe(*caisse)));
        return;
    }
    const SourceDUCS source = portee.sourceDe(rubrique, *rattachement);
    const std::optional<Periode> periode = portee.periodeDe(source);
    if (!periode)
        return;
    const F_DUCS1 demandee = source.declarationDe(*periode);
    noteRemplacees(paie.site, *rattachement, demandee);
    for (const PlanDUCS::Partie& partie : makePlan(demandee).parties)
        add(paie, rubrique, *caisse, partie);
}

void DeclarationsDues::noteRemplacees(const F_ETA& site, const F_ETC& rattachement,
                                      const F_DUCS1& demandee)
{
    if (!portee.tables.parGroupe(rattachement) && demandee.ET_Etablissement == site.ET_Code &&
        demandee.EC_Caisse == rattachement.EC_NoCaisse)
        return;
    F_DUCS1 own = demandee;
    own.ET_CodeAPE = site.ET_APE;
    own.ET_Etablissement = site.ET_Code;
    own.D1_GroupeInterne.clear();
    remplacees.emplace(cleDUCS(own), own);
    own.EC_Caisse = rattachement.EC_NoCaisse;
    remplacees.emplace(cleDUCS(own), own);
}

void DeclarationsDues::add(const PaieDUCS& paie, const F_RUB& rubrique, const F_KES& caisse,
                           const PlanDUCS::Partie& partie)
{
    const TablesDUCS& tables = portee.tables;
    const CleDUCS cle = cleDUCS(partie.entete);
    const auto known = declarations.find(cle);
    const bool edi =
        known == declarations.end() ? estElectronique(partie.entete) : known->second.edi;
    const CotisationsDues cotisations = paie.cotisations(rubrique, partie.periode);
    // An electronic declaration is only remade for what the payslip holds.
    if (cotisations.empty() && edi && !paie.paie.contient(rubrique.RU_Rubrique, partie.periode))
        return;
    DeclarationDue& declaration = declarations.try_emplace(cle, partie, edi).first->second;
    if (!cotisations.empty() && partie.duDepuis != 0 && paie.manqueDepuis(partie.duDepuis))
        incompletes.emplace(cle, partie.entete);

    const F_TAB& code = *tables.code(rubrique);
    const bool accident = rubrique.RU_DASRisque != 0;
    const Famille famille = familleDe(paie, rubrique, caisse, partie.periode);
    for (const CotisationDue& cotisation : cotisations) {
        const double apart = isForfait(&code) ? 0 : cotisation.horsTaux;
        PartDeLigne part{rubrique, &code, rubrique.RU_CodeDUCS, cotisation, accident};
        part.cotisation.montant -= apart;
        part.indiceAT = famille.indice;
        if (!famille.accidents.empty())
            part.ordreAT = declaration.ordreDuTauxAT(famille.indice, famille.tauxDe(cotisation));
        declaration.add(paie, caisse, part);
        if (apart == 0)
            continue;
        // No rate gives it. An accident rate is paid with the next code of its family.
        const F_TAB* next = accident ? tables.codeSuivant(code, caisse.KE_DUCS_.Racine) : nullptr;
        part.code = next ? next : &code;
        part.codeEcrit = part.code->TA_Code;
        part.estTauxAT = false;
        part.cotisation.base = part.cotisation.taux = 0;
        part.cotisation.montant = apart;
        declaration.add(paie, caisse, part);
    }
}

DeclarationsDues::Famille DeclarationsDues::familleDe(const PaieDUCS& paie, const F_RUB& rubrique,
                                                      const F_KES& caisse,
                                                      const Periode& periode) const
{
    const int racine = caisse.KE_DUCS_.Racine;
    if (racine == 0)
        return {};
    if (rubrique.RU_DASRisque != 0)
        return {rubrique.RU_DASRisque, paie.cotisations(rubrique, periode)};
    const QString root = codeDucs(rubrique.RU_CodeDUCS).left(racine);
    for (const F_RUB& other : portee.tables.cotisations) {
        if (other.RU_DASRisque == 0 || other.RU_Caisse != rubrique.RU_Caisse ||
            !codeDucs(other.RU_CodeDUCS).startsWith(root) ||
            other.RU_CodeCommunePourCodeDucs != rubrique.RU_CodeCommunePourCodeDucs ||
            other.RU_TauxNominalPourCodeDucs != rubrique.RU_TauxNominalPourCodeDucs)
            continue;
        CotisationsDues accidents = paie.cotisations(other, periode);
        if (!accidents.empty() || paie.paie.contient(other.RU_Rubrique, periode))
            return {other.RU_DASRisque, std::move(accidents)};
    }
    return {};
}

} // namespace ravo
