#include "features/payments/payment_list.h"

#include "core/database/steady_reads.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/employees/pay_day.h"
#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"

#include <QRegularExpression>

#include <ranges>
#include <set>

namespace ravo {
namespace {

// Those of one employee.
std::vector<PieceDue> piecesDe(const std::vector<PaiementDu>& dus, int salarie)
{
    std::vector<PieceDue> pieces;
    for (const PaiementDu& du : dus) {
        if (du.salarie.SA_No_Salarie == salarie)
            pieces.insert(pieces.end(), du.pieces.begin(), du.pieces.end());
    }
    return pieces;
}

// The postal code and the number in the street, which nobody writes in two ways. Empty when neither
// is known.
QString foyerDe(const F_RENSSAL& fiche)
{
    static const QRegularExpression numero(R"(\d+)");
    const auto& adresse = fiche.FP_Adr_;
    const QString rue = foldText(adresse.Rue1.text() + ' ' + adresse.Rue2.text()).simplified();
    const QRegularExpressionMatch found = numero.match(rue);
    return (adresse.CodePostal.text() + ' ' + (found.hasMatch() ? found.captured() : rue))
        .trimmed();
}

// Takes what is booked off the first days of that account, whatever day its entry had. Answers what
// none of them had.
double retireDesPremiers(std::map<Depart, double>& departs, const CompteEmetteur& emetteur,
                         double montant)
{
    for (auto& [depart, solde] : departs) {
        if (depart.first != emetteur)
            continue;
        const double part = partDe(montant, solde);
        solde -= part;
        montant = montantArrondi(montant - part);
    }
    return montant;
}

// When nothing says which account paid it.
DayNumber jourDuDepart(const PieceDue& piece, bool entry)
{
    if (piece.verse.present())
        return piece.verse.date();
    return entry ? bankDay(piece.prevuLe) : piece.prevuLe;
}

// Too much that one account gave lowers what another gives now.
void compense(std::vector<Paiement>& payments)
{
    Paiement& most = payments.front();
    while (payments.back().montant <= 0 && payments.size() > 1) {
        most.montant += payments.back().montant;
        std::ranges::move(payments.back().parts, std::back_inserter(most.parts));
        payments.pop_back();
    }
}

} // namespace

double totalDe(std::span<const Paiement> paiements)
{
    return sansBruit(std::accumulate(
        paiements.begin(), paiements.end(), 0.0,
        [](double sum, const Paiement& paiement) { return sum + paiement.montant; }));
}

std::vector<std::span<const Paiement>> parEmetteur(std::span<const Paiement> paiements)
{
    std::vector<std::span<const Paiement>> groupes;
    while (!paiements.empty()) {
        const auto last = std::ranges::find_if(paiements, [&](const Paiement& paiement) {
            return paiement.emetteur != paiements.front().emetteur;
        });
        groupes.push_back(paiements.first(std::size_t(last - paiements.begin())));
        paiements = paiements.subspan(groupes.back().size());
    }
    return groupes;
}

bool noteLesSorties(std::span<const Paiement> paiements, Voie voie)
{
    FileOwner apart;
    Transaction transaction;
    for (const Paiement& paiement : paiements) {
        if (!oublieSorties(apart, paiement.remplace))
            return false;
    }
    for (const Paiement& paiement : paiements) {
        for (const PartDePaiement& part : paiement.parts) {
            if (!noteSortie(apart, part.piece, voie,
                            {.montant = part.montant,
                             .date = paiement.sortiLe,
                             .banque = paiement.banque,
                             .emetteur = paiement.emetteur}))
                return false;
        }
    }
    return transaction.commit();
}

void ListeDesPaiements::add(const F_SAL& salarie)
{
    for (PaiementDu& du : dus_.de(salarie)) {
        nameSorties(du);
        pay(du);
        examines_.push_back(std::move(du));
    }
}

void ListeDesPaiements::nameSorties(const PaiementDu& du)
{
    std::map<std::pair<CompteEmetteur, int>, Paiement> sorties;
    for (const PieceDue& piece : du.pieces) {
        for (const Sortie& sortie : piece.sorti.sorties) {
            const CompteEmetteur emetteur = emetteurDe(du.salarie, sortie);
            Paiement& paiement = sorties[{emetteur, sortie.banque}];
            paiement.salarie = du.salarie;
            paiement.mode = du.mode;
            paiement.emetteur = emetteur;
            paiement.banque = sortie.banque;
            paiement.montant = montantArrondi(paiement.montant + sortie.montant);
            paiement.sortiLe = std::max(paiement.sortiLe, sortie.date);
        }
    }
    std::ranges::move(std::views::values(sorties), std::back_inserter(dejaSortis));
}

void ListeDesPaiements::pay(const PaiementDu& du)
{
    const PaiementDu::Etat etat = du.etat();
    // An advance is taken back as it was paid.
    if (etat == PaiementDu::TropPaye && (!du.banqueDeLAcompte || options_.voie == Voie::Ecriture))
        dus_.remarques.push_back({du.salarie, tropPaye(), -du.reste()});
    if (etat != PaiementDu::APayer)
        return;
    if (du.banqueDeLAcompte)
        payTo(du, 0, *du.banqueDeLAcompte, 0);
    else
        payNet(du);
}

RemarquePaiement::Motif ListeDesPaiements::tropPaye() const
{
    return options_.voie == Voie::Ecriture ? RemarquePaiement::TropComptabilise
                                           : RemarquePaiement::TropPaye;
}

// Only a transfer may go to two accounts.
void ListeDesPaiements::payNet(const PaiementDu& du)
{
    const bool first = du.resteDe(1) != 0, second = du.resteDe(2) != 0;
    const F_RENSSAL& fiche = dus_.fiche(du.salarie);
    if (du.mode == ModePaiement::Virement && first && second) {
        // What is left of an earlier payment goes with the part that was not asked for.
        const int other = fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 0;
        for (int banque = 0; banque < 2; ++banque)
            payTo(du, banque + 1, banque, banque == other ? du.rompu() : 0);
        return;
    }
    const int choice = fiche.FP_Banque._SalChoixPaiement;
    const int banque = first || second        ? int(second)
                       : choice < deuxBanques ? choice
                                              : int(fiche.FP_ChoixPaiementBanque1Ou2);
    payTo(du, 0, std::min(banque, 1), du.rompu());
}

// `rank` says which of the amounts: all, or the part of that bank.
void ListeDesPaiements::payTo(const PaiementDu& du, int rank, int banque, double rompu)
{
    std::vector<Paiement> payments = byDepart(du, rank, banque);
    if (payments.empty())
        payments.push_back(paymentTo(du, banque, ownEmetteur(du.salarie)));
    std::ranges::sort(payments, std::greater(), &Paiement::montant);
    payments.front().montant += rompu;
    compense(payments);
    prendLaPlace(du, rank, payments);
    std::ranges::stable_sort(payments, std::less(), [](const Paiement& payment) {
        return payment.sortiLe != 0 ? payment.sortiLe : payment.prevuLe;
    });
    for (Paiement& payment : payments) {
        payment.montant = montantArrondi(payment.montant);
        if (payment.montant != 0)
            paiements.push_back(std::move(payment));
    }
}

std::vector<Paiement> ListeDesPaiements::byDepart(const PaiementDu& du, int rank, int banque)
{
    std::vector<Paiement> payments;
    std::map<Depart, std::size_t> ranks;
    for (const PieceDue& piece : du.pieces) {
        const double part = montantArrondi(piece.reste()[rank]);
        for (const auto& [depart, montant] : departsDe(du, piece, part, rank, banque)) {
            const auto& [emetteur, jour] = depart;
            const auto [known, first] = ranks.try_emplace(depart, payments.size());
            if (first)
                payments.push_back(paymentTo(du, banque, emetteur));
            Paiement& payment = payments[known->second];
            payment.montant += montant;
            payment.paye |= piece.verse.present();
            if (options_.voie == Voie::Ecriture || piece.verse.present())
                payment.sortiLe = std::max(payment.sortiLe, jour);
            payment.prevuLe = std::max(payment.prevuLe, piece.prevuLe);
            payment.parts.push_back({piece.piece, montant, piece.doute()});
        }
    }
    return payments;
}

// What is made again replaces the payment of the same account, or else the first of these.
void ListeDesPaiements::prendLaPlace(const PaiementDu& du, int rank,
                                     std::vector<Paiement>& payments)
{
    for (const PieceDue& piece : du.pieces) {
        for (const Sortie& refaite : piece.refaites) {
            if (rank != 0 && refaite.banque != payments.front().banque)
                continue;
            const auto same =
                std::ranges::find(payments, emetteurDe(du.salarie, refaite), &Paiement::emetteur);
            (same != payments.end() ? *same : payments.front()).remplace.push_back(refaite);
        }
    }
}

// What went out is paid again by the same account, unless another one was chosen for everybody, and
// booked with it, on the day when it left.
std::map<Depart, double> ListeDesPaiements::departsDe(const PaiementDu& du, const PieceDue& piece,
                                                      double montant, int rank, int banque)
{
    const bool entry = options_.voie == Voie::Ecriture;
    const bool parJour = entry || options_.etat;
    std::map<Depart, double> aDonner;
    const auto forEachDepart = [&](const std::vector<Sortie>& sorties, const auto& act) {
        for (const Sortie& sortie : sorties) {
            if (rank == 0 || sortie.banque == banque)
                act(Depart{emetteurDe(du.salarie, sortie), parJour ? sortie.date : 0},
                    sortie.montant);
        }
    };
    const auto add = [&](const Depart& depart, double part) { aDonner[depart] += part; };
    const bool asPaid = options_.etat && !options_.compteUnique;
    if (entry || asPaid) {
        forEachDepart(piece.verse.sorties, add);
        forEachDepart(piece.acquis().sorties, [&](const Depart& depart, double part) {
            add(depart, -retireDesPremiers(aDonner, depart.first, part));
        });
    } else if (!options_.compteUnique) {
        forEachDepart(piece.refaites, add);
    }
    const double total =
        std::accumulate(aDonner.begin(), aDonner.end(), 0.0,
                        [](double sum, const auto& depart) { return sum + depart.second; });
    const bool isAll = montantArrondi(total) == montant;
    std::map<Depart, double> parts;
    for (const auto& [depart, solde] : aDonner) {
        const double part = isAll ? montantArrondi(solde) : partDe(montant, solde);
        if (part != 0) {
            parts[depart] = part;
            montant = montantArrondi(montant - part);
        }
    }
    if (montant != 0)
        parts[parts.empty() ? Depart{ownEmetteur(du.salarie, piece.etablissement),
                                     parJour ? jourDuDepart(piece, entry) : 0}
                            : parts.rbegin()->first] += montant;
    return parts;
}

CompteEmetteur ListeDesPaiements::emetteurDe(const F_SAL& salarie, const Sortie& sortie)
{
    return sortie.emetteur.isKnown() ? sortie.emetteur : ownEmetteur(salarie);
}

CompteEmetteur ListeDesPaiements::ownEmetteur(const F_SAL& salarie, const QString& etablissement)
{
    if (options_.compteUnique)
        return *options_.compteUnique;
    const auto& details = dus_.fiche(salarie).FP_Banque;
    const int numero = details._ChoixEtab ? details._Choix_Etab_2 : details._Etablissement_1;
    const QString present = salarie.ET_Etablissement;
    if (etablissement.isEmpty() || etablissement == present)
        return {present, numero};
    const CompteEmetteur former{etablissement, numero};
    return readCompteEmetteur(owner_, former) ? former : CompteEmetteur{etablissement, 1};
}

Paiement ListeDesPaiements::paymentTo(const PaiementDu& du, int banque,
                                      const CompteEmetteur& emetteur)
{
    const F_RENSSAL& fiche = dus_.fiche(du.salarie);
    return {.salarie = du.salarie,
            .mode = du.mode,
            .emetteur = emetteur,
            .banque = banque,
            .compte = compteDuSalarie(owner_, fiche, banque),
            .modeDeLaFiche = du.banqueDeLAcompte ? du.mode : int(fiche.FP_Salaire_.ModeDePayement)};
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

void ListeDesPaiements::gardeLesVirements(FormatVirement format)
{
    const bool sepa = format == FormatVirement::Sepa;
    std::erase_if(paiements, [&](const Paiement& paiement) {
        if (paiement.montant <= 0)
            return true;
        const CompteBancaire& compte = paiement.compte;
        const bool possible = paiement.paye || (sepa ? compte.ibanValide() : compte.ribValide());
        if (!possible)
            dus_.remarques.push_back({paiement.salarie, RemarquePaiement::SansCompte});
        else if (sepa && compte.bicManque())
            dus_.remarques.push_back({paiement.salarie, RemarquePaiement::SansBic});
        return !possible;
    });
}

std::vector<std::vector<Paiement>> ListeDesPaiements::comptesPartages()
{
    std::map<QString, std::vector<Paiement>> comptes;
    for (const Paiement& paiement : paiements) {
        std::vector<Paiement>& compte = comptes[paiement.compte.iban];
        const auto isHis = [&](const Paiement& autre) {
            return autre.salarie.SA_No_Salarie == paiement.salarie.SA_No_Salarie;
        };
        if (!paiement.compte.iban.isEmpty() && std::ranges::none_of(compte, isHis))
            compte.push_back(paiement);
    }
    std::vector<std::vector<Paiement>> partages;
    for (std::vector<Paiement>& compte : comptes | std::views::values) {
        if (compte.size() < 2)
            continue;
        std::set<QString> foyers;
        for (const Paiement& paiement : compte)
            foyers.insert(foyerDe(dus_.fiche(paiement.salarie)));
        if (foyers.size() > 1 || foyers.contains(QString()))
            partages.push_back(std::move(compte));
    }
    return partages;
}

bool ListeDesPaiements::noteCompensations()
{
    Transaction transaction;
    for (PaiementDu& du : examines_) {
        if (du.resteDe(0) > 0)
            continue; // their payment says it
        for (PieceDue& de : du.pieces) {
            for (PieceDue& vers : du.pieces) {
                if (montantArrondi(de.reste()[0]) >= 0 || montantArrondi(vers.reste()[0]) <= 0)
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
    std::set<int> refaits;
    for (PaiementDu& du : examines_) {
        for (PieceDue& piece : du.pieces) {
            std::ranges::copy_if(
                piece.sorti.sorties, std::back_inserter(piece.refaites), [&](const Sortie& sortie) {
                    return std::ranges::count(emetteurs, emetteurDe(du.salarie, sortie)) > 0;
                });
            if (!piece.refaites.empty())
                refaits.insert(du.salarie.SA_No_Salarie);
        }
    }
    const auto isRefait = [&](const auto& each) {
        return refaits.contains(each.salarie.SA_No_Salarie);
    };
    std::erase_if(paiements, isRefait);
    std::erase_if(dus_.remarques, [&](const RemarquePaiement& remarque) {
        return remarque.motif == tropPaye() && isRefait(remarque);
    });
    std::ranges::for_each(examines_ | std::views::filter(isRefait),
                          [this](const PaiementDu& du) { pay(du); });
    sort();
}

void ListeDesPaiements::relisLesSorties(std::span<const Paiement> notes)
{
    std::set<int> salaries;
    for (const Paiement& paiement : notes)
        salaries.insert(paiement.salarie.SA_No_Salarie);
    for (PaiementDu& du : examines_) {
        for (PieceDue& piece : du.pieces) {
            if (salaries.contains(piece.piece.salarie))
                piece.sorti = dejaSorti(owner_, piece.piece, *options_.voie);
        }
    }
}

RemarquesPaiement ListeDesPaiements::changesDepuis(std::span<const Paiement> lus) const
{
    SteadyReads::renew();
    FileOwner apart;
    PaiementsDus maintenant(apart, options_);
    const auto salaries = apart.files().add<F_SAL>();
    std::map<int, std::vector<PaiementDu>> relus;
    std::set<int> changes;
    RemarquesPaiement remarques;
    for (const Paiement& lu : lus) {
        const int salarie = lu.salarie.SA_No_Salarie;
        const auto [relu, first] = relus.try_emplace(salarie);
        if (first && found(ChercheSalarie(salaries, lu.salarie.SA_Matricule)))
            relu->second = maintenant.de(F_SAL(*salaries));
        const CompteBancaire compte =
            compteDuSalarie(apart, maintenant.fiche(lu.salarie), lu.banque);
        const bool same =
            lu.compte.memeCompte(compte) &&
            std::ranges::equal(piecesDe(examines_, salarie), piecesDe(relu->second, salarie),
                               &PieceDue::memeLecture);
        if (!same && changes.insert(salarie).second)
            remarques.push_back({lu.salarie, RemarquePaiement::Change});
    }
    return remarques;
}

bool ListeDesPaiements::concerneQuelquun() const
{
    return !paiements.empty() || !dejaSortis.empty() ||
           std::ranges::any_of(dus_.remarques, [](const RemarquePaiement& remarque) {
               return remarque.motif == RemarquePaiement::NonEdite ||
                      remarque.motif == RemarquePaiement::Cloture;
           });
}

RemarquesPaiement ListeDesPaiements::prends(RemarquePaiement::Motif motif)
{
    const auto prises = std::ranges::stable_partition(
        dus_.remarques, [=](const RemarquePaiement& remarque) { return remarque.motif != motif; });
    const RemarquesPaiement salaries(prises.begin(), prises.end());
    dus_.remarques.erase(prises.begin(), prises.end());
    return salaries;
}

} // namespace ravo
