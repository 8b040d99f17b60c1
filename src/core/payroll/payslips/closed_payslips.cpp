#include "core/payroll/payslips/closed_payslips.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/payroll/constants/item_numbers.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/accounting/fund_entries.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/instalments/schedule.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int indexParDate = 2;

Real* valeurHistorique(F_HCUM& historique, Element element)
{
    return element == Element::MontantSalarial ? &historique.HU_ValeurCumul : nullptr;
}

TotauxDuJour totalsOf(const SalarieEnPaie& salarie, DayNumber date, int mode)
{
    return totauxDuBulletin(salarie.donnees, salarie.fiche, salarie.salarie->SA_Etat_Paie, date,
                            mode);
}

// The file's buffer holds the first key of the payslip.
template <typename R, typename Code>
void addLines(std::vector<LigneCloturee>& lines, const File<R>& file, LigneCloturee::Genre genre,
              Code R::*code, Day R::*date, Byte R::*type)
{
    for (R& record : recordsOf(file, indexParDate, &R::SA_No_Salarie, date, type)) {
        LigneCloturee line{genre, file.recordNumber(), record.*code};
        for (int element = 0; element < std::ssize(line.valeurs); ++element) {
            if (const Real* value = valeurHistorique(record, Element(element)))
                line.valeurs[element] = *value;
        }
        lines.push_back(line);
    }
}

// Answers by how much the values changed; nothing when they could not be stored.
template <typename R>
std::optional<EcartsDeLigne> store(const File<R>& file, const LigneCloturee& line)
{
    if (!found(readRecord(file, line.record)))
        return std::nullopt;
    EcartsDeLigne changes;
    for (int element = 0; element < std::ssize(line.valeurs); ++element) {
        if (Real* value = valeurHistorique(*file, Element(element)))
            changes[Element(element)] =
                line.valeurs[element] - std::exchange(*value, line.valeurs[element]);
    }
    return written(SMODIFIER(file)) ? std::optional(changes) : std::nullopt;
}

// Of changes that undo each other, the sum is 0; of others, hardly ever.
quint32 sumUp(const LigneCloturee& line, const EcartsDeLigne& changes)
{
    constexpr double decimals = 1e4;
    constexpr quint32 mixed = 2654435761;
    quint32 sum = 0;
    for (const auto& [element, change] : changes) {
        const quint32 value = quint32(line.code * 64 + int(line.genre) * 16 + int(element));
        sum += ((value * value * mixed) | 1) * quint32(std::llround(change * decimals));
    }
    return sum;
}

// Where the entries put what is withheld and what the employer pays: side, part and accounts.
using Comptes = std::set<std::tuple<int, int, QString, QString>>;

std::map<int, Comptes> comptesDesCotisations(TBaseF& files)
{
    std::map<int, Comptes> comptes;
    for (const PieceEcriture& piece : lisModeles(files)) {
        for (const LigneEcriture& ligne : piece.lignes) {
            for (const F_MOD& element : ligne.elements()) {
                if (!isConstante(element))
                    comptes[element.MO_CodeElement.text().trimmed().toInt()].emplace(
                        ligne.ecriture.EG_Sens, element.MO_TypeElement,
                        ligne.ecriture.EG_CompteGeneral, ligne.ecriture.CX_Compte);
            }
        }
    }
    return comptes;
}

// The books have another payslip than this one, unless its corrections undo each other.
void noteEcart(F_HAFF& bulletin, quint32 change)
{
    if (!(bulletin.HA_FlagsBulletin & bulletinTransfere))
        return;
    quint32 sum = quint32(bulletin.HA_EcartTransfert.get());
    if (sum == 0 && (bulletin.HA_FlagsBulletin & corrigeDepuisSonTransfert))
        sum = 1; // corrected before the sum was kept
    sum += change;
    bulletin.HA_EcartTransfert = qint32(sum);
    bulletin.HA_FlagsBulletin &= ~corrigeDepuisSonTransfert;
    if (sum != 0)
        bulletin.HA_FlagsBulletin |= corrigeDepuisSonTransfert;
}

// The payslip says who last corrected it, and when.
bool stamp(SalarieEnPaie& salarie, DayNumber date, int type, quint32 change)
{
    const auto bulletins = salarie.donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, salarie.salarie->SA_No_Salarie, date, type);
    if (!found(SCHERCHER(bulletins, 1)))
        return true;
    bulletins->HA_ModiFiche_ = modificationActuelle();
    noteEcart(*bulletins, change);
    return written(SMODIFIER(bulletins));
}

template <typename R>
bool correctItem(SalarieEnPaie& salarie, const LigneCloturee& line, Day R::*date, Byte R::*type)
{
    const auto file = salarie.donnees.file<R>();
    const auto changes = store(file, line);
    const F_RUB* rubrique = salarie.donnees.rubrique(line.code);
    const bool withheld = changes && changes->at(Element::MontantSalarial) != 0;
    return changes && stamp(salarie, (*file).*date, (*file).*type, sumUp(line, *changes)) &&
           (!withheld ||
            suitRetenueCorrigee(salarie.salarie->SA_Matricule, line.code, (*file).*date,
                                line.valeurs[int(Element::MontantSalarial)])) &&
           (line.genre != LigneCloturee::Cotisation || marqueBulletinsARevoir((*file).*date)) &&
           (!rubrique || carryEcarts(salarie.bulletin, *rubrique, *changes,
                                     totalsOf(salarie, (*file).*date, rubrique->RU_Cloture)));
}

bool correctCumul(SalarieEnPaie& salarie, const LigneCloturee& line)
{
    const auto file = salarie.donnees.file<F_HCUM>();
    const auto changes = store(file, line);
    return changes &&
           stamp(salarie, file->HU_Date, file->HU_TypeDuBulletin, sumUp(line, *changes)) &&
           (&cumulTable(line.code) != &F_CUMSAL::table() ||
            carryEcart(salarie.cumuls, line.code, changes->at(Element::MontantSalarial),
                       totalsOf(salarie, file->HU_Date, salarie.modeDuCumul(line.code))));
}

template <typename R>
bool removeItem(DonneesDePaie& donnees, const F_RENSSAL& fiche, Class_BulletinSalarie& bulletin,
                const LigneCloturee& ligne, Day R::*date)
{
    const auto file = donnees.file<R>();
    if (!found(readRecord(file, ligne.record)))
        return false;
    EcartsDeLigne ecarts;
    for (int element = 0; element <= int(Element::BaseCotisation); ++element) {
        if (const Real* value = valeurHistorique(*file, Element(element)))
            ecarts[Element(element)] = -*value;
    }
    const DayNumber day = (*file).*date;
    const F_RUB* rubrique = donnees.rubrique(ligne.code);
    return written(SDETRUIRE(file)) &&
           (!rubrique || carryEcarts(bulletin, *rubrique, ecarts,
                                     totauxDuBulletin(donnees, fiche, fiche.FP_Salaire_.EtaPaie,
                                                      day, rubrique->RU_Cloture)));
}

} // namespace

bool carryEcarts(Class_BulletinSalarie& bulletin, const F_RUB& rubrique,
                 const EcartsDeLigne& ecarts, const TotauxDuJour& totaux)
{
    const auto add = [&](Element element, Real& mois, Real& trimestre, Real& annee) {
        if (const auto ecart = ecarts.find(element); ecart != ecarts.end())
            totaux.add(ecart->second, mois, trimestre, annee);
    };
    if (rubrique.RU_type != RubriqueCotisation) {
        F_BNSSAL* line = bulletin.LigneLibre<F_BNSSAL>(rubrique.RU_Rubrique);
        if (!line)
            return false;
        auto& rub = line->RB_Rub_;
        add(Element::MontantSalarial, rub.Val_Monsal_Mois, rub.Val_Monsal_Trim,
            rub.Val_Monsal_annee);
        return bulletin.MarqueModifiee(*line);
    }
    F_COTSAL* line = bulletin.LigneLibre<F_COTSAL>(rubrique.RU_Rubrique);
    if (!line)
        return false;
    auto& rub = line->CB_Rub_;
    const auto addTo = [&](Element element, auto& sums) {
        add(element, sums.Mois, sums.Trimestre, sums.Annee);
    };
    addTo(Element::Base, rub.Basecal_);
    addTo(Element::MontantSalarial, rub.Montantsal_);
    addTo(Element::MontantPatronal, rub.Montantpar_);
    addTo(Element::Plafond, rub.Plafond_);
    addTo(Element::Plancher, rub.Plancher_);
    addTo(Element::RapportTB, rub.RapportTB_);
    addTo(Element::RapportTC, rub.RapportTC_);
    if (const auto base = ecarts.find(Element::BaseCotisation); base != ecarts.end() && totaux)
        rub.Assiette += base->second;
    return bulletin.MarqueModifiee(*line);
}

bool carryEcart(Class_CumulSalarie& cumuls, int numero, double ecart, const TotauxDuJour& totaux)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, numero);
    if (!cumul)
        return false;
    auto& sums = cumul->VB_.ValeurCum_;
    totaux.add(ecart, sums.Mois, sums.Trimestre, sums.Annee);
    return CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

std::vector<LigneCloturee> lignesDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin,
                                            bool toutes)
{
    std::vector<LigneCloturee> lines;
    const auto gross = donnees.file<F_HBNS>();
    PrepareCleHistoRubriqueDate(*gross, bulletin.SA_No_Salarie, bulletin.HA_Date,
                                bulletin.HA_TypeDuBulletin, 0);
    addLines(lines, gross, LigneCloturee::BrutOuNet, &F_HBNS::HB_Rubrique, &F_HBNS::HB_Date,
             &F_HBNS::HB_TypeDuBulletin);
    const auto contributions = donnees.file<F_HCOT>();
    PrepareCleHistoCotisationDate(*contributions, bulletin.SA_No_Salarie, bulletin.HA_Date,
                                  bulletin.HA_TypeDuBulletin, 0);
    addLines(lines, contributions, LigneCloturee::Cotisation, &F_HCOT::HC_Rubrique,
             &F_HCOT::HC_Date, &F_HCOT::HC_TypeDuBulletin);

    // A contribution whose base was 0 has left nothing but its rates.
    std::erase_if(lines, [toutes](const LigneCloturee& line) {
        using enum Element;
        return !toutes &&
               std::ranges::all_of(
                   std::array{Nombre, MontantSalarial, MontantPatronal},
                   [&](Element element) { return line.valeurs[int(element)] == 0; }) &&
               (line.genre == LigneCloturee::BrutOuNet || line.valeurs[int(Base)] == 0);
    });
    for (LigneCloturee& line : lines) {
        if (const F_RUB* rubrique = donnees.rubrique(line.code)) {
            line.libelle = rubrique->RU_Intitule;
            line.retenue = !rubrique->RU_gain;
        }
    }
    std::ranges::sort(lines, {}, [&](const LigneCloturee& line) {
        const F_RUB* rubrique = donnees.rubrique(line.code);
        return std::tuple<int, int, int>(rubrique ? rubrique->RU_type : 0,
                                         rubrique ? rubrique->RU_NoDOrdre.get() : 0, line.code);
    });
    return lines;
}

std::vector<LigneCloturee> cumulsDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin)
{
    std::vector<LigneCloturee> lines;
    const auto cumuls = donnees.file<F_HCUM>();
    PrepareCleHistoConstanteDate(*cumuls, bulletin.SA_No_Salarie, bulletin.HA_Date,
                                 bulletin.HA_TypeDuBulletin, 0);
    addLines(lines, cumuls, LigneCloturee::Cumul, &F_HCUM::HU_Constante, &F_HCUM::HU_Date,
             &F_HCUM::HU_TypeDuBulletin);
    for (LigneCloturee& line : lines) {
        const F_CST* definition = donnees.constanteDuCumul(line.code);
        line.libelle =
            definition ? definition->CT_Intitule.text() : programText(u"VCUCUM").arg(line.code);
    }
    return lines;
}

double cumulDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin, int cumul)
{
    const auto cumuls = donnees.file<F_HCUM>();
    PrepareCleHistoConstante(*cumuls, bulletin.SA_No_Salarie, cumul, bulletin.HA_Date,
                             bulletin.HA_TypeDuBulletin);
    return found(SCHERCHER(cumuls, 1)) ? cumuls->HU_ValeurCumul.get() : 0;
}

std::optional<double> cumulDesLignes(DonneesDePaie& donnees, std::span<const LigneCloturee> lignes,
                                     int cumul)
{
    if (cumul == Cumul::CoutTotal) { // no item feeds it
        const auto remuneration = cumulDesLignes(donnees, lignes, Cumul::CoutRemuneration);
        const auto charges = cumulDesLignes(donnees, lignes, Cumul::CoutCharges);
        return remuneration || charges
                   ? std::optional(remuneration.value_or(0) + charges.value_or(0))
                   : std::nullopt;
    }
    const bool patronal = isCumulPatronal(cumul);
    const auto montant =
        std::size_t(patronal ? Element::MontantPatronal : Element::MontantSalarial);
    std::optional<double> somme;
    for (const LigneCloturee& ligne : lignes) {
        const F_RUB* rubrique =
            ligne.genre == LigneCloturee::Cumul ? nullptr : donnees.rubrique(ligne.code);
        const int sens = rubrique ? sensDuCumul(*rubrique, cumul) : 0;
        if (sens != 0 && (!patronal || ligne.genre == LigneCloturee::Cotisation))
            somme = somme.value_or(0) + sens * ligne.valeurs[montant];
    }
    return somme;
}

namespace {

const LigneCloturee* cumulDe(const std::vector<LigneCloturee>& cumuls, int code)
{
    const auto found = std::ranges::find(cumuls, code, &LigneCloturee::code);
    return found == cumuls.end() ? nullptr : &*found;
}

// What a net below 0 leaves him to owe, less what the payslip took back: the next ones withhold it.
double changeDuNetDu(const std::vector<LigneCloturee>& anciens,
                     const std::vector<LigneCloturee>& corriges, const LigneCloturee& avant,
                     const LigneCloturee& apres)
{
    constexpr auto montant = std::size_t(Element::MontantSalarial);
    const LigneCloturee* ancien = cumulDe(anciens, Cumul::NetAPayer);
    const LigneCloturee* corrige = cumulDe(corriges, Cumul::NetAPayer);
    const double net = ancien && corrige ? std::min(0.0, ancien->valeurs[montant]) -
                                               std::min(0.0, corrige->valeurs[montant])
                                         : 0;
    const bool isRepris =
        avant.genre == LigneCloturee::BrutOuNet && avant.code == Rubrique::RepriseDuNet;
    const double repris = isRepris ? apres.valeurs[montant] - avant.valeurs[montant] : 0;
    return ArrondiDecimales(6, net - repris);
}

} // namespace

std::vector<LigneCloturee> cumulsCorriges(DonneesDePaie& donnees, const F_HAFF& bulletin,
                                          const LigneCloturee& avant, const LigneCloturee& apres)
{
    std::vector<LigneCloturee> lignes = lignesDuBulletin(donnees, bulletin, true);
    for (LigneCloturee& ligne : lignes) {
        if (ligne.genre == avant.genre && ligne.record == avant.record)
            ligne.valeurs = apres.valeurs;
    }
    const auto sommeDe = [&](std::span<const LigneCloturee> of, int cumul) {
        return cumulDesLignes(donnees, of, cumul).value_or(0);
    };
    const std::vector<LigneCloturee> anciens = cumulsDuBulletin(donnees, bulletin);
    std::vector<LigneCloturee> cumuls = anciens;
    std::erase_if(cumuls, [&](LigneCloturee& cumul) {
        const double change = sommeDe({&apres, 1}, cumul.code) - sommeDe({&avant, 1}, cumul.code);
        double& valeur = cumul.valeurs[int(Element::MontantSalarial)];
        if (ArrondiDecimales(6, change) == 0 ||
            ArrondiDecimales(2, valeur - sommeDe(lignes, cumul.code)) == 0)
            return true;
        valeur = ArrondiDecimales(6, valeur + change);
        return false;
    });
    const F_CST* du = donnees.BSEL_D_LitConstante("NET_DU");
    if (const LigneCloturee* owed = du ? cumulDe(anciens, du->CT_Operande1) : nullptr) {
        const double change = changeDuNetDu(anciens, cumuls, avant, apres);
        if (change != 0)
            cumuls.emplace_back(*owed).valeurs[int(Element::MontantSalarial)] += change;
    }
    return cumuls;
}

std::optional<QString> corrigeHistorique(SalarieEnPaie& salarie,
                                         const std::vector<LigneCloturee>& lignes)
{
    const RecordLock lock(salarie.salarie);
    if (!lock || !salarie.read())
        return programText(lock.status() == Status::Locked ? u"BULVER" : u"BULILL");
    Transaction transaction;
    const bool stored = std::ranges::all_of(lignes, [&](const LigneCloturee& ligne) {
        return ligne.genre == LigneCloturee::Cumul ? correctCumul(salarie, ligne)
               : ligne.genre == LigneCloturee::Cotisation
                   ? correctItem(salarie, ligne, &F_HCOT::HC_Date, &F_HCOT::HC_TypeDuBulletin)
                   : correctItem(salarie, ligne, &F_HBNS::HB_Date, &F_HBNS::HB_TypeDuBulletin);
    });
    setBackToCalculate(salarie.fiche); // it may rest on these totals
    if (!stored || !salarie.write() || !transaction.commit())
        return programText(u"BULECR");
    return std::nullopt;
}

bool retireLigneReprise(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                        Class_BulletinSalarie& bulletin, Class_CumulSalarie& cumuls,
                        const LigneCloturee& ligne)
{
    if (ligne.genre != LigneCloturee::Cumul)
        return ligne.genre == LigneCloturee::Cotisation
                   ? removeItem(donnees, fiche, bulletin, ligne, &F_HCOT::HC_Date)
                   : removeItem(donnees, fiche, bulletin, ligne, &F_HBNS::HB_Date);
    const auto file = donnees.file<F_HCUM>();
    if (!found(readRecord(file, ligne.record)))
        return false;
    const double value = file->HU_ValeurCumul;
    const DayNumber day = file->HU_Date;
    const F_CST* constante = donnees.constanteDuCumul(ligne.code);
    return written(SDETRUIRE(file)) &&
           (!constante || &cumulTable(ligne.code) != &F_CUMSAL::table() ||
            carryEcart(cumuls, ligne.code, -value,
                       totauxDuBulletin(donnees, fiche, fiche.FP_Salaire_.EtaPaie, day,
                                        lowByte(constante->CT_Operande3))));
}

bool retireBulletin(SalarieEnPaie& salarie, const F_HAFF& bulletin)
{
    DonneesDePaie& donnees = salarie.donnees;
    std::vector<LigneCloturee> lignes = lignesDuBulletin(donnees, bulletin, true);
    std::ranges::move(cumulsDuBulletin(donnees, bulletin), std::back_inserter(lignes));
    const auto bulletins = donnees.file<F_HAFF>();
    return std::ranges::all_of(lignes,
                               [&](const LigneCloturee& ligne) {
                                   return retireLigneReprise(donnees, salarie.fiche,
                                                             salarie.bulletin, salarie.cumuls,
                                                             ligne);
                               }) &&
           found(readRecord(bulletins, bulletin.NoEnreg)) && written(SDETRUIRE(bulletins));
}

std::optional<QString> supprimeBulletinRepris(SalarieEnPaie& salarie, const F_HAFF& bulletin)
{
    const RecordLock lock(salarie.salarie);
    if (!lock || !salarie.read())
        return programText(lock.status() == Status::Locked ? u"BULVER" : u"BULILL");
    Transaction transaction;
    const bool removed = retireBulletin(salarie, bulletin);
    auto& paie = salarie.fiche.FP_Salaire_;
    if (paie.CompteurCloture == 0 &&
        bulletinsClotures(salarie.donnees, bulletin.SA_No_Salarie).empty())
        paie.Clot &= Byte(~(IndicateurCloture::DejaCloture | IndicateurCloture::DansLAnnee));
    setBackToCalculate(salarie.fiche);
    if (!removed || !salarie.write() || !transaction.commit())
        return programText(u"BULECR");
    return std::nullopt;
}

bool noteCaisseCorrigee(const F_RUB& cotisation, int ancienneCaisse, const TDescripteurBase* bases)
{
    const int code = cotisation.RU_Rubrique;
    if (cotisation.RU_type != RubriqueCotisation || ancienneCaisse == 0 ||
        cotisation.RU_Caisse == ancienneCaisse)
        return true;
    TBaseF files(nullptr, bases);
    const std::map<int, Comptes> comptes = comptesDesCotisations(files);
    const auto siens = comptes.find(code);
    for (const F_RUB& autre : records(files.add<F_RUB>(), 1)) {
        const auto leurs = comptes.find(autre.RU_Rubrique);
        if (autre.RU_Rubrique != code && autre.RU_Caisse == ancienneCaisse &&
            siens != comptes.end() && leurs != comptes.end() && siens->second == leurs->second)
            return true;
    }

    constexpr quint32 mixed = 2654435761;
    const quint32 change =
        quint32(cotisation.RU_Caisse - ancienneCaisse) * (quint32(code) * 2 + 1) * mixed;
    const auto bulletins = files.add<F_HAFF>();
    for (const F_HCOT& ligne : records(files.add<F_HCOT>(), 1)) {
        if (ligne.HC_Rubrique != code ||
            (ligne.HC_Montant_Salarial == 0 && ligne.HC_Montant_Patronal == 0))
            continue;
        PrepareCleHistoAffectation(*bulletins, ligne.SA_No_Salarie, ligne.HC_Date,
                                   ligne.HC_TypeDuBulletin);
        if (!found(SCHERCHER(bulletins, 1)) || !(bulletins->HA_FlagsBulletin & bulletinTransfere))
            continue;
        noteEcart(*bulletins, change);
        if (!written(SMODIFIER(bulletins)))
            return false;
    }
    return true;
}

bool accordeLaCotisation(const F_RUB& cotisation, const F_RUB* ancienne)
{
    if (cotisation.RU_type != RubriqueCotisation)
        return true;
    const int avant = ancienne ? ancienne->RU_Caisse.get() : 0;
    const bool suivie =
        ancienne ? suitSaCaisse(cotisation, avant) && revoitSesDeclarations(cotisation, *ancienne)
                 : comptabiliseCotisation(cotisation);
    return suivie && ouvreLesEcrituresDeSaCaisse(cotisation, avant) &&
           noteCaisseCorrigee(cotisation, avant);
}

std::vector<EcartDeCumul> ecartsDesLignes(SalarieEnPaie& salarie)
{
    std::vector<EcartDeCumul> ecarts;
    for (const F_HAFF& bulletin :
         bulletinsClotures(salarie.donnees, salarie.salarie->SA_No_Salarie)) {
        // Those that another program closed have no number.
        if (bulletin.HA_ModiFiche_.date == 0 || bulletin.HA_No_Cloture == 0)
            continue;
        const std::vector<LigneCloturee> lignes = lignesDuBulletin(salarie.donnees, bulletin, true);
        for (const LigneCloturee& cumul : cumulsDuBulletin(salarie.donnees, bulletin)) {
            const double stored = cumul.valeurs[std::size_t(Element::MontantSalarial)];
            const auto somme = cumulDesLignes(salarie.donnees, lignes, cumul.code);
            if (somme && ArrondiDecimales(2, stored - *somme) != 0)
                ecarts.push_back(
                    {programText(u"VCULIG").arg(cumul.libelle, FormateDate(bulletin.HA_Date)),
                     stored, *somme});
        }
    }
    return ecarts;
}

} // namespace ravo
