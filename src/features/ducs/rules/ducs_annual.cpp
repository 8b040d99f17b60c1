#include "features/ducs/rules/ducs_annual.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "features/ducs/rules/computation/undeclared.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"

namespace ravo {
namespace {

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

// The declaration of a whole year, made of those of its periods.
class DeclarationAnnuelle {
public:
    DeclarationAnnuelle(const F_DUCS1& annee, const OptionsDUCS& options, RegistreDUCS& registre)
        : options_(options), registre_(registre), tables_(registre.tables()), annuelle_(annee),
          annee_(PeriodeDUCS(annee))
    {
    }

    void add(const DeclarationEntiere& periode, bool paid)
    {
        const F_DUCS1& entete = periode.entete;
        if (!derniere_ || isBefore(PeriodeDUCS(*derniere_).fin, PeriodeDUCS(entete).fin)) {
            derniere_ = entete;
            effectifs_ = periode.effectifs;
        }
        total_ += entete.D1_TotalBulletins;
        acomptes_ += entete.D1_AcomptesVerses;
        if (!paid)
            reprendVersementsSaisis(saisis_, entete);
        else
            acomptes_ += montantDemande(entete, DUCS_E_SommeLignes(periode.lignes));
        regularisations_ += entete.D1_RegulDiverses;
        for (const F_DUCS2& ligne : periode.lignes)
            add(ligne, PeriodeDUCS(entete).debut);
    }

    void addDeclared()
    {
        for (const F_DUCS1& periode : dejaDeclare(annuelle_, registre_).parties)
            add({periode, registre_.lignes(periode), registre_.effectifs(periode)}, true);
    }

    // Nothing is left of the year when its periods have gone.
    void put(int type, bool pays, bool terminee)
    {
        if (lignes_.empty()) {
            removeFormer(true);
            return;
        }
        const F_DUCS1 key = std::exchange(annuelle_, *derniere_);
        annuelle_.ET_CodeAPE = key.ET_CodeAPE;
        setPeriodeDUCS(annuelle_, GenreDUCS::Annee, annee_);
        setDatesDUCS(annuelle_, rattachementDUCS(key.ET_Etablissement, key.EC_Caisse));
        setJourDeVersement(annuelle_, derniere_->D1_.DatedeVersement);
        annuelle_.D1_.DateDeclaration = std::min(annee_.fin, finDesPaies());
        annuelle_.D1_TotalBulletins = enCentimes(total_);
        horodateDUCS(annuelle_);
        annuelle_.ZR_D1_FlagInfosGenerales |= calculeeEtIntacte;
        annuelle_.D1_TypeDUCS = Byte(type);
        annuelle_.D1_AcomptesVerses = enCentimes(acomptes_);
        annuelle_.D1_RegulDiverses = enCentimes(regularisations_);
        annuelle_.D1_AcomptesSaisis = saisis_.D1_AcomptesSaisis;
        annuelle_.D1_RegulSaisie = saisis_.D1_RegulSaisie;
        if (const auto former = dejaDeclare(annuelle_, registre_).propre; pays && former)
            reprendVersementsSaisis(annuelle_, *former);
        if (terminee) // whoever left has no later payslip
            annuelle_.D1_BulletinsJusquAu = std::max(annuelle_.D1_BulletinsJusquAu.get(),
                                                     std::min(annee_.fin, dernierJourClos()));
        if (!pays) {
            annuelle_.ZR_D1_FlagInfosGenerales |= recapitulative;
            annuelle_.D1_EditionVCPA = 0;
            annuelle_.Banque_ = {};
            annuelle_.D1_ReferenceSociale = {};
        }
        if (annuelle_.D1_DUCSVersion != 0)
            annuelle_.D1_ZoneLibreOptique = annuelle_.D1_ZoneLibreOptique.text().left(50) + "00";
        finish();
    }

private:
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
        if (!isForfait(tables_.code(ligne)) || !TObjetDUCS::EstCaisse(ligne.D2_CodeOrganisme))
            same->D2_BaseDUCS2 += ligne.D2_BaseDUCS2;
        else if (enCentimes(same->D2_BaseDUCS2) != enCentimes(ligne.D2_BaseDUCS2))
            same->D2_BaseDUCS2 = 0;
        same->D2_Montant += ligne.D2_Montant;
    }

    void finish()
    {
        for (F_DUCS2& ligne : lignes_) {
            ligne.D2_BaseDUCS2 = enCentimes(ligne.D2_BaseDUCS2);
            ligne.D2_Montant = enCentimes(ligne.D2_Montant);
        }
        annuelle_.D1_MontantAPayer = 0;
        if (annuelle_.D1_DUCSVersion != 0)
            setMontantAPayer(annuelle_, DUCS_E_SommeLignes(lignes_));
        removeFormer(false);
        registre_.put({annuelle_, lignes_, effectifs_});
    }

    // The one that was made before the APE code was corrected, or all.
    void removeFormer(bool all)
    {
        const DejaDeclare deja = dejaDeclare(annuelle_, registre_);
        for (const std::optional<F_DUCS1>& other : {deja.propre, deja.recapitulatif}) {
            if (other && (all || other->ET_CodeAPE != annuelle_.ET_CodeAPE))
                registre_.remove(*other);
        }
    }

    const OptionsDUCS& options_;
    RegistreDUCS& registre_;
    const TablesDUCS& tables_;
    F_DUCS1 annuelle_;
    const Periode annee_;
    std::optional<F_DUCS1> derniere_;
    std::vector<F_DUCS1EFF> effectifs_;
    std::vector<F_DUCS2> lignes_;
    double total_ = 0; // of the payslips
    double acomptes_ = 0;
    double regularisations_ = 0;
    F_DUCS1 saisis_; // what was typed in periods that have no declaration of their own any more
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

// That year of each fund and establishment that declared in it.
std::vector<F_DUCS1> anneesDeclarees(const OptionsDUCS& options, const RegistreDUCS& registre)
{
    const Periode annee =
        TObjetDates::DonneBornesPeriode(TypePeriode::Annee, options.periode.fin, false);
    std::vector<F_DUCS1> annuelles;
    std::set<std::tuple<QString, int, QString>> sources;
    for (const F_DUCS1& entete : registre.entetes()) {
        const Periode periode = PeriodeDUCS(entete);
        if (genreDeDeclaration(entete) == GenreDUCS::Annee ||
            isBefore(periode.debut, annee.debut) || isBefore(annee.fin, periode.fin) ||
            !kindOf(entete, options, registre.tables()) ||
            !sources.emplace(entete.ET_Etablissement, entete.EC_Caisse, entete.D1_GroupeInterne)
                 .second)
            continue;
        setPeriodeDUCS(annuelles.emplace_back(entete), GenreDUCS::Annee, annee);
    }
    return annuelles;
}

} // namespace

bool totalDUCS(F_DUCS1& entete, std::vector<F_DUCS2>& lignes, const F_ETC& rattachement,
               const QString& organisme, const RegistreDUCS& registre)
{
    const bool versioned = entete.D1_DUCSVersion != 0;
    if (versioned && entete.D1_TypeDUCSSpecifique & 1) {
        for (F_DUCS2& ligne : lignes)
            ligne.D2_Montant = ligne.D2_Taux = 0;
        entete.D1_AcomptesVerses = entete.D1_RegulDiverses = 0;
    } else {
        deduitParties(entete, registre);
    }
    if (!versioned)
        return true;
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

void regularise(const F_DUCS1& annee, const std::vector<DeclarationEntiere>& reste,
                const OptionsDUCS& options, RegistreDUCS& registre)
{
    DeclarationAnnuelle annuelle(annee, options, registre);
    for (const DeclarationEntiere& periode : reste)
        annuelle.add(periode, false);
    annuelle.addDeclared();
    annuelle.put(options.edi ? TypeDUCS::EDI : TypeDUCS::Papier, true, true);
}

void recapitule(const F_DUCS1& annee, const OptionsDUCS& options, RegistreDUCS& registre,
                bool terminee)
{
    const std::optional<int> type = kindOf(annee, options, registre.tables());
    if (!type)
        return;
    DeclarationAnnuelle annuelle(annee, options, registre);
    annuelle.addDeclared();
    annuelle.put(*type, false, terminee);
}

DeclarationsPlusLongues::DeclarationsPlusLongues(const F_DUCS1& entete)
{
    const RegistreDUCS registre(tables_);
    std::vector<F_DUCS1> longues = dejaDeclare(entete, registre).plusLongues;
    if (const std::optional<F_DUCS1> principale = principaleDUCS(entete, registre))
        longues.push_back(*principale);
    F_DUCS1 annee = entete;
    setPeriodeDUCS(
        annee, GenreDUCS::Annee,
        TObjetDates::DonneBornesPeriode(TypePeriode::Annee, PeriodeDUCS(entete).debut, false));
    const DejaDeclare deja = dejaDeclare(annee, registre);
    if (deja.recapitulatif && genreDeDeclaration(entete) != GenreDUCS::Annee)
        longues.push_back(*deja.recapitulatif);
    // The quarter first: the year deducts it with what it has deducted itself.
    std::ranges::stable_sort(longues, {}, genreDeDeclaration);
    for (const F_DUCS1& longue : longues)
        longues_.emplace_back(longue, versementsDesParties(longue, registre));
}

bool DeclarationsPlusLongues::suivent()
{
    RegistreDUCS registre(tables_); // with what the user has done
    for (auto& [longue, avant] : longues_) {
        constexpr Byte ofOurs = recapitulative | calculeeEtIntacte;
        const bool resume = estRecapitulatif(longue, tables_);
        if (resume && !isAnnualEDI(longue.D1_TypeDUCS) && !estRemise(longue) &&
            (longue.ZR_D1_FlagInfosGenerales & ofOurs) == ofOurs) {
            recapitule(longue, {}, registre);
            continue;
        }
        const VersementsDUCS apres = versementsDesParties(longue, registre);
        if (apres == avant)
            continue;
        const double acomptes =
            enCentimes(longue.D1_AcomptesVerses + apres.acomptes - avant.acomptes);
        // Somebody has typed other advances, without those that now go.
        const bool retyped = acomptes < std::min(0.0, apres.acomptes);
        if (resume || retyped || estRegularisation(longue, tables_) || estRemise(longue)) {
            aRecalculer.push_back(longue);
            continue;
        }
        const double due = registre.montantDemande(longue);
        longue.D1_AcomptesVerses = acomptes;
        longue.D1_RegulDiverses =
            enCentimes(longue.D1_RegulDiverses + apres.regularisations - avant.regularisations);
        if (longue.D1_DUCSVersion != 0)
            setMontantAPayer(longue, DUCS_E_SommeLignes(registre.lignes(longue)));
        registre.change(longue);
        if (due != registre.montantDemande(longue))
            changees.push_back(longue);
    }
    return registre.write();
}

BilanDUCS DUCS_E_LanceRecapitulatifs(const OptionsDUCS& options, const AccordDUCS& accord)
{
    const ReadGuard reads;
    const TablesDUCS tables;
    RegistreDUCS registre(tables);
    BilanDUCS bilan;
    std::vector<F_DUCS1> annuelles = anneesDeclarees(options, registre);
    std::erase_if(annuelles, [&](const F_DUCS1& annuelle) {
        const bool declared = dejaDeclare(annuelle, registre).propre.has_value();
        if (declared) // with what its periods had not
            tables.nomme(bilan.autres, annuelle);
        return declared;
    });
    const auto isTouched = [&](const F_DUCS1& annuelle) {
        const auto former = dejaDeclare(annuelle, registre).recapitulatif;
        return former && !estIntacte(*former, tables);
    };
    QStringList touchees;
    for (const F_DUCS1& annuelle : annuelles) {
        if (isTouched(annuelle))
            tables.nomme(touchees, annuelle);
    }
    if (!touchees.isEmpty() && !(accord && accord(touchees))) {
        std::erase_if(annuelles, isTouched);
        bilan.autres << touchees;
    }

    const std::vector<F_DUCS1> reste = resteADeclarer();
    for (const F_DUCS1& annuelle : annuelles) {
        const bool terminee = std::ranges::none_of(reste, [&](const F_DUCS1& other) {
            return other.ET_Etablissement == annuelle.ET_Etablissement &&
                   other.EC_Caisse == annuelle.EC_Caisse && covers(annuelle, other);
        });
        recapitule(annuelle, options, registre, terminee);
    }
    Transaction transaction;
    if (reads.failed() || !registre.write() || !transaction.commit())
        return {.issue = BilanDUCS::Echec};
    bilan.issue = annuelles.empty() ? BilanDUCS::Rien : BilanDUCS::Calculee;
    bilan.faites = std::move(annuelles);
    return bilan;
}

} // namespace ravo
