#pragma once

#include "station/devices/programming/parameters.h"

#include <QFrame>

#include <functional>

/// What a page's own widget implements to show a parameter whose control is `Control::Own`.
class CVirtualParentForControls {
public:
    virtual ~CVirtualParentForControls() = default;

    /// A failure refuses the parameter.
    virtual Status Configure(const s_SDT_ParamInfo& info) = 0;
    virtual void SetValue(const ParameterValue& value) = 0;
    /// Of the kind that it was given: a number, or the bytes of a grid.
    virtual ParameterValue GetValue() const = 0;
};

/// The widget of a parameter, whatever its class.
struct ParameterControl {
    QWidget* widget;
    std::function<void(const ParameterValue&)> show;
    /// Nothing when a list has no entry for what the map holds; the map then keeps its value.
    std::function<std::optional<ParameterValue>()> value;
};

/// Finds the control of a sound descriptor on a page and sets it up. With `MadeAnew` it first takes the place and the
/// text of a placeholder, in which <ws_h> hides it, <ws_d> disables it, <ss_s> sinks its frame, <es_n> admits digits
/// only and <es_p> hides what is typed.
Result<ParameterControl> AttachControl(const s_SDT_ParamInfo& info, QWidget& page);

/// Check cells of this name in a frame that follows their size.
QFrame* MakeFramedCells(const QString& name);
