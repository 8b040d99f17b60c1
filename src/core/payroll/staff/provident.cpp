#include "core/payroll/staff/provident.h"
#include "core/datamodel/helpers/modification_stamp.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/ducs_keys.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

constexpr Byte motifChangement = 1;

// Calls `visit` on each record from the key in the buffer on, while they are that employee's.
// `visit` may delete it.
template <class R>
bool forEachOfEmployee(const File<R>& file, const std::function<bool()>& visit)
{
    const ShortString<10> matricule = file->SA_Matricule;
    std::vector<RecordNumber> numbers;
    Status status = SCHERCHER(file, 1);
    for (; hasRecord(status) && file->SA_Matricule == matricule; status = SAVANCER(file, 1))
        numbers.push_back(file.recordNumber());
    return status != Status::Failed && std::ranges::all_of(numbers, [&](RecordNumber number) {
               return readAt(file, number) && visit();
           });
}

bool findCopy(const File<F_PREVOYANCESALARIE>& copies, const F_RENSSAL& fiche, const QString& code)
{
    PrepareClePrevoyanceSalarie(copies, fiche.SA_Matricule, code);
    return found(SCHERCHER(copies, 1));
}

bool rewrite(const File<F_PREVOYANCESALARIE>& copies, const F_PREVOYANCESALARIE& copie)
{
    const RecordNumber position = copies.recordNumber();
    *copies = copie;
    copies.setRecordNumber(position);
    copies->ZR_PS_FlagInfosGenerales = 0;
    copies->PS_ModiFiche_ = modificationActuelle();
    return written(SMODIFIER(copies));
}

std::optional<F_HST_PREVOYANCE> keepInHistory(FileOwner& owner, const F_RENSSAL& fiche,
                                              const F_PREVOYANCESALARIE& copie,
                                              EffetPrevoyance effet, Byte marque)
{
    const File<F_HST_PREVOYANCE> historiques = owner.files().add<F_HST_PREVOYANCE>();
    const DayNumber debut =
        HST_ChercheALaDate(owner, TypeHistorique::Prevoyance, fiche, effet.date);
    *historiques = historiqueDeCopie(copie);
    historiques->ACP_Date = effet.date;
    historiques->ACP_DateDebut = debut;
    historiques->ACP_Motif = effet.motif;
    historiques->ZR_ACP_InfosGenerales = marque;
    return written(SCREER(historiques)) ? std::optional(*historiques) : std::nullopt;
}

bool settleHistory(const F_RENSSAL& fiche, bool annule)
{
    FileOwner apart;
    const File<F_HST_PREVOYANCE> historiques(
        HST_PrepareCle(apart, TypeHistorique::Prevoyance, fiche.SA_Matricule, Jour31Decembre1979));
    return forEachOfEmployee(historiques, [&] {
        if (!(historiques->ZR_ACP_InfosGenerales & marqueHistoriqueProvisoire))
            return true;
        historiques->ZR_ACP_InfosGenerales &= ~marqueHistoriqueProvisoire;
        return written(annule ? SDETRUIRE(historiques) : SMODIFIER(historiques));
    });
}

// Nothing when they can't all be read.
std::optional<std::vector<F_HST_PREVOYANCE>> changesSince(const F_RENSSAL& fiche, DayNumber jour)
{
    FileOwner apart;
    const File<F_HST_PREVOYANCE> historiques(
        HST_PrepareCle(apart, TypeHistorique::Prevoyance, fiche.SA_Matricule, jour));
    std::vector<F_HST_PREVOYANCE> changes;
    const bool complete = forEachOfEmployee(historiques, [&] {
        changes.push_back(historiques);
        return true;
    });
    return complete ? std::optional(changes) : std::nullopt;
}

// Whether that contract was taken from him since his last closing.
bool hadSinceClosing(const F_RENSSAL& fiche, const ShortString<10>& code)
{
    const auto changes = changesSince(fiche, HST_DonneDateEffet(fiche));
    return changes && std::ranges::count(*changes, code, &F_HST_PREVOYANCE::ACP_Prevoyance) != 0;
}

F_HST_PREVOYANCE termsIn(F_HST_PREVOYANCE historique)
{
    historique.NoEnreg = 0;
    historique.ACP_Date = historique.ACP_DateDebut = 0;
    historique.ACP_Motif = historique.ZR_ACP_InfosGenerales = 0;
    return historique;
}

F_HST_PREVOYANCE withTerms(const F_HST_PREVOYANCE& terms, const F_HST_PREVOYANCE& change)
{
    F_HST_PREVOYANCE historique = terms;
    historique.NoEnreg = change.NoEnreg;
    historique.ACP_Date = change.ACP_Date;
    historique.ACP_DateDebut = change.ACP_DateDebut;
    historique.ACP_Motif = change.ACP_Motif;
    historique.ZR_ACP_InfosGenerales = change.ZR_ACP_InfosGenerales;
    return historique;
}

// `row`, with what differs between two terms.
F_HST_PREVOYANCE followed(F_HST_PREVOYANCE row, const F_HST_PREVOYANCE& avant,
                          const F_HST_PREVOYANCE& apres)
{
    const F_HST_PREVOYANCE before = termsIn(avant), after = termsIn(apres);
    for (const FieldDescription& field : F_HST_PREVOYANCE::table().fields) {
        const auto* changed = reinterpret_cast<const Byte*>(&after) + field.offset;
        if (!std::equal(changed, changed + field.size,
                        reinterpret_cast<const Byte*>(&before) + field.offset))
            std::copy_n(changed, field.size, reinterpret_cast<Byte*>(&row) + field.offset);
    }
    return row;
}

// A change may take effect before those that were kept earlier. The terms that it ends are then
// those of the first of them, and what it changes is so on them all; one that changed nothing else
// is no more. Without `apres` he has left that contract, and none of them is.
bool putBeforeLaterChanges(const F_RENSSAL& fiche, const F_HST_PREVOYANCE& change,
                           const std::optional<F_HST_PREVOYANCE>& apres)
{
    auto read = changesSince(fiche, addDays(change.ACP_Date, 1));
    if (!read)
        return false;
    std::vector<F_HST_PREVOYANCE>& later = *read;
    std::erase_if(later, [&](const F_HST_PREVOYANCE& each) {
        return each.ACP_Prevoyance != change.ACP_Prevoyance || each.NoEnreg > change.NoEnreg;
    });
    if (later.empty())
        return true;
    const auto historiques = openFile<F_HST_PREVOYANCE>();
    const auto rewrite = [&](const F_HST_PREVOYANCE& row) {
        if (!readAt(historiques, row.NoEnreg))
            return false;
        *historiques = row;
        return written(SMODIFIER(historiques));
    };
    if (!rewrite(withTerms(later.front(), change)))
        return false;
    for (std::size_t rank = 0; rank < later.size(); ++rank) {
        const F_HST_PREVOYANCE& row = later[rank];
        const F_HST_PREVOYANCE& next = rank + 1 < later.size() ? later[rank + 1] : change;
        const bool undone = !apres || (termsIn(row) != termsIn(next) &&
                                       termsIn(followed(row, change, *apres)) ==
                                           termsIn(followed(next, change, *apres)));
        if (undone ? !readAt(historiques, row.NoEnreg) || !written(SDETRUIRE(historiques))
                   : !rewrite(followed(row, change, *apres)))
            return false;
    }
    return true;
}

// The changes of an edit, in the order that they were made in.
bool placeProvisionalChanges(const F_RENSSAL& fiche)
{
    auto read = changesSince(fiche, Jour31Decembre1979);
    if (!read)
        return false;
    std::vector<F_HST_PREVOYANCE>& made = *read;
    std::erase_if(made, [](const F_HST_PREVOYANCE& each) {
        return !(each.ZR_ACP_InfosGenerales & marqueHistoriqueProvisoire);
    });
    std::ranges::sort(made, {},
                      [](const F_HST_PREVOYANCE& each) { return RecordNumber(each.NoEnreg); });
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    for (auto change = made.begin(); change != made.end(); ++change) {
        const auto next = std::find_if(change + 1, made.end(), [&](const F_HST_PREVOYANCE& each) {
            return each.ACP_Prevoyance == change->ACP_Prevoyance;
        });
        std::optional<F_HST_PREVOYANCE> apres;
        if (next != made.end())
            apres = *next;
        else if (findCopy(copies, fiche, change->ACP_Prevoyance))
            apres = historiqueDeCopie(*copies);
        if (!putBeforeLaterChanges(fiche, *change, apres))
            return false;
    }
    return true;
}

} // namespace

bool removeChangementsAnnules(const F_RENSSAL& fiche)
{
    const auto read = changesSince(fiche, HST_DonneDateEffet(fiche));
    if (!read)
        return false;
    const std::vector<F_HST_PREVOYANCE>& rows = *read;
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    const auto historiques = openFile<F_HST_PREVOYANCE>();

    Transaction transaction(historiques);
    std::map<QString, std::optional<F_HST_PREVOYANCE>> next; // the terms that follow, by contract
    for (std::size_t rank = rows.size(); rank-- > 0;) {
        const F_HST_PREVOYANCE& row = rows[rank];
        const auto [after, isLast] = next.try_emplace(row.ACP_Prevoyance);
        if (isLast && findCopy(copies, fiche, row.ACP_Prevoyance))
            after->second = termsIn(historiqueDeCopie(*copies));
        // The first of a day is the only one that tells what he had before.
        const bool repeated = std::ranges::any_of(
            rows.begin(), rows.begin() + rank, [&row](const F_HST_PREVOYANCE& each) {
                return each.ACP_Prevoyance == row.ACP_Prevoyance && each.ACP_Date == row.ACP_Date;
            });
        if (!repeated && after->second != termsIn(row))
            after->second = termsIn(row);
        else if (!readAt(historiques, row.NoEnreg) || !written(SDETRUIRE(historiques)))
            return false;
    }
    return transaction.commit();
}

std::optional<F_TAB> readBasePrevoyance(int nature, const QString& code)
{
    const auto tables = openFile<F_TAB>();
    TABLE_PrepareCleComplete(tables, TypeTable::BaseContratSocial, nature, 0, code, "");
    return found(SCHERCHER(tables, 2)) ? std::optional(*tables) : std::nullopt;
}

std::optional<F_PREVOYANCE> readContratPrevoyance(const QString& code)
{
    const auto contrats = openFile<F_PREVOYANCE>();
    PrepareClePrevoyance(contrats, code);
    return found(SCHERCHER(contrats, 1)) ? std::optional(*contrats) : std::nullopt;
}

void takeOverContrat(const F_PREVOYANCE& contrat, F_PREVOYANCESALARIE& copie)
{
    copie.CP_Code = contrat.CP_Code;
    copie.PS_DebutContrat = contrat.CP_DebutContrat;
    copie.PS_FinContrat = contrat.CP_FinContrat;
    copie.PS_Reference = contrat.CP_Reference;
    copie.PS_Caisse = contrat.CP_Caisse;
    copie.PS_Base = contrat.CP_Base;
    copie.PS_AdherentALaDADSU = contrat.CP_AdherentALaDADSU;
    copie.PS_NatureBase = contrat.CP_NatureBase;
    copie.PS_NatureDuContrat = contrat.CP_NatureDuContrat;
    copie.PS_UniteDeGestion = contrat.CP_UniteDeGestion;
    copie.PS_CodeOption = contrat.CP_CodeOption;
    copie.PS_CodePopulation = contrat.CP_CodePopulation;
    copie.PS_ContratIndiv = 0;
}

F_HST_PREVOYANCE historiqueDeCopie(const F_PREVOYANCESALARIE& copie)
{
    F_HST_PREVOYANCE historique;
    historique.SA_Matricule = copie.SA_Matricule;
    historique.ZR_ACP_Entite = TypeHistorique::Prevoyance;
    historique.ACP_Prevoyance = copie.CP_Code;
    historique.ACP_FilerDebutContrat = copie.PS_DebutContrat;
    historique.ACP_FillerFinContrat = copie.PS_FinContrat;
    historique.ACP_Reference = copie.PS_Reference;
    historique.ACP_Caisse = copie.PS_Caisse;
    historique.ACP_Base = copie.PS_Base;
    historique.ACP_NatureDuContrat = copie.PS_NatureDuContrat;
    historique.ACP_Population = copie.PS_Population;
    historique.ACP_UniteDeGestion = copie.PS_UniteDeGestion;
    historique.ACP_AdherentALaDADSU = copie.PS_AdherentALaDADSU;
    historique.ACP_NbEnfantCouvert = copie.PS_NbEnfantCouvert;
    historique.ACP_NbAdultesAyantsDroit = copie.PS_NbAdultesAyantsDroit;
    historique.ACP_NbAutresAyantsDroit = copie.PS_NbAutresAyantsDroit;
    historique.ACP_CodeOption = copie.PS_CodeOption;
    historique.ACP_CodePopulation = copie.PS_CodePopulation;
    historique.ACP_NatureBase = copie.PS_NatureBase;
    return historique;
}

bool termesDifferents(const F_PREVOYANCE& avant, const F_PREVOYANCE& apres)
{
    const auto termes = [](const F_PREVOYANCE& contrat) {
        F_PREVOYANCESALARIE copie;
        takeOverContrat(contrat, copie);
        copie.PS_CodeOption.clear();
        copie.PS_CodePopulation.clear();
        return copie;
    };
    return termes(avant) != termes(apres);
}

bool propageContrat(const F_PREVOYANCE& avant, const F_PREVOYANCE& apres,
                    std::optional<DayNumber> historique)
{
    FileOwner apart;
    const auto copies = apart.files().add<F_PREVOYANCESALARIE>();
    Transaction transaction(copies);
    for (const F_RENSSAL& fiche : records(apart.files().add<F_RENSSAL>(), 1)) {
        if (!findCopy(copies, fiche, apres.CP_Code) || copies->PS_ContratIndiv)
            continue;
        F_PREVOYANCESALARIE ancienne = *copies;
        takeOverContrat(avant, ancienne);
        takeOverContrat(apres, *copies);
        if (historique) {
            const auto change =
                keepInHistory(apart, fiche, ancienne, {*historique, motifChangement}, 0);
            if (!change || !putBeforeLaterChanges(fiche, *change, historiqueDeCopie(*copies)))
                return false;
        }
        copies->PS_ModiFiche_ = modificationActuelle();
        if (!written(SMODIFIER(copies)))
            return false;
    }
    return transaction.commit();
}

// --- An employee's contracts

const F_PREVOYANCESALARIE* ContratsDuSalarie::enAttente(const ShortString<10>& code) const
{
    const auto copie = std::find_if(enAttente_.rbegin(), enAttente_.rend(),
                                    [&](const auto& autre) { return autre.CP_Code == code; });
    return copie == enAttente_.rend() ? nullptr : &*copie;
}

std::vector<F_PREVOYANCESALARIE> ContratsDuSalarie::contrats() const
{
    std::vector<F_PREVOYANCESALARIE> contrats;
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(copies, fiche_.SA_Matricule, QString());
    forEachOfEmployee(copies, [&] {
        const F_PREVOYANCESALARIE* modifiee = enAttente(copies->CP_Code);
        if (!(copies->ZR_PS_FlagInfosGenerales & MarqueAnnexe::Supprimee))
            contrats.push_back(modifiee ? *modifiee : *copies);
        return true;
    });
    return contrats;
}

bool ContratsDuSalarie::add(F_PREVOYANCESALARIE copie)
{
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    copie.SA_Matricule = fiche_.SA_Matricule;
    modifies_ = true;
    if (copie.PS_DateAffiliation == 0 && hadSinceClosing(fiche_, copie.CP_Code))
        copie.PS_DateAffiliation =
            std::max(copie.PS_DebutContrat.get(), fiche_.FP_Societe_.DateDEmbauche.get());
    if (!findCopy(copies, fiche_, copie.CP_Code)) {
        *copies = copie;
        copies->ZR_PS_FlagInfosGenerales = MarqueAnnexe::Ajoutee;
        return written(SCREER(copies));
    }
    // Removed earlier in this edit, its record still holds the key.
    copies->ZR_PS_FlagInfosGenerales &= ~MarqueAnnexe::Supprimee;
    return written(SMODIFIER(copies)) && modify(copie, copie, {});
}

bool ContratsDuSalarie::modify(const F_PREVOYANCESALARIE& avant, const F_PREVOYANCESALARIE& apres,
                               std::optional<EffetPrevoyance> effet)
{
    FileOwner apart;
    if (effet && !keepInHistory(apart, fiche_, avant, *effet, marqueHistoriqueProvisoire))
        return false;
    enAttente_.push_back(apres);
    modifies_ = true;
    return true;
}

bool ContratsDuSalarie::remove(const F_PREVOYANCESALARIE& avant,
                               std::optional<EffetPrevoyance> effet)
{
    FileOwner apart;
    const auto copies = apart.files().add<F_PREVOYANCESALARIE>();
    modifies_ = true;
    Transaction transaction(copies);
    if (!findCopy(copies, fiche_, avant.CP_Code) ||
        (effet && !keepInHistory(apart, fiche_, avant, *effet, marqueHistoriqueProvisoire)))
        return false;
    // The mark of an addition stays, or undoing the edit would bring that contract back.
    copies->ZR_PS_FlagInfosGenerales |= MarqueAnnexe::Supprimee;
    return written(SMODIFIER(copies)) && transaction.commit();
}

bool ContratsDuSalarie::PREVOYANCE_ValideContrats(bool annule) const
{
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    const Byte doomed = annule ? MarqueAnnexe::Ajoutee : MarqueAnnexe::Supprimee;
    Transaction transaction(copies);
    PrepareClePrevoyanceSalarie(copies, fiche_.SA_Matricule, QString());
    const bool settled = forEachOfEmployee(copies, [&] {
        if (copies->ZR_PS_FlagInfosGenerales & doomed)
            return written(SDETRUIRE(copies));
        if (const F_PREVOYANCESALARIE* modifiee = annule ? nullptr : enAttente(copies->CP_Code))
            return rewrite(copies, *modifiee);
        return copies->ZR_PS_FlagInfosGenerales == 0 || rewrite(copies, *copies);
    });
    return settled && (annule || placeProvisionalChanges(fiche_)) &&
           settleHistory(fiche_, annule) && (annule || removeChangementsAnnules(fiche_)) &&
           transaction.commit();
}

void ContratsDuSalarie::forget()
{
    enAttente_.clear();
    modifies_ = false;
}

} // namespace ravo
