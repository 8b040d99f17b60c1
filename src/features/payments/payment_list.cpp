#include "features/payments/payment_list.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/periods/advances.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int deuxBanques = 2; // _SalChoixPaiement
constexpr std::array cumulsDuNet{Cumul::NetAPayer, Cumul::NetBanque1, Cumul::NetBanque2};

bool isBlankOrZeros(const QString& text)
{
    return text.count(u'0') == text.size();
}

// The account in a French IBAN has a key of its own. That of an IBAN made from it says nothing of a
// mistyped digit.
bool cleDuCompteValide(const QString& iban)
{
    if (!iban.startsWith("FR"))
        return true;
    TRibCFONB rib;
    rib.CodeBanque = iban.mid(4, 5);
    rib.CodeGuichet = iban.mid(9, 5);
    rib.NumeroCompte = iban.mid(14, 11);
    rib.Cle = iban.mid(25);
    return iban.size() == 27 && CleRibValide(rib);
}

CompteBancaire complete(FileOwner& owner, CompteBancaire compte)
{
    TIBANClass iban(compte.rib, compte.cfonb);
    iban.ChargeCodePays(owner);
    iban.DecomposeIBAN();
    compte.iban = iban.DonneIBAN();
    // The record may have kept the RIB of the account before.
    if (iban.DonneFormatIBAN() && !compte.iban.isEmpty())
        iban.PrendIBAN(compte.iban);
    return compte;
}

CompteBancaire compteDuSalarie(FileOwner& owner, const F_RENSSAL& fiche, int banque)
{
    const auto& details = fiche.FP_Banque;
    const bool first = banque == 0;
    return complete(owner,
                    {.rib = fiche.FP_Banque_.Sal_[banque],
                     .cfonb = details._CFONB_[banque],
                     .banque = first ? details._Nom_1 : details._Nom_2,
                     .guichet = first ? details._NomGuichet_1 : details._NomGuichet_2,
                     .titulaire = first ? details._LibelleCompte_1 : details._LibelleCompte_2});
}

double rounded(double montant)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montant);
}

PieceVersee pieceDe(const F_HAFF& bulletin)
{
    return {.salarie = bulletin.SA_No_Salarie,
            .bulletin = bulletin.HA_Date,
            .typeDuBulletin = bulletin.HA_TypeDuBulletin};
}

// In the shares of the two banks, as far as the earlier payments allow it.
std::array<double, 3> restOf(const std::array<double, 3>& entier, const DejaSorti& sorti)
{
    const double total = rounded(entier[0] - sorti.total());
    const bool first = rounded(entier[1]) != 0, second = rounded(entier[2]) != 0;
    if (!first || !second)
        return {total, first ? total : 0, second ? total : 0};
    const double toFirst = std::clamp(rounded(entier[1] - sorti.parBanque[0]), std::min(total, 0.0),
                                      std::max(total, 0.0));
    return {total, toFirst, rounded(total - toFirst)};
}

} // namespace

QString designation(const F_SAL& salarie)
{
    return QString("%1 %2").arg(salarie.SA_Matricule.text().trimmed(), salarie.SA_Nom.text());
}

QString quelquesUns(const QStringList& noms)
{
    constexpr int mostNamed = 12;
    QString line = noms.mid(0, mostNamed).join(", ");
    if (noms.size() > mostNamed)
        line += ' ' + programText(u"LOTETC").arg(noms.size() - mostNamed);
    return line;
}

bool CompteBancaire::ibanValide() const
{
    return iban.size() >= 15 && cleIBAN(iban.left(2), iban.mid(4)) == iban.mid(2, 2) &&
           cleDuCompteValide(iban);
}

bool CompteBancaire::bicValide() const
{
    const qsizetype length = rib.Bic.text().trimmed().size();
    return length == 8 || length == 11;
}

bool CompteBancaire::ribValide() const
{
    const QString banque = cfonb.CodeBanque, guichet = cfonb.CodeGuichet,
                  numero = cfonb.NumeroCompte;
    const QString all = banque + guichet + numero;
    return !isBlankOrZeros(banque) && !isBlankOrZeros(numero) && !guichet.isEmpty() &&
           !all.contains(u' ');
}

std::optional<F_RIB> readCompteEmetteur(FileOwner& owner, const CompteEmetteur& emetteur)
{
    const auto comptes = owner.files().add<F_RIB>();
    SVIDER(comptes);
    PrepareCleRib(comptes, ribEtablissement, emetteur.etablissement, Byte(emetteur.numero));
    return found(SCHERCHER(comptes, 1)) ? std::optional(*comptes) : std::nullopt;
}

CompteBancaire compteDe(FileOwner& owner, const F_RIB& compte)
{
    return complete(owner, {.rib = compte.RI_,
                            .cfonb = compte.RI_CFONB_,
                            .banque = compte.RI_NomBanque,
                            .guichet = compte.RI_NomGuichet,
                            .titulaire = compte.RI_TitulaireCompte});
}

const F_RENSSAL& ListeDesPaiements::recordOf(const F_SAL& salarie)
{
    const auto fiche = owner_.files().add<F_RENSSAL>();
    if (fiche->SA_No_Salarie != salarie.SA_No_Salarie)
        LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Fiche);
    return *fiche;
}

void ListeDesPaiements::add(const F_SAL& salarie)
{
    options_.acompte ? payAdvance(salarie) : payNet(salarie);
}

// --- Net pay

// With this switch, nothing else is read of the payslip.
CumulsPayes ListeDesPaiements::netOfOpenPayslip(const F_SAL& salarie)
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

ListeDesPaiements::Du ListeDesPaiements::duDe(const PieceVersee& piece, Montants montants)
{
    Du du{.piece = piece, .entier = montants, .reste = montants, .sorti = {}};
    if (!options_.voie)
        return du;
    if (*options_.voie == Voie::Ecriture) {
        // The entries follow what was really paid, once it is known. Of an advance that a payslip
        // took back, a part may have been noted by hand: they follow the payslip.
        const bool retenu = piece.acompte != PieceVersee::Net && piece.bulletin != DateSansFin;
        const DejaSorti paye = dejaSorti(owner_, piece);
        du.paye = paye.present;
        if (paye.present && !retenu)
            du.entier = du.reste = {paye.total(), paye.parBanque[0], paye.parBanque[1]};
    }
    du.sorti = dejaSorti(owner_, piece, *options_.voie);
    if (du.sorti.present)
        du.reste = restOf(du.entier, du.sorti);
    return du;
}

void ListeDesPaiements::payNet(const F_SAL& salarie)
{
    const int currentMode = recordOf(salarie).FP_Salaire_.ModeDePayement;
    const auto [openMonth, monthEnd] = SocieteCourante->DonnePAI().DonneMoisDePaie();
    bool ofOpenMonth = false;
    std::map<int, std::vector<Du>> byMode;
    const auto take = [&](int mode, const PieceVersee& piece, const CumulsPayes& cumuls,
                          bool autreMode = false) {
        if (!options_.modes.contains(mode))
            return;
        ofOpenMonth |= !isBefore(piece.bulletin, openMonth);
        Montants montants{};
        for (std::size_t rank = 0; rank < cumulsDuNet.size(); ++rank) {
            if (const auto paid = cumuls.find(cumulsDuNet[rank]); paid != cumuls.end())
                montants[rank] = paid->second;
        }
        // The next payslips take back a net below nothing.
        const bool owed = rounded(montants[0]) < 0;
        Du du = duDe(piece, owed ? Montants{} : montants);
        du.autreMode = autreMode && !du.sorti.present && !du.paye;
        std::vector<Du>& dus = byMode[mode];
        if (!owed || du.sorti.present || du.paye)
            dus.push_back(du);
    };
    const int state =
        options_.bulletinEnCours ? int(salarie.SA_Etat_Paie) : int(EtatPaie::HorsPaie);
    // Whoever was closed alone for the whole month may get another payslip, but misses none.
    const bool closedToTheEnd = recordOf(salarie).FP_Salaire_.DateDeCloture == monthEnd;
    if (state == EtatPaie::ACloturer)
        take(currentMode, {.salarie = salarie.SA_No_Salarie}, netOfOpenPayslip(salarie));
    else if ((state == EtatPaie::Calcule || (options_.bulletinEnCours && !closedToTheEnd &&
                                             attendSonBulletin(salarie, recordOf(salarie)))) &&
             !salarie.SA_MiseEnSommeil && options_.modes.contains(currentMode))
        nonEdites << designation(salarie);
    const bool closed = options_.bulletinEnCours && !options_.historique &&
                        options_.modes.contains(currentMode) &&
                        salarie.SA_Cloture & IndicateurCloture::MensuelleDue;
    if (closed && hasUnpaidClosedPayslip(salarie))
        clotures << designation(salarie);
    else if (state == EtatPaie::Parti)
        partis << designation(salarie);
    if (options_.historique) {
        const DemandeCumul closed{.periode = options_.periode, .sansBulletinEnCours = true};
        for (const F_HAFF& bulletin : paie_.bulletins(salarie, closed)) {
            const int mode =
                options_.modes.size() > 1 ? int(bulletin.HA_ModePaiement) : currentMode;
            if (options_.voie == Voie::Paiement && !options_.modes.contains(mode) &&
                options_.modes.contains(bulletin.HA_ModePaiement) &&
                !dejaSorti(owner_, pieceDe(bulletin)).present &&
                rounded(paie_.paie(salarie, bulletin).cumuls[Cumul::NetAPayer]) > 0)
                autrement << designation(salarie);
            take(mode, pieceDe(bulletin), paie_.paie(salarie, bulletin).cumuls,
                 mode != bulletin.HA_ModePaiement);
        }
    }
    for (const auto& [mode, dus] : byMode) {
        if (!payNets(salarie, mode, dus) && !closed)
            sansNet << designation(salarie);
    }
    if (ofOpenMonth && acomptesEnAttente_.contains(salarie.SA_No_Salarie))
        avecAcompte << designation(salarie);
}

bool ListeDesPaiements::hasUnpaidClosedPayslip(const F_SAL& salarie)
{
    const DemandeCumul ofTheMonth{.periode = SocieteCourante->DonnePAI().DonneMoisDePaie(),
                                  .sansBulletinEnCours = true};
    return std::ranges::any_of(paie_.bulletins(salarie, ofTheMonth), [&](const F_HAFF& bulletin) {
        return !dejaSorti(owner_, pieceDe(bulletin)).present;
    });
}

// False when his payslips come to nothing.
bool ListeDesPaiements::payNets(const F_SAL& salarie, int mode, const std::vector<Du>& dus)
{
    const auto isOut = [](const Du& du) { return du.sorti.present; };
    const bool some = std::ranges::any_of(dus, isOut), all = std::ranges::all_of(dus, isOut);
    // What is left of an earlier payment goes with a payslip, once.
    const double rompu = recordOf(salarie).FP_RompuBilletage_.Precedent;
    const double rest =
        rounded(std::accumulate(dus.begin(), dus.end(), all ? 0 : rompu,
                                [](double sum, const Du& du) { return sum + du.reste[0]; }));
    if (rest > 0)
        std::ranges::move(paymentsOf(salarie, mode, dus, &Du::reste, all ? 0 : rompu),
                          std::back_inserter(paiements));
    else if (some && rest < 0)
        tropPayes << QString("%1 (%2)").arg(designation(salarie), formatAmount(-rest));
    if (some)
        std::ranges::move(paymentsOf(salarie, mode, dus, &Du::entier, rompu),
                          std::back_inserter(dejaSortis));
    return some || rest > 0;
}

// Only a transfer may go to two accounts.
std::vector<Paiement> ListeDesPaiements::paymentsOf(const F_SAL& salarie, int mode,
                                                    const std::vector<Du>& dus,
                                                    Montants Du::*montants, double rompu)
{
    const F_RENSSAL& fiche = recordOf(salarie);
    Montants sums{};
    for (const Du& du : dus)
        std::ranges::transform(sums, du.*montants, sums.begin(), std::plus());
    std::vector<Paiement> payments;
    const auto pay = [&](int rank, int banque, double extra) {
        Paiement& payment =
            payments.emplace_back(paymentTo(salarie, mode, banque, sums[rank] + extra));
        for (const Du& du : dus) {
            if (const double part = rounded((du.*montants)[rank]); part != 0)
                payment.parts.push_back(
                    {du.piece, part, du.sorti.present && montants == &Du::reste, du.autreMode});
            payment.paye |= du.paye;
            payment.dejaSorti += rank == 0 ? du.sorti.total() : du.sorti.parBanque[banque];
            payment.sortiLe = std::max(payment.sortiLe, du.sorti.date);
        }
    };
    const int choice = fiche.FP_Banque._SalChoixPaiement;
    const bool first = rounded(sums[1]) != 0, second = rounded(sums[2]) != 0;
    if (mode == ModePaiement::Virement && first && second) {
        // What is left of an earlier payment goes with the part that was not asked for.
        const int rest = fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 0;
        for (int banque = 0; banque < 2; ++banque)
            pay(banque + 1, banque, banque == rest ? rompu : 0);
        return payments;
    }
    const int banque = first || second        ? int(second)
                       : choice < deuxBanques ? choice
                                              : int(fiche.FP_ChoixPaiementBanque1Ou2);
    pay(0, std::min(banque, 1), rompu);
    return payments;
}

// --- Advances

void ListeDesPaiements::payAdvance(const F_SAL& salarie)
{
    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Acomptes);
    const int numero = NumeroCumul::PremierAcompte + *options_.acompte;
    const F_CUM2SAL* acompte = CSAL_X_Lire_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(owner_), numero);
    if (!acompte || !options_.modes.contains(acompte->VC_Cumul_.ModeDePaiement))
        return;
    const Acompte details = acompte->VC_Cumul_; // what follows reads the cumuls again
    // The payslip that took it back has emptied it, and credits an account that its entry settles.
    if (options_.voie == Voie::Ecriture) {
        for (const auto& [bulletin, montant] : acomptesRetenus(
                 owner_, salarie.SA_No_Salarie, *options_.acompte + 1, options_.periode)) {
            const Du du = duDe({.salarie = salarie.SA_No_Salarie,
                                .acompte = *options_.acompte + 1,
                                .bulletin = bulletin},
                               {montant, 0, 0});
            addAdvance(salarie, details, du, rounded(du.reste[0]));
        }
    }
    if (salarie.SA_Etat_Paie == EtatPaie::HorsPaie || salarie.SA_Etat_Paie == EtatPaie::Parti ||
        salarie.SA_MiseEnSommeil)
        return;
    const bool noted = isOpened(details.EtatAcompte);
    const bool byConstant = !noted && details.ElementAVerser.isCode();
    double montant = noted ? details.ValeurAVerser.get() : details.ElementAVerser.value();
    if (byConstant) {
        *owner_.files().add<F_SAL>() = salarie;
        LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout); // all that it may name
        ContexteEvaluation contexte(owner_);
        montant = CALCCST_CalculConstanteParCode(contexte, nullptr,
                                                 details.ElementAVerser.code().text(), 0);
    }
    if (rounded(montant) == 0) {
        if (byConstant)
            sansNet << designation(salarie);
        return;
    }
    Du du =
        duDe({.salarie = salarie.SA_No_Salarie, .acompte = *options_.acompte + 1}, {montant, 0, 0});
    if (noted && !options_.voie)
        dejaVerses << designation(salarie);
    if (noted && !du.sorti.present && options_.voie == Voie::Paiement) {
        du.sorti = {.parBanque = {details.ValeurAVerser, 0},
                    .date = details.DateDePaiement,
                    .present = true};
        du.reste = restOf(du.entier, du.sorti);
    }
    // A constant may have another value since, which nobody asked to pay.
    addAdvance(salarie, details, du, byConstant && du.sorti.present ? 0 : rounded(du.reste[0]));
}

void ListeDesPaiements::addAdvance(const F_SAL& salarie, const Acompte& details, const Du& du,
                                   double rest)
{
    const auto payment = [&](double amount, bool difference) {
        Paiement paiement =
            paymentTo(salarie, details.ModeDePaiement, details.BanqueSalarie ? 1 : 0, amount);
        paiement.modeDeLaFiche = details.ModeDePaiement;
        paiement.paye = du.paye;
        paiement.parts = {{du.piece, paiement.montant, difference}};
        paiement.dejaSorti = du.sorti.total();
        paiement.sortiLe = du.sorti.date;
        return paiement;
    };
    if (du.sorti.present)
        dejaSortis.push_back(payment(du.entier[0], false));
    if (!du.sorti.present || rest > 0)
        paiements.push_back(payment(rest, du.sorti.present));
    else if (rest < 0 && options_.voie == Voie::Ecriture)
        tropPayes << QString("%1 (%2)").arg(designation(salarie), formatAmount(-rest));
    // Else the payslip takes back all that was paid.
}

// ---

Paiement ListeDesPaiements::paymentTo(const F_SAL& salarie, int mode, int banque, double montant)
{
    const F_RENSSAL& fiche = recordOf(salarie);
    const auto& details = fiche.FP_Banque;
    const CompteEmetteur own{salarie.ET_Etablissement,
                             details._ChoixEtab ? details._Choix_Etab_2 : details._Etablissement_1};
    return {.salarie = salarie,
            .mode = mode,
            .emetteur = options_.compteUnique.value_or(own),
            .banque = banque,
            .compte = compteDuSalarie(owner_, fiche, banque),
            .montant = rounded(montant),
            .modeDeLaFiche = fiche.FP_Salaire_.ModeDePayement};
}

void ListeDesPaiements::sort()
{
    for (std::vector<Paiement>* each : {&paiements, &dejaSortis}) {
        std::ranges::stable_sort(*each, std::less(), [](const Paiement& paiement) {
            const auto& [etablissement, numero] = paiement.emetteur;
            return std::tuple(paiement.mode, etablissement, numero);
        });
    }
}

QStringList ListeDesPaiements::gardeLesVirements(FormatVirement format)
{
    QStringList sansCompte;
    std::erase_if(paiements, [&](const Paiement& paiement) {
        const CompteBancaire& compte = paiement.compte;
        const bool possible =
            paiement.paye ||
            (format == FormatVirement::Sepa ? compte.ibanValide() : compte.ribValide());
        if (paiement.montant > 0 && !possible)
            sansCompte << designation(paiement.salarie);
        return paiement.montant <= 0 || !possible;
    });
    return sansCompte;
}

} // namespace ravo
