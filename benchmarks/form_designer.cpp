// A form of 500 objects must open in under 100 ms, and follow a drag in under 16 ms.
#include "core/platform/paths.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/files.h"
#include "toolkit/designer/designer.h"
#include "toolkit/designer/view/work_area.h"

#include <QApplication>
#include <QMouseEvent>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include <numeric>

namespace ravo {
namespace {

constexpr int ObjectCount = 500, PerRow = 14;
const QString FileName = "DENSE.FOR";

// All its objects are in sight.
bool writeDenseForm()
{
    Form form = newForm();
    FormBand& band = form.bands.emplace_back(FormBand{.height = 700 * TwipsPerPixel});
    for (int rank = 0; rank < ObjectCount; ++rank) {
        const QPoint at(10 + rank % PerRow * 54, 10 + rank / PerRow * 18);
        TObjetItem item = newFormObject(FormKind(rank % 2), at * TwipsPerPixel, form.page);
        item.object.text = "Objet " + QByteArray::number(rank);
        band.objects.push_back(item);
    }
    return replaceFile(FileName, formFile(form));
}

struct ShownDesigner : TFormulaire {
    ShownDesigner()
    {
        resize(1200, 800);
        show();
        Charge(FileName);
        QApplication::processEvents();
    }

    void mouse(QEvent::Type type, QPoint at)
    {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(zone().viewport(), &event);
        QApplication::processEvents(); // the scene notes what changed
        QApplication::processEvents(); // the view paints it
    }
};

void Open(benchmark::State& state)
{
    ShownDesigner designer;
    for (auto _ : state) {
        designer.setForm(newForm());
        designer.Charge(FileName);
        designer.repaint();
    }
}
BENCHMARK(Open)->Unit(benchmark::kMillisecond);

// The argument is the number of objects that are dragged.
void Drag(benchmark::State& state)
{
    ShownDesigner designer;
    ObjectRanks ranks(state.range(0));
    std::iota(ranks.begin(), ranks.end(), 0);
    designer.zone().select(0, ranks);
    const QPoint from =
        designer.zone().toViewport(0, designer.form().bands[0].objects[0].rect().center());
    designer.mouse(QEvent::MouseButtonPress, from);
    int step = 0;
    for (auto _ : state)
        designer.mouse(QEvent::MouseMove, from + QPoint(5, 5) * (1 + ++step % 2));
    if (!designer.modified())
        state.SkipWithError("nothing moved");
}
BENCHMARK(Drag)->Arg(1)->Arg(50)->Arg(ObjectCount)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    const QApplication application(argc, argv);
    const QTemporaryDir productFolder;
    ravo::setProductFolder(productFolder.path());
    if (!ravo::writeDenseForm())
        return 1;
    benchmark::RunSpecifiedBenchmarks();
}
