#include "features/generator/form_editor.h"

#include "core/payroll/payslips/payslip_forms.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/sample_form.h"
#include "core/runtime/interaction.h"
#include "features/generator/catalogue.h"
#include "features/generator/documents.h"
#include "features/generator/template_editor.h"
#include "features/generator/template_report.h"
#include "toolkit/common/text_choice.h"
#include "toolkit/designer/commands.h"
#include "toolkit/designer/designer_field.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>

namespace ravo {

namespace {

constexpr int ecranFormulaire = 7626, ecranBulletin = 7627;
constexpr int messageIllisible = 7615;

// What the screen's menus send, and the designer's own command.
constexpr std::pair<int, int> designerCommands[]{
    {3, form_command::Cut},
    {4, form_command::Copy},
    {6, form_command::Paste},
    {26, form_command::PageBreakTool},
    {commande_modele::SupprimeChamp, form_command::Delete},
    {67, form_command::Properties},
    {68, form_command::Font},
    {69, form_command::CentreAcross},
    {70, form_command::CentreDown},
    {80, form_command::PageSetup},
    {91, form_command::RoundedFrameTool},
    {92, form_command::SelectionTool},
    {160, form_command::TextTool},
    {162, form_command::FrameTool},
    {163, form_command::ColumnTool},
    {164, form_command::LineTool},
    {165, form_command::PictureTool},
    {166, form_command::ObjectList},
    {201, form_command::Colours},
    {202, form_command::Frame},
    {203, form_command::Justification},
    {204, form_command::Position},
    {205, form_command::InsertRow},
    {206, form_command::InsertColumn},
    {207, form_command::RemoveRow},
    {208, form_command::RemoveColumn},
    {209, form_command::FirstAlignment},
    {210, form_command::FirstAlignment + 1},
    {211, form_command::FirstAlignment + 2},
    {212, form_command::FirstAlignment + 3},
    {213, form_command::FirstAlignment + 4},
    {214, form_command::FirstAlignment + 5},
    {215, form_command::FirstAlignment + 6},
    {216, form_command::LastAlignment},
    {217, form_command::FitWidth},
    {218, form_command::FitHeight},
    {219, form_command::ToggleAlignmentBar},
    {221, form_command::BandProperties},
};
constexpr int MargesImprimante = 220;

// By its field here. One that a base form brings has none: its value then says all.
QString descriptionOf(const MaskDescriptor& data, const ChampsModele& champs)
{
    const auto known = champs.find(data.word(MaskDescriptor::FieldNumber));
    if (known != champs.end())
        return decritPourCopie(known->second);
    const F_CRT* field =
        entreeDictionnaire(data[MaskDescriptor::File], data[MaskDescriptor::Field]);
    return field ? decritPourCopie(colonneSur(field)) : QString();
}

MaskDescriptor dataOf(const ColonneGA& champ)
{
    using D = MaskDescriptor;
    D data;
    data.setWord(D::FieldNumber, champ.numero)
        .set(D::Width, int(champ.largeur))
        .set(D::Kind, champ.champ ? PrintedType(int(champ.champ->CR_Type)) : PrintedType::Real);
    if (champ.champ)
        data.set(D::File, int(champ.champ->CR_Groupe)).set(D::Field, int(champ.champ->CR_Numero));
    return data;
}

class EditeurDeFormulaire : public EditeurDeModele {
public:
    EditeurDeFormulaire(const File<FETATS>& etat, FormulaireGA formulaire, bool consultation)
        : EditeurDeModele(etat, consultation), ouvert_(std::move(formulaire.dessin))
    {
        champs = std::move(formulaire.champs);
        source = formulaire.source;
        for (const auto& [commande, designers] : designerCommands)
            declare(commande, [this, command = designers] {
                designer().Commande(command);
                showEtats();
            });
        declare(MargesImprimante, [this] { designer().MargesImprimante(); });
    }

    void init() override
    {
        EditeurDeModele::init();
        if (!ouvert_)
            return;
        designer().setForm(*std::exchange(ouvert_, std::nullopt));
        designer().describeVariable = [this](const TObjetItem& variable) {
            return descriptionOf(variable.data, champs);
        };
        designer().adoptVariable = [this](TObjetItem& copy, const QString& description) {
            const std::optional<int> numero = copyChamp(copy.fieldNumber(), description);
            if (numero)
                copy.setFieldNumber(*numero);
            return numero.has_value();
        };
        designer().stateChanged = [this] { showEtats(); };
        showEtats();
    }

private:
    TMyMDIChild& fenetre() const { return static_cast<TMyMDIChild&>(ecran()); }
    TFormulaire& designer() const { return fenetre().find<TFormulaire2>()->designer(); }

    void showEtats()
    {
        CommandStates& states = fenetre().commands();
        for (const auto& [commande, designers] : designerCommands) {
            if (const bool available = designer().available(designers);
                available != states.available(commande))
                states.setEnabled(commande, available);
            if (const std::optional<bool> checked = designer().checked(designers))
                states.setChecked(commande, *checked);
        }
    }

    bool documentModifie() const override { return designer().modified(); }
    bool write(const QString& nom) override
    {
        designer().TermineSelection();
        return saveFormulaireGA(nom, designer().form(), champs, source);
    }
    void noteEnregistrement() override { designer().markSaved(); }

    // The next click in a band places it.
    void insert(int numero) override
    {
        designer().prepareVariable(dataOf(champs.at(numero)), champs.at(numero).titre);
    }

    std::vector<int> champsChoisis() const override
    {
        std::vector<int> numbers;
        for (const TObjetItem* variable : designer().selectedVariables())
            numbers.push_back(variable->fieldNumber());
        return numbers;
    }

    void replace(const std::map<int, int>& nouveaux) override
    {
        for (TObjetItem* variable : variablesOf(designer().form())) {
            if (const auto nouveau = nouveaux.find(variable->fieldNumber());
                nouveau != nouveaux.end()) {
                const ColonneGA& champ = champs.at(nouveau->second);
                variable->object.text = toCp1252(champ.titre.text());
                variable->data = dataOf(champ);
            }
        }
        designer().refresh();
    }

    std::optional<Form> ouvert_; // until the screen shows it
};

// What a new payslip starts from: "BASEBUL3.FOR", or the user's choice when there are others.
std::optional<QString> baseDuBulletin()
{
    const QStringList bases =
        QDir(productPath("GA")).entryList({"BASEBUL?.FOR"}, QDir::Files, QDir::Name);
    if (bases.isEmpty())
        return BasePayslipName;
    const std::optional<int> chosen = chooseTexte(bases);
    return chosen ? std::optional("GA/" + bases[*chosen]) : std::nullopt;
}

// None when the user gives up.
std::optional<FormulaireGA> nouveauFormulaire(bool bulletin)
{
    const std::optional<QString> name = bulletin ? baseDuBulletin() : BaseFormName;
    if (!name)
        return std::nullopt;
    FormulaireGA formulaire;
    FormReading base = readFormFile(*name);
    formulaire.dessin = base ? std::move(base.form) : baseForm();
    for (TObjetItem* variable : variablesOf(formulaire.dessin)) {
        const int numero = int(formulaire.champs.size()) + 1;
        const auto champ = champDecrit(descriptionOf(variable->data, {}));
        if (champ)
            formulaire.champs[numero] = *champ;
        variable->setFieldNumber(champ ? numero : 0);
    }
    return formulaire;
}

constexpr int catalogueDesBulletins = 262;

bool isBulletin(const QString& code)
{
    const std::optional<FETATS> etat = etatNomme(code);
    return etat && etat->ET_Genre == GenreDocumentGA::Bulletin;
}

bool chooseBulletin(QString& code)
{
    const auto chosen = chooseDocumentGA(catalogueDesBulletins, {GenreDocumentGA::Bulletin});
    if (chosen)
        code = chosen->ET_Nom.text().trimmed();
    return chosen.has_value();
}

} // namespace

bool GA_LanceFormulaire(const File<FETATS>& etat, bool consultation)
{
    const bool bulletin = etat->ET_Genre == GenreDocumentGA::Bulletin;
    const bool isNew = etat->ET_Nom.isBlank();
    std::optional<FormulaireGA> formulaire =
        isNew ? nouveauFormulaire(bulletin) : loadFormulaireGA(etat->ET_Nom);
    if (!formulaire && isNew)
        return false;
    if (!formulaire) {
        MAIN_AfficheMessage(Boite::Information, messageIllisible, etat->ET_Titre);
        return false;
    }
    const auto editor =
        std::make_shared<EditeurDeFormulaire>(etat, std::move(*formulaire), consultation);
    OuvreEcran(bulletin ? ecranBulletin : ecranFormulaire, editor, {.alwaysModal = true});
    return editor->enregistre;
}

void registerFormEditor()
{
    saveDocumentGA(GenreDocumentGA::Formulaire, GA_LanceFormulaire, GenreEdition::DocumentGA);
    saveDocumentGA(GenreDocumentGA::EtatDesMenus, GA_LanceFormulaire, GenreEdition::DocumentGA);
    saveDocumentGA(GenreDocumentGA::Bulletin, GA_LanceFormulaire);
    bulletinsDessines = {
        .existe = isBulletin, .choisit = chooseBulletin, .ecrit = writeBulletinDessine};
    const auto sample = [](int ecran, int genre, const QString& livre) {
        declareScreenSample(ecran, [=] {
            const File<FETATS> etat = openCatalogueGA();
            const std::optional<FETATS> known = etatNomme(livre);
            if (!known || !found(readRecord(etat, known->NoEnreg)))
                etat->ET_Genre = genre;
            GA_LanceFormulaire(etat);
        });
    };
    sample(ecranFormulaire, GenreDocumentGA::Formulaire, "FOR00001");
    sample(ecranBulletin, GenreDocumentGA::Bulletin, "BUL00001");
}

} // namespace ravo
