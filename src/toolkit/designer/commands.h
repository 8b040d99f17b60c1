// The commands of the form designer, as its menus and its hosts send them.
#pragma once

namespace ravo::form_command {

// On the selection.
constexpr int Properties = 1144, Font = 1145, CentreAcross = 1160, CentreDown = 1161;
constexpr int Colours = 1170, Frame = 1171, Justification = 1172, Position = 1173;
constexpr int FitWidth = 1174, FitHeight = 1175;
constexpr int InsertRow = 1176, InsertColumn = 1177, RemoveRow = 1178, RemoveColumn = 1179;
// Eight, in the order of Alignment.
constexpr int FirstAlignment = 1184, LastAlignment = 1191;
constexpr int Repeat = 7405, VariableData = 7406;

// On the selection, else on the whole current band.
constexpr int Cut = 1165, Copy = 1166, Paste = 1167, Delete = 1168;

constexpr int FrameTool = 1147, PictureTool = 1148, TextTool = 1149, VariableTool = 1151;
constexpr int ColumnTool = 1153, PageBreakTool = 1155, LineTool = 1156, RoundedFrameTool = 1193;
constexpr int SelectionTool = 7400;

constexpr int BandProperties = 1157, DeleteBand = 1158, ObjectList = 1159;
constexpr int AddHeader = 7401, AddBlock = 7402, AddJoin = 7403;

constexpr int PageSetup = 7404, Print = 7407, Export = 7408;
constexpr int ToggleAlignmentBar = 7409, TogglePositions = 7410;

} // namespace ravo::form_command
