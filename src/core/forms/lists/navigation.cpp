// What all navigation procedures share, and those of memory lists.
#include "core/forms/lists/navigation.h"

#include "core/runtime/exceptions.h"

#include <algorithm>

namespace ravo {

namespace {

MoveResult stepBack(DescripteurListe& liste, AppelNavigation& appel)
{
    auto& window = liste.fenetre;
    if (LigneCouranteMemoire <= 1) {
        LigneCouranteMemoire = int(window[appel.slot]);
        appel.firstRow = 1;
        return MoveResult::None;
    }
    --LigneCouranteMemoire;
    if (appel.operation == ListOperation::Up) {
        if (appel.slot > 1)
            return MoveResult::Moved;
        std::shift_right(&window[1], &window[appel.windowSize] + 2, 1);
        --appel.firstRow;
    }
    window[appel.slot] = LigneCouranteMemoire;
    return MoveResult::Moved;
}

MoveResult stepForward(DescripteurListe& liste, AppelNavigation& appel)
{
    auto& window = liste.fenetre;
    if (LigneCouranteMemoire >= liste.nbLignes) {
        LigneCouranteMemoire = int(window[appel.slot]);
        appel.firstRow = liste.nbLignes - appel.windowSize + 1;
        return MoveResult::None;
    }
    ++LigneCouranteMemoire;
    if (appel.operation == ListOperation::Down) {
        if (appel.slot < appel.windowSize)
            return MoveResult::Moved;
        std::shift_left(&window[1], &window[appel.windowSize] + 2, 1);
        ++appel.firstRow;
    }
    window[appel.slot] = LigneCouranteMemoire;
    return MoveResult::Moved;
}

MoveResult openMemory(DescripteurListe& liste, AppelNavigation& appel)
{
    liste.fenetre = {};
    SCROLL5_AppelleFonctionExterne(liste, RowRequest::Current);
    // The row may come from a longer list, or have been deleted since.
    LigneCouranteMemoire = std::clamp(LigneCouranteMemoire, 1, std::max(liste.nbLignes, 1));
    liste.fenetre[appel.slot] = LigneCouranteMemoire;
    appel.firstRow = LigneCouranteMemoire;
    return MoveResult::Moved;
}

MoveResult moveInMemory(DescripteurListe& liste, AppelNavigation& appel)
{
    int& row = LigneCouranteMemoire;
    switch (appel.operation) {
    case ListOperation::Open:
        return openMemory(liste, appel);
    case ListOperation::Previous:
    case ListOperation::Up:
        return stepBack(liste, appel);
    case ListOperation::Next:
    case ListOperation::Down:
        return stepForward(liste, appel);
    case ListOperation::Home:
        liste.fenetre[1] = appel.firstRow = row = 1;
        return MoveResult::Moved;
    case ListOperation::End:
        liste.fenetre[appel.windowSize] = row = liste.nbLignes;
        appel.firstRow = liste.nbLignes - appel.windowSize + 1;
        return MoveResult::Moved;
    case ListOperation::PageUp:
        row = int(liste.fenetre[1]);
        return MoveResult::Moved;
    case ListOperation::PageDown:
        row = int(liste.fenetre[appel.windowSize]);
        return MoveResult::Moved;
    case ListOperation::Load:
        return MoveResult::Moved;
    case ListOperation::SavePosition:
        appel.position = row;
        return MoveResult::Moved;
    case ListOperation::RestorePosition:
        if (int(appel.position) > liste.nbLignes)
            return MoveResult::Failed;
        row = int(appel.position);
        return MoveResult::Moved;
    case ListOperation::BackToSlot:
    case ListOperation::Close:
        row = int(liste.fenetre[appel.slot]);
        return MoveResult::Moved;
    default:
        return MoveResult::Failed;
    }
}

bool reachesNewRow(ListOperation operation)
{
    using enum ListOperation;
    constexpr std::array moves{Open, Previous, Next, Home, Up, End, Down};
    return std::ranges::count(moves, operation) > 0;
}

} // namespace

RowAnswer SCROLL5_AppelleFonctionExterne(const DescripteurListe& liste, RowRequest request)
{
    if (!liste.procLigne)
        return RowAnswer::Accept;
    try {
        return liste.procLigne(request);
    } catch (const EQNBase&) {
        throw;
    } catch (const std::exception& failure) {
        throw EQNFonctionExterne(QString::fromUtf8(failure.what()), int(request));
    }
}

MoveResult runMove(DescripteurListe& liste, AppelNavigation& appel, ListMove move)
{
    appel.windowSize = std::clamp(appel.windowSize, 1, maxWindowSize);
    appel.slot = std::clamp(appel.slot, 1, maxWindowSize);
    switch (appel.operation) {
    case ListOperation::AnnounceSelection:
        SCROLL5_AppelleFonctionExterne(liste, RowRequest::Selected);
        return MoveResult::Moved;
    case ListOperation::SavePosition:
    case ListOperation::RestorePosition:
        return move(liste, appel);
    default:
        break;
    }
    SCROLL5_AppelleFonctionExterne(liste, RowRequest::BeforeMove);
    const MoveResult result = move(liste, appel);
    // An empty list has no row to load: its procedure would index past the end of its data.
    const bool moved = result == MoveResult::Moved || result == MoveResult::MovedInWindow;
    if (moved && liste.nbLignes > 0)
        SCROLL5_AppelleFonctionExterne(liste, RowRequest::Load);
    return result;
}

MoveResult SCROLL5_NavigationMemoire(DescripteurListe& liste, AppelNavigation& appel)
{
    return runMove(liste, appel, moveInMemory);
}

MoveResult SCROLL5_NavigationMemoireNotifiee(DescripteurListe& liste, AppelNavigation& appel)
{
    const MoveResult result = SCROLL5_NavigationMemoire(liste, appel);
    if (appel.operation == ListOperation::NotifyReload)
        SCROLL5_AppelleFonctionExterne(liste, RowRequest::Reloaded);
    else if (result != MoveResult::None && liste.nbLignes > 0 && reachesNewRow(appel.operation))
        SCROLL5_AppelleFonctionExterne(liste, RowRequest::Moved);
    return result;
}

MoveResult navigate(DescripteurListe& liste, AppelNavigation& appel)
{
    if (liste.navigation)
        return liste.navigation(liste, appel);
    return liste.fichier ? GACHAMPS2_NavigationFichier(liste, appel)
                         : SCROLL5_NavigationMemoire(liste, appel);
}

} // namespace ravo
