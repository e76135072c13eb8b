import type { BrowserView, InAppBrowser, InAppWindow } from "./bridge.ts";

const DATA_PAGE = "data:text/html;base64,";
const CLOSED_CHECK_MS = 400;

/** Sends the form of a page that the app made for the phone's in-app browser; browsers refuse to open such pages. */
function postForm(page: string, opened: Window): void {
  const bytes = Uint8Array.from(atob(page), (character) => character.charCodeAt(0));
  const made = new DOMParser().parseFromString(new TextDecoder().decode(bytes), "text/html").querySelector("form");
  if (!made) return;
  const form = opened.document.createElement("form");
  form.method = "post";
  form.action = made.action;
  for (const { name, value } of made.querySelectorAll<HTMLInputElement>("input, textarea")) {
    const field = opened.document.createElement("input");
    field.type = "hidden";
    field.name = name;
    field.value = value;
    form.append(field);
  }
  opened.document.body.append(form);
  form.submit();
}

/** Windows of an ordinary browser in place of the phone's own, with the close event that the app waits for. */
export function browserWindows(): { inAppBrowser: InAppBrowser; browserView: BrowserView } {
  // Kept now, since the phone app later puts the in-app browser in the place of the window's own opening.
  const openWindow = window.open.bind(window);

  const open = (address: string): Window | null => {
    const opened = openWindow("", "_blank");
    if (!opened) return null;
    // A foreign page must not steer the window that the app runs in.
    opened.opener = null;
    if (address.startsWith(DATA_PAGE)) postForm(address.slice(DATA_PAGE.length), opened);
    else opened.location.href = new URL(address, location.href).href;
    return opened;
  };

  const whenClosed = (opened: Window, action: () => void) => {
    const timer = setInterval(() => {
      if (!opened.closed) return;
      clearInterval(timer);
      action();
    }, CLOSED_CHECK_MS);
  };

  const inAppBrowser: InAppBrowser = {
    open(address): InAppWindow {
      const opened = open(address);
      return {
        // Which pages load in another site's window stays hidden from the app.
        addEventListener(event, listener) {
          if (event === "exit" && opened) whenClosed(opened, () => listener({}));
        },
        close: () => opened?.close(),
      };
    },
  };

  let shown: Window | null = null;
  const browserView: BrowserView = {
    isAvailable: async () => true,
    async open(address, { onClosed } = {}) {
      const opened = open(address);
      if (!opened) throw new Error("The browser refused to open a window");
      shown = opened;
      if (onClosed) whenClosed(opened, onClosed);
    },
    hide() {
      shown?.close();
      shown = null;
    },
  };
  return { inAppBrowser, browserView };
}
