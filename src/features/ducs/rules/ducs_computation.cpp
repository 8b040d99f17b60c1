#include "features/ducs/rules/ducs_computation.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/computation/payslips.h"
#include "features/ducs/rules/computation/replacement.h"
#include "features/ducs/rules/computation/undeclared.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"

#include <set>

namespace ravo {
namespace {

// Of an empty declaration: the last period that is closed, unless the company has none yet.
Periode periodeNeant(const PorteeDUCS& portee, GenreDUCS genre)
{
    if (portee.options.genre != GenreDUCS::SelonCaisse)
        return portee.periodeDe(genre);
    const Periode derniere = dernierePeriodeFinie(genre);
    return isBefore(derniere.fin, premierMoisPaye()) ? DUCS_E_CalculeBornes(genre) : derniere;
}

std::vector<F_DUCS1> entetesNeant(const PorteeDUCS& portee)
{
    const OptionsDUCS& options = portee.options;
    std::vector<F_DUCS1> entetes;
    for (const auto& [code, site] : portee.tables.etablissements) {
        for (const auto& [numero, caisse] : portee.tables.caisses) {
            const F_ETC* rattachement = portee.tables.rattachement(code, numero);
            if (!options.plage.contient(site) || !options.plage.contient(caisse) ||
                (!rattachement && options.genre == GenreDUCS::SelonCaisse))
                continue;
            F_DUCS1& entete = entetes.emplace_back();
            entete.ET_CodeAPE = site.ET_APE;
            entete.ET_Etablissement = site.ET_Code;
            entete.EC_Caisse = caisse.KE_Code;
            entete.D1_TypeDUCS = options.edi ? TypeDUCS::NeantEDI : TypeDUCS::NeantPapier;
            const GenreDUCS genre = rattachement ? portee.genreDe(*rattachement) : options.genre;
            setPeriodeDUCS(entete, genre, periodeNeant(portee, genre));
        }
    }
    return entetes;
}

BilanDUCS declareNeant(const OptionsDUCS& options)
{
    const ReadGuard reads;
    const TablesDUCS tables(options.rupture);
    std::vector<F_DUCS1> entetes = entetesNeant(PorteeDUCS(options, tables));
    std::erase_if(entetes, [](const F_DUCS1& entete) { return findDUCS(entete).has_value(); });
    Transaction transaction;
    const auto create = [](F_DUCS1& entete) { return DUCS_E_CreeEnteteNeant(entete, true); };
    if (reads.failed() || !std::ranges::all_of(entetes, create) || !transaction.commit())
        return {.issue = BilanDUCS::Echec};
    return {.issue = entetes.empty() ? BilanDUCS::Rien : BilanDUCS::Calculee,
            .faites = entetes,
            .periode = options.periode};
}

class Calcul {
public:
    Calcul(const OptionsDUCS& options, const SuiviDUCS& suivi, const AccordDUCS& accord)
        : suivi_(suivi), accord_(accord), tables_(options.rupture), registre_(tables_),
          portee_(options, tables_)
    {
    }

    BilanDUCS run()
    {
        const bool selonCaisse = portee_.options.genre == GenreDUCS::SelonCaisse;
        if (selonCaisse)
            portee_.options.periode = periodeADeclarer(portee_, registre_);
        if (!portee_.readRubriquesPayees())
            return ends(BilanDUCS::Echec);
        if (const auto issue =
                selonCaisse ? choosePeriodes(portee_, registre_, bilan_) : std::nullopt)
            return ends(nommeLesOublis() && write(registre_) ? *issue : BilanDUCS::Echec);

        DeclarationsDues dues(portee_, registre_, bilan_);
        const std::optional<BilanDUCS::Issue> stopped = readPaies(
            portee_.options.plage, dues.periodeALire(), tables_,
            [&](const PaieDUCS& paie) { dues.add(paie); }, suivi_);
        if (stopped || reads_.failed())
            return ends(stopped.value_or(BilanDUCS::Echec));
        dues.addSansDu();

        GardeesDUCS gardees{.declarations = declarationsTouchees(dues, registre_)};
        ResultatDUCS resultat = remplaceDeclarations(dues, registre_, {}, bilan_);
        std::erase_if(gardees.declarations, [&](const auto& touchee) {
            return isPrintedAgain(touchee.second, resultat.registre);
        });
        if (mayReplace(gardees.declarations, resultat.registre)) {
            nameChangedOnes(gardees.declarations, resultat);
            gardees = {};
        } else {
            gardees.vues = bool(accord_);
            resultat = remplaceDeclarations(dues, registre_, gardees, bilan_);
        }
        if (!write(resultat.registre))
            return {.issue = BilanDUCS::Echec};
        bilan_ = resultat.bilan;
        bilan_.periode = portee_.options.periode;
        for (const auto& [cle, entete] : dues.incompletes) {
            if (!gardees.contient(entete))
                tables_.nomme(bilan_.incompletes, entete);
        }
        const bool nothing = bilan_.faites.empty() && gardees.declarations.empty();
        return ends(nothing ? BilanDUCS::Rien : BilanDUCS::Calculee);
    }

private:
    BilanDUCS ends(BilanDUCS::Issue issue)
    {
        bilan_.issue = issue;
        return bilan_;
    }

    // What no declaration takes is still due when all of them are made.
    bool nommeLesOublis()
    {
        if (bilan_.toutDeclare == 0)
            return true;
        portee_.options.periode = {DonneDebutDeMois(bilan_.toutDeclare), bilan_.toutDeclare};
        DeclarationsDues dues(portee_, registre_, bilan_);
        return !readPaies(portee_.options.plage, portee_.options.periode, tables_,
                          [&](const PaieDUCS& paie) { dues.add(paie); });
    }

    bool write(const RegistreDUCS& registre) const
    {
        Transaction transaction;
        return !reads_.failed() && registre.write() && transaction.commit();
    }

    // Asks whether what somebody has changed or sent is replaced by what is proposed. The report
    // names what stays.
    bool mayReplace(const std::map<CleDUCS, F_DUCS1>& touchees, const RegistreDUCS& proposees)
    {
        QStringList same, outdated, depassees, purgees, all;
        for (const auto& [cle, stored] : touchees) {
            tables_.nomme(all, stored);
            const double declared = sommeDesLignes(stored);
            const std::optional<F_DUCS1> proposee = proposees.find(stored);
            const double due =
                proposee ? DUCS_E_SommeLignes(proposees.lignes(*proposee)) : declared;
            if (enCentimes(due - declared) == 0) {
                same << tables_.declaration(stored);
                continue;
            }
            outdated << programText(u"DUCECA").arg(tables_.declaration(stored),
                                                   formatAmount(declared), formatAmount(due));
            if (estPurgee(stored)) // it is right, and the payslips are not all there
                tables_.nomme(purgees, stored);
            else
                depassees << outdated.back();
        }
        if (touchees.empty() || (accord_ && accord_(outdated + same)))
            return true;
        bilan_.depassees = depassees;
        bilan_.purgees = purgees;
        if (!accord_)
            bilan_.autres = all;
        return false;
    }

    // Whether a form says the same as the paper that the fund may have.
    bool isPrintedAgain(const F_DUCS1& stored, const RegistreDUCS& proposees) const
    {
        const std::optional<F_DUCS1> proposee = proposees.find(stored);
        return proposee && estSeulementImprimee(stored, tables_) &&
               memesMontants(stored, lignesDUCS(stored), *proposee, proposees.lignes(*proposee));
    }

    void nameChangedOnes(const std::map<CleDUCS, F_DUCS1>& remplacees, ResultatDUCS& resultat) const
    {
        for (const auto& [cle, stored] : remplacees) {
            const std::optional<F_DUCS1> nouvelle = resultat.registre.find(stored);
            if (!nouvelle || !estRemise(stored))
                continue;
            const QString change =
                changementApresRemise(tables_.declaration(stored), stored, montantDemande(stored),
                                      resultat.registre.montantDemande(*nouvelle));
            if (!change.isEmpty())
                (estEnvoyee(stored) ? resultat.bilan.changeesApresEnvoi
                                    : resultat.bilan.changeesApresImpression)
                    << change;
        }
    }

    const SuiviDUCS& suivi_;
    const AccordDUCS& accord_;
    // First: without a table nothing would seem to be owed, and what is declared would go.
    const ReadGuard reads_;
    const TablesDUCS tables_;
    RegistreDUCS registre_;
    PorteeDUCS portee_;
    BilanDUCS bilan_;
};

// Once for each fund: whoever declares without a number after that means it.
void nommeSansAffiliation(BilanDUCS& bilan)
{
    std::vector<F_DUCS1> without;
    std::set<int> made;
    for (const F_DUCS1& faite : bilan.faites) {
        const std::optional<F_DUCS1> stored = findDUCS(faite);
        if (!stored || !stored->D1_NumeroInterne.isBlank())
            continue;
        without.push_back(*stored);
        made.insert(stored->IdDucs1);
    }
    if (without.empty())
        return;
    std::set<std::pair<QString, int>> told;
    for (const F_DUCS1& earlier : records(openFile<F_DUCS1>(), 1)) {
        if (earlier.D1_NumeroInterne.isBlank() && !made.contains(earlier.IdDucs1))
            told.emplace(earlier.ET_Etablissement.text(), earlier.EC_Caisse);
    }
    const TablesDUCS tables;
    for (const F_DUCS1& entete : without) {
        if (!told.contains({entete.ET_Etablissement.text(), entete.EC_Caisse}))
            tables.nomme(bilan.sansAffiliation, entete);
    }
}

} // namespace

QString changementApresRemise(const QString& nom, const F_DUCS1& remise, double avant, double apres)
{
    const double difference = enCentimes(apres - avant);
    return difference == 0
               ? QString()
               : programText(estEnvoyee(remise) ? u"DUCENV" : u"DUCIMP")
                     .arg(nom, formatAmount(avant), formatAmount(apres), formatAmount(difference));
}

BilanDUCS DUCS_E_LanceCalcul(const OptionsDUCS& options, const SuiviDUCS& suivi,
                             const AccordDUCS& accord)
{
    BilanDUCS bilan = options.recapitulatif() ? DUCS_E_LanceRecapitulatifs(options, accord)
                      : options.neant         ? declareNeant(options)
                                              : Calcul(options, suivi, accord).run();
    nommeSansAffiliation(bilan);
    return bilan;
}

int DUCS_E_TypeDeclaration(const OptionsDUCS& options, const QString& organisme)
{
    if (options.neant)
        return options.edi ? TypeDUCS::NeantEDI : TypeDUCS::NeantPapier;
    if (!options.edi)
        return TypeDUCS::Papier;
    if (options.recapitulatifUrssaf && TObjetDUCS::EstURSSAF(organisme))
        return TypeDUCS::AnnuelleUrssaf;
    if (options.recapitulatifAssedic && TObjetDUCS::EstASSEDIC(organisme))
        return TypeDUCS::AnnuelleAssedic;
    return TypeDUCS::EDI;
}

} // namespace ravo
