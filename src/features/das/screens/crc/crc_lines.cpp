// The prepared lines of the pension funds, which the user corrects before the file is written.
#include "core/database/company/bases.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/funds.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/das/rules/crc_preparation.h"
#include "features/das/rules/das_texts.h"
#include "features/das/rules/das_zones.h"
#include "features/das/screens/crc/crc_screens.h"
#include "features/das/screens/das/declaration_panel.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr int traitement = 238;
enum Ecran { ListeSalaries = 630, FicheSalarie = 629, ListeEtablissements = 631, FicheSite = 632 };

enum Message {
    Chevauchement = 6614,
    Recalculer = 6615,
    SupprimerLignes = 6616,
    CaisseDisparue = 6617
};
constexpr int recalcul = 207;
constexpr int suppression = 2220; // no fund's record is open meanwhile

bool noteCorrection(int etape)
{
    const auto parametres = openFile<F_CRC0>();
    if (!hasRecord(SPREMIERE(parametres, 1)))
        return false;
    parametres->R0_.CRC[etape] = DECL_UT_Maintenant();
    return written(SMODIFIER(parametres));
}

// The number of one that was deleted since.
QString caisseDe(int numero)
{
    const QString nom = nomDeLaCaisse(numero);
    return nom.isEmpty() ? QString::number(numero) : nom;
}

class LigneSalarie : public Fiche<F_CRC> {
public:
    explicit LigneSalarie(const OptionsFiche& options) : Fiche(options)
    {
        bind("typeEntree", typeEntree_);
        bind("motifSortie", motifSortie_);
        onValidate(fiche.RS_DateDEntree, [this](FieldCall& call) {
            return yesIf(isFree(typedDate(call)) &&
                         dateInOrder(typedDate(call), 0, fiche.RS_DateDSortie));
        });
        onValidate(fiche.RS_DateDSortie, [this](FieldCall& call) {
            return yesIf(isFree(typedDate(call)) &&
                         dateInOrder(typedDate(call), fiche.RS_DateDEntree));
        });
        declareNumeroSecu(*this, fiche.FP_NumeroSecu, fiche.FP_CleSecu);
        constexpr int hoursDaysMonths = 750;
        onValidate(fiche.RS_DureeU, [](FieldCall& call) {
            return yesIf(LibelleCodeC(hoursDaysMonths).contains(call.value.text().trimmed()));
        });
        for (const auto& [valeur, codes] :
             {std::pair(&fiche.RS_CodeDirigeant, u"D"), {&fiche.RS_MajIdentifiant, u"123"}})
            onValidate(*valeur, [codes](FieldCall& call) {
                return yesIf(QStringView(codes).contains(call.value.text().trimmed()));
            });
        declareCode(fiche.RS_TypeDEntree, TypeTable::TypeEntree, typeEntree_);
        declareCode(fiche.RS_CodeDSortie, TypeTable::MotifDepart, motifSortie_);
        FIN_STD_DeclareCommande(recalcul, [this] {
            recompute();
            return ScreenAnswer::Redisplay;
        });
        beforeSaving([this](CommandCall& call) {
            if (std::ranges::any_of(autres_, [stay = sejour(fiche)](const Periode& other) {
                    return stay.debut <= other.fin && other.debut <= stay.fin;
                })) {
                MAIN_AfficheMessage(Boite::Information, Chevauchement);
                return call.stay();
            }
            const bool moved = copying() || sejour(fiche) != lu_;
            if (moved && MAIN_AfficheMessage(Boite::Question, Recalculer) == Reponse::Oui &&
                !recompute())
                return call.stay();
            return Check::GoOn;
        });
        whileSaving(
            [this] { return markOrigin() && noteCorrection(EtapeDeclaration::SalariesCorriges); });
    }

private:
    // No date stands for the bound of the year.
    Periode sejour(const F_CRC& ligne) const
    {
        return {ligne.RS_DateDEntree != 0 ? ligne.RS_DateDEntree.get() : annee_.debut,
                ligne.RS_DateDSortie != 0 ? ligne.RS_DateDSortie.get() : annee_.fin};
    }

    bool isFree(DayNumber date) const
    {
        const auto holds = [date](const Periode& stay) {
            return date >= stay.debut && date <= stay.fin;
        };
        if (date == 0 || (holds(annee_) && std::ranges::none_of(autres_, holds)))
            return true;
        MAIN_AfficheMessage(Boite::Information, Chevauchement);
        return false;
    }

    void declareCode(const FieldKey& champ, int table, QString& label)
    {
        onField(champ, [table, &label](FieldCall& call) {
            // With what the file says of it.
            if (const auto codes = openFile<F_TAB>(); call.displaying())
                label = TABLE_ChercheCode(codes, table, call.value.text())
                            ? QString("%1 (%2)").arg(codes->TA_Intitule, codes->TA_CodeDasCRC)
                            : QString();
            return controlCode(call, NatureCode::CodeTable, table);
        });
    }

    bool recompute()
    {
        if (CRC_X_RecalculeSalarie(fiche, autres_))
            return true;
        MAIN_AfficheMessage(Boite::Information, das_texts::OperationEchouee);
        return false;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.SA_NomPatronymique);
        annee_ = anneeDeclaree(fiche);
        lu_ = sejour(fiche);
        const auto lines = openFile<F_CRC>();
        CRC_CleLigneSalarie(lines, fiche.RS_NoCaisse, fiche.ET_Etablissement, fiche.SA_Matricule, 0,
                            0, {});
        autres_.clear();
        for (const F_CRC& line : recordsOf(lines, 1, &F_CRC::RS_NoCaisse, &F_CRC::ET_Etablissement,
                                           &F_CRC::SA_Matricule)) {
            if (copying() || line.NoEnreg != position())
                autres_.push_back(sejour(line));
        }
    }

    void beforeWrite() override
    {
        fiche.RS_GenerationDate = fiche.RS_DateDEntree != 0 || fiche.RS_DateDSortie != 0;
        const TDateHeure now =
            DECL_UT_MomentDeCorrection(fiche.RS_DateDerniereModif, fiche.RS_HeureDerniereModif);
        fiche.RS_DateDerniereModif = now.date;
        fiche.RS_HeureDerniereModif = now.heure;
    }

    // The file gives the dates of one who has several lines.
    bool markOrigin() const
    {
        if (!copying())
            return true;
        const auto lines = openFile<F_CRC>();
        std::vector<RecordNumber> others;
        CRC_CleLigneSalarie(lines, fiche.RS_NoCaisse, fiche.ET_Etablissement, fiche.SA_Matricule, 0,
                            0, {});
        for (F_CRC& line : recordsOf(lines, 1, &F_CRC::RS_NoCaisse, &F_CRC::ET_Etablissement,
                                     &F_CRC::SA_Matricule)) {
            if (line.RS_GenerationDate)
                continue;
            line.RS_GenerationDate = 1;
            if (!written(SMODIFIER(lines)))
                return false;
        }
        return true;
    }

    Periode annee_; // that of the line
    Periode lu_;
    std::vector<Periode> autres_; // his other lines in this fund and establishment
    QString typeEntree_;
    QString motifSortie_;
};

class ListeLignesSalaries : public ContexteListe {
public:
    explicit ListeLignesSalaries(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = ligne_, .mode = mode});
        FSS_L_DeclareRecherche(ligne_->SA_Matricule, ligne_->SA_NomPatronymique);
        bind("heure", heure_);
        bind("caisse", nomDeCaisse_);
        bind("etablissement", nomDEtablissement_);
        // A copy is a further stay of the same employee.
        onListCommand({Commande::Modifier, Commande::Dupliquer}, [this](OptionsFiche options) {
            options.serie = false;
            if (hasItsCaisse())
                corrigeFiche<LigneSalarie>(FicheSalarie, options);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, ligne_,
                             {.reserve = [] { return ReserveTraitement(suppression); },
                              .designation = ligne_->SA_NomPatronymique});
        });
        onListCommand(SupprimeCaisse, [this] { deleteCaisse(SupprimerLignes); });
        needRightOf(Commande::Supprimer, {SupprimeCaisse});
        onListCommand(ParEtablissement, Needs::Nothing, [this] {
            if (choose(NatureCode::Etablissement, etablissement_))
                filtre_ = ParEtablissement;
        });
        onListCommand(ParCaisse, Needs::Nothing, [this] {
            if (choose(NatureCode::Caisse, caisse_))
                filtre_ = ParCaisse;
        });
        onListCommand(Tout, Needs::Nothing, [this] { filtre_ = Tout; });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(
            !isStub(ligne_->ZR_RS_FlagInfosGenerales) && !caches_.contains(ligne_->SA_Matricule) &&
            (filtre_ != ParEtablissement || ligne_->ET_Etablissement == etablissement_) &&
            (filtre_ != ParCaisse || ligne_->RS_NoCaisse == caisse_));
    }

    void loadLigne() override
    {
        heure_ = heureDeModification(ligne_->RS_HeureDerniereModif);
        nomDeCaisse_ = caisseDe(ligne_->RS_NoCaisse);
        nomDEtablissement_ = titreEtablissement(ligne_->ET_Etablissement);
    }

    void ligneChoisie() override
    {
        for (const int filtre : {ParEtablissement, ParCaisse, Tout})
            MENU_CocheCommande(filtre == filtre_, filtre);
    }

private:
    enum CommandeCaisse {
        SupprimeCaisse = 151,
        ParEtablissement = 196,
        ParCaisse = 197,
        Tout = 203
    };

    bool choose(NatureCode nature, ValueRef code)
    {
        FileOwner owner;
        return hasCode(
            ChoisitCodeParNature({.owner = owner, .nature = nature, .code = code, .liste = true}));
    }

    bool hasItsCaisse()
    {
        const auto caisses = openFile<F_KES>();
        PoseCleNumero(caisses, ligne_->RS_NoCaisse);
        if (found(SCHERCHER(caisses, 1)))
            return true;
        deleteCaisse(CaisseDisparue);
        return false;
    }

    void deleteCaisse(Message question)
    {
        const int caisse = ligne_->RS_NoCaisse;
        if (MAIN_AfficheMessage(Boite::Confirmation, question, QString::number(caisse)) !=
            Reponse::Oui)
            return;
        if (!CRC_X_SupprimeLignes(caisse))
            MAIN_AfficheMessage(Boite::Information, das_texts::OperationEchouee);
    }

    const File<F_CRC> ligne_ = files().add<F_CRC>();
    const SalariesCaches caches_ = salariesHorsDeVue();
    QString heure_;
    QString nomDeCaisse_;
    QString nomDEtablissement_;
    int filtre_ = Tout;
    ShortString<5> etablissement_;
    Int16 caisse_;
};

class LigneEtablissement : public Fiche<F_CRC2> {
public:
    explicit LigneEtablissement(const OptionsFiche& options) : Fiche(options)
    {
        whileSaving([] { return noteCorrection(EtapeDeclaration::EtablissementsCorriges); });
    }

private:
    void recordLoaded() override { setSubtitle(fiche.RE_RaisonSocial); }

    void beforeWrite() override
    {
        const TDateHeure now = DECL_UT_Maintenant();
        fiche.RE_Date_DerniereModif = now.date;
        fiche.RE_Heure_DerniereModif = now.heure;
    }
};

struct ListeLignesEtablissements : ContexteListe {
    File<F_CRC2> ligne = files().add<F_CRC2>();
    QString heure;
    QString caisse;

    explicit ListeLignesEtablissements(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = ligne, .mode = mode});
        FSS_L_DeclareRecherche(ligne->ET_CodeEtab, ligne->RE_RaisonSocial);
        bind("heure", heure);
        bind("caisse", caisse);
        onListCommand(Commande::Modifier, [](const OptionsFiche& options) {
            corrigeFiche<LigneEtablissement>(FicheSite, options);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, ligne,
                             {.test = [this] { return !hasSalaries(); },
                              .reserve = [] { return ReserveTraitement(suppression); },
                              .designation = ligne->RE_RaisonSocial,
                              .testFirst = true});
        });
    }

    void loadLigne() override
    {
        heure = heureDeModification(ligne->RE_Heure_DerniereModif);
        caisse = caisseDe(ligne->RE_NoCaisse);
    }

    bool hasSalaries() const
    {
        return anyRecord<F_CRC>([this](const F_CRC& salarie) {
            return salarie.RS_NoCaisse == ligne->RE_NoCaisse &&
                   salarie.ET_Etablissement == ligne->ET_CodeEtab;
        });
    }
};

} // namespace

void CRC_L_Liste()
{
    EXECUTE2_OuvreListe<ListeLignesSalaries>(traitement, ListeSalaries, ModeListe::Gestion);
}

void CRC_L2_Liste()
{
    EXECUTE2_OuvreListe<ListeLignesEtablissements>(traitement, ListeEtablissements,
                                                   ModeListe::Gestion);
}

void declareCrcLineSamples()
{
    declareScreenSample(ListeSalaries, CRC_L_Liste);
    declareScreenSample(ListeEtablissements, CRC_L2_Liste);
    declareScreenSample(FicheSalarie, [] {
        openFiche<LigneSalarie>(FicheSalarie, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(FicheSite, [] {
        openFiche<LigneEtablissement>(FicheSite, OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
