import type { InAppBrowser, InAppWindow, SystemBrowserView } from "./bridge.ts";

const DATA_URL_PREFIX = "data:text/html;base64,";
const CLOSED_CHECK_INTERVAL_MS = 400;

/**
 * Submits the form of an HTML page that the app has created for the phone's in-app browser. The form is copied into the
 * new window, because browsers refuse to open the page's data URL.
 */
function submitDataUrlForm(base64Page: string, openedWindow: Window): void {
  const bytes = Uint8Array.from(atob(base64Page), (character) => character.charCodeAt(0));
  const sourceForm = new DOMParser()
    .parseFromString(new TextDecoder().decode(bytes), "text/html")
    .querySelector("form");
  if (!sourceForm) return;
  const form = openedWindow.document.createElement("form");
  form.method = sourceForm.method;
  form.action = sourceForm.action;
  for (const { name, value } of sourceForm.querySelectorAll<HTMLInputElement>("input, textarea")) {
    const field = openedWindow.document.createElement("input");
    field.type = "hidden";
    field.name = name;
    field.value = value;
    form.append(field);
  }
  openedWindow.document.body.append(form);
  form.submit();
}

/** Creates the browser's replacements for the phone's in-app browser. They open normal browser windows. */
export function createBrowserWindows(): { inAppBrowser: InAppBrowser; browserView: SystemBrowserView } {
  // Saves the browser's own `window.open`, because `startPhoneApp` replaces `window.open` by a function that calls the
  // bridge.
  const openWindow = window.open.bind(window);

  const open = (url: string): Window | null => {
    const openedWindow = openWindow("", "_blank");
    if (!openedWindow) return null;
    // Prevents the other site from controlling the app's window.
    openedWindow.opener = null;
    if (url.startsWith(DATA_URL_PREFIX)) submitDataUrlForm(url.slice(DATA_URL_PREFIX.length), openedWindow);
    else openedWindow.location.href = new URL(url, location.href).href;
    return openedWindow;
  };

  const runWhenClosed = (openedWindow: Window, action: () => void) => {
    const timer = setInterval(() => {
      if (!openedWindow.closed) return;
      clearInterval(timer);
      action();
    }, CLOSED_CHECK_INTERVAL_MS);
  };

  const inAppBrowser: InAppBrowser = {
    open(url): InAppWindow {
      const openedWindow = open(url);
      return {
        // There is no "loadstart" event, because the app cannot see which pages another site's window loads.
        addEventListener(event, listener) {
          if (event === "exit" && openedWindow) runWhenClosed(openedWindow, () => listener({}));
        },
        close: () => openedWindow?.close(),
      };
    },
  };

  let visibleWindow: Window | null = null;
  const browserView: SystemBrowserView = {
    isAvailable: async () => true,
    async open(url, { onClosed } = {}) {
      const openedWindow = open(url);
      if (!openedWindow) throw new Error("The browser refused to open a window");
      visibleWindow = openedWindow;
      if (onClosed) runWhenClosed(openedWindow, onClosed);
    },
    hide() {
      visibleWindow?.close();
      visibleWindow = null;
    },
  };
  return { inAppBrowser, browserView };
}
