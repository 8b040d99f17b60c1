// The navigation procedures of lists over a record file.
#include "core/forms/lists/file_position.h"
#include "core/forms/lists/navigation.h"

#include <algorithm>
#include <set>

namespace ravo {

namespace {

enum class Direction { Forward, Backward };

// Whether the row procedure is told which move brought a record, or only ever gets Filter.
enum class Questions { ByMove, FilterOnly };

class FileMove {
public:
    FileMove(DescripteurListe& liste, AppelNavigation& appel, Questions questions)
        : liste_(liste), appel_(appel), file_(liste.fichier), questions_(questions)
    {
    }

    MoveResult run();

private:
    MoveResult open();
    MoveResult step(Direction direction);
    MoveResult scroll(Direction direction);
    MoveResult jump(Direction direction);
    MoveResult toWindowEdge(int edge, int inwards);
    MoveResult backTo(RowPosition position) const;

    bool EtablitCourant();
    bool ParcoursFiltre(RowRequest move, Direction direction);
    bool firstRead(RowRequest move) const;
    bool readNext(Direction direction) const;
    bool seek() const;

    void hold();
    void release();
    void store(int slot) { liste_.fenetre[slot] = file_.recordNumber(); }
    int index() const { return liste_.ligneCourante; }

    DescripteurListe& liste_;
    AppelNavigation& appel_;
    const RecordFile& file_;
    Questions questions_;
};

MoveResult FileMove::run()
{
    switch (appel_.operation) {
    case ListOperation::Open:
        return open();
    case ListOperation::Previous:
        return step(Direction::Backward);
    case ListOperation::Next:
        return step(Direction::Forward);
    case ListOperation::Up:
        return scroll(Direction::Backward);
    case ListOperation::Down:
        return scroll(Direction::Forward);
    case ListOperation::Home:
        return jump(Direction::Forward);
    case ListOperation::End:
        return jump(Direction::Backward);
    case ListOperation::PageUp:
        return toWindowEdge(1, +1);
    case ListOperation::PageDown:
        return toWindowEdge(appel_.windowSize, -1);
    case ListOperation::Hold:
        hold();
        return MoveResult::Moved;
    case ListOperation::Take:
        store(appel_.slot);
        return MoveResult::Moved;
    case ListOperation::Load:
        return MoveResult::Moved;
    case ListOperation::SavePosition:
        appel_.position = file_.recordNumber();
        return MoveResult::Moved;
    case ListOperation::RestorePosition:
        return backTo(appel_.position);
    case ListOperation::Close:
        release();
        [[fallthrough]];
    case ListOperation::BackToSlot:
        return backTo(liste_.fenetre[appel_.slot]);
    default:
        return MoveResult::Failed;
    }
}

MoveResult FileMove::open()
{
    hold();
    liste_.fenetre = {};
    liste_.nbLignes = EtablitCourant() ? 1 : 0;
    if (liste_.nbLignes == 0)
        release();
    store(appel_.slot);
    appel_.firstRow = 0;
    return MoveResult::Moved;
}

MoveResult FileMove::step(Direction direction)
{
    const bool forward = direction == Direction::Forward;
    if (ParcoursFiltre(forward ? RowRequest::Next : RowRequest::Previous, direction)) {
        store(appel_.slot);
        return MoveResult::Moved;
    }
    appel_.firstRow = forward ? liste_.nbLignes - appel_.windowSize + 1 : 1;
    backTo(liste_.fenetre[appel_.slot]);
    return MoveResult::None;
}

// A step that moves the window along when it leaves it.
MoveResult FileMove::scroll(Direction direction)
{
    auto& window = liste_.fenetre;
    const RowPosition left = window[appel_.slot];
    if (step(direction) == MoveResult::None)
        return MoveResult::None;
    window[appel_.slot] = left;

    const int offset = direction == Direction::Forward ? +1 : -1;
    const int neighbour = appel_.slot + offset;
    if (neighbour >= 1 && neighbour <= appel_.windowSize) {
        const bool known = window[neighbour] == file_.recordNumber();
        return known ? MoveResult::MovedInWindow : MoveResult::Moved;
    }
    if (direction == Direction::Forward)
        std::shift_left(&window[1], &window[appel_.windowSize + 1], 1);
    else
        std::shift_right(&window[1], &window[appel_.windowSize + 1], 1);
    store(appel_.slot);
    appel_.firstRow += offset;
    return MoveResult::Moved;
}

MoveResult FileMove::jump(Direction direction)
{
    const bool home = direction == Direction::Forward;
    hold();
    ParcoursFiltre(home ? RowRequest::First : RowRequest::Last, direction);
    store(home ? 1 : appel_.windowSize);
    appel_.firstRow = home ? 1 : liste_.nbLignes - appel_.windowSize + 1;
    return MoveResult::Moved;
}

// The row at one end of the window, or the nearest one that still exists.
MoveResult FileMove::toWindowEdge(int edge, int inwards)
{
    hold();
    for (int slot = edge; slot >= 1 && slot <= appel_.windowSize; slot += inwards) {
        if (readAt(file_, liste_.fenetre[slot])) {
            store(edge);
            return MoveResult::Moved;
        }
    }
    return MoveResult::Failed;
}

MoveResult FileMove::backTo(RowPosition position) const
{
    return readAt(file_, position) ? MoveResult::Moved : MoveResult::Failed;
}

bool FileMove::EtablitCourant()
{
    if (FileBookmark untouched(file_);
        readAt(file_, file_.recordNumber()) || hasRecord(SPREMIERE(file_, index())))
        untouched.dismiss();
    else
        return false;

    const RecordNumber start = file_.recordNumber();
    if (ParcoursFiltre(RowRequest::Current, Direction::Forward))
        return true;
    // Every row may lie before the starting record.
    if (readAt(file_, start) && ParcoursFiltre(RowRequest::Previous, Direction::Backward))
        return true;
    readAt(file_, start);
    return false;
}

// Makes the move, then goes on in that direction until the row procedure accepts a record.
bool FileMove::ParcoursFiltre(RowRequest move, Direction direction)
{
    const bool fromAnEnd = move == RowRequest::First || move == RowRequest::Last;
    RowRequest question = questions_ == Questions::ByMove ? move : RowRequest::Filter;
    std::set<RecordNumber> soughtFrom;

    for (bool onRecord = firstRead(move); onRecord; question = RowRequest::Filter) {
        const RecordNumber candidate = file_.recordNumber();
        switch (SCROLL5_AppelleFonctionExterne(liste_, question)) {
        case RowAnswer::Accept:
            return true;
        case RowAnswer::Seek:
            // A record that sends the walk back to itself would do so for ever.
            if (question == RowRequest::Filter && !soughtFrom.insert(candidate).second)
                return false;
            onRecord = seek();
            break;
        case RowAnswer::Stop:
            if (!fromAnEnd)
                return false;
            onRecord = readNext(direction);
            break;
        default:
            if (question == RowRequest::Filter)
                onRecord = readNext(direction);
        }
    }
    return false;
}

bool FileMove::firstRead(RowRequest move) const
{
    switch (move) {
    case RowRequest::Next:
        return readNext(Direction::Forward);
    case RowRequest::Previous:
        return readNext(Direction::Backward);
    case RowRequest::First:
        return hasRecord(SPREMIERE(file_, index()));
    case RowRequest::Last:
        return hasRecord(SDERNIERE(file_, index()));
    default:
        return true;
    }
}

bool FileMove::readNext(Direction direction) const
{
    return hasRecord(direction == Direction::Forward ? SAVANCER(file_, index())
                                                     : SRECULER(file_, index()));
}

bool FileMove::seek() const
{
    return hasRecord(SCHERCHER(file_, index())) ||
           (questions_ == Questions::ByMove && hasRecord(SDERNIERE(file_, index())));
}

void FileMove::hold()
{
    SBLOQUER(file_, true);
    ++liste_.blocages;
}

// Only what the list took: the screen may hold the file too.
void FileMove::release()
{
    if (liste_.blocages == 0)
        return;
    SBLOQUER(file_, false);
    --liste_.blocages;
}

template <Questions questions>
MoveResult DeplaceFichier(DescripteurListe& liste, AppelNavigation& appel)
{
    return FileMove(liste, appel, questions).run();
}

MoveResult navigateFile(DescripteurListe& liste, AppelNavigation& appel, ListMove move)
{
    if (appel.operation != ListOperation::Refresh)
        return runMove(liste, appel, move);
    const RecordNumber kept = liste.fichier.recordNumber();
    SCROLL5_AppelleFonctionExterne(liste, RowRequest::Refresh);
    readAt(liste.fichier, kept);
    return MoveResult::Moved;
}

} // namespace

MoveResult GACHAMPS2_NavigationFichier(DescripteurListe& liste, AppelNavigation& appel)
{
    return navigateFile(liste, appel, DeplaceFichier<Questions::ByMove>);
}

MoveResult SCROLL5_NavigationFichier(DescripteurListe& liste, AppelNavigation& appel)
{
    return navigateFile(liste, appel, DeplaceFichier<Questions::FilterOnly>);
}

} // namespace ravo
