#include "toolkit/screens/toolkit.h"

#include "core/database/notifications.h"
#include "toolkit/fields/displays/chart.h"
#include "toolkit/fields/lists/column_chooser.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/standard_fields.h"
#include "toolkit/fields/word-processor/letter_dialogs.h"
#include "toolkit/screens/bars/screen_bars.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/search_screen.h"
#include "toolkit/screens/lists/xml_zoom.h"
#include "toolkit/screens/media/multimedia_field.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/waiting_screen.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QGraphicsScene>

#include <utility>

namespace ravo {

namespace {

void tellOpenScreens(const RecordChange& change)
{
    const std::vector<TMyMDIChild*> open = TMyMDIChild::openScreens();
    // One screen's handler may close another.
    for (const auto& ecran : std::vector<QPointer<TMyMDIChild>>(open.begin(), open.end())) {
        if (ecran)
            ecran->Notification(change.file);
    }
}

void declareListSamples()
{
    declareScreenSample(ContexteListe::ecranRecherche, [] {
        QString text;
        askSearchCriteria({ContexteListe::ecranRecherche, {.libelle = "DUP*"}, text, text});
    });
    declareScreenSample(TExterne().NumeroEcran(),
                        [] { ChoisitDansListeXML({"ZOOM/S40_G10_05_012_001.xml"}, {}); });
    declareScreenSample(ecranChoixColonnes,
                        [] { ListeChamps_Choisir(readListProperties({"T_RUB"}), {}); });
}

void declareLetterSamples()
{
    using namespace ecran_lettre;
    declareScreenSample(Image, [] {
        PlaceImage place{};
        double width = 200;
        enterImage(place, width);
    });
    declareScreenSample(Recherche, [] {
        TexteCherche text;
        enterRecherche(text);
    });
    declareScreenSample(Remplace, [] {
        TexteCherche text;
        enterRemplacement(text);
    });
    declareScreenSample(Paragraphe, [] {
        QTextBlockFormat format;
        enterParagraphe(format);
    });
}

// The types of field that no screen of the program uses.
class GraphiqueEtVideo : public ContexteEcran {
public:
    GraphiqueEtVideo() { bind("video", video_); }

    void init() override
    {
        constexpr int width = 120;
        QGraphicsScene& scene = static_cast<TMyMDIChild&>(ecran()).find<TGraph2>()->scene();
        for (int left = width; const int height : {300, 650, 500, 900}) {
            scene.addRect(left, TGraph2::hauteur - height, width, height, Qt::NoPen,
                          Colour::accent);
            left += 2 * width;
        }
    }

private:
    QString video_ = "film.avi";
};

void declareMediaSample()
{
    constexpr int ecranGraphique = 7810;
    declareScreenSample(ecranGraphique,
                        [] { OuvreEcran(ecranGraphique, std::make_shared<GraphiqueEtVideo>()); });
}

} // namespace

void initialiseToolkit()
{
    static bool initialised = false;
    if (std::exchange(initialised, true))
        return;
    registerStandardFields();
    registerListFields(); // after the standard fields, whose grids it keeps
    installScreenBars();
    registerMultimediaField();
    FIN_STD_Initialise();
    CrochetNotificationMoteur = tellOpenScreens;
    installWaitingScreen();
    declareListSamples();
    declareLetterSamples();
    declareMediaSample();
}

} // namespace ravo
