#pragma once

#include <QByteArray>
#include <QLibrary>

#include <usb.h>

/// libusb 0.1, loaded at run time so that a station without it still starts.
class s_libusb0 {
public:
    explicit s_libusb0(const QString& libraryName);

    /// False when the library or one of its entry points is missing; nothing may be called then.
    bool IsComplete() const { return m_complete; }
    void FindBussesAndDevices() const;

    decltype(&usb_get_busses) getBusses = nullptr;
    decltype(&usb_open) open = nullptr;
    decltype(&usb_close) close = nullptr;
    decltype(&usb_detach_kernel_driver_np) detachKernelDriver = nullptr;
    decltype(&usb_set_configuration) setConfiguration = nullptr;
    decltype(&usb_claim_interface) claimInterface = nullptr;
    decltype(&usb_release_interface) releaseInterface = nullptr;
    decltype(&usb_bulk_write) bulkWrite = nullptr;
    decltype(&usb_bulk_read) bulkRead = nullptr;
    decltype(&usb_reset) reset = nullptr;
    decltype(&usb_clear_halt) clearHalt = nullptr;

private:
    template <typename Function>
    void Bind(Function& function, const char* name);

    QLibrary m_library;
    bool m_complete = true;
    decltype(&usb_find_busses) m_findBusses = nullptr;
    decltype(&usb_find_devices) m_findDevices = nullptr;
};

/// The bulk endpoints of a control panel. A transfer waits 10 ms at most, and a time-out is no error.
class PanelUsbDevice {
public:
    static constexpr int kMaxTransfer = 1024;

    struct Transfer {
        QByteArray bytes = {}; ///< What was read or written.
        int errorCode = 0;
    };

    enum class Reset { No, Yes };

    explicit PanelUsbDevice(const s_libusb0& usb) : m_usb(usb) {}
    ~PanelUsbDevice() { Close(Reset::No); }
    Q_DISABLE_COPY_MOVE(PanelUsbDevice)

    /// Opens and claims the first device with these ids.
    bool Open(quint16 vendorId, quint16 productId);
    void Close(Reset reset);
    bool IsOpen() const { return m_handle != nullptr; }

    Transfer BulkWrite(QByteArray bytes);
    Transfer BulkRead();

private:
    struct usb_device* Find(quint16 vendorId, quint16 productId) const;

    const s_libusb0& m_usb;
    usb_dev_handle* m_handle = nullptr;
};
