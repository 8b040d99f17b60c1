// The files of the open company: how full they are, and the rebuilding of their indexes. They grow
// by themselves.
#pragma once

namespace ravo {

enum class DialogueFichiers { Etat = 2, Reorganisation = 3 };

void OuvreDialogueFichiersDossier(DialogueFichiers genre);

} // namespace ravo
