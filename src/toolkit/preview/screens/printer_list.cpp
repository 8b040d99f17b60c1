#include "toolkit/preview/screens/printer_list.h"

#include "core/printing/file_dialogs.h"
#include "core/printing/print_job.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/preview/screens/printer_import.h"
#include "toolkit/preview/screens/printer_record.h"
#include "toolkit/preview/screens/printer_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

constexpr int EcranListe = 13, EcranEdition = 15, EcranImportation = 16, EcranSuppression = 91;
constexpr int FileIsFull = 100;
constexpr int MaskGroup = 88;

// The list opens where it was left.
QString lastCode;

bool isNumbered(const Destination& destination)
{
    return destination.number() > 0;
}

// A range of printers, to print or to import.
class PlageImprimantes : public ContexteStandard {
public:
    explicit PlageImprimantes(int ecran)
    {
        constexpr int GroupeBornes = 200, ChampDebut = 7, ChampFin = 8;
        if (const std::vector<Destination> printers = destinationsWhere(isNumbered);
            !printers.empty()) {
            first_ = Byte(printers.front().number());
            last_ = Byte(printers.back().number());
        }
        bind(GroupeBornes, 1, first_);
        bind(GroupeBornes, 2, last_);
        onValidate(ChampDebut, [this](FieldCall& call) {
            zoom(call);
            last_ = std::max(last_, Byte(call.value.integer()));
            return Answer::YesRedisplay;
        });
        onValidate(ChampFin, [this](FieldCall& call) {
            zoom(call);
            return call.value.integer() >= first_ ? Answer::YesRedisplay : Answer::No;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this, ecran] {
            const bool done = ecran == EcranEdition ? print() == ResultatEdition::Faite : read();
            return done ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
    }

private:
    static void zoom(FieldCall& call)
    {
        const auto chosen = call.zoom()
                                ? pickDestination(ecran_impression::ChoixDestination, isNumbered,
                                                  zeroPadded(call.value.integer(), 2))
                                : std::nullopt;
        if (chosen)
            call.value.setNumber(chosen->number());
    }

    bool read() const
    {
        QString file;
        return DemandeNomFichier(ModeFichier::Ouvrir, file) &&
               importPrinters(LibelleCodeI(MaskGroup, 1), file, first_, last_);
    }

    ResultatEdition print() const
    {
        std::vector<Destination> printers = destinationsWhere([this](const Destination& each) {
            return isNumbered(each) && each.number() >= first_ && each.number() <= last_;
        });
        std::vector<Destination>::iterator printer;
        std::map<int, QByteArray>::iterator sequence;
        const auto readPrinter = [&](DemandeFiche demande) {
            return readFrom(printers, printer, demande);
        };
        const auto readSequence = [&](DemandeFiche demande) {
            return readFrom(printer->sequences, sequence, demande);
        };
        QString text;
        const auto value = [&](const DescripteurChamp& champ) {
            if (champ.CodeFile == groupeImprimante)
                return champImprimante(*printer, champ.CodeChamp);
            text = champ.CodeChamp == 1 ? sequenceLabel(sequence->first)
                                        : sequenceNotation(sequence->second);
            return ValueRef(text);
        };
        return IMPRESS_LanceEdition(LibelleCodeI(MaskGroup, 1), value,
                                    {.levels = {{0, {readPrinter}}, {1, {readSequence}}}});
    }

    Byte first_ = 1;
    Byte last_ = 1;
};

void openRange(int ecran)
{
    OuvreEcran(ecran, std::make_shared<PlageImprimantes>(ecran), {.alwaysModal = true});
}

bool confirmsDeletion(Destination printer)
{
    const auto binder = [&](const DescripteurChamp& champ) {
        return champImprimante(printer, champ.CodeChamp);
    };
    return WINSTD_OuvreEcranStandard(EcranSuppression, {.binder = binder}) == Commande::Valider;
}

class ListeImprimantes : public PrinterRows {
public:
    ListeImprimantes() : PrinterRows(isListedPrinter, lastCode)
    {
        FIN_STD_DeclareCommande(Commande::Creer, [this] { return create(); });
        FIN_STD_DeclareCommande(Commande::Modifier, [this] {
            return selected() ? showOn(ROOTUNIT_FicheImprimante(selected())) : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Supprimer, [this] { return remove(); });
        FIN_STD_DeclareCommande(Commande::Imprimer, [] {
            openRange(EcranEdition);
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Importer, [this] {
            openRange(EcranImportation);
            return showOn(selected() ? selected()->code : QString());
        });
    }

    ~ListeImprimantes() override { lastCode = selected() ? selected()->code : QString(); }

private:
    ScreenAnswer showOn(const QString& code)
    {
        reload(code);
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer create()
    {
        if (hasRoomForDestination())
            return showOn(ROOTUNIT_FicheImprimante(nullptr));
        MERREUR(FileIsFull);
        return ScreenAnswer::Stay;
    }

    ScreenAnswer remove()
    {
        if (rowCount() < 2 || !selected()) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
        const Destination printer = *selected();
        if (confirmsDeletion(printer))
            deleteDestination(printer.code);
        return showOn(printer.code);
    }
};

} // namespace

void ROOTUNIT_ListeImprimantes()
{
    OuvreEcran(EcranListe, std::make_shared<ListeImprimantes>());
}

void declarePrinterSamples()
{
    declareScreenSample(EcranListe, ROOTUNIT_ListeImprimantes);
    for (const int ecran : {EcranEdition, EcranImportation})
        declareScreenSample(ecran, [ecran] { openRange(ecran); });
    declareScreenSample(EcranSuppression, [] { confirmsDeletion(allDestinations().front()); });
    declareScreenSample(ecran_impression::FicheImprimante,
                        [] { ROOTUNIT_FicheImprimante(&allDestinations().front()); });
    declareSubScreenSample(ecran_impression::SequencesLibres, ecran_impression::FicheImprimante);
    for (const int ecran : {ecran_impression::ChoixDestination, ecran_impression::ChoixImprimante})
        declareScreenSample(ecran, [ecran] { pickDestination(ecran, isNumbered, {}); });
}

} // namespace ravo
