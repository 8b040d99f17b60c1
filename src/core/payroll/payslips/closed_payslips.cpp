#include "core/payroll/payslips/closed_payslips.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/payslips/cumul_check.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int indexParDate = 2;

Real* valeurHistorique(F_HCUM& historique, Element element)
{
    return element == Element::MontantSalarial ? &historique.HU_ValeurCumul : nullptr;
}

// The file's buffer holds the first key of the payslip.
template <typename R, typename Code>
void addLines(std::vector<LigneCloturee>& lines, const File<R>& file, LigneCloturee::Genre genre,
              Code R::*code, Day R::*date, Byte R::*type)
{
    const R key = *file;
    for (R& record : recordsFromKey(file, indexParDate)) {
        if (record.SA_No_Salarie != key.SA_No_Salarie || record.*date != key.*date ||
            record.*type != key.*type)
            break;
        LigneCloturee line{genre, file.recordNumber(), record.*code};
        for (int element = 0; element < std::ssize(line.valeurs); ++element) {
            if (const Real* value = valeurHistorique(record, Element(element)))
                line.valeurs[element] = *value;
        }
        lines.push_back(line);
    }
}

template <typename R>
bool store(const File<R>& file, const LigneCloturee& line)
{
    if (!found(readRecord(file, line.record)))
        return false;
    for (int element = 0; element < std::ssize(line.valeurs); ++element) {
        if (Real* value = valeurHistorique(*file, Element(element)))
            *value = line.valeurs[element];
    }
    return written(SMODIFIER(file));
}

} // namespace

std::vector<F_HAFF> bulletinsClotures(DonneesDePaie& donnees, int salarie)
{
    const auto affectations = donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*affectations, salarie, 0, 0);
    std::vector<F_HAFF> bulletins;
    for (const F_HAFF& bulletin : recordsFromKey(affectations, 1)) {
        if (bulletin.SA_No_Salarie != salarie || bulletin.HA_Date == DateSansFin)
            break;
        bulletins.push_back(bulletin);
    }
    return bulletins;
}

std::vector<LigneCloturee> lignesDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin)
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
    std::erase_if(lines, [](const LigneCloturee& line) {
        using enum Element;
        return std::ranges::all_of(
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

std::optional<QString> corrigeHistorique(SalarieEnPaie& salarie, const LigneCloturee& ligne)
{
    const RecordLock lock(salarie.salarie);
    if (!lock || !salarie.lit())
        return programText(lock.status() == Status::Locked ? u"BULVER" : u"BULILL");
    Transaction transaction;
    DonneesDePaie& donnees = salarie.donnees;
    const bool stored = ligne.genre == LigneCloturee::Cumul ? store(donnees.file<F_HCUM>(), ligne)
                        : ligne.genre == LigneCloturee::Cotisation
                            ? store(donnees.file<F_HCOT>(), ligne)
                            : store(donnees.file<F_HBNS>(), ligne);
    if (!stored || !VERIFCUM_RegulariseSalarie(salarie) || !salarie.ecrit() ||
        !transaction.commit())
        return programText(u"BULECR");
    return std::nullopt;
}

} // namespace ravo
