#include "features/payments/payments_due.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/late_payslips.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr std::array cumulsDuNet{Cumul::NetAPayer, Cumul::NetBanque1, Cumul::NetBanque2};

PieceVersee pieceDe(const F_HAFF& bulletin)
{
    return {.salarie = bulletin.SA_No_Salarie,
            .bulletin = bulletin.HA_Date,
            .typeDuBulletin = bulletin.HA_TypeDuBulletin};
}

MontantsParBanque montantsDe(const CumulsPayes& cumuls)
{
    MontantsParBanque montants{};
    for (std::size_t rank = 0; rank < cumulsDuNet.size(); ++rank) {
        if (const auto paid = cumuls.find(cumulsDuNet[rank]); paid != cumuls.end())
            montants[rank] = paid->second;
    }
    return montants;
}

// A closed net may have been corrected alone. The account that gets a part of its own keeps it, as
// far as the net goes, and the other one has the rest.
void shareNet(MontantsParBanque& montants, const F_RENSSAL& fiche)
{
    const bool first = montantArrondi(montants[1]) != 0, second = montantArrondi(montants[2]) != 0;
    if ((!first && !second) || montantArrondi(montants[1] + montants[2] - montants[0]) == 0)
        return;
    const bool both = (first && second) || fiche.FP_Banque._SalChoixPaiement == deuxBanques;
    const int served = both ? (fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 2) : (first ? 2 : 1);
    montants[served] = partDe(montants[0], montants[served]);
    montants[3 - served] = montantArrondi(montants[0] - montants[served]);
}

} // namespace

double montantArrondi(double montant)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montant);
}

double partDe(double total, double voulu)
{
    return std::clamp(montantArrondi(voulu), std::min(total, 0.0), std::max(total, 0.0));
}

QStringList designations(const RemarquesPaiement& remarques)
{
    QStringList noms;
    for (const auto& [salarie, motif, montant] : remarques)
        noms << (montant == 0
                     ? matriculeEtNom(salarie)
                     : QString("%1 (%2)").arg(matriculeEtNom(salarie), formatAmount(montant)));
    return noms;
}

QString quelquesUns(const QStringList& noms)
{
    constexpr int mostNamed = 12;
    QString line = noms.mid(0, mostNamed).join(", ");
    if (noms.size() > mostNamed)
        line += accordeEnNombre(programText(u"LOTSUI").arg(noms.size() - mostNamed));
    return line;
}

// --- What is left of it

DejaSorti PieceDue::acquis() const
{
    DejaSorti acquis = sorti;
    std::erase_if(acquis.sorties, [this](const Sortie& sortie) {
        return std::ranges::find(refaites, sortie) != refaites.end();
    });
    return acquis;
}

// In the shares of the two banks, as far as the earlier payments allow it.
MontantsParBanque PieceDue::reste() const
{
    const DejaSorti acquis = this->acquis();
    if (!acquis.present())
        return entier;
    const double total = montantArrondi(entier[0] - acquis.total());
    const bool first = montantArrondi(entier[1]) != 0, second = montantArrondi(entier[2]) != 0;
    if (!first || !second)
        return {total, first ? total : 0, second ? total : 0};
    const double toFirst = partDe(total, entier[1] - acquis.parBanque()[0]);
    return {total, toFirst, montantArrondi(total - toFirst)};
}

Doute PieceDue::doute() const
{
    if (refaites.empty() && sorti.present())
        return Doute::Difference;
    return autreMode ? Doute::AutreMode : Doute::Aucun;
}

bool PieceDue::memeLecture(const PieceDue& other) const
{
    return piece == other.piece && entier == other.entier && sorti == other.sorti &&
           verse == other.verse;
}

namespace {

bool estSortie(const PieceDue& piece)
{
    return piece.acquis().present();
}

} // namespace

PaiementDu::Etat PaiementDu::etat() const
{
    const bool entame = std::ranges::any_of(pieces, estSortie);
    const double reste = this->reste();
    if (reste > 0 || (reste < 0 && !entame && banqueDeLAcompte))
        return APayer;
    if (!entame)
        return SansNet;
    return reste < 0 ? TropPaye : Solde;
}

double PaiementDu::reste() const
{
    return montantArrondi(resteDe(0) + rompu());
}

double PaiementDu::resteDe(int rank) const
{
    return montantArrondi(
        std::accumulate(pieces.begin(), pieces.end(), 0.0, [=](double sum, const PieceDue& piece) {
            return sum + piece.reste()[rank];
        }));
}

double PaiementDu::rompu() const
{
    return banqueDeLAcompte || std::ranges::all_of(pieces, estSortie) ? 0 : rompuPrecedent;
}

// ---

std::vector<PaiementDu> PaiementsDus::de(const F_SAL& salarie)
{
    return options_.acompte ? acomptes(salarie) : nets(salarie);
}

const F_RENSSAL& PaiementsDus::fiche(const F_SAL& salarie)
{
    const auto fiche = owner_.files().add<F_RENSSAL>();
    if (fiche->SA_No_Salarie != salarie.SA_No_Salarie)
        LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Fiche);
    return *fiche;
}

PieceDue PaiementsDus::pieceDue(const PieceVersee& piece, const MontantsParBanque& montants)
{
    PieceDue due{.piece = piece, .entier = montants};
    if (options_.etat)
        due.verse = dejaSorti(owner_, piece);
    if (!options_.voie)
        return due;
    if (*options_.voie == Voie::Ecriture) {
        // The entries follow what was really paid, once it is known. Of an advance that a payslip
        // took back, a part may have been noted by hand: they follow the payslip.
        const bool retenu = piece.acompte != PieceVersee::Net && piece.bulletin != DateSansFin;
        due.verse = dejaSorti(owner_, piece);
        if (due.verse.present() && !retenu) {
            const auto [first, second] = due.verse.parBanque();
            due.entier = {due.verse.total(), first, second};
        }
    }
    due.sorti = dejaSorti(owner_, piece, *options_.voie);
    return due;
}

// --- Net pay

std::vector<PaiementDu> PaiementsDus::nets(const F_SAL& salarie)
{
    const DayNumber openMonth = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    bool ofOpenMonth = false;
    std::map<int, std::vector<PieceDue>> byMode;
    for (const Bulletin& bulletin : bulletinsAPayer(salarie)) {
        ofOpenMonth |= !isBefore(bulletin.piece.bulletin, openMonth);
        std::vector<PieceDue>& pieces = byMode[bulletin.mode];
        if (const std::optional<PieceDue> due = netDu(salarie, bulletin))
            pieces.push_back(*due);
    }
    std::vector<PaiementDu> dus;
    for (const auto& [mode, pieces] : byMode) {
        dus.push_back({.salarie = salarie,
                       .mode = mode,
                       .pieces = pieces,
                       .rompuPrecedent = fiche(salarie).FP_RompuBilletage_.Precedent});
        if (dus.back().etat() == PaiementDu::SansNet && !isClosedThisMonth(salarie))
            remarques.push_back({salarie, RemarquePaiement::SansNet});
    }
    if (ofOpenMonth && acomptesEnAttente_.contains(salarie.SA_No_Salarie))
        remarques.push_back({salarie, RemarquePaiement::AcompteNonRetenu});
    return dus;
}

std::vector<PaiementsDus::Bulletin> PaiementsDus::bulletinsAPayer(const F_SAL& salarie)
{
    std::vector<Bulletin> bulletins;
    if (options_.bulletinEnCours && (!options_.accepte || options_.accepte(salarie))) {
        const int mode = fiche(salarie).FP_Salaire_.ModeDePayement;
        const bool chosen = options_.modes.contains(mode);
        if (chosen && salarie.SA_Etat_Paie == EtatPaie::ACloturer)
            bulletins.push_back({.piece = {.salarie = salarie.SA_No_Salarie},
                                 .montants = montantsDe(netOfOpenPayslip(salarie)),
                                 .mode = mode,
                                 .prevuLe = fiche(salarie).FP_Salaire_.DateDePaie});
        else if (chosen && attendSonEdition(salarie))
            remarques.push_back({salarie, RemarquePaiement::NonEdite});
        if (chosen && isClosedThisMonth(salarie) && hasUnpaidClosedPayslip(salarie))
            remarques.push_back({salarie, RemarquePaiement::Cloture});
        else if (salarie.SA_Etat_Paie == EtatPaie::Parti)
            remarques.push_back({salarie, RemarquePaiement::Parti});
    }
    if (options_.historique)
        addClosedPayslips(salarie, bulletins);
    return bulletins;
}

void PaiementsDus::addClosedPayslips(const F_SAL& salarie, std::vector<Bulletin>& bulletins)
{
    const int currentMode = fiche(salarie).FP_Salaire_.ModeDePayement;
    const Periode& periode = options_.periode;
    const DemandeCumul closed{
        .periode = {premierRetardPossible(periode), periode.fin},
        .filtre = [&](const F_SAL&, const F_HAFF& clos) { return sePaieAvec(clos, periode); },
        .sansBulletinEnCours = true};
    for (const F_HAFF& bulletin : paie_.bulletins(salarie, closed)) {
        F_SAL lieu = salarie;
        takeAffectation(lieu, bulletin);
        // The program that made them has paid the others.
        if ((isRepris(bulletin) && !options_.etat) || (options_.accepte && !options_.accepte(lieu)))
            continue;
        const int formerMode = bulletin.HA_ModePaiement;
        const int mode = options_.etat ? formerMode : currentMode;
        const auto montants = [&] { return montantsDe(paie_.paie(salarie, bulletin).cumuls); };
        if (options_.modes.contains(mode))
            bulletins.push_back(
                {.piece = pieceDe(bulletin),
                 .montants = montants(),
                 .mode = mode,
                 .autreMode = mode != formerMode,
                 .etablissement = options_.etat ? bulletin.ET_Etablissement.text() : QString(),
                 .prevuLe = bulletin.HA_DatePaiement});
        else if (options_.voie == Voie::Paiement && options_.modes.contains(formerMode) &&
                 montantArrondi(montants()[0] - dejaSorti(owner_, pieceDe(bulletin)).total()) > 0)
            remarques.push_back({salarie, RemarquePaiement::AutreMoyen});
    }
}

// With this switch, nothing else is read of the payslip.
CumulsPayes PaiementsDus::netOfOpenPayslip(const F_SAL& salarie)
{
    if (!ParametrePresent(u"/PAIEMENTRAPIDE"))
        return paie_.cumuls(salarie, {.selecteur = SelecteurPeriode::Bulletin});
    CumulsPayes net;
    const auto cumuls = owner_.files().add<F_CUMSAL>();
    for (const int numero : cumulsDuNet) {
        SVIDER(cumuls);
        cumuls->SA_No_Salarie = salarie.SA_No_Salarie;
        cumuls->VB_Numero = numero;
        if (found(SCHERCHER(cumuls, 1)))
            net[numero] = cumuls->VB_.ValeurCum_.Intermediaire;
    }
    return net;
}

// Whoever was closed alone for the whole month may get another payslip, but misses none.
bool PaiementsDus::attendSonEdition(const F_SAL& salarie)
{
    const F_RENSSAL& fiche = this->fiche(salarie);
    const bool closedToTheEnd =
        fiche.FP_Salaire_.DateDeCloture == SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    return !salarie.SA_MiseEnSommeil && (salarie.SA_Etat_Paie == EtatPaie::Calcule ||
                                         (!closedToTheEnd && attendSonBulletin(salarie, fiche)));
}

// And this run leaves closed payslips out.
bool PaiementsDus::isClosedThisMonth(const F_SAL& salarie) const
{
    return options_.bulletinEnCours && !options_.historique &&
           salarie.SA_Cloture & IndicateurCloture::MensuelleDue;
}

bool PaiementsDus::hasUnpaidClosedPayslip(const F_SAL& salarie)
{
    const DonneesPartagees donnees = donneesDePaie(owner_);
    return resteARegler(*donnees, salarie.SA_No_Salarie,
                        SocieteCourante->DonnePAI().DonneMoisDePaie(),
                        options_.etat ? SansNote::Du : SansNote::Verse) > 0;
}

// The next payslips take back a net below nothing, but what had gone out of it stays known.
std::optional<PieceDue> PaiementsDus::netDu(const F_SAL& salarie, const Bulletin& bulletin)
{
    MontantsParBanque montants = bulletin.montants;
    shareNet(montants, fiche(salarie));
    const bool owed = montantArrondi(montants[0]) < 0;
    PieceDue due = pieceDue(bulletin.piece, owed ? MontantsParBanque{} : montants);
    const bool known = due.sorti.present() || due.verse.present();
    due.autreMode = bulletin.autreMode && !known;
    due.etablissement = bulletin.etablissement;
    due.prevuLe = bulletin.prevuLe;
    return owed && !known ? std::nullopt : std::optional(due);
}

// --- Advances

std::vector<PaiementDu> PaiementsDus::acomptes(const F_SAL& salarie)
{
    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Acomptes);
    const F_CUM2SAL* stored = CSAL_X_Lire_Cum2_Sal<F_CUM2SAL>(
        Get_PCumulSalarie(owner_), NumeroCumul::PremierAcompte + *options_.acompte);
    if (!stored || !options_.modes.contains(stored->VC_Cumul_.ModeDePaiement))
        return {};
    const Acompte acompte = stored->VC_Cumul_; // what follows reads the cumuls again
    std::vector<PieceDue> pieces = acomptesRepris(salarie.SA_No_Salarie);
    if (const std::optional<PieceDue> due = acompteEnCours(salarie, acompte))
        pieces.push_back(*due);
    std::vector<PaiementDu> dus;
    for (const PieceDue& piece : pieces)
        dus.push_back({.salarie = salarie,
                       .mode = acompte.ModeDePaiement,
                       .pieces = {piece},
                       .banqueDeLAcompte = acompte.BanqueSalarie ? 1 : 0});
    return dus;
}

// The payslip that took it back has emptied it. Its entry settles an account that this payslip
// credits; and the bank may have refused its transfer, which is then made again.
std::vector<PieceDue> PaiementsDus::acomptesRepris(int salarie)
{
    std::vector<PieceDue> repris;
    if (!options_.voie)
        return repris;
    const int rang = *options_.acompte + 1;
    for (const auto& [bulletin, montant] :
         acomptesRetenus(owner_, salarie, rang, options_.periode)) {
        PieceDue due =
            pieceDue({.salarie = salarie, .acompte = rang, .bulletin = bulletin}, {montant, 0, 0});
        due.prevuLe = dejaSorti(owner_, due.piece, Voie::Retenue).date();
        if (options_.voie == Voie::Paiement)
            due.entier = {due.sorti.total(), 0, 0};
        if (options_.voie == Voie::Ecriture || due.sorti.present())
            repris.push_back(due);
    }
    return repris;
}

std::optional<PieceDue> PaiementsDus::acompteEnCours(const F_SAL& salarie, const Acompte& acompte)
{
    if (salarie.SA_Etat_Paie == EtatPaie::HorsPaie || salarie.SA_Etat_Paie == EtatPaie::Parti ||
        salarie.SA_MiseEnSommeil)
        return std::nullopt;
    const bool noted = isOpened(acompte.EtatAcompte);
    const bool byConstant = !noted && acompte.ElementAVerser.isCode();
    const double montant = noted ? acompte.ValeurAVerser.get()
                           : byConstant
                               ? valeurDeLaConstante(salarie, acompte.ElementAVerser.code().text())
                               : acompte.ElementAVerser.value();
    if (montantArrondi(montant) == 0) {
        if (byConstant)
            remarques.push_back({salarie, RemarquePaiement::SansNet});
        return std::nullopt;
    }
    PieceDue due = pieceDue({.salarie = salarie.SA_No_Salarie, .acompte = *options_.acompte + 1},
                            {montant, 0, 0});
    if (noted)
        due.prevuLe = acompte.DateDePaiement;
    if (noted && !options_.voie)
        remarques.push_back({salarie, RemarquePaiement::DejaVerse});
    if (noted && !due.sorti.present() && options_.voie == Voie::Paiement)
        due.sorti.sorties = {{.montant = acompte.ValeurAVerser,
                              .date = acompte.DateDePaiement,
                              .banque = acompte.BanqueSalarie ? 1 : 0}};
    // A constant may have another value since, which nobody asked to pay.
    if (byConstant && due.sorti.present())
        due.entier = {due.sorti.total(), 0, 0};
    return due;
}

double PaiementsDus::valeurDeLaConstante(const F_SAL& salarie, const QString& code)
{
    *owner_.files().add<F_SAL>() = salarie;
    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout); // all that it may name
    ContexteEvaluation contexte(owner_);
    return CALCCST_CalculConstanteParCode(contexte, nullptr, code, 0);
}

} // namespace ravo
