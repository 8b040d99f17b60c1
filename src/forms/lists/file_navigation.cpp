// The navigation procedures of lists over a record file.
#include "forms/lists/file_position.h"
#include "forms/lists/navigation.h"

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
        : m_liste(liste), m_appel(appel), m_file(liste.fichier), m_questions(questions)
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
    void store(int slot) { m_liste.fenetre[slot] = m_file.recordNumber(); }
    int index() const { return m_liste.ligneCourante; }

    DescripteurListe& m_liste;
    AppelNavigation& m_appel;
    const RecordFile& m_file;
    Questions m_questions;
};

MoveResult FileMove::run()
{
    switch (m_appel.operation) {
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
        return toWindowEdge(m_appel.windowSize, -1);
    case ListOperation::Hold:
        hold();
        return MoveResult::Moved;
    case ListOperation::Take:
        store(m_appel.slot);
        return MoveResult::Moved;
    case ListOperation::Load:
        return MoveResult::Moved;
    case ListOperation::SavePosition:
        m_appel.position = m_file.recordNumber();
        return MoveResult::Moved;
    case ListOperation::RestorePosition:
        return backTo(m_appel.position);
    case ListOperation::Close:
        release();
        [[fallthrough]];
    case ListOperation::BackToSlot:
        return backTo(m_liste.fenetre[m_appel.slot]);
    default:
        return MoveResult::Failed;
    }
}

MoveResult FileMove::open()
{
    hold();
    m_liste.fenetre = {};
    m_liste.nbLignes = EtablitCourant() ? 1 : 0;
    if (m_liste.nbLignes == 0)
        release();
    store(m_appel.slot);
    m_appel.firstRow = 0;
    return MoveResult::Moved;
}

MoveResult FileMove::step(Direction direction)
{
    const bool forward = direction == Direction::Forward;
    if (ParcoursFiltre(forward ? RowRequest::Next : RowRequest::Previous, direction)) {
        store(m_appel.slot);
        return MoveResult::Moved;
    }
    m_appel.firstRow = forward ? m_liste.nbLignes - m_appel.windowSize + 1 : 1;
    backTo(m_liste.fenetre[m_appel.slot]);
    return MoveResult::None;
}

// A step that moves the window along when it leaves it.
MoveResult FileMove::scroll(Direction direction)
{
    auto& window = m_liste.fenetre;
    const RowPosition left = window[m_appel.slot];
    if (step(direction) == MoveResult::None)
        return MoveResult::None;
    window[m_appel.slot] = left;

    const int offset = direction == Direction::Forward ? +1 : -1;
    const int neighbour = m_appel.slot + offset;
    if (neighbour >= 1 && neighbour <= m_appel.windowSize) {
        const bool known = window[neighbour] == m_file.recordNumber();
        return known ? MoveResult::MovedInWindow : MoveResult::Moved;
    }
    if (direction == Direction::Forward)
        std::shift_left(&window[1], &window[m_appel.windowSize + 1], 1);
    else
        std::shift_right(&window[1], &window[m_appel.windowSize + 1], 1);
    store(m_appel.slot);
    m_appel.firstRow += offset;
    return MoveResult::Moved;
}

MoveResult FileMove::jump(Direction direction)
{
    const bool home = direction == Direction::Forward;
    hold();
    ParcoursFiltre(home ? RowRequest::First : RowRequest::Last, direction);
    store(home ? 1 : m_appel.windowSize);
    m_appel.firstRow = home ? 1 : m_liste.nbLignes - m_appel.windowSize + 1;
    return MoveResult::Moved;
}

// The row at one end of the window, or the nearest one that still exists.
MoveResult FileMove::toWindowEdge(int edge, int inwards)
{
    hold();
    for (int slot = edge; slot >= 1 && slot <= m_appel.windowSize; slot += inwards) {
        if (readAt(m_file, m_liste.fenetre[slot])) {
            store(edge);
            return MoveResult::Moved;
        }
    }
    return MoveResult::Failed;
}

MoveResult FileMove::backTo(RowPosition position) const
{
    return readAt(m_file, position) ? MoveResult::Moved : MoveResult::Failed;
}

bool FileMove::EtablitCourant()
{
    if (FileBookmark untouched(m_file);
        readAt(m_file, m_file.recordNumber()) || hasRecord(SPREMIERE(m_file, index())))
        untouched.dismiss();
    else
        return false;

    const RecordNumber start = m_file.recordNumber();
    if (ParcoursFiltre(RowRequest::Current, Direction::Forward))
        return true;
    // Every row may lie before the starting record.
    if (readAt(m_file, start) && ParcoursFiltre(RowRequest::Previous, Direction::Backward))
        return true;
    readAt(m_file, start);
    return false;
}

// Makes the move, then goes on in that direction until the row procedure accepts a record.
bool FileMove::ParcoursFiltre(RowRequest move, Direction direction)
{
    const bool fromAnEnd = move == RowRequest::First || move == RowRequest::Last;
    RowRequest question = m_questions == Questions::ByMove ? move : RowRequest::Filter;
    std::set<RecordNumber> soughtFrom;

    for (bool onRecord = firstRead(move); onRecord; question = RowRequest::Filter) {
        const RecordNumber candidate = m_file.recordNumber();
        switch (SCROLL5_AppelleFonctionExterne(m_liste, question)) {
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
        return hasRecord(SPREMIERE(m_file, index()));
    case RowRequest::Last:
        return hasRecord(SDERNIERE(m_file, index()));
    default:
        return true;
    }
}

bool FileMove::readNext(Direction direction) const
{
    return hasRecord(direction == Direction::Forward ? SAVANCER(m_file, index())
                                                     : SRECULER(m_file, index()));
}

bool FileMove::seek() const
{
    return hasRecord(SCHERCHER(m_file, index())) ||
           (m_questions == Questions::ByMove && hasRecord(SDERNIERE(m_file, index())));
}

void FileMove::hold()
{
    SBLOQUER(m_file, true);
    ++m_liste.blocages;
}

// Only what the list took: the screen may hold the file too.
void FileMove::release()
{
    if (m_liste.blocages == 0)
        return;
    SBLOQUER(m_file, false);
    --m_liste.blocages;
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
