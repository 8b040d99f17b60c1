#include "features/ducs/rules/ducs_annual.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"

namespace ravo {
namespace {

bool sameSource(const F_DUCS1& entete, const F_DUCS1& autre)
{
    return entete.ET_Etablissement == autre.ET_Etablissement &&
           entete.EC_Caisse == autre.EC_Caisse && entete.D1_GroupeInterne == autre.D1_GroupeInterne;
}

// The parts of the year that a change of rate separates; none when none applies.
std::optional<Periode> partOfYear(const F_DUCS2& ligne, const OptionsDUCS& options,
                                  const TablesDUCS& tables, DayNumber debutDeLaPeriode)
{
    const F_KES* caisse = tables.caisse(ligne.EC_Caisse);
    const int length = options.recapitulatifUrssaf && caisse && caisse->KE_DUCS_.Racine != 0
                           ? int(caisse->KE_DUCS_.Racine)
                           : int(decltype(ligne.D2_CodeDUCS)::capacity);
    std::set<DayNumber> dates;
    for (const ChangementDeTaux& changement : options.changements) {
        if (changement.rubrique != 0 && changement.date != 0 &&
            changement.caisse == ligne.EC_Caisse &&
            codeDucs(changement.code).left(length) == codeDucs(ligne.D2_CodeDUCS).left(length))
            dates.insert(changement.date);
    }
    if (dates.empty())
        return std::nullopt;
    Periode part = options.periode;
    for (const DayNumber date : dates | std::views::reverse) {
        if (!isBefore(debutDeLaPeriode, date)) {
            part.debut = date;
            break;
        }
        part.fin = addDays(date, -1);
    }
    return part;
}

class Recapitulatif {
public:
    Recapitulatif(const F_DUCS1& derniere, const OptionsDUCS& options, const TablesDUCS& tables)
        : options_(options), tables_(tables), annuelle_(derniere),
          annee_(TObjetDates::DonneBornesPeriode(TypePeriode::Annee, PeriodeDUCS(derniere).debut,
                                                 false))
    {
        setPeriodeDUCS(annuelle_, GenreDUCS::Annee, annee_);
        DUCS_E_PeriodeEditee(annuelle_);
        horodateDUCS(annuelle_);
        if (annuelle_.D1_DUCSVersion != 0)
            annuelle_.D1_ZoneLibreOptique = annuelle_.D1_ZoneLibreOptique.text().left(50) + "00";
    }

    // A declaration of its own, which pays nothing.
    bool writeBeside(int type)
    {
        const std::vector<F_DUCS1EFF> effectifs = effectifsDUCS(annuelle_);
        annuelle_.D1_TypeDUCS = Byte(type);
        annuelle_.D1_AcomptesVerses = annuelle_.D1_RegulDiverses = 0;
        annuelle_.D1_EditionVCPA = 0;
        annuelle_.Banque_ = {};
        annuelle_.D1_ReferenceSociale = {};
        for (const F_DUCS1& periode : periodesIncluses(annuelle_, tables_))
            gather(periode, true);
        return finish(effectifs);
    }

    // The last period's declaration becomes that of the year, and pays what is left.
    bool writeInPlaceOf(const F_DUCS1& derniere)
    {
        const std::vector<F_DUCS1EFF> effectifs = effectifsDUCS(derniere);
        gather(derniere, false);
        for (const F_DUCS1& periode : periodesIncluses(annuelle_, tables_)) {
            if (!memeDeclaration(periode, derniere) && !covers(derniere, periode))
                gather(periode, true);
        }
        return deleteDUCS(derniere) && finish(effectifs);
    }

private:
    void gather(const F_DUCS1& periode, bool paid)
    {
        if (paid) {
            annuelle_.D1_AcomptesVerses += periode.D1_AcomptesVerses + periode.D1_MontantAPayer;
            annuelle_.D1_RegulDiverses += periode.D1_RegulDiverses;
        }
        for (const F_DUCS2& ligne : lignesDUCS(periode))
            add(ligne, PeriodeDUCS(periode).debut);
    }

    void add(F_DUCS2 ligne, DayNumber debut)
    {
        const std::optional<Periode> part = partOfYear(ligne, options_, tables_, debut);
        const Periode shown = part ? *part : options_.recapitulatifAssedic ? annee_ : Periode();
        ligne.D2_DebutPeriode = shown.debut;
        ligne.D2_FinPeriode = shown.fin;
        const auto same = std::ranges::find_if(lignes_, [&](const F_DUCS2& other) {
            return other.D2_VentilationAOT == ligne.D2_VentilationAOT &&
                   other.D2_IndiceTaux == ligne.D2_IndiceTaux &&
                   other.D2_CodeOrganisme == ligne.D2_CodeOrganisme &&
                   other.D2_CodeDUCS == ligne.D2_CodeDUCS &&
                   other.D2_CodeCommune == ligne.D2_CodeCommune &&
                   other.D2_TauxNominal == ligne.D2_TauxNominal && other.D2_Taux == ligne.D2_Taux &&
                   other.D2_DebutPeriode == ligne.D2_DebutPeriode &&
                   other.D2_FinPeriode == ligne.D2_FinPeriode;
        });
        if (same == lignes_.end()) {
            if (part)
                ligne.D2_Rupture = Byte(std::max(0, 255 - int(lignes_.size())));
            lignes_.push_back(ligne);
            return;
        }
        same->D2_NbAssures = std::max(same->D2_NbAssures, ligne.D2_NbAssures);
        if (!isForfait(tables_.code(ligne)))
            same->D2_BaseDUCS2 += ligne.D2_BaseDUCS2;
        same->D2_Montant += ligne.D2_Montant;
    }

    bool finish(const std::vector<F_DUCS1EFF>& effectifs)
    {
        for (F_DUCS2& ligne : lignes_) {
            ligne.D2_BaseDUCS2 = enCentimes(ligne.D2_BaseDUCS2);
            ligne.D2_Montant = enCentimes(ligne.D2_Montant);
        }
        annuelle_.D1_MontantAPayer = 0;
        if (annuelle_.D1_DUCSVersion != 0)
            setMontantAPayer(annuelle_, DUCS_E_SommeLignes(lignes_));
        return removeFormer() && writeDUCS(annuelle_, lignes_, effectifs);
    }

    // The one that was made before the APE code was corrected.
    bool removeFormer() const
    {
        return std::ranges::all_of(
            declarationsDeMemeSource(annuelle_, tables_), [this](const F_DUCS1& other) {
                return other.ET_CodeAPE == annuelle_.ET_CodeAPE ||
                       PeriodeDUCS(other) != PeriodeDUCS(annuelle_) || deleteDUCS(other);
            });
    }

    const OptionsDUCS& options_;
    const TablesDUCS& tables_;
    F_DUCS1 annuelle_;
    const Periode annee_;
    std::vector<F_DUCS2> lignes_;
};

// The kind of the recapitulation; none when these options ask for none.
std::optional<int> kindOf(const F_DUCS1& entete, const OptionsDUCS& options,
                          const TablesDUCS& tables)
{
    const F_KES* caisse = tables.caisse(entete.EC_Caisse);
    if (!caisse || caisse->KE_DUCS_.CodeOrganisme.isBlank())
        return std::nullopt;
    const int type = DUCS_E_TypeDeclaration(options, caisse->KE_DUCS_.CodeOrganisme);
    return type == TypeDUCS::Papier || isAnnualEDI(type) ? std::optional(type) : std::nullopt;
}

} // namespace

bool covers(const F_DUCS1& entete, const F_DUCS1& autre)
{
    const Periode whole = PeriodeDUCS(entete);
    const Periode part = PeriodeDUCS(autre);
    return whole != part && !isBefore(part.debut, whole.debut) && !isBefore(whole.fin, part.fin);
}

std::vector<F_DUCS1> declarationsDeMemeSource(const F_DUCS1& entete, const TablesDUCS& tables)
{
    std::vector<F_DUCS1> found;
    const auto entetes = openFile<F_DUCS1>();
    for (const QString& code : tables.codesAPE) {
        PrepareCleDUCS1(*entetes, code, entete.ET_Etablissement, entete.EC_Caisse,
                        entete.D1_GroupeInterne, 0, 0, 0);
        for (const F_DUCS1& other : recordsFromKey(entetes, 1)) {
            if (!sameSource(other, entete))
                break;
            if (other.ET_CodeAPE == code)
                found.push_back(other);
        }
    }
    return found;
}

std::vector<F_DUCS1> periodesIncluses(const F_DUCS1& entete, const TablesDUCS& tables)
{
    if (entete.D1_Mois != 0)
        return {};
    std::vector<F_DUCS1> parts = declarationsDeMemeSource(entete, tables);
    std::erase_if(parts, [&](const F_DUCS1& part) { return !covers(entete, part); });
    const std::vector<F_DUCS1> all = parts;
    std::erase_if(parts, [&](const F_DUCS1& part) {
        return std::ranges::any_of(all, [&](const F_DUCS1& other) { return covers(other, part); });
    });
    return parts;
}

bool totalDUCS(F_DUCS1& entete, std::vector<F_DUCS2>& lignes, const F_ETC& rattachement,
               const QString& organisme, const TablesDUCS& tables)
{
    if (entete.D1_DUCSVersion == 0)
        return true;
    if (entete.D1_TypeDUCSSpecifique & 1) {
        for (F_DUCS2& ligne : lignes)
            ligne.D2_Montant = ligne.D2_Taux = 0;
        entete.D1_AcomptesVerses = entete.D1_RegulDiverses = 0;
    } else {
        for (const F_DUCS1& periode : periodesIncluses(entete, tables)) {
            entete.D1_AcomptesVerses += periode.D1_AcomptesVerses + periode.D1_MontantAPayer;
            entete.D1_RegulDiverses += periode.D1_RegulDiverses;
        }
    }
    const bool complete =
        entete.D1_EditionVCPA == 0 ||
        std::ranges::all_of(rattachement.EC_Banque_, [&](const TPaiementCaisse& paiement) {
            return paiement.TypePaiement == "30" ||
                   DUCS_E_RIBComplet(entete.ET_Etablissement, paiement.Numero);
        });
    if (!complete)
        entete.D1_EditionVCPA = 0;
    entete.Banque_ = {};
    entete.D1_MontantAPayer =
        enCentimes(DUCS_E_SommeLignes(lignes) - entete.D1_AcomptesVerses + entete.D1_RegulDiverses);
    if (paieParBanque(entete) && entete.D1_MontantAPayer > 0)
        DUCS_E_RepartitBanques(entete, entete.D1_MontantAPayer, ReglesPaiement(rattachement),
                               organisme);
    return complete;
}

bool DUCS_E_RecapitulatifAnnuel(const F_DUCS1& entete, int periodicite, const OptionsDUCS& options,
                                const TablesDUCS& tables)
{
    enum { MoisEtAnnee = 1, MoisPuisAnnee = 2, TrimestreEtAnnee = 4, TrimestrePuisAnnee = 5 };
    constexpr int dernier = 4;
    const bool mensuelle = periodicite == MoisEtAnnee || periodicite == MoisPuisAnnee;
    const bool trimestrielle = periodicite == TrimestreEtAnnee || periodicite == TrimestrePuisAnnee;
    if (entete.D1_Trimestre != dernier || (mensuelle && entete.D1_Mois != 3) ||
        (!mensuelle && !trimestrielle))
        return true;
    Recapitulatif recapitulatif(entete, options, tables);
    if (periodicite == MoisPuisAnnee || periodicite == TrimestrePuisAnnee)
        return recapitulatif.writeInPlaceOf(entete);
    const std::optional<int> type = kindOf(entete, options, tables);
    return !type || recapitulatif.writeBeside(*type);
}

BilanDUCS DUCS_E_LanceRecapitulatifs(const OptionsDUCS& options)
{
    Transaction transaction;
    const TablesDUCS tables;
    const Periode annee =
        TObjetDates::DonneBornesPeriode(TypePeriode::Annee, options.periode.fin, false);
    // The last declared period of each establishment, fund and group.
    std::vector<F_DUCS1> dernieres;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        const Periode periode = PeriodeDUCS(entete);
        if (genreDeDeclaration(entete) == GenreDUCS::Annee ||
            isBefore(periode.debut, annee.debut) || isBefore(annee.fin, periode.fin))
            continue;
        const auto known = std::ranges::find_if(
            dernieres, [&](const F_DUCS1& other) { return sameSource(other, entete); });
        if (known == dernieres.end())
            dernieres.push_back(entete);
        else if (isBefore(PeriodeDUCS(*known).fin, periode.fin))
            *known = entete;
    }

    BilanDUCS bilan;
    for (const F_DUCS1& entete : dernieres) {
        const std::optional<int> type = kindOf(entete, options, tables);
        if (!type)
            continue;
        if (!Recapitulatif(entete, options, tables).writeBeside(*type))
            return {.issue = BilanDUCS::Echec};
        ++bilan.declarations;
    }
    bilan.issue = !transaction.commit()    ? BilanDUCS::Echec
                  : bilan.declarations > 0 ? BilanDUCS::Calculee
                                           : BilanDUCS::Rien;
    return bilan;
}

} // namespace ravo
