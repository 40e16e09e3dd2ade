#pragma once

#include "common/obj_addr.h"

#include <QRect>

class ObjectPictureStore;
class QWidget;
class ReferenceData;
class StationState;
struct s_ObjEditRequest;

/// What an object card asks of the rest of the station.
class ObjectCardHost {
public:
    virtual ~ObjectCardHost() = default;

    /// False after a failure, of which the operator is told: the card stays open with its edits.
    virtual bool Save(const s_ObjEditRequest& record) = 0;
    /// Whether the station was started with the fire-monitoring service.
    virtual bool HasFireMonitoring() const = 0;
    /// The lamp panel stays on top of other windows, so it is hidden while the card shows a refusal.
    virtual void SetLampPanelHidden(bool hidden) = 0;
    /// Sends message 1011 when the message-service channel is open. The answer arrives in the objects list.
    virtual void RequestCoordinates(s_ObjAddr address) = 0;
    /// Loads the object's picture into the picture window and brings that window up.
    virtual void ShowPicture(s_ObjAddr address) = 0;
    /// Writes the object to an export file in the installation folder, and tells the operator its path.
    virtual void ExportObject(QWidget* parent, s_ObjAddr address) = 0;
};

/// What one card leaves for the next, whichever window opens it; the console keeps it for the life of the program.
struct ObjectCardMemory {
    QRect window;
    int page = 0;
    quint16 contactIdType = 0; ///< The type that the Contact ID editor showed last.
};

struct ObjectCardContext {
    StationState& state;
    ReferenceData& data;
    ObjectPictureStore& pictures;
    ObjectCardHost& host;
    ObjectCardMemory& memory;
};
