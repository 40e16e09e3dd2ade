#pragma once

#include "common/obj_addr.h"
#include "station/editors/configurator/object_commands.h"
#include "station/widgets/form_dialog.h"

class CRichEditVyx;
class GridBase;
class ObjectsTable;
class SettingsWindows;
class SplitPanes;
class StationRuntime;

/// The table of all objects with its filters. As the configurator it has the menu that leads to every editor; as the
/// object search it only opens cards for viewing. Made once, hidden; it stores its layout when it is destroyed.
/// It follows the reloads by itself, and the configurator keeps `StationState::m_bConfiguratorVisible` current.
class CPConfDialog : public FormDialog {
    Q_OBJECT

public:
    enum class Mode { Configurator, Search };

    /// `runtime`, `windows` and `cardMemory`, which all such windows share, must outlive it.
    CPConfDialog(QWidget* parent, StationRuntime& runtime, SettingsWindows& windows, ObjectCardMemory& cardMemory,
                 Mode mode);
    ~CPConfDialog() override;

    void m_RefillTable();
    /// Lists the objects of that number; all objects for an invalid address.
    void m_FindByNP(s_ObjAddr address);
    /// Lists the objects of that number and chooses `wanted`, whether or not it is among them. With `closeIfSame` a
    /// window that shows them already closes: true then.
    bool m_FindByText(const QString& number, s_ObjAddr wanted, bool closeIfSame);

    /// A card or a tool that was opened from here is on the screen.
    bool IsBusy() const { return m_busy; }

    // For the settings pages, which change the fonts and the row height.
    GridBase& Table() const;
    QFont DescriptionFont() const;
    void SetDescriptionFont(const QFont& font);

signals:
    /// The operator has found this object or put the cursor on it: it is now the one that the main window and the lamp
    /// panel show, and that commands are for. A reload never takes the main window's object away like this.
    void ObjectChosen(s_ObjAddr address);
    /// A card asks for the picture window with this object's picture.
    void PictureWanted(s_ObjAddr address);
    /// The operator has left the search with Esc: give the focus to the fast find or the main window.
    void Dismissed();
    /// The slot runs the diagram over this window and returns when it has closed.
    void LevelsDiagramWanted(s_ObjAddr address);

private:
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    void MakePanes();
    QLayout* MakeFilters();
    void MakeMenu();
    void AddLampsMenu();
    void AddTool(QWidget* menu, const QString& name, const QString& caption, std::function<void()> run);
    QString LayoutKey(const QString& name) const;
    void RestoreLayout();

    void SetFilters(const QString& number);
    void ClearAndSearch(const std::vector<QLineEdit*>& otherFilters);
    void Search();
    void AnnounceChoice();
    void ShowDescription();
    void ShowObjectElsewhere();

    void RunBusy(const std::function<void()>& command);
    void OpenCurrentObject();
    void NewObject();
    void OpenSettings(bool databaseOperations);

    StationRuntime& m_runtime;
    SettingsWindows& m_windows;
    const Mode m_mode;
    bool m_busy = false;
    s_ObjAddr m_current; ///< Keeps the cursor through a refill.
    ObjectCommands m_objects;

    ObjectsTable* m_table = nullptr;
    SplitPanes* m_panes = nullptr;
    CRichEditVyx* m_description = nullptr;
    QLineEdit* m_numberFilter = nullptr;
    QLineEdit* m_addressFilter = nullptr;
    QLineEdit* m_textFilter = nullptr;
    QCheckBox* m_autoSearch = nullptr;
};
