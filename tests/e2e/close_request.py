"""Asks a window to close, as the button in its frame does: there is no window manager in a test."""

import ctypes


class ClientMessage(ctypes.Structure):
    _fields_ = [("type", ctypes.c_int), ("serial", ctypes.c_ulong), ("send_event", ctypes.c_int),
                ("display", ctypes.c_void_p), ("window", ctypes.c_ulong),
                ("message_type", ctypes.c_ulong), ("format", ctypes.c_int),
                ("data", ctypes.c_long * 5), ("room_of_other_events", ctypes.c_long * 24)]


CLIENT_MESSAGE = 33


def request_close(display_name, window):
    x11 = ctypes.CDLL("libX11.so.6")
    x11.XOpenDisplay.restype = ctypes.c_void_p
    x11.XInternAtom.restype = ctypes.c_ulong
    display = ctypes.c_void_p(x11.XOpenDisplay(display_name.encode()))

    def atom(name):
        return x11.XInternAtom(display, name, False)

    event = ClientMessage(type=CLIENT_MESSAGE, window=window, format=32,
                          message_type=atom(b"WM_PROTOCOLS"))
    event.data[0] = atom(b"WM_DELETE_WINDOW")
    x11.XSendEvent(display, ctypes.c_ulong(window), False, 0, ctypes.byref(event))
    x11.XCloseDisplay(display)
