#include "core/payroll/events/open_history.h"

#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"

namespace ravo {

namespace {

constexpr int PlaceholdersTable = 296;
constexpr int LongestComment = 30;

// The file on the record whose key `setKey` gives; when there is none, on a new one with that key
// and no record number.
template <typename R, typename SetKey>
File<R> openRecord(ContexteEvaluation& contexte, const SetKey& setKey)
{
    const auto file = contexte.donnees->file<R>();
    R key;
    setKey(key, contexte.salarie->SA_No_Salarie);
    key.SA_Matricule = contexte.salarie->SA_Matricule;
    *file = key;
    if (!found(SCHERCHER(file, 1)))
        *file = key;
    return file;
}

File<F_HAFF> openAssignment(ContexteEvaluation& contexte)
{
    return openRecord<F_HAFF>(contexte, [](F_HAFF& key, int salarie) {
        PrepareCleHistoAffectation(key, salarie, DateSansFin, 0);
    });
}

// Gives `use` the item's record, in whichever of the two histories it belongs to.
template <typename Use>
auto withOpenItem(ContexteEvaluation& contexte, const F_RUB& rubrique, const Use& use)
{
    if (rubrique.RU_type == RubriqueCotisation)
        return use(openRecord<F_HCOT>(contexte, [&](F_HCOT& key, int salarie) {
            PrepareCleHistoCotisation(key, salarie, rubrique.RU_Rubrique, DateSansFin, 0);
        }));
    return use(openRecord<F_HBNS>(contexte, [&](F_HBNS& key, int salarie) {
        PrepareCleHistoRubrique(key, salarie, rubrique.RU_Rubrique, DateSansFin, 0);
    }));
}

void deleteIfStored(ContexteEvaluation& contexte, const RecordFile& file)
{
    if (file.recordNumber() != 0 && !written(SDETRUIRE(file)))
        contexte.reportEcritureRefusee(file);
}

void deleteOpenCumuls(ContexteEvaluation& contexte)
{
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto cumuls = contexte.donnees->file<F_HCUM>();
    PrepareCleHistoConstanteDate(*cumuls, salarie, DateSansFin, 0, 0);
    for ([[maybe_unused]] const F_HCUM& cumul :
         recordsOf(cumuls, 2, &F_HCUM::SA_No_Salarie, &F_HCUM::HU_TypeDuBulletin))
        deleteIfStored(contexte, cumuls);
}

QString commentOf(const ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const int decimals = contexte.decimales.constante;
    const std::array values{
        QString::number(ArrondiDecimales(decimals, evenement.EV_Valeur), 'f', decimals),
        FormateDate(evenement.EV_PeriodeDebut, DispositionDate::JJ_MM_AA),
        FormateDate(evenement.EV_PeriodeFin, DispositionDate::JJ_MM_AA)};

    QString text = evenement.EV_Commentaire.text().left(LongestComment);
    for (int index = 0; index < int(values.size()); ++index) {
        const QString placeholder = LibelleCodeTable(PlaceholdersTable, index + 1);
        const qsizetype at = ConvertitCasse(text).indexOf(placeholder);
        if (at >= 0 && !placeholder.isEmpty())
            text.replace(at, placeholder.size(), values[index]);
    }
    return text.left(LongestComment);
}

bool isCommented(const F_GHR& nature, const F_GHRSAL& evenement)
{
    return !evenement.EV_Commentaire.isEmpty() && nature.NE_EditionApresRUB != 0 &&
           nature.NE_BaseDeCalcul.test(OptionNature::Commentaire);
}

// False when it is there already, or has no room.
bool addText(F_HCOM& libelle, const QString& text)
{
    if (libelle.HM_Commentaire1.isEmpty())
        libelle.HM_Commentaire1 = text;
    else if (libelle.HM_Commentaire2.isEmpty() && libelle.HM_Commentaire1 != text)
        libelle.HM_Commentaire2 = text;
    else
        return false;
    return true;
}

// What the user wrote beside it stays.
void removeText(F_HCOM& libelle, const QString& text)
{
    if (libelle.HM_Commentaire2 == text) {
        libelle.HM_Commentaire2.clear();
    } else if (libelle.HM_Commentaire1 == text) {
        libelle.HM_Commentaire1 = libelle.HM_Commentaire2;
        libelle.HM_Commentaire2.clear();
    }
}

} // namespace

void addToOpenCumul(ContexteEvaluation& contexte, int cumul, double valeur, bool creer)
{
    const auto historique = openRecord<F_HCUM>(contexte, [=](F_HCUM& key, int salarie) {
        PrepareCleHistoConstante(key, salarie, cumul, DateSansFin, 0);
    });
    historique->HU_ValeurCumul += valeur;
    if (creer || historique.recordNumber() != 0)
        saveEvent(contexte, historique);
}

void addToOpenRubrique(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                       double valeur, bool creer)
{
    withOpenItem(contexte, rubrique, [&](const auto& historique) {
        if (Real* column = valeurHistorique(*historique, element))
            *column += valeur;
        if (creer || historique.recordNumber() != 0)
            saveEvent(contexte, historique);
    });
}

double historiqueOuvert(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element)
{
    return withOpenItem(contexte, rubrique, [=](const auto& historique) {
        const Real* column = valeurHistorique(*historique, element);
        return column ? column->get() : 0;
    });
}

void EVT_CreeHistoriqueAffectation(ContexteEvaluation& contexte)
{
    const auto affectation = openAssignment(contexte);
    if (affectation.recordNumber() != 0)
        return;
    const F_SAL& salarie = *contexte.salarie;
    affectation->OR_Departement = salarie.OR_Departement;
    affectation->OR_Service = salarie.OR_Service;
    affectation->OR_Unite = salarie.OR_Unite;
    affectation->OR_Categorie = salarie.OR_Categorie;
    affectation->ET_Etablissement = salarie.ET_Etablissement;
    saveEvent(contexte, affectation);
}

void deleteHistoriqueOuvert(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    deleteIfStored(contexte, openAssignment(contexte));
    deleteOpenCumuls(contexte);
    for (const F_GHR& nature : donnees.natures()) {
        const F_ACUMULERGHR* cible = premiereRubrique(donnees, nature.NE_Code);
        if (const F_RUB* rubrique = cible ? donnees.rubrique(cible->ACG_Rubrique) : nullptr)
            withOpenItem(contexte, *rubrique, [&](const RecordFile& historique) {
                deleteIfStored(contexte, historique);
            });
    }
}

void addCommentaire(const ContexteEvaluation& contexte, const F_GHR& nature,
                    const F_GHRSAL& evenement, std::map<int, F_HCOM>& libelles)
{
    if (!isCommented(nature, evenement))
        return;
    const int rubrique = nature.NE_EditionApresRUB;
    const auto [libelle, isNew] = libelles.try_emplace(rubrique);
    if (isNew) {
        PrepareCleHistoCommentaire(libelle->second, contexte.salarie->SA_No_Salarie, rubrique,
                                   DateSansFin, 0, 0);
        libelle->second.SA_Matricule = contexte.salarie->SA_Matricule;
    }
    addText(libelle->second, commentOf(contexte, evenement));
}

void EVT_EcritCommentaireBulletin(ContexteEvaluation& contexte, const F_GHR& nature,
                                  const F_GHRSAL& evenement, bool ecrire)
{
    if (!isCommented(nature, evenement))
        return;
    const auto commentaire = openRecord<F_HCOM>(contexte, [&](F_HCOM& key, int salarie) {
        PrepareCleHistoCommentaire(key, salarie, nature.NE_EditionApresRUB, DateSansFin, 0, 0);
    });
    const QString text = commentOf(contexte, evenement);
    if (ecrire) {
        if (addText(*commentaire, text))
            saveEvent(contexte, commentaire);
        return;
    }
    removeText(*commentaire, text);
    if (commentaire->HM_Commentaire1.isEmpty() && commentaire->HM_Commentaire2.isEmpty())
        deleteIfStored(contexte, commentaire);
    else
        saveEvent(contexte, commentaire);
}

} // namespace ravo
