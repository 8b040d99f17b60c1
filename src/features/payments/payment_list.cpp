#include "features/payments/payment_list.h"

#include "core/database/steady_reads.h"
#include "core/database/transaction.h"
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

// As much of `voulu` as `total` has, whatever their sign.
double within(double total, double voulu)
{
    return std::clamp(rounded(voulu), std::min(total, 0.0), std::max(total, 0.0));
}

// In the shares of the two banks, as far as the earlier payments allow it.
std::array<double, 3> restOf(const std::array<double, 3>& entier, const DejaSorti& sorti)
{
    const double total = rounded(entier[0] - sorti.total());
    const bool first = rounded(entier[1]) != 0, second = rounded(entier[2]) != 0;
    if (!first || !second)
        return {total, first ? total : 0, second ? total : 0};
    const double toFirst = within(total, entier[1] - sorti.parBanque()[0]);
    return {total, toFirst, rounded(total - toFirst)};
}

// A closed net may have been corrected alone. The account that gets a part of its own keeps it, as
// far as the net goes, and the other one has the rest.
void shareNet(std::array<double, 3>& montants, const F_RENSSAL& fiche)
{
    const bool first = rounded(montants[1]) != 0, second = rounded(montants[2]) != 0;
    if ((!first && !second) || rounded(montants[1] + montants[2] - montants[0]) == 0)
        return;
    const bool both = (first && second) || fiche.FP_Banque._SalChoixPaiement == deuxBanques;
    const int served = both ? (fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 2) : (first ? 2 : 1);
    montants[served] = within(montants[0], montants[served]);
    montants[3 - served] = rounded(montants[0] - montants[served]);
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

bool CompteBancaire::memeCompte(const CompteBancaire& other) const
{
    const auto numeros = [](const CompteBancaire& compte) {
        return QStringList{compte.iban, compte.rib.Bic, compte.cfonb.CodeBanque,
                           compte.cfonb.CodeGuichet, compte.cfonb.NumeroCompte};
    };
    return numeros(*this) == numeros(other);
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
    Du du{.piece = piece, .entier = montants, .sorti = {}};
    if (!options_.voie)
        return du;
    if (*options_.voie == Voie::Ecriture) {
        // The entries follow what was really paid, once it is known. Of an advance that a payslip
        // took back, a part may have been noted by hand: they follow the payslip.
        const bool retenu = piece.acompte != PieceVersee::Net && piece.bulletin != DateSansFin;
        du.verse = dejaSorti(owner_, piece);
        if (du.verse.present() && !retenu) {
            const auto [first, second] = du.verse.parBanque();
            du.entier = {du.verse.total(), first, second};
        }
    }
    du.sorti = dejaSorti(owner_, piece, *options_.voie);
    return du;
}

// Without what is to go out again.
DejaSorti ListeDesPaiements::Du::acquis() const
{
    DejaSorti acquis = sorti;
    std::erase_if(acquis.sorties, [this](const Sortie& sortie) {
        return std::ranges::find(refaites, sortie) != refaites.end();
    });
    return acquis;
}

ListeDesPaiements::Montants ListeDesPaiements::Du::reste() const
{
    const DejaSorti acquis = this->acquis();
    return acquis.present() ? restOf(entier, acquis) : entier;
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
        shareNet(montants, recordOf(salarie));
        // The next payslips take back a net below nothing.
        const bool owed = rounded(montants[0]) < 0;
        Du du = duDe(piece, owed ? Montants{} : montants);
        const bool known = du.sorti.present() || du.verse.present();
        du.autreMode = autreMode && !known;
        std::vector<Du>& dus = byMode[mode];
        if (!owed || known)
            dus.push_back(std::move(du));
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
                !dejaSorti(owner_, pieceDe(bulletin)).present() &&
                rounded(paie_.paie(salarie, bulletin).cumuls[Cumul::NetAPayer]) > 0)
                autrement << designation(salarie);
            take(mode, pieceDe(bulletin), paie_.paie(salarie, bulletin).cumuls,
                 mode != bulletin.HA_ModePaiement);
        }
    }
    for (auto& [mode, dus] : byMode) {
        if (!add({.salarie = salarie, .mode = mode, .dus = std::move(dus)}) && !closed)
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
        return !dejaSorti(owner_, pieceDe(bulletin)).present();
    });
}

bool ListeDesPaiements::add(Dossier dossier)
{
    nameSorties(dossier);
    const bool paid = pay(dossier);
    dossiers_.push_back(std::move(dossier));
    return paid;
}

void ListeDesPaiements::nameSorties(const Dossier& dossier)
{
    std::map<std::pair<CompteEmetteur, int>, Paiement> sorties;
    for (const Du& du : dossier.dus) {
        for (const Sortie& sortie : du.sorti.sorties) {
            const CompteEmetteur emetteur = emetteurDe(dossier.salarie, sortie);
            Paiement& paiement = sorties[{emetteur, sortie.banque}];
            paiement.salarie = dossier.salarie;
            paiement.mode = dossier.mode;
            paiement.emetteur = emetteur;
            paiement.banque = sortie.banque;
            paiement.montant = rounded(paiement.montant + sortie.montant);
            paiement.sortiLe = std::max(paiement.sortiLe, sortie.date);
        }
    }
    std::ranges::move(std::views::values(sorties), std::back_inserter(dejaSortis));
}

// What his payslips have left together. Only a transfer may go to two accounts.
bool ListeDesPaiements::pay(const Dossier& dossier)
{
    const auto isOut = [](const Du& du) { return du.acquis().present(); };
    const bool some = std::ranges::any_of(dossier.dus, isOut);
    const F_RENSSAL& fiche = recordOf(dossier.salarie);
    // What is left of an earlier payment goes with a payslip, once.
    const double rompu = dossier.banqueDeLAcompte || std::ranges::all_of(dossier.dus, isOut)
                             ? 0
                             : fiche.FP_RompuBilletage_.Precedent.get();
    Montants sums{};
    for (const Du& du : dossier.dus)
        std::ranges::transform(sums, du.reste(), sums.begin(), std::plus());
    const double rest = rounded(sums[0] + rompu);
    // An advance is taken back as it was paid.
    if (some && rest < 0 && (!dossier.banqueDeLAcompte || options_.voie == Voie::Ecriture))
        tropPayes << QString("%1 (%2)").arg(designation(dossier.salarie), formatAmount(-rest));
    if (rest == 0 || (rest < 0 && (some || !dossier.banqueDeLAcompte)))
        return some;

    const bool first = rounded(sums[1]) != 0, second = rounded(sums[2]) != 0;
    if (dossier.banqueDeLAcompte) {
        payTo(dossier, 0, *dossier.banqueDeLAcompte, 0);
    } else if (dossier.mode == ModePaiement::Virement && first && second) {
        // What is left of an earlier payment goes with the part that was not asked for.
        const int other = fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 0;
        for (int banque = 0; banque < 2; ++banque)
            payTo(dossier, banque + 1, banque, banque == other ? rompu : 0);
    } else {
        const int choice = fiche.FP_Banque._SalChoixPaiement;
        const int banque = first || second        ? int(second)
                           : choice < deuxBanques ? choice
                                                  : int(fiche.FP_ChoixPaiementBanque1Ou2);
        payTo(dossier, 0, std::min(banque, 1), rompu);
    }
    return true;
}

// Puts the amounts of that rank together, by the account that gives them.
void ListeDesPaiements::payTo(const Dossier& dossier, int rank, int banque, double rompu)
{
    std::vector<Paiement> payments;
    const auto by = [&](const CompteEmetteur& emetteur) -> Paiement& {
        const auto known = std::ranges::find(payments, emetteur, &Paiement::emetteur);
        return known != payments.end()
                   ? *known
                   : payments.emplace_back(paymentTo(dossier, banque, emetteur));
    };
    for (const Du& du : dossier.dus) {
        const double part = rounded(du.reste()[rank]);
        for (const auto& [emetteur, montant] : emetteursDe(dossier, du, part, rank, banque)) {
            Paiement& payment = by(emetteur);
            payment.montant += montant;
            payment.paye |= du.verse.present();
            payment.parts.push_back(
                {du.piece, montant, du.acquis().present() && du.refaites.empty(), du.autreMode});
        }
    }
    if (payments.empty())
        by(ownEmetteur(dossier.salarie));
    // Too much that one account gave lowers what another gives now.
    std::ranges::sort(payments, std::greater(), &Paiement::montant);
    Paiement& most = payments.front();
    most.montant += rompu;
    while (payments.back().montant <= 0 && payments.size() > 1) {
        most.montant += payments.back().montant;
        std::ranges::move(payments.back().parts, std::back_inserter(most.parts));
        payments.pop_back();
    }
    for (const Du& du : dossier.dus) {
        for (const Sortie& refaite : du.refaites) {
            if (rank != 0 && refaite.banque != banque)
                continue;
            const auto same = std::ranges::find(payments, emetteurDe(dossier.salarie, refaite),
                                                &Paiement::emetteur);
            (same != payments.end() ? *same : most).remplace.push_back(refaite);
        }
    }
    for (Paiement& payment : payments) {
        payment.montant = rounded(payment.montant);
        if (payment.montant != 0)
            paiements.push_back(std::move(payment));
    }
}

// What went out is paid again by the same account, unless another one was chosen for everybody, and
// booked with it.
std::map<CompteEmetteur, double> ListeDesPaiements::emetteursDe(const Dossier& dossier,
                                                                const Du& du, double montant,
                                                                int rank, int banque)
{
    std::map<CompteEmetteur, double> aDonner;
    const auto count = [&](const std::vector<Sortie>& sorties, int signe) {
        for (const Sortie& sortie : sorties) {
            if (rank == 0 || sortie.banque == banque)
                aDonner[emetteurDe(dossier.salarie, sortie)] += signe * sortie.montant;
        }
    };
    if (options_.voie == Voie::Ecriture) {
        count(du.verse.sorties, 1);
        count(du.acquis().sorties, -1);
    } else if (!options_.compteUnique) {
        count(du.refaites, 1);
    }
    std::map<CompteEmetteur, double> parts;
    for (const auto& [emetteur, solde] : aDonner) {
        if (const double part = within(montant, solde); part != 0) {
            parts[emetteur] = part;
            montant = rounded(montant - part);
        }
    }
    if (montant != 0)
        parts[parts.empty() ? ownEmetteur(dossier.salarie) : parts.rbegin()->first] += montant;
    return parts;
}

CompteEmetteur ListeDesPaiements::emetteurDe(const F_SAL& salarie, const Sortie& sortie)
{
    return sortie.emetteur.isKnown() ? sortie.emetteur : ownEmetteur(salarie);
}

CompteEmetteur ListeDesPaiements::ownEmetteur(const F_SAL& salarie)
{
    if (options_.compteUnique)
        return *options_.compteUnique;
    const auto& details = recordOf(salarie).FP_Banque;
    return {salarie.ET_Etablissement,
            details._ChoixEtab ? details._Choix_Etab_2 : details._Etablissement_1};
}

bool ListeDesPaiements::noteCompensations()
{
    Transaction transaction;
    for (Dossier& dossier : dossiers_) {
        const double rest =
            std::accumulate(dossier.dus.begin(), dossier.dus.end(), 0.0,
                            [](double sum, const Du& du) { return sum + du.reste()[0]; });
        if (rounded(rest) > 0)
            continue; // their payment says it
        for (Du& de : dossier.dus) {
            for (Du& vers : dossier.dus) {
                if (rounded(de.reste()[0]) >= 0 || rounded(vers.reste()[0]) <= 0)
                    continue;
                if (!reporteExcedent(owner_, {de.piece, de.entier[0]},
                                     {vers.piece, vers.entier[0]}))
                    return false;
                de.sorti = dejaSorti(owner_, de.piece);
                vers.sorti = dejaSorti(owner_, vers.piece);
            }
        }
    }
    return transaction.commit();
}

void ListeDesPaiements::refais(const std::vector<CompteEmetteur>& emetteurs)
{
    for (Dossier& dossier : dossiers_) {
        bool again = false;
        for (Du& du : dossier.dus) {
            std::ranges::copy_if(
                du.sorti.sorties, std::back_inserter(du.refaites), [&](const Sortie& sortie) {
                    return std::ranges::count(emetteurs, emetteurDe(dossier.salarie, sortie)) > 0;
                });
            again |= !du.refaites.empty();
        }
        if (!again)
            continue;
        std::erase_if(paiements, [&](const Paiement& paiement) {
            return std::ranges::any_of(paiement.parts, [&](const PartDePaiement& part) {
                return std::ranges::find(dossier.dus, part.piece, &Du::piece) != dossier.dus.end();
            });
        });
        tropPayes.removeIf([name = designation(dossier.salarie) + " ("](const QString& each) {
            return each.startsWith(name);
        });
        pay(dossier);
    }
    sort();
}

void ListeDesPaiements::relisLesSorties(std::span<const Paiement> notes)
{
    std::set<int> salaries;
    for (const Paiement& paiement : notes)
        salaries.insert(paiement.salarie.SA_No_Salarie);
    for (Dossier& dossier : dossiers_) {
        for (Du& du : dossier.dus) {
            if (salaries.contains(du.piece.salarie))
                du.sorti = dejaSorti(owner_, du.piece, *options_.voie);
        }
    }
}

QStringList ListeDesPaiements::changesDepuis(std::span<const Paiement> lus) const
{
    SteadyReads::renew();
    ListeDesPaiements maintenant(options_);
    const auto salaries = maintenant.owner_.files().add<F_SAL>();
    const auto dossiersDe = [](const ListeDesPaiements& liste, int salarie) {
        std::vector<Du> dus;
        for (const Dossier& dossier : liste.dossiers_) {
            if (dossier.salarie.SA_No_Salarie == salarie)
                dus.insert(dus.end(), dossier.dus.begin(), dossier.dus.end());
        }
        return dus;
    };
    QStringList changes;
    std::set<int> relus;
    for (const Paiement& lu : lus) {
        const int salarie = lu.salarie.SA_No_Salarie;
        if (relus.insert(salarie).second &&
            found(ChercheSalarie(salaries, lu.salarie.SA_Matricule)))
            maintenant.add(F_SAL(*salaries));
        if (!std::ranges::equal(dossiersDe(*this, salarie), dossiersDe(maintenant, salarie),
                                [](const Du& avant, const Du& apres) {
                                    return avant.piece == apres.piece &&
                                           avant.entier == apres.entier &&
                                           avant.sorti == apres.sorti && avant.verse == apres.verse;
                                }) ||
            !lu.compte.memeCompte(
                compteDuSalarie(maintenant.owner_, maintenant.recordOf(lu.salarie), lu.banque)))
            changes << designation(lu.salarie);
    }
    changes.removeDuplicates();
    return changes;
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
    const int rang = *options_.acompte + 1;
    // The payslip that took it back has emptied it. Its entry settles an account that this payslip
    // credits; and the bank may have refused its transfer, which is then made again.
    for (const auto& [bulletin, montant] :
         options_.voie ? acomptesRetenus(owner_, salarie.SA_No_Salarie, rang, options_.periode)
                       : std::map<DayNumber, double>()) {
        Du du = duDe({.salarie = salarie.SA_No_Salarie, .acompte = rang, .bulletin = bulletin},
                     {montant, 0, 0});
        if (options_.voie == Voie::Paiement)
            du.entier = {du.sorti.total(), 0, 0};
        if (options_.voie == Voie::Ecriture || du.sorti.present())
            addAdvance(salarie, details, std::move(du));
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
    Du du = duDe({.salarie = salarie.SA_No_Salarie, .acompte = rang}, {montant, 0, 0});
    if (noted && !options_.voie)
        dejaVerses << designation(salarie);
    if (noted && !du.sorti.present() && options_.voie == Voie::Paiement)
        du.sorti.sorties = {{.montant = details.ValeurAVerser,
                             .date = details.DateDePaiement,
                             .banque = details.BanqueSalarie ? 1 : 0}};
    // A constant may have another value since, which nobody asked to pay.
    if (byConstant && du.sorti.present())
        du.entier = {du.sorti.total(), 0, 0};
    addAdvance(salarie, details, std::move(du));
}

void ListeDesPaiements::addAdvance(const F_SAL& salarie, const Acompte& details, Du du)
{
    add({.salarie = salarie,
         .mode = details.ModeDePaiement,
         .dus = {std::move(du)},
         .banqueDeLAcompte = details.BanqueSalarie ? 1 : 0});
}

// ---

Paiement ListeDesPaiements::paymentTo(const Dossier& dossier, int banque,
                                      const CompteEmetteur& emetteur)
{
    const F_RENSSAL& fiche = recordOf(dossier.salarie);
    return {.salarie = dossier.salarie,
            .mode = dossier.mode,
            .emetteur = emetteur,
            .banque = banque,
            .compte = compteDuSalarie(owner_, fiche, banque),
            .modeDeLaFiche =
                dossier.banqueDeLAcompte ? dossier.mode : int(fiche.FP_Salaire_.ModeDePayement)};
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
