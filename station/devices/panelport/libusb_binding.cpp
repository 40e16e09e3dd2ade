#include "station/devices/panelport/libusb_binding.h"

#include <cerrno>

namespace {

constexpr int kConfiguration = 1;
constexpr int kInterface = 0;
constexpr int kReadEndpoint = 0x83;
constexpr int kWriteEndpoint = 0x03;
constexpr int kTransferTimeoutMs = 10;

PanelUsbDevice::Transfer Outcome(const QByteArray& buffer, int result)
{
    if (result >= 0)
        return {.bytes = buffer.left(result)};
    return {.errorCode = result == -ETIMEDOUT ? 0 : result};
}

} // namespace

s_libusb0::s_libusb0(const QString& libraryName) : m_library(libraryName)
{
    decltype(&usb_init) init = nullptr;
    Bind(init, "usb_init");
    Bind(m_findBusses, "usb_find_busses");
    Bind(m_findDevices, "usb_find_devices");
    Bind(getBusses, "usb_get_busses");
    Bind(open, "usb_open");
    Bind(close, "usb_close");
    Bind(detachKernelDriver, "usb_detach_kernel_driver_np");
    Bind(setConfiguration, "usb_set_configuration");
    Bind(claimInterface, "usb_claim_interface");
    Bind(releaseInterface, "usb_release_interface");
    Bind(bulkWrite, "usb_bulk_write");
    Bind(bulkRead, "usb_bulk_read");
    Bind(reset, "usb_reset");
    Bind(clearHalt, "usb_clear_halt");
    if (m_complete)
        init();
}

template <typename Function>
void s_libusb0::Bind(Function& function, const char* name)
{
    function = reinterpret_cast<Function>(m_library.resolve(name));
    m_complete = m_complete && function;
}

void s_libusb0::FindBussesAndDevices() const
{
    m_findBusses();
    m_findDevices();
}

bool PanelUsbDevice::Open(quint16 vendorId, quint16 productId)
{
    Close(Reset::No);
    struct usb_device* device = Find(vendorId, productId);
    m_handle = device ? m_usb.open(device) : nullptr;
    if (!m_handle)
        return false;
    // Both fail when there is nothing to do; only the claim tells whether the device is ours.
    m_usb.detachKernelDriver(m_handle, kInterface);
    m_usb.setConfiguration(m_handle, kConfiguration);
    if (m_usb.claimInterface(m_handle, kInterface) < 0)
        m_usb.close(std::exchange(m_handle, nullptr));
    return IsOpen();
}

void PanelUsbDevice::Close(Reset reset)
{
    if (!IsOpen())
        return;
    m_usb.clearHalt(m_handle, kReadEndpoint);
    m_usb.clearHalt(m_handle, kWriteEndpoint);
    if (reset == Reset::Yes)
        m_usb.reset(m_handle);
    m_usb.releaseInterface(m_handle, kInterface);
    m_usb.close(std::exchange(m_handle, nullptr));
}

PanelUsbDevice::Transfer PanelUsbDevice::BulkWrite(QByteArray bytes)
{
    const int result = m_usb.bulkWrite(m_handle, kWriteEndpoint, bytes.data(), bytes.size(), kTransferTimeoutMs);
    return Outcome(bytes, result);
}

PanelUsbDevice::Transfer PanelUsbDevice::BulkRead()
{
    QByteArray buffer(kMaxTransfer, 0);
    const int result = m_usb.bulkRead(m_handle, kReadEndpoint, buffer.data(), buffer.size(), kTransferTimeoutMs);
    return Outcome(buffer, result);
}

struct usb_device* PanelUsbDevice::Find(quint16 vendorId, quint16 productId) const
{
    for (const usb_bus* bus = m_usb.getBusses(); bus; bus = bus->next) {
        for (struct usb_device* device = bus->devices; device; device = device->next) {
            if (device->descriptor.idVendor == vendorId && device->descriptor.idProduct == productId)
                return device;
        }
    }
    return nullptr;
}
