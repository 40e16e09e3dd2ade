// Stands in for libusb 0.1. A panel is "plugged in" while a socket named usb-<product id in hex> listens in the
// installation folder, and its bulk endpoints are a connection to that socket (UsbPanelLine). A file usb-busy there
// makes every claim fail, and a reset leaves a file usb-reset.

#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <usb.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

struct usb_dev_handle {
    int socket;
};

namespace {

// Both are endpoint 3; the top bit of a USB endpoint address marks the direction from device to
// host.
constexpr int kReadEndpoint = 0x83;
constexpr int kWriteEndpoint = 0x03;

// Static storage zeroes both, so their next pointers stay null and a walk over busses or devices
// ends after one entry.
usb_bus theBus;
struct usb_device thePanel;

std::string InInstallation(const std::string& name)
{
    const char* folder = std::getenv("ZORVAN_HOME");
    return std::string(folder ? folder : ".") + '/' + name;
}

std::string SocketPath(unsigned productId)
{
    char name[16];
    std::snprintf(name, sizeof name, "usb-%x", productId);
    return InInstallation(name);
}

} // namespace

void usb_init() {}

int usb_find_busses()
{
    return 0;
}

int usb_find_devices()
{
    // The list is rebuilt from the sockets that exist now. There is room for one panel, so with
    // both present the later 0xDA wins.
    theBus.devices = nullptr;
    for (const unsigned productId : {0xDF, 0xDA}) {
        if (::access(SocketPath(productId).c_str(), F_OK) == 0) {
            thePanel.descriptor.idVendor = 0x04D8;
            thePanel.descriptor.idProduct = productId;
            theBus.devices = &thePanel;
        }
    }
    return 0;
}

usb_bus* usb_get_busses()
{
    return &theBus;
}

usb_dev_handle* usb_open(struct usb_device* device)
{
    sockaddr_un address{.sun_family = AF_UNIX};
    // Leaves the last byte zero, since copy adds no terminator of its own.
    SocketPath(device->descriptor.idProduct).copy(address.sun_path, sizeof address.sun_path - 1);
    const int line = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // A socket file on which nobody listens is still found by usb_find_devices but fails here, and
    // the caller gets null.
    if (::connect(line, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
        return new usb_dev_handle{line};
    ::close(line);
    return nullptr;
}

int usb_close(usb_dev_handle* handle)
{
    ::close(handle->socket);
    delete handle;
    return 0;
}

int usb_bulk_write(usb_dev_handle* handle, int endpoint, const char* bytes, int size, int /*timeout*/)
{
    if (endpoint != kWriteEndpoint)
        return -EINVAL;
    // Without MSG_NOSIGNAL, writing after the panel has closed its end would kill the process with
    // SIGPIPE.
    const auto sent = ::send(handle->socket, bytes, size, MSG_NOSIGNAL);
    return sent < 0 ? -ENODEV : int(sent);
}

int usb_bulk_read(usb_dev_handle* handle, int endpoint, char* bytes, int size, int timeout)
{
    if (endpoint != kReadEndpoint)
        return -EINVAL;
    pollfd line{handle->socket, POLLIN, 0};
    if (::poll(&line, 1, timeout) <= 0)
        return -ETIMEDOUT;
    // Zero bytes mean that the panel has closed the connection, which is reported like an
    // unplugged device.
    const auto received = ::recv(handle->socket, bytes, size, 0);
    return received <= 0 ? -ENODEV : int(received);
}

int usb_claim_interface(usb_dev_handle*, int)
{
    return ::access(InInstallation("usb-busy").c_str(), F_OK) == 0 ? -EBUSY : 0;
}

int usb_detach_kernel_driver_np(usb_dev_handle*, int)
{
    // ENODATA is what Linux answers when no kernel driver holds the interface.
    return -ENODATA;
}

int usb_set_configuration(usb_dev_handle*, int)
{
    return 0;
}

int usb_release_interface(usb_dev_handle*, int)
{
    return 0;
}

int usb_clear_halt(usb_dev_handle*, unsigned)
{
    return 0;
}

int usb_reset(usb_dev_handle*)
{
    // Opening the stream is enough to create the file.
    const std::ofstream mark(InInstallation("usb-reset"));
    return 0;
}
