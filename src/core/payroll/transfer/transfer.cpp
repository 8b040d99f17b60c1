#include "core/payroll/transfer/transfer.h"

#include "core/database/read_guard.h"
#include "core/database/sql/server/installation.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/transfer/copier.h"
#include "core/payroll/transfer/needed_constants.h"
#include "core/runtime/program.h"
#include "core/session/company_paths.h"
#include "core/session/rights.h"

#include <QFileInfo>

namespace ravo {
namespace {

// Where the base really is, whatever path leads to it.
QString lieuDeLaBase(const TDescripteurBase* base)
{
    const QString path = GSOC_CheminBase(base);
    const auto server = GSOC_ModeSQL(base) ? serverOfCompany(path) : std::nullopt;
    return server
               ? (server->value(ConnectionKey::Server) + u'/' + GSOC_CatalogueBase(base)).toLower()
               : QFileInfo(path).canonicalFilePath();
}

bool isOfKind(const TDescripteurBase& cible, CiblesTransfert cibles)
{
    const bool company = GSOC_TypeBases(&cible) == int(FileType::Company);
    const bool plan = GSOC_TypeBases(&cible) == int(FileType::StandardPlan) ||
                      GSOC_TypeBases(&cible) == int(FileType::UserPlan);
    return cibles == CiblesTransfert::Societes ? company : plan;
}

std::optional<LibelleTransfert> libelleDuRefus(RefusCible refus)
{
    switch (refus) {
    case RefusCible::Aucun:
        return std::nullopt;
    case RefusCible::Fermee:
        return LibelleTransfert::Introuvable;
    case RefusCible::Source:
        return LibelleTransfert::MemeBase;
    case RefusCible::Version:
        return LibelleTransfert::AutreVersion;
    case RefusCible::Illisible:
    case RefusCible::EnReprise:
        return LibelleTransfert::SocieteRefusee;
    case RefusCible::Droit:
        return LibelleTransfert::SansDroit;
    }
    return std::nullopt;
}

// Copies every category in one transaction, which an attempt rolls back.
void copyAll(const TDescripteurBase* source, const TDescripteurBase* cible,
             const DemandeTransfert& demande, const OptionsTransfert& options, bool depuisLePlan,
             ResultatTransfert& resultat)
{
    const ReadGuard reads;
    Transaction transaction(databaseOf(cible));
    Copieur copieur(source, cible, demande, options, depuisLePlan, resultat);
    try {
        for (const CategorieTransfert& categorie : categoriesTransfert()) {
            if (demande.nombre(categorie) > 0)
                copieur.copy(categorie);
        }
        copieur.reportCodesAbsents();
        copieur.reportBulletinsCalcules();
        if (options.vus && !options.essai &&
            !std::ranges::all_of(resultat.remplacements,
                                 [&](const auto& each) { return options.vus->contains(each); }))
            throw CibleRefusee{libelle(LibelleTransfert::AutresValeurs)};
        copieur.exige(!reads.failed() && !transaction.failed() &&
                      (options.essai || transaction.commit()));
        resultat.fait = true;
    } catch (const CibleRefusee& refus) {
        transaction.rollback();
        copieur.erreur(refus.raison);
        resultat.raison = refus.raison;
    }
}

// The company's name; that of its file while nobody has opened it here.
QString nomDeLaSociete(const TDescripteurBase* bases, const QString& chemin)
{
    Class_PSC societe(bases);
    societe.Charge();
    const QString raison = societe.DonneRaison().trimmed();
    return raison.isEmpty() ? lastKnownName(chemin) : raison;
}

void close(ResultatTransfert& resultat)
{
    resultat.lignes.push_back(
        {LigneDeTransfert::Message, libelle(resultat.fait ? LibelleTransfert::CibleTraitee
                                                          : LibelleTransfert::CibleNonTraitee)});
}

bool mayEnter(const TDescripteurBase& cible, const QString& motDePasse)
{
    Class_PSC societe(&cible);
    societe.Charge();
    return accesSociete(societe, motDePasse) == AccesSociete::Permis;
}

} // namespace

RefusCible TRANSFERT_RefusDeLaCible(const TDescripteurBase& cible, CiblesTransfert cibles)
{
    if (!isOfKind(cible, cibles))
        return RefusCible::Fermee;
    if (lieuDeLaBase(&cible) == lieuDeLaBase(nullptr))
        return RefusCible::Source;
    if (needsUpgrade(&cible))
        return RefusCible::Version;
    Class_PSC societe(&cible);
    Class_PAI paie(&cible);
    societe.Charge();
    paie.Charge();
    if (!societe.EnregistrementPresent() || !paie.EnregistrementPresent())
        return RefusCible::Illisible;
    if (societe.DonneNoVersion() != VersionProgramme)
        return RefusCible::Version;
    if (!UFILED_FonctionAutorisee(droitTransfert(cibles), societe.DonneConfidentialite()))
        return RefusCible::Droit;
    return paie->PP_EtatSociete == etatSocieteARefaire ? RefusCible::EnReprise : RefusCible::Aucun;
}

bool TRANSFERT_MemeMonnaie(const TDescripteurBase& cible, const TDescripteurBase* source)
{
    Class_PAI theirs(&cible), ours(source);
    theirs.Charge();
    ours.Charge();
    return theirs->PP_MonnaieTenuePaie.Code == ours->PP_MonnaieTenuePaie.Code;
}

ResultatTransfert TRANSFERT_TraiteCible(const SocieteMarquee& marquee,
                                        const DemandeTransfert& demande,
                                        const OptionsTransfert& options)
{
    ResultatTransfert resultat{.fichier = QFileInfo(marquee.chemin).completeBaseName()};
    ScopedBases cible;
    std::optional<LibelleTransfert> refus;
    const bool ouverte = openBases(&cible, marquee.chemin);
    resultat.societe =
        ouverte ? nomDeLaSociete(&cible, marquee.chemin) : lastKnownName(marquee.chemin);
    resultat.lignes.push_back({LigneDeTransfert::Cible, resultat.societe});
    if (!ouverte) {
        refus = LibelleTransfert::Introuvable;
    } else {
        RefusCible raison = TRANSFERT_RefusDeLaCible(cible, options.cibles);
        if (raison == RefusCible::Aucun && !mayEnter(cible, marquee.motDePasse))
            raison = RefusCible::Droit;
        refus = libelleDuRefus(raison);
        if (raison == RefusCible::Aucun && !TRANSFERT_MemeMonnaie(cible))
            refus = LibelleTransfert::AutreMonnaie;
        else if (raison == RefusCible::Aucun)
            copyAll(nullptr, &cible, avecConstantesUtiles(demande, &cible), options, false,
                    resultat);
    }
    if (refus) {
        resultat.raison = libelle(*refus);
        resultat.lignes.push_back({LigneDeTransfert::Erreur, resultat.raison});
    }
    close(resultat);
    return resultat;
}

ResultatTransfert TRANSFERT_DepuisLePlan(const TDescripteurBase& plan,
                                         const DemandeTransfert& demande, OptionsTransfert options)
{
    ResultatTransfert resultat{.societe = nomDeLaSociete(nullptr, GSOC_CheminBase())};
    resultat.lignes.push_back({LigneDeTransfert::Cible, resultat.societe});
    options.cibles = CiblesTransfert::Plans;
    copyAll(&plan, nullptr, demande, options, true, resultat);
    close(resultat);
    return resultat;
}

} // namespace ravo
