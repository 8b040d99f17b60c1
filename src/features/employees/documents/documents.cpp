#include "features/employees/documents/documents.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/employees/record/employee_entry.h"
#include "features/employees/sample_employee.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {
namespace {

using enum ProprietaireDocuments;

enum Ecran {
    DocumentsEntretien = 1138,
    DocumentsSalarie = 1153,
    GenreEtTitre = 1154,
    DocumentsSouhait = 1269,
    TitreSeul = 1270,
};
enum Genre : Byte { Tous = 0, Paie = 1, Carrieres = 4 };

constexpr int commandeDecrire = 160;
constexpr int groupeEcran = 201;
constexpr int messageSansProgramme = 416;
constexpr int messageIntrouvable = 420;
constexpr int messageCheminRefuse = 935;

// The path may come from a workstation of another system.
QString nameOf(const QString& chemin)
{
    return chemin.section(QRegularExpression(R"([/\\])"), -1);
}

// Asks for the title, and for the kind of an employee's document.
bool decrit(F_PIECESJOINTES& document)
{
    const auto contexte = std::make_shared<ContexteEcran>();
    QString nom = nameOf(document.PJ_Fichier);
    contexte->bind(groupeEcran, 2, document.PJ_Type);
    contexte->bind(groupeEcran, 4, nom);
    contexte->bind(groupeEcran, 5, document.PJ_Titre);
    contexte->onField(document.PJ_Type, {.display = [](FieldCall& call) {
                          RetireCodes(call.field, 1u << Tous);
                          return Answer::Yes;
                      }});
    return OuvreEcran(document.PJ_Type <= Carrieres ? GenreEtTitre : TitreSeul, contexte,
                      {.alwaysModal = true}) == Commande::Valider;
}

class Documents : public ContexteListe {
public:
    explicit Documents(const DemandeDocuments& demande)
        : demande_(demande), filtre_(duSalarie() ? Byte(Paie) : Byte(demande.proprietaire))
    {
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = document_});
        setSubtitle(demande.designation);
        bind(groupeEcran, 1, demande_.designation);
        bind(groupeEcran, 2, filtre_);
        bind(groupeEcran, 4, nom_);
        onValidate(filtre_, [this](FieldCall& call) {
            filtre_ = Byte(call.value.integer());
            return Answer::YesRedisplay;
        });

        onListCommand(Commande::Modifier, [this] { open(); });
        if (demande.consultation)
            return;
        onListCommand(Commande::Creer, [this] { add(); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(commandeDecrire, [this] { change(); });
    }

    void init() override
    {
        // Who only consults may still filter the documents, and open them.
        ecran().FixeEnConsultation(false);
        ContexteListe::init();
        MENU_RetireCommande(demande_.consultation, commandeDecrire);
    }

    bool modifies = false;

private:
    bool duSalarie() const { return demande_.proprietaire == Salarie; }

    RowAnswer acceptLigne() override
    {
        const bool his = document_->PJ_Numero == demande_.numero;
        if (filtre_ == Tous)
            return document_->PJ_Type > Carrieres ? RowAnswer::Stop : acceptIf(his);
        if (!his || document_->PJ_Type != filtre_)
            return RowAnswer::Stop;
        return acceptIf(!(document_->ZR_PJ_InfosGenerales & MarqueAnnexe::Supprimee));
    }

    bool prepareCle(Bord bord) override
    {
        const bool fin = bord == Bord::Fin;
        PrepareClePieceJointe(document_, filtre_ == Tous && fin ? Byte(Carrieres) : filtre_,
                              demande_.numero + fin);
        return true;
    }

    void loadLigne() override { nom_ = nameOf(document_->PJ_Fichier); }

    void open()
    {
        const QString chemin = document_->PJ_Fichier;
        if (!QFileInfo(chemin).isFile())
            MAIN_AfficheMessage(Boite::Information, messageIntrouvable, nameOf(chemin));
        else if (!openDocument(chemin))
            MAIN_AfficheMessage(Boite::Information, messageSansProgramme, nameOf(chemin));
    }

    void add()
    {
        const auto chemin = interaction().chooseFile({.title = programText(u"ANXDOC")});
        if (!chemin)
            return;
        F_PIECESJOINTES document;
        document.PJ_Type = filtre_ == Tous ? Byte(Paie) : filtre_;
        document.PJ_Numero = demande_.numero;
        document.PJ_Fichier = *chemin;
        document.ZR_PJ_InfosGenerales = duSalarie() ? 0 : MarqueAnnexe::Ajoutee;
        // Cut short or with a letter replaced, it would name another file.
        if (document.PJ_Fichier.text() != *chemin)
            MAIN_AfficheMessage(Boite::Information, messageCheminRefuse);
        else if (demande_.proprietaire == Entretien || decrit(document))
            modifies |= write(document);
    }

    void change()
    {
        F_PIECESJOINTES document = *document_;
        if (decrit(document) && readAt(document_, document.NoEnreg))
            write(document);
    }

    // The list follows the document to its kind.
    bool write(const F_PIECESJOINTES& document)
    {
        *document_ = document;
        if (!writeAtomically(
                document_,
                [this] {
                    return document_.recordNumber() == 0 ? SCREER(document_) : SMODIFIER(document_);
                },
                {}, "FSSECR"))
            return false;
        if (filtre_ != Tous)
            filtre_ = document.PJ_Type;
        FSS_L_GardePosition();
        return true;
    }

    void remove()
    {
        Byte& marque = document_->ZR_PJ_InfosGenerales;
        const bool definitif = duSalarie() || marque & MarqueAnnexe::Ajoutee;
        marque |= MarqueAnnexe::Supprimee;
        const auto write = [&] { return definitif ? SDETRUIRE(document_) : SMODIFIER(document_); };
        if (writeAtomically(document_, write, {}, "FSSSUP") && !definitif)
            modifies = true;
    }

    const File<F_PIECESJOINTES> document_ = files().add<F_PIECESJOINTES>();
    DemandeDocuments demande_;
    Byte filtre_; // the PJ_Type shown
    QString nom_;
};

int screenOf(ProprietaireDocuments proprietaire)
{
    if (proprietaire == Salarie)
        return DocumentsSalarie;
    return proprietaire == Entretien ? DocumentsEntretien : DocumentsSouhait;
}

} // namespace

bool PIECESJOINTES_GereDocuments(const DemandeDocuments& demande)
{
    const auto documents = std::make_shared<Documents>(demande);
    OuvreEcran(screenOf(demande.proprietaire), documents, {.alwaysModal = true});
    return documents->modifies;
}

void registerDocuments()
{
    registerEmployeeModule({PageSalarie::Documents},
                           {.ecran = [](int) { return int(DocumentsSalarie); },
                            .cree =
                                [](const DemandeModule& module) {
                                    return std::make_shared<Documents>(DemandeDocuments{
                                        .numero = module.salarie.SA_CompteurNumero,
                                        .designation = identiteSalarie(module.salarie),
                                        .consultation = module.consultation});
                                }});

    for (const ProprietaireDocuments proprietaire : {Salarie, Entretien, Souhait}) {
        declareScreenSample(screenOf(proprietaire), [proprietaire] {
            PIECESJOINTES_GereDocuments({.proprietaire = proprietaire,
                                         .numero = 1,
                                         .designation = identiteSalarie(sampleEmployee<F_SAL>())});
        });
    }
    for (const auto& [ecran, type] :
         {std::pair(GenreEtTitre, Byte(Paie)), {TitreSeul, Byte(Souhait)}}) {
        declareScreenSample(ecran, [type = type] {
            F_PIECESJOINTES document;
            document.PJ_Type = type;
            document.PJ_Fichier = "contrat de travail.pdf";
            decrit(document);
        });
    }
}

} // namespace ravo
