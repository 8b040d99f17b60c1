#include "features/exchange/rules/payslip_section.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/pay_state.h"

namespace ravo {

void SectionBulletins::writeWholePlan()
{
    const SectionsEchange& sections = donnees_.demande.sections;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        rubriques_[rubrique.RU_Rubrique] = rubrique;
        if (sections.rubriques && rubrique.RU_activite)
            donnees_.lignes.write("RUBRIQUE", {}, rubrique);
    }
    if (!sections.constantes)
        return;
    for (const F_CST& constante : records(openFile<F_CST>(), 3)) {
        if (constante.CT_TypeCst != ConstanteCumul)
            continue;
        cumuls_[constante.CT_Operande1] = constante.CT_Code.text();
        donnees_.lignes.write("CONSTANTE", {}, constante);
    }
}

// --- The payslips

void SectionBulletins::writeBulletins(const SalarieEchange& salarie)
{
    // The payslip in progress may be paid after the period.
    const Periode& periode = salarie.periode;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    paie_.read(salarie.salarie, {periode.debut, std::max(periode.fin, mois)});
    const bool avecOuvert = ouvertDemande(salarie);
    for (const BulletinPaye& bulletin : paie_.bulletins()) {
        if (bulletin.ouvert && avecOuvert)
            writeBulletin(salarie.fiche, bulletin);
    }
    for (const BulletinPaye& bulletin : paie_.bulletins()) {
        if (!bulletin.ouvert && bulletin.affectation.HA_Date <= periode.fin)
            writeBulletin(salarie.fiche, bulletin);
    }
}

bool SectionBulletins::ouvertDemande(const SalarieEchange& salarie) const
{
    const auto& salaire = salarie.fiche.FP_Salaire_;
    return donnees_.demande.bulletinEnCours && !salarie.estRevenu &&
           (donnees_.demande.genre == GenreEchange::Attestations ||
            (salaire.DebutPeriodePaie <= salarie.periode.fin &&
             salaire.FinPeriodePaie >= salarie.periode.debut));
}

void SectionBulletins::writeBulletin(const F_RENSSAL& fiche, const BulletinPaye& bulletin)
{
    if (sansMontant_)
        return;
    F_HAFF affectation = bulletin.affectation;
    if (bulletin.ouvert)
        datePaieDuBulletin(affectation, fiche);
    donnees_.lignes.write("BULLETIN", {}, fiche, affectation);
    ++bulletins_;
    if (donnees_.demande.parLignes) {
        writeLignes(bulletin);
        writeCumuls(bulletin);
    } else {
        writeMontants(bulletin);
    }
}

void SectionBulletins::writeLignes(const BulletinPaye& bulletin)
{
    donnees_.lignes.write("LIGNES");
    for (const LignePayee& ligne : bulletin.lignes) {
        const F_RUB& rubrique = rubriques_[ligne.rubrique];
        const auto valeur = [&](Element element) {
            return Exter_FormateNombre(ligne.valeurs[std::size_t(element)], 6);
        };
        donnees_.lignes.write("LIGNE", {{"Rubrique", QString::number(ligne.rubrique)},
                                        {"Contrat", rubrique.RU_ContratPrevoyance},
                                        {"Caisse", nombreOuVide(rubrique.RU_Caisse)},
                                        {"Base", valeur(Element::Base)},
                                        {"Nombre", valeur(Element::Nombre)},
                                        {"TauxSalarial", valeur(Element::TauxSalarial)},
                                        {"MontantSalarial", valeur(Element::MontantSalarial)},
                                        {"TauxPatronal", valeur(Element::TauxPatronal)},
                                        {"MontantPatronal", valeur(Element::MontantPatronal)}});
    }
    donnees_.lignes.write("FIN_LIGNES");
}

// Of an open payslip, only those that say something.
void SectionBulletins::writeCumuls(const BulletinPaye& bulletin)
{
    for (const auto& [numero, valeur] : bulletin.cumuls) {
        const auto constante = cumuls_.find(numero);
        const bool connu = constante != cumuls_.end();
        if (!bulletin.ouvert || (valeur != 0 && connu))
            donnees_.lignes.write("CUMUL", {{"Constante", connu ? constante->second : QString()},
                                            {"Valeur", Exter_FormateNombre(valeur, 6)}});
    }
}

void SectionBulletins::writeMontants(const BulletinPaye& bulletin)
{
    const DemandeEchange& demande = donnees_.demande;
    const bool periodique = demande.genre == GenreEchange::Periode;
    if (!montants_)
        montants_.emplace(int(demande.genre));
    sansMontant_ = montants_->montants().empty();
    for (const MontantDefini& montant : montants_->montants()) {
        donnees_.lignes.write(periodique ? "MONTANT_PERIODE" : "MONTANT", {}, montant.montant);
        for (const PartDeMontant& part : montants_->parts(montant, bulletin))
            donnees_.lignes.write(periodique ? "VALEUR_PERIODE" : "VALEUR",
                                  {{"Item", part.item},
                                   {"Valeur", Exter_FormateNombre(part.valeur, 6)},
                                   {"Caisse", nombreOuVide(part.caisse)},
                                   {"Contrat", part.contrat}});
    }
}

// --- What the amounts are made of

void SectionBulletins::writeAllDefinitions()
{
    const MontantsDefinis definis(int(donnees_.demande.genre));
    for (const MontantDefini& montant : definis.montants()) {
        const int appartenance = montant.montant.MT_CodeDAppartenance;
        donnees_.lignes.write(
            "DEFINITION",
            {{"Appartenance", QString::number(appartenance == 2 ? 2 : appartenance + 1)}},
            montant.montant);
        writeConstantesDe(montant);
        writeRubriquesDe(montant);
    }
}

void SectionBulletins::writeConstantesDe(const MontantDefini& montant)
{
    bool premiere = true;
    for (const F_MONTANTDEF& ligne : montant.lignes) {
        if (ligne.MDF_TypeDeDonnee != DonneeDeMontant::Cumuls)
            continue;
        for (const auto& [numero, retire] : cumulsDeLaLigne(ligne)) {
            const auto constante = cumuls_.find(numero);
            if (constante == cumuls_.end())
                continue;
            if (std::exchange(premiere, false))
                donnees_.lignes.write("CONSTANTES_DEFINITION");
            donnees_.lignes.write("CONSTANTE_DEFINITION", {{"Constante", constante->second},
                                                           {"Retire", QString::number(retire)}});
        }
    }
}

void SectionBulletins::writeRubriquesDe(const MontantDefini& montant)
{
    bool premiere = true;
    for (const F_MONTANTDEF& ligne : montant.lignes) {
        if (ligne.MDF_TypeDeDonnee == DonneeDeMontant::Cumuls)
            continue;
        if (std::exchange(premiere, false))
            donnees_.lignes.write("RUBRIQUES_DEFINITION");
        const int element = ligne.MDF_Element;
        donnees_.lignes.write("RUBRIQUE_DEFINITION",
                              {{"Rubrique", QString::number(ligne.MDF_CodeRubrique)},
                               {"Retire", QString::number(!ligne.MDF_Operation)},
                               {"Element", QString::number(element)},
                               {"Item", ligne.MDF_CodeItem},
                               {"CodeElement", QString::number(element == 0   ? 5
                                                               : element <= 5 ? element - 1
                                                                              : element + 10)}});
    }
}

} // namespace ravo
