#include "receiver/devices/packets/device_packet.h"
#include "receiver/devices/session_forms.h"
#include "receiver/links/tool/tool_dispatcher.h"
#include "receiver/links/tool/tool_frames.h"
#include "receiver/transport/shared_state.h"
#include "tests/fuzz/fuzz_target.h"

namespace {

s_device_session ConnectedDevice()
{
    s_device_session device;
    device.m_key.IMEIorMAC = 356938035643809;
    device.m_key.address.n = 12;
    device.m_SI = {1, QHostAddress::LocalHost, 4000, 1, e_transport::Tcp, kProtocol26, 123456};
    return device;
}

} // namespace

QByteArrayList Seeds()
{
    const QVariantMap device = DeviceSession_ToVariantMap(ConnectedDevice());
    const QByteArray select = MakeToolFrame({{"_", "global_farprog_setcurrentobject_ask"}, {"target", device}});
    return {
        MakeToolFrame({{"_", "global_farprog_objectslist_ask"}, {"filter", ConnectedDevice().m_key.ToVariantMap()}}),
        select + MakeToolFrame({{"_", "global_farprog_MakeOldCallOnce_ask"}, {"target", device}}),
        select + MakeToolFrame(
                     {{"_", "global_farprog_rawdata_28_fromfendixtodevice"}, {"DeviceKey", device}, {"data", "01ab"}}),
    };
}

void Fuzz(const QByteArray& input)
{
    static s_shared_state shared;
    s_device_sessions sessions;
    sessions.UpdateSessionFromMessage(ConnectedDevice().m_key, ConnectedDevice().m_SI);
    ToolDispatcher dispatcher(shared, sessions);

    QByteArray stream = input;
    for (s_tool_frame frame = ExtractToolFrame(stream); frame.consumed != 0; frame = ExtractToolFrame(stream)) {
        Require(frame.consumed > 0 && frame.consumed <= stream.size());
        stream.remove(0, frame.consumed);
        if (const auto answer = dispatcher.FarprogDispatch(1, frame.message))
            Require(!ExtractToolFrame(MakeToolFrame(*answer)).message.isEmpty());
    }
    shared.deviceRawData.Push("from the device");
    dispatcher.TakeDeviceData();
    shared.TcpServerQueue(1).Clear();
}
