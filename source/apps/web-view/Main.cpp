// zt-web-view ADDRESS WINDOW: shows a web page inside a window of another program, and ends with it.

#include "platform/ZTOptions.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#include <sys/prctl.h>
#include <webkit2/webkit2.h>

namespace
{
bool isWebAddress (const char* address)
{
    const char* const scheme = address != nullptr ? g_uri_peek_scheme (address) : nullptr;
    return scheme != nullptr && (std::strcmp (scheme, "http") == 0 || std::strcmp (scheme, "https") == 0);
}

/** A page leads to other pages, and to nothing on this computer. */
gboolean decide (WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, gpointer)
{
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return FALSE;

    auto* const action = webkit_navigation_policy_decision_get_navigation_action (
        WEBKIT_NAVIGATION_POLICY_DECISION (decision));
    const char* const address = webkit_uri_request_get_uri (webkit_navigation_action_get_request (action));
    if (isWebAddress (address) || std::strcmp (address, "about:blank") == 0)
        return FALSE;

    webkit_policy_decision_ignore (decision);
    return TRUE;
}

/** The size of a window; nothing when there is none. */
XWindowAttributes measure (::Window window)
{
    XWindowAttributes place{};
    gdk_x11_display_error_trap_push (gdk_display_get_default());
    ::XGetWindowAttributes (gdk_x11_get_default_xdisplay(), window, &place);
    gdk_x11_display_error_trap_pop_ignored (gdk_display_get_default());
    return place;
}

/** Nobody else gives it to a window inside another one. */
gboolean takeKeyboard (GtkWidget*, GdkEventButton* press, gpointer window)
{
    ::XSetInputFocus (gdk_x11_get_default_xdisplay(),
                      GDK_WINDOW_XID (gtk_widget_get_window (GTK_WIDGET (window))), RevertToParent,
                      press->time);
    return FALSE;
}

/** There is something to see now. */
void loadChanged (WebKitWebView*, WebKitLoadEvent event, gpointer window)
{
    if (event == WEBKIT_LOAD_COMMITTED)
        gtk_widget_show_all (GTK_WIDGET (window));
}

/** Whoever shows the page then shows something else. */
void pageDied (WebKitWebView*, WebKitWebProcessTerminationReason, gpointer)
{
    std::fprintf (stderr, "The web page has crashed.\n");
    std::_Exit (EXIT_FAILURE);
}
} // namespace

int main (int argc, char** argv)
{
    ::prctl (PR_SET_PDEATHSIG, SIGTERM);
    const ZTOptions program{
        "zt-web-view",
        "ZT Web View",
        "ADDRESS WINDOW",
        "Shows a page (http:// or https://) inside a window of the mixer's console, which starts it.",
        {}
    };
    if (const auto exitCode = program.answer (argc, argv))
        return *exitCode;
    if (argc != 3 || ! isWebAddress (argv[1]))
        return program.refuse (argc > 1 ? argv[1] : "");

    g_setenv ("GDK_BACKEND", "x11", TRUE);
    if (! gtk_init_check (nullptr, nullptr))
    {
        std::fprintf (stderr, "There is no display for the page %s.\n", argv[1]);
        return EXIT_FAILURE;
    }

    const ::Window parent = std::strtoul (argv[2], nullptr, 0);
    const auto place = measure (parent);
    if (place.width == 0)
    {
        std::fprintf (stderr, "There is no window %s for the page %s.\n", argv[2], argv[1]);
        return EXIT_FAILURE;
    }

    auto* const window = gtk_window_new (GTK_WINDOW_POPUP); // no window manager has a say in it
    auto* const page = webkit_web_view_new();
    g_signal_connect (page, "load-changed", G_CALLBACK (loadChanged), window);
    g_signal_connect (page, "decide-policy", G_CALLBACK (decide), nullptr);
    g_signal_connect (page, "web-process-terminated", G_CALLBACK (pageDied), nullptr);
    g_signal_connect (page, "button-press-event", G_CALLBACK (takeKeyboard), window);
    g_signal_connect (window, "destroy", G_CALLBACK (gtk_main_quit), nullptr);
    gtk_container_add (GTK_CONTAINER (window), page);
    webkit_web_view_load_uri (WEBKIT_WEB_VIEW (page), argv[1]);

    gtk_widget_set_size_request (window, place.width, place.height);
    gtk_widget_realize (window);
    ::XReparentWindow (gdk_x11_get_default_xdisplay(), GDK_WINDOW_XID (gtk_widget_get_window (window)),
                       parent, 0, 0);
    gtk_main();
    return EXIT_SUCCESS;
}
