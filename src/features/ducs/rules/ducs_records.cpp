#include "features/ducs/rules/ducs_records.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/tables/ducs_keys.h"
#include "core/datamodel/tables/funds.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_periods.h"
#include "features/ducs/rules/ducs_register.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {
namespace {

File<F_DUCS2> linesFrom(const F_DUCS1& entete)
{
    const auto lignes = openFile<F_DUCS2>();
    F_DUCS2 first;
    attachLigne(first, entete);
    PrepareCleDUCS2(*lignes, first);
    return lignes;
}

void prepareKey(F_DUCS1& record, const F_DUCS1& entete)
{
    PrepareCleDUCS1(record, entete.ET_CodeAPE, entete.ET_Etablissement, entete.EC_Caisse,
                    entete.D1_GroupeInterne, entete.D1_Annee, entete.D1_Trimestre, entete.D1_Mois);
}

template <typename Mark>
bool markAll(const std::vector<F_DUCS1>& entetes, const Mark& mark)
{
    Transaction transaction;
    const auto file = openFile<F_DUCS1>();
    for (const F_DUCS1& entete : entetes) {
        prepareKey(*file, entete);
        if (!found(SCHERCHER(file, 1)))
            continue;
        mark(*file, entete);
        if (!written(SMODIFIER(file)))
            return false;
    }
    return transaction.commit();
}

} // namespace

void attachLigne(F_DUCS2& ligne, const F_DUCS1& entete)
{
    ligne.ET_CodeAPE = entete.ET_CodeAPE;
    ligne.ET_Etablissement = entete.ET_Etablissement;
    ligne.EC_Caisse = entete.EC_Caisse;
    ligne.D2_GroupeInterne = entete.D1_GroupeInterne;
    ligne.D2_Annee = entete.D1_Annee;
    ligne.D2_Trimestre = entete.D1_Trimestre;
    ligne.D2_Mois = entete.D1_Mois;
}

bool isLigneDe(const F_DUCS2& ligne, const F_DUCS1& entete)
{
    F_DUCS2 own = ligne;
    attachLigne(own, entete);
    return own == ligne;
}

std::vector<F_DUCS2> lignesDUCS(const F_DUCS1& entete)
{
    std::vector<F_DUCS2> lignes;
    for (const F_DUCS2& ligne : recordsFromKey(linesFrom(entete), 1)) {
        if (!isLigneDe(ligne, entete))
            break;
        lignes.push_back(ligne);
    }
    return lignes;
}

std::vector<F_DUCS1EFF> effectifsDUCS(const F_DUCS1& entete)
{
    std::vector<F_DUCS1EFF> effectifs;
    const auto file = openFile<F_DUCS1EFF>();
    PrepareCleDUCS1Effectifs(*file, entete.IdDucs1, {});
    for (const F_DUCS1EFF& effectif : recordsOf(file, 1, &F_DUCS1EFF::D1E_DUCSPrincipale))
        effectifs.push_back(effectif);
    return effectifs;
}

double DUCS_E_SommeLignes(const std::vector<F_DUCS2>& lignes)
{
    double somme = 0;
    for (const F_DUCS2& ligne : lignes)
        somme += ligne.D2_Montant;
    return enCentimes(somme);
}

double sommeDesLignes(const F_DUCS1& entete)
{
    return DUCS_E_SommeLignes(lignesDUCS(entete));
}

double montantDemande(const F_DUCS1& entete)
{
    return montantDemande(entete, entete.D1_DUCSVersion != 0 ? 0 : sommeDesLignes(entete));
}

bool memesMontants(const F_DUCS1& a, const std::vector<F_DUCS2>& lignesDeA, const F_DUCS1& b,
                   const std::vector<F_DUCS2>& lignesDeB)
{
    const auto same = [](const F_DUCS2& one, const F_DUCS2& other) {
        return one.D2_CaissePourCodeDUCS == other.D2_CaissePourCodeDUCS &&
               one.D2_CodeDUCS == other.D2_CodeDUCS &&
               enCentimes(one.D2_BaseDUCS2 - other.D2_BaseDUCS2) == 0 &&
               enCentimes(one.D2_Montant - other.D2_Montant) == 0;
    };
    return a.D1_DeclarationNeant == b.D1_DeclarationNeant &&
           enCentimes(a.D1_AcomptesVerses - b.D1_AcomptesVerses) == 0 &&
           enCentimes(a.D1_RegulDiverses - b.D1_RegulDiverses) == 0 &&
           std::ranges::equal(lignesDeA, lignesDeB, same);
}

std::optional<F_DUCS1> findDUCS(const F_DUCS1& entete)
{
    const auto entetes = openFile<F_DUCS1>();
    prepareKey(*entetes, entete);
    return found(SCHERCHER(entetes, 1)) ? std::optional(*entetes) : std::nullopt;
}

bool DUCS_E_SupprimeLignes(const F_DUCS1& entete, bool avecEffectifs)
{
    if (!deleteGroup(linesFrom(entete), 1,
                     [&](const F_DUCS2& ligne) { return isLigneDe(ligne, entete); }))
        return false;
    if (!avecEffectifs)
        return true;
    const auto effectifs = openFile<F_DUCS1EFF>();
    PrepareCleDUCS1Effectifs(*effectifs, entete.IdDucs1, {});
    return deleteGroup(effectifs, 1, [&](const F_DUCS1EFF& effectif) {
        return effectif.D1E_DUCSPrincipale == entete.IdDucs1;
    });
}

bool deleteDUCS(const F_DUCS1& entete)
{
    const auto entetes = openFile<F_DUCS1>();
    prepareKey(*entetes, entete);
    return found(SCHERCHER(entetes, 1)) && DUCS_E_SupprimeLignes(*entetes) &&
           written(SDETRUIRE(entetes));
}

bool writeDUCS(F_DUCS1& entete, const std::vector<F_DUCS2>& lignes,
               const std::vector<F_DUCS1EFF>& effectifs)
{
    const auto entetes = openFile<F_DUCS1>();
    const std::optional<F_DUCS1> stored = findDUCS(entete);
    entete.NoEnreg = stored ? stored->NoEnreg : RecordPosition();
    entete.IdDucs1 = stored ? stored->IdDucs1.get() : 0;
    if (stored)
        entete.ZR_D1_FlagInfosGenerales |=
            stored->ZR_D1_FlagInfosGenerales & (transmise | imprimee);
    *entetes = entete;
    if (!written(stored ? SMODIFIER(entetes) : SCREER(entetes)))
        return false;
    entete = *entetes;
    return writeCorpsDUCS(entete, lignes, effectifs);
}

bool writeCorpsDUCS(const F_DUCS1& entete, const std::vector<F_DUCS2>& lignes,
                    const std::vector<F_DUCS1EFF>& effectifs)
{
    if (!DUCS_E_SupprimeLignes(entete))
        return false;
    const auto corps = openFile<F_DUCS2>();
    for (const F_DUCS2& ligne : lignes) {
        *corps = ligne;
        corps.setRecordNumber(0);
        attachLigne(*corps, entete);
        if (!written(SCREER(corps)))
            return false;
    }
    const auto counts = openFile<F_DUCS1EFF>();
    return std::ranges::all_of(effectifs, [&](const F_DUCS1EFF& effectif) {
        *counts = effectif;
        counts.setRecordNumber(0);
        counts->D1E_DUCSPrincipale = entete.IdDucs1;
        return written(SCREER(counts));
    });
}

bool markTransmises(const std::vector<F_DUCS1>& entetes)
{
    return markAll(entetes, [](F_DUCS1& entete, const F_DUCS1&) {
        entete.ZR_D1_FlagInfosGenerales &= Byte(~calculeeEtIntacte);
        entete.ZR_D1_FlagInfosGenerales |= transmise;
    });
}

bool markImprimees(const std::vector<F_DUCS1>& entetes)
{
    return markAll(entetes, [](F_DUCS1& entete, const F_DUCS1& formulaire) {
        if (isPaper(entete.D1_TypeDUCS))
            entete.ZR_D1_FlagInfosGenerales |= imprimee;
        entete.D1_NumeroInterne = formulaire.D1_NumeroInterne;
        entete.D1_ZoneLibreOptique = formulaire.D1_ZoneLibreOptique;
        entete.D1_Imprime_ = {DonneDateDuJour(), montantDemande(entete)};
    });
}

bool estImprimeeAinsi(const F_DUCS1& entete)
{
    // Another number may hold for later forms only; a missing one was never right.
    const bool lacksNumber =
        entete.D1_NumeroInterne.isBlank() &&
        !rattachementDUCS(entete.ET_Etablissement, entete.EC_Caisse).EC_No_Affiliation.isBlank();
    return entete.D1_Imprime_.Le != 0 && !lacksNumber &&
           enCentimes(montantDemande(entete) - entete.D1_Imprime_.Montant) == 0;
}

std::vector<F_DUCS1> declarationsAPurger(DayNumber limite)
{
    const TablesDUCS tables;
    std::map<int, DayNumber> last; // by fund: what was declared, not its summary
    std::vector<F_DUCS1> all;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        all.push_back(entete);
        if (estRecapitulatif(entete, tables))
            continue;
        DayNumber& fin = last[entete.EC_Caisse];
        fin = std::max(fin, PeriodeDUCS(entete).fin);
    }
    std::erase_if(all, [&](const F_DUCS1& entete) {
        const DayNumber fin = PeriodeDUCS(entete).fin;
        const auto own = last.find(entete.EC_Caisse);
        return isBefore(limite, fin) || own == last.end() || fin == own->second;
    });
    return all;
}

std::optional<int> purgeDUCS(DayNumber limite)
{
    Transaction transaction;
    const ReadGuard reads;
    const std::vector<F_DUCS1> purged = declarationsAPurger(limite);
    return !reads.failed() && std::ranges::all_of(purged, deleteDUCS) && transaction.commit()
               ? std::optional(int(purged.size()))
               : std::nullopt;
}

bool dupliqueDUCS(const F_DUCS1& modele, F_DUCS1& copie)
{
    Transaction transaction;
    const TablesDUCS tables;
    const RegistreDUCS registre(tables);
    const std::vector<F_DUCS2> lignes = lignesDUCS(modele);
    copie.IdDucs1 = 0;
    copie.D1_DUCSPrincipale = 0;
    copie.D1_BulletinsJusquAu = 0;
    copie.D1_TotalBulletins = 0;
    copie.ZR_D1_FlagInfosGenerales &= Byte(~(transmise | imprimee | bulletinsPurges));
    horodateDUCS(copie);
    const F_ETC rattachement = rattachementDUCS(copie.ET_Etablissement, copie.EC_Caisse);
    setDatesDUCS(copie, rattachement);
    if (const std::optional<F_KES> caisse = readCaisse(copie.EC_Caisse)) {
        const QString organisme = caisse->KE_DUCS_.CodeOrganisme;
        if (copie.ET_Etablissement == modele.ET_Etablissement &&
            copie.EC_Caisse == modele.EC_Caisse) {
            VersementsDUCS deduits = versementsDesParties(modele, registre);
            deduits.acomptes += std::exchange(copie.D1_AcomptesSaisis, 0); // paid once
            deduits.regularisations += std::exchange(copie.D1_RegulSaisie, 0);
            if (deduits.acomptes != 0) // which somebody may have typed over
                copie.D1_AcomptesVerses = std::max(0.0, copie.D1_AcomptesVerses - deduits.acomptes);
            copie.D1_RegulDiverses -= deduits.regularisations;
            setLigneOptique(copie, *caisse);
            datePaiements(copie, organisme);
        } else { // it has its own affiliation there, its own advances and its own accounts
            DUCS_E_RemplitEntete(copie, rattachement, *caisse);
            DUCS_E_RepartitBanques(copie, 0, ReglesPaiement(rattachement), organisme);
        }
    }
    deduitParties(copie, registre);
    if (copie.D1_DUCSVersion != 0)
        setMontantAPayer(copie, DUCS_E_SommeLignes(lignes));
    return writeDUCS(copie, lignes, effectifsDUCS(modele)) && transaction.commit();
}

} // namespace ravo
