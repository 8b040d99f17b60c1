// The windows of the workspace, listed at the end of a menu: a maximised one hides all the others.
#pragma once

class QMdiArea;
class QMenu;

namespace ravo {

void listWindowsIn(QMenu& menu, QMdiArea& workspace);

} // namespace ravo
