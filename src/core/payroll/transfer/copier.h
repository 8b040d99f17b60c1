// What the copiers of a transfer share: where the records come from and go to, which are marked,
// and the report. Each file here copies some categories.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/plan_flags.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/transfer/model_numbers.h"
#include "core/payroll/transfer/transfer.h"

#include <QScopeGuard>

#include <optional>

namespace ravo {

// Thrown when the target must be left as it was; the text says why.
struct CibleRefusee {
    QString raison;
};

enum class LibelleTransfert {
    EchecEcriture = 511,
    ConstanteInconnue = 540,
    Constantes = 600, // the ends of the categories
    Rubriques = 601,
    Caisses = 602,
    SocieteRefusee = 603,
    CibleNonTraitee = 605,
    AutreFormule = 610,
    Caisse = 611,
    Absente = 612,
    CibleTraitee = 613,
    Rubrique = 614,
    SansCetElement = 615,
    AutreSens = 616,
    AutreType = 617,
    Modeles = 619,
    Inactive = 620,
    SansPlace = 621,
    DateFuture = 622,
    CaisseDeRegroupement = 623,
    ModeleIncomplet = 625,
    ModeleNonTransfere = 626,
    SansDroit = 630,
    Tables = 631,
    Natures = 632,
    Questions = 633,
    Actions = 634,
    Nature = 635,
    Modele = 636,
    Absent = 637,
    Constante = 638,
    AutreNature = 639,
    Conventions = 641,
    Montants = 642,
    Question = 686,
    AutreMonnaie = 687,
    CodeDucs = 799,
    Groupes = 182,
    MemeBase = 8200,
    AutreVersion = 8201,
    PlusDeCumul = 8202,
    LigneDeMontant = 8203,
    AutreConstanteVoisine = 8204,
    BulletinsCalcules = 8205,
    FicheOuverte = 8206,
    Introuvable = 8207,
    AutresValeurs = 8208,
    AutreCaisse = 8209,
    RubriqueEnService = 8210,
    RubriqueArretee = 8211,
    LigneGardee = 8212,
    LigneRetiree = 8213,
    CodeAbsent = 8214,
    SurAucunModele = 8215,
    CaisseGardee = 8216,
    RubriqueLaisseeArretee = 8217,
    ModeleSans = 8218,
    FichePropre = 8219,
};
QString libelle(LibelleTransfert numero);

class Class_BulletinModele;
struct ChangementModele;

// Whether the target's item of that number is the source's, and not one that its users made.
bool estLaMemeRubrique(const F_RUB& source, const F_RUB& cible);
// Whether it is one that its users made: one that was only given another title is paid the same.
bool estUneAutreRubrique(const F_RUB& source, const F_RUB& cible);

class Copieur {
public:
    // Null is the open company.
    const TDescripteurBase* const source;
    const TDescripteurBase* const cible;
    const OptionsTransfert options;
    // What the source knows of itself is none of the target's: its numbers, banks and accounts.
    const bool dUneSociete;
    // From a plan to the open company.
    const bool depuisLePlan;
    // From the standard plan: the target finds the items and funds again by their counterpart code,
    // and keeps what it has set in them.
    const bool codesStandard;
    const Periode moisDeLaCible;

    Copieur(const TDescripteurBase* source, const TDescripteurBase* cible,
            const DemandeTransfert& demande, const OptionsTransfert& options, bool depuisLePlan,
            ResultatTransfert& resultat);

    void copy(const CategorieTransfert& categorie);

    // The report. Errors are about the last record that was named.
    void name(const QString& code, const QString& titre);
    void erreur(const QString& texte);
    void erreur(LibelleTransfert numero) { erreur(libelle(numero)); }
    // "Rubrique 1234 absente de la cible"
    void erreur(LibelleTransfert quoi, const QString& code, LibelleTransfert pourquoi);
    void message(LibelleTransfert numero);
    // Those that the target had calculated may now have other amounts.
    void reportBulletinsCalcules();

    // What the record being copied changes in the target's own: of each side, the lines that the
    // other lacks.
    void remplace(const QString& valeur, const QStringList& anciennes,
                  const QStringList& nouvelles);
    // The record being copied is this item's line, for as long as the answer lives.
    [[nodiscard]] auto surLaLigne(int rubrique)
    {
        fiche_.rubrique = rubrique;
        return qScopeGuard([this] { fiche_.rubrique = 0; });
    }
    // The target keeps its own. With an item it keeps what its models say of that item.
    bool estEcartee() const
    {
        return options.ecartees.contains(fiche_) ||
               (fiche_.rubrique != 0 && rubriquesEcartees_.contains(fiche_.rubrique));
    }
    // A change that is made only if the user says so. Answers whether he does, and reports what
    // then becomes of it.
    bool surDemande(const QString& valeur, const QString& ancienne, const QString& nouvelle,
                    const QString& sinon = {}, const QString& fait = {});
    // `propre`: the target has given this number to a record of its own. For as long as the answer
    // lives, what would be replaced there waits for the user to say so.
    [[nodiscard]] auto respecte(bool propre)
    {
        const bool avant = std::exchange(surDemande_, surDemande_ || propre);
        return qScopeGuard([this, avant] { surDemande_ = avant; });
    }
    bool attendLAccord() const { return surDemande_ && !options.demandees.contains(fiche_); }
    // With the item, the target keeps what its models say of it.
    void garde(int rubrique) { rubriquesEcartees_.insert(rubrique); }
    // The record being copied is that line of a model that only the target has.
    [[nodiscard]] auto surLeModele(int modele, int rubrique)
    {
        fiche_ = {.categorie = {GenreTransfert::Modeles}, .rubrique = rubrique, .modele = modele};
        return qScopeGuard([this] { fiche_ = {}; });
    }
    // What is changed of the record is this, for as long as the answer lives.
    [[nodiscard]] auto change(ObjetTransfert objet)
    {
        fiche_.objet = objet;
        return qScopeGuard([this] { fiche_.objet = ObjetTransfert::Valeurs; });
    }

    // Calls `traite` with each marked record of the source.
    template <DictionaryRecord R, typename Traite>
    void parcourt(const CategorieTransfert& categorie, int index, Traite traite)
    {
        for (const R& record : records(openSource<R>(), index)) {
            if (!demande_.contient(categorie, record.NoEnreg))
                continue;
            fiche_ = {categorie, record.NoEnreg};
            traite(R(record));
        }
    }
    bool estMarque(GenreTransfert genre, RecordNumber numero) const
    {
        return demande_.contient({genre}, numero);
    }

    template <DictionaryRecord R>
    File<R> openSource() const
    {
        return ouvert(openFile<R>(source));
    }
    template <DictionaryRecord R>
    File<R> openCible() const
    {
        return ouvert(openFile<R>(cible));
    }

    // Writes the copy in the place of the target's own record, if it has one. Answers it as stored.
    // A colleague who has that record open would put his own values back over it. The fields named
    // are no values that the user would miss, or are reported by the caller.
    template <DictionaryRecord R, typename... Champs>
    R write(const File<R>& fichier, R copie, const std::optional<R>& ancien,
            Champs R::*... nonComparees)
    {
        copie.NoEnreg = ancien ? ancien->NoEnreg : RecordPosition();
        if (ancien && copie == *ancien)
            return copie;
        if (estEcartee())
            return ancien.value_or(copie);
        if (ancien) {
            R avant = *ancien;
            ((avant.*nonComparees = copie.*nonComparees), ...);
            compareFiches(R::notes(), bytesOf(avant), bytesOf(copie));
            if (attendLAccord())
                return *ancien;
        }
        std::optional<RecordLock> verrou;
        if (ancien) {
            *fichier = *ancien;
            if (!verrou.emplace(fichier))
                throw CibleRefusee{libelle(LibelleTransfert::FicheOuverte)};
        }
        *fichier = copie;
        exige(written(ancien ? SMODIFIER(fichier) : SCREER(fichier)));
        return *fichier;
    }
    void exige(bool fait) const
    {
        if (!fait)
            throw CibleRefusee{libelle(LibelleTransfert::EchecEcriture)};
    }

    // Gives the target the source's rows of a record: those that have the key's value in `champ`,
    // the first field of that index. `adapte` may change a row, and answers false to leave it out;
    // `reprend` is given the target's own and the new ones, and may take some back.
    template <typename R>
    using Reprise = std::function<void(const std::vector<R>& anciennes, std::vector<R>& nouvelles)>;
    template <DictionaryRecord R, typename Champ, typename Adapte>
    void replaceLignes(const R& cleSource, const R& cleCible, int index, Champ R::*champ,
                       Adapte adapte, const Reprise<R>& reprend = {})
    {
        const File<R> ours = openCible<R>();
        const std::vector<R> anciennes = lignes(ours, cleCible, index, champ);
        std::vector<R> nouvelles;
        for (R& ligne : lignes(openSource<R>(), cleSource, index, champ)) {
            if (adapte(ligne))
                nouvelles.push_back(ligne);
        }
        if (reprend)
            reprend(anciennes, nouvelles);
        if (nouvelles == anciennes || estEcartee())
            return;
        if (!anciennes.empty())
            compareLignes(R::notes(), textesDe(anciennes), textesDe(nouvelles));
        if (attendLAccord())
            return;
        *ours = cleCible;
        exige(deleteGroup(ours, index,
                          [&](const R& ligne) { return ligne.*champ == cleCible.*champ; }));
        for (const R& ligne : nouvelles) {
            *ours = ligne;
            exige(written(SCREER(ours)));
        }
    }
    template <DictionaryRecord R, typename Champ, typename Adapte>
    void replaceLignes(const R& cle, Champ R::*champ, Adapte adapte, const Reprise<R>& reprend = {})
    {
        replaceLignes(cle, cle, 1, champ, adapte, reprend);
    }

    // These look into the target. Without the standard codes a code is the same on both sides.
    bool constanteExiste(const FixedText<10>& code);
    // Prints the first constant that one of the operands names and the target lacks.
    void reportConstanteAbsente(std::initializer_list<Operand> operandes);
    std::optional<F_KES> caisseDeLaCible(const F_KES& caisse);
    // The target's fund that takes the contributions of this one; 0, with the reason in the report,
    // when there is none.
    int caisseDesCotisations(int code);
    std::optional<F_RUB> rubriqueDeLaCible(const F_RUB& rubrique);
    std::optional<F_RUB> rubriqueDeLaCible(int code);
    // The number there of a payslip model.
    int modeleDeLaCible(int code) const { return modeles_.deLaCible(code); }
    // What the target has made itself, by its number or code there. A sum, a group or a nature that
    // names it goes on doing so: the source can't know of it.
    bool rubriquePropre(int code);
    bool cumulPropre(const FixedText<10>& code);
    bool cumulPropre(int numero);
    bool modelePropre(int numero) const { return modeles_.estPropre(numero); }
    // The codes that copied items have and the target knows nothing of. Those of the tables come
    // after the items.
    void retiensRubrique(const F_RUB& copie, bool nouvelle)
    {
        rubriquesCopiees_.push_back({copie, code_, nouvelle});
    }
    void reportCodesAbsents();
    // Whether the target had no such item before.
    bool vientDArriver(int rubrique) const;
    // The number of the same cumul there: users' cumuls are known by their constant's code, since
    // each company numbers its own. 0 when it has none: `absent` is then told that code.
    using CumulAbsent = std::function<void(const QString& constante)>;
    int cumulDeLaCible(int numero, const CumulAbsent& absent);
    // The set with those numbers, without the cumuls that are absent.
    EnsembleCumuls cumulsDeLaCible(const EnsembleCumuls& ensemble, const CumulAbsent& absent);
    // Those of the target's own that `ancien` has stay in the set.
    void gardeCumulsPropres(const EnsembleCumuls& ancien, EnsembleCumuls& nouveau);
    // The codes of their constants there.
    QStringList nomsDesCumuls(const EnsembleCumuls& ensemble);
    QString nomDuCumul(int numero);

    // Carries a change of a stored model to the target's employees who follow it.
    void propage(int modele, const Class_BulletinModele& lignes,
                 const ChangementModele& changement) const;

    // Why the item may not replace the target's own; the report then says so.
    bool rubriqueRefusee(const F_RUB& rubrique, const std::optional<F_RUB>& ancienne);
    template <typename R>
    bool dateRefusee(const R& copie, const std::optional<R>& ancienne, Day R::*effet,
                     Day R::*applicable)
    {
        // The plan's own upkeep fills the first; users type the second.
        const auto dateDe = [&](const R& record) {
            return DayNumber(record.*effet != 0 ? record.*effet : record.*applicable);
        };
        return dateRefusee(dateDe(copie), ancienne ? dateDe(*ancienne) : 0);
    }

private:
    bool dateRefusee(DayNumber effet, DayNumber ancienne);

    // Without the numbers that their base gave them.
    template <DictionaryRecord R, typename Champ>
    std::vector<R> lignes(const File<R>& fichier, const R& cle, int index, Champ R::*champ) const
    {
        std::vector<R> trouvees;
        *fichier = cle;
        for (const R& ligne : recordsOf(fichier, index, champ)) {
            R& trouvee = trouvees.emplace_back(ligne);
            oublieCompteurs(R::table(), {reinterpret_cast<Byte*>(&trouvee), sizeof(R)});
        }
        return trouvees;
    }
    static void oublieCompteurs(const TableDescription& table, RecordBytes ligne);

    template <DictionaryRecord R>
    static RecordBytes bytesOf(R& record)
    {
        return {reinterpret_cast<Byte*>(&record), sizeof(R)};
    }
    template <DictionaryRecord R>
    static QStringList textesDe(std::vector<R> lignes)
    {
        QStringList textes;
        for (R& ligne : lignes)
            textes << texteDeLaLigne(R::notes(), bytesOf(ligne));
        return textes;
    }
    static QString texteDuChamp(const FieldDescription& field, RecordBytes record);
    static QString texteDeLaLigne(const TableNotes& notes, RecordBytes ligne);
    void compareLignes(const TableNotes& notes, const QStringList& anciennes,
                       const QStringList& nouvelles);
    void compareFiches(const TableNotes& notes, RecordBytes ancienne, RecordBytes nouvelle);
    int bulletinsCalcules() const;

    template <DictionaryRecord R>
    static File<R> ouvert(File<R> fichier)
    {
        if (!fichier)
            throw CibleRefusee{libelle(LibelleTransfert::EchecEcriture)};
        return fichier;
    }

    const DemandeTransfert& demande_;
    ResultatTransfert& resultat_;
    FicheTransfert fiche_;
    QString code_;
    QString titre_;
    std::set<int> rubriquesEcartees_;
    bool surDemande_ = false; // what is replaced now
    std::set<int> caissesMontrees_;
    struct RubriqueCopiee {
        F_RUB copie;
        QString colonne; // of codes
        bool nouvelle;
    };
    std::vector<RubriqueCopiee> rubriquesCopiees_;
    const int calcules_; // before anything is written: a changed payslip is to calculate again

    // For the lookups.
    const File<F_CST> constantesSource_;
    const File<F_CST> constantesCible_;
    const File<F_KES> caissesSource_;
    const File<F_KES> caissesCible_;
    const File<F_RUB> rubriquesCible_;
    const File<F_RUB> rubriquesSource_;
    const NumerosDesModeles modeles_;
};

// What every copied record loses: the mark of the standard plan.
template <typename R>
void removeMarqueStandard(const Copieur& copieur, R& copie, Byte R::*indicateurs)
{
    if (copieur.codesStandard)
        copie.*indicateurs &= Byte(~IndicateurPlan::Standard);
}

// The code of a record in the standard plan, or its own.
template <typename R>
int contrepartie(const R& record, Int16 R::*codeStandard, Int16 R::*code)
{
    return record.*codeStandard != 0 ? record.*codeStandard : record.*code;
}

// "  57(1234)"
QString colonneDuCode(int code, int contrepartie);

void TRANSFERT_CopieCaisses(Copieur& copieur);
void TRANSFERT_CopieRubriques(Copieur& copieur);
void TRANSFERT_CopieConstantes(Copieur& copieur);
void TRANSFERT_CopieGroupes(Copieur& copieur);
void TRANSFERT_CopieModeles(Copieur& copieur);
void TRANSFERT_CopieTable(Copieur& copieur, const CategorieTransfert& categorie);
void TRANSFERT_CopieConventions(Copieur& copieur);
void TRANSFERT_CopieNaturesEvenements(Copieur& copieur);
void TRANSFERT_CopieQuestions(Copieur& copieur);
void TRANSFERT_CopieActions(Copieur& copieur);
void TRANSFERT_CopieMontants(Copieur& copieur);

} // namespace ravo
