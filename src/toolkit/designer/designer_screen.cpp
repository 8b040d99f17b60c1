#include "toolkit/designer/designer_screen.h"

#include "core/platform/paths.h"
#include "core/printing/form/sample_form.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "toolkit/designer/designer_field.h"
#include "toolkit/designer/dialogs/designer_dialog.h"
#include "toolkit/designer/dialogs/object_dialog.h"
#include "toolkit/designer/dialogs/object_lists.h"
#include "toolkit/designer/dialogs/page_dialogs.h"
#include "toolkit/designer/dialogs/variable_dialog.h"
#include "toolkit/designer/form_output.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_window.h"

#include <QFileInfo>

namespace ravo {

namespace {

constexpr int DesignerCommand = 5;
constexpr int New = 7420, Open = 7421, Save = 7422, SaveAs = 7423;

class DesignerScreen : public ContexteStandard {
public:
    explicit DesignerScreen(std::optional<Form> shown = {}) : first_(std::move(shown))
    {
        for (const int command : TFormulaire::commands())
            declare(command, [this, command] { designer().Commande(command); });
        declare(New, [this] { startAnew(); });
        declare(Open, [this] { Ouvre(); });
        declare(Save, [this] { save(name_); });
        declare(SaveAs, [this] { save({}); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] {
            return ConfirmeEnregistrement() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        if (first_)
            designer().setForm(*std::exchange(first_, std::nullopt));
        designer().stateChanged = [this] { showStates(); };
        showStates();
    }

    void done() override
    {
        designer().stateChanged = {};
        ContexteStandard::done();
    }

private:
    TMyMDIChild& window() const { return static_cast<TMyMDIChild&>(ecran()); }
    TFormulaire& designer() const { return window().find<TFormulaire2>()->designer(); }

    void declare(int command, const std::function<void()>& run)
    {
        FIN_STD_DeclareCommande(command, [run] {
            run();
            return ScreenAnswer::Stay;
        });
    }

    void showStates()
    {
        const TFormulaire& shown = designer();
        CommandStates& states = window().commands();
        for (const int command : TFormulaire::commands()) {
            if (const bool available = shown.available(command);
                available != states.available(command))
                states.setEnabled(command, available);
            if (const std::optional<bool> checked = shown.checked(command))
                states.setChecked(command, *checked);
        }
    }

    void setName(const QString& name)
    {
        name_ = name;
        setSubtitle(fileNameOf(name));
    }

    std::optional<QString> DemandeFichier(FileRequest::Kind kind) const
    {
        const QString folder = QFileInfo(productPath(SampleFormName)).path();
        const QString start = !name_.isEmpty()            ? name_
                              : kind == FileRequest::Save ? folder + "/FORMULAIRE.FOR"
                                                          : folder;
        return interaction().chooseFile({kind, {}, start, programText(u"FORFIL")});
    }

    void startAnew()
    {
        if (!ConfirmeEnregistrement())
            return;
        designer().Nouveau();
        setName({});
    }

    void Ouvre()
    {
        if (!ConfirmeEnregistrement())
            return;
        if (const auto name = DemandeFichier(FileRequest::Open); name && designer().Charge(*name))
            setName(*name);
    }

    // Asks for a name when none is given.
    bool save(const QString& given)
    {
        const auto name = given.isEmpty() ? DemandeFichier(FileRequest::Save) : given;
        if (!name || !designer().Enregistre(*name))
            return false;
        setName(*name);
        return true;
    }

    // Whether the form may be left.
    bool ConfirmeEnregistrement()
    {
        if (!designer().modified())
            return true;
        const int answer = MAIN_AfficheBoite(designer_screen::Confirmation);
        return answer == Reponse::Enregistrer ? save(name_) : answer == Reponse::Abandonner;
    }

    std::optional<Form> first_;
    QString name_;
};

void declareSamples()
{
    using namespace designer_screen;
    const auto sample = [](int screen, const std::function<void(Form&)>& open) {
        declareScreenSample(screen, [open] {
            Form form = sampleForm();
            open(form);
        });
    };
    const auto column = [](Form& form) -> TObjetItem& { return form.bands[1].objects[1]; };
    sample(Window, [](Form& form) { OuvreEcran(Window, std::make_shared<DesignerScreen>(form)); });
    sample(Object, [](Form& form) {
        editProperties({form.bands[0].objects[3], 4, ObjectAspect::All, {}, [](auto&) {}});
    });
    sample(Column, [=](Form& form) { editColumnCells(column(form), 2, {}, [] {}); });
    sample(ObjectList, [](Form& form) { listBandObjects(form.bands[1], {}); });
    sample(Page, MiseEnPageFormulaire);
    sample(Band, [](Form& form) { editBand(form.bands[2]); });
    sample(Space, [](Form& form) { askSpace(form.bands[1], Qt::Vertical, false); });
    sample(Repetition, [](Form&) { askRepetition(); });
    sample(Variable, [=](Form& form) { EditeReference(column(form).cells[1]); });
    sample(Export, exportForm);
    declareScreenSample(CellKind, Column, {.number = 200});
    declareScreenSample(Rank, ObjectList, {.number = 208});
    declareScreenSample(VariableFormat, Variable, {.number = 320});
}

} // namespace

void FORMGA_LanceFormulaires()
{
    OuvreEcran(designer_screen::Window, std::make_shared<DesignerScreen>(), {.workspace = true});
}

void registerFormDesigner()
{
    SAISVARS_FixeFabriqueType(FieldKind::FormDesigner, factoryOf<TFormulaire2>());
    registerCommand({.numero = DesignerCommand,
                     .besoin = Besoin::Rien,
                     .run = FORMGA_LanceFormulaires,
                     .droit = DesignerCommand * 100});
    declareSamples();
}

} // namespace ravo
