// The accounting of a plan: accounts, journals, and the models of each month's entries.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_BILLET.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/forms/input_masks.h"
#include "core/payroll/accounting/account_titles.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/accounting/fund_entries.h"
#include "core/payroll/plan/plan_writer.h"

namespace ravo {

namespace {

QString section(const QString& code)
{
    SocieteCourante->DonnePAI().DefinitMasqueSaisie(NumeroMasque::CompteAnalytique,
                                                    NumeroMasque::CompteAnalytique);
    return MASQUE_Applique(NumeroMasque::CompteAnalytique, false, code);
}

void addElement(LigneEcriture& ligne, int type, const QString& code, int sign)
{
    F_MOD& montant = ligne.montants.emplace_back();
    montant.MO_TypeElement = Byte(type);
    montant.MO_CodeElement = code;
    montant.MO_Ajout = sign > 0;
}

// "caisse 1 salarial patronal": every contribution of that fund.
void addFund(PlanWriter& writer, const PlanClause& clause, LigneEcriture& ligne)
{
    const int fund = clause.integer(0, 1, LargestCode);
    clause.expectWords(2, 3);
    bool any = false;
    for (const F_RUB& rubrique : records(writer.file<F_RUB>(), 1)) {
        if (rubrique.RU_type != RubriqueCotisation || rubrique.RU_Caisse != fund)
            continue;
        any = true;
        for (int word = 1; word < clause.words.size(); ++word)
            addElement(ligne, clause.choice(word, {"salarial", "patronal"}),
                       QString::number(rubrique.RU_Rubrique), 1);
    }
    if (!any)
        clause.refuse("aucune cotisation n'est versée à cette caisse");
}

LigneEcriture lineOf(PlanWriter& writer, const PlanEntry& entry)
{
    LigneEcriture ligne = nouvelleLigneEcriture();
    ligne.ecriture.EG_CompteGeneral = compteGeneral(entry.code);
    const auto comptes = writer.file<F_CPG>();
    PrepareCleCompte(*comptes, ligne.ecriture.EG_CompteGeneral);
    if (!found(SCHERCHER(comptes, 1)))
        entry.refuse("ce compte n'existe pas");
    ligne.ecriture.EG_Libelle = entry.titleWithin(ligne.ecriture.EG_Libelle.capacity);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "debit" || clause.keyword == "credit") {
            ligne.ecriture.EG_Sens = clause.keyword == "credit";
        } else if (clause.keyword == "caisse") {
            addFund(writer, clause, ligne);
        } else if (clause.keyword == "rubriques" || clause.keyword == "patronales") {
            const int share = clause.keyword == "rubriques" ? ElementComptable::MontantSalarial
                                                            : ElementComptable::MontantPatronal;
            for (const auto& [number, sign] : signedNumbers(clause))
                addElement(ligne, share, QString::number(number), sign);
            for (int index = 0; index < clause.words.size(); ++index) {
                PlanClause positive = clause;
                positive.words[index].remove(u'-').remove(u'+');
                writer.item(positive, index);
            }
        } else if (clause.keyword == "cumuls") {
            for (int index = 0; index < clause.words.size(); ++index) {
                PlanClause positive = clause;
                const bool minus = positive.words[index].startsWith(u'-');
                positive.words[index].remove(0, minus);
                writer.value(positive, index);
                addElement(ligne, ElementComptable::Constante, positive.words[index],
                           minus ? -1 : 1);
            }
        } else if (clause.keyword == "par-salarie") {
            ligne.selection.SE_Ventil[0].Rupture = 0;
        } else {
            clause.refuseKeyword();
        }
    }
    if (ligne.montants.empty())
        entry.refuse("la ligne n'a pas de montant");
    return ligne;
}

} // namespace

QString accountNamed(const PlanClause& clause)
{
    return clause.keyword == "section" ? section(clause.word(0)) : compteGeneral(clause.word(0));
}

void writeAccount(PlanWriter& writer, const PlanEntry& entry)
{
    if (!entry.clauses.empty() && entry.clauses.front().keyword == "section") {
        F_CPA compte;
        compte.CA_Compte = section(entry.codeWithin(compte.CA_Compte.capacity));
        compte.CA_Intitule = entry.titleWithin(compte.CA_Intitule.capacity);
        writer.create(entry, compte);
        return;
    }
    F_CPG compte;
    compte.CG_Compte = compteGeneral(entry.codeWithin(compte.CG_Compte.capacity));
    compte.CG_Intitule = entry.titleWithin(compte.CG_Intitule.capacity);
    compte.CG_IntituleAbrege = intituleAbrege(compte.CG_Intitule);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "collectif")
            compte.ZR_CG_Caracteristique |= CompteCollectif;
        else
            compte.CG_Sens = Byte(PlanClause{clause.place, "sens", {clause.keyword}}.choice(
                0, {"debit", "credit", "les-deux"}));
    }
    writer.create(entry, compte);
}

void writeJournal(PlanWriter& writer, const PlanEntry& entry)
{
    F_JNL journal;
    journal.JL_Code = entry.codeWithin(journal.JL_Code.capacity);
    journal.JL_Intitule = entry.titleWithin(journal.JL_Intitule.capacity);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword != "tresorerie")
            clause.refuseKeyword();
        journal.ZR_JL_CptTresorerie = accountNamed(clause);
    }
    writer.create(entry, journal);
}

void writeEntryModel(PlanWriter& writer, const PlanEntry& entry)
{
    TBaseF& files = writer.files();
    bool done = false;
    if (!entry.clauses.empty() && entry.clauses.front().keyword == "journal") {
        PieceEcriture modele;
        modele.piece.JL_Journal = entry.clauses.front().word(0);
        modele.piece.PC_Reference = entry.codeWithin(modele.piece.PC_Reference.capacity);
        modele.piece.PC_Libelle = entry.titleWithin(modele.piece.PC_Libelle.capacity);
        done = writeModele(files, modele);
    } else {
        const auto pieces = files.add<F_ENT>();
        if (!hasRecord(SDERNIERE(pieces, 0)))
            entry.refuse("la première entrée doit ouvrir une pièce : journal CODE");
        const F_ENT piece = *pieces;
        const auto ecritures = files.add<F_ECR>();
        const bool follows = UTILGA_DerniereEcritureJournal(ecritures, typeModele, piece.PC_NoLien);
        LigneEcriture ligne = lineOf(writer, entry);
        done = writeLigneEcriture(files, piece, ligne, follows ? ecritures->ZR_EG_NoLigne + 1 : 1);
    }
    if (!done)
        entry.refuse("l'écriture ne peut être enregistrée");
}

void writeDenomination(PlanWriter& writer, const PlanEntry& entry)
{
    F_BILLET billet;
    billet.BI_Valeur = PlanClause{entry.place, "valeur", {entry.code}}.value(0).value();
    billet.BI_Intitule = entry.titleWithin(billet.BI_Intitule.capacity);
    billet.BI_IntituleReduit1 = billet.BI_IntituleReduit2 = entry.code + " €";
    billet.BI_AUtiliser = 1;
    writer.create(entry, billet);
}

} // namespace ravo
