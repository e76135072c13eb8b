/*
 * Provides DOM helpers that need KIV for the loading state and for opening links in the system
 * browser. Embedding a frame can add a close link and block the page for a while, before the frame
 * is sized and inserted. The autocomplete helper relies on the maps library having been loaded
 * beforehand and reports its result through a callback.
 */
import { t } from "../../translations/translator.ts";
import { isAppleDevice, loadjscssfile } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";

export interface FrameOptions {
  /** Selector of the element into which the frame is inserted. */
  container: string;
  url: string;
  /**
   * Milliseconds from the call until the loading state ends, 2500 by default. This is a fixed
   * delay that does not wait for the frame's `load` event.
   */
  hideLoadingTimeout?: number;
  loading?: boolean;
  showClose?: boolean;
  /**
   * Runs after the close link has emptied the container, so the frame is already gone. Without
   * `showClose` it is not used.
   */
  closeFunc?: () => void;
  onLoad?: (event: Event) => void;
}

/** An address that the maps service has suggested, with the service's field names. */
export interface SuggestedPlace {
  address_components?: { long_name: string; short_name: string; types: string[] }[];
}

export interface DOMModule {
  newIFrameElement(options: FrameOptions): void;
  loadjscssfile(path: string, onLoad?: () => void, onError?: () => void): void;
  startGoogleAutocomplete(
    elementId: string,
    callback?: (hasFailed: boolean, suggestion?: SuggestedPlace) => void,
  ): void;
  addListener(
    element: EventTarget,
    name: string,
    listener: EventListener,
    options?: boolean | AddEventListenerOptions,
  ): void;
  openURLNewTab(url: string, throughSystemBrowser?: boolean): void;
}

interface PlacesLibrary {
  Autocomplete: new (
    input: HTMLElement | null,
    options: { fields: string[] },
  ) => { addListener(name: "place_changed", handler: () => void): void; getPlace(): SuggestedPlace };
}

const getPlacesLibrary = () => (window as { google?: { maps?: { places?: PlacesLibrary } } }).google?.maps?.places;

function setFrameSize(frame: HTMLIFrameElement): void {
  frame.style.border = "0";
  if (isAppleDevice()) {
    frame.setAttribute("scrolling", "no");
    frame.style.height = "100%";
    frame.style.width = `${window.screen.width}px`;
    return;
  }
  const navigationBar = document.querySelector<HTMLElement>("#header-region");
  // Fills the window below the header: with an inner height of 800 and a header of 56, the frame
  // is 744 px high. Without a header, nothing is subtracted.
  frame.style.height = `${window.innerHeight - (navigationBar?.offsetHeight ?? 0)}px`;
  frame.style.width = "99%";
}

function createCloseLink(container: Element, closeFunc?: () => void): HTMLAnchorElement {
  const link = document.createElement("a");
  link.href = "#";
  link.textContent = "X";
  link.className = "qv-frame-close";
  link.setAttribute("aria-label", t("Close Frame"));
  link.addEventListener("click", (event) => {
    // Otherwise the `#` link would change the URL's hash, which the app treats as navigation.
    event.preventDefault();
    container.replaceChildren();
    closeFunc?.();
  });
  return link;
}

export function createDomModule(KIV: Kiv): DOMModule {
  return {
    newIFrameElement({ container, url, hideLoadingTimeout = 2500, loading = true, showClose, closeFunc, onLoad }) {
      const containerElement = document.querySelector(container);
      if (!containerElement) return;
      const frame = document.createElement("iframe");
      if (showClose) containerElement.append(createCloseLink(containerElement, closeFunc));
      // Registered before the frame gets its URL and enters the document, so that no `load` event
      // is missed.
      if (onLoad) frame.addEventListener("load", onLoad);
      if (loading) {
        KIV.TM.blockLoading();
        setTimeout(() => KIV.TM.unblockLoading(), hideLoadingTimeout);
      }
      frame.src = url;
      setFrameSize(frame);
      containerElement.append(frame);
    },
    loadjscssfile,
    startGoogleAutocomplete(elementId, callback) {
      const notifyCaller = typeof callback === "function" ? callback : () => {};
      const places = getPlacesLibrary();
      // Without the maps library, the callback gets `true` before this method returns, and no
      // suggestion follows.
      if (!places) return notifyCaller(true);
      const autocomplete = new places.Autocomplete(document.getElementById(elementId), {
        fields: ["address_components"],
      });
      // Fires for each place the user picks, so the callback can run several times.
      autocomplete.addListener("place_changed", () => notifyCaller(false, autocomplete.getPlace()));
    },
    addListener: (element, name, listener, options) => element.addEventListener(name, listener, options),
    openURLNewTab(url, throughSystemBrowser = false) {
      const link = document.createElement("a");
      link.style.display = "none";
      if (throughSystemBrowser) {
        link.href = "#";
        link.addEventListener("click", (event) => {
          event.preventDefault();
          KIV.bridge.openInSystem(url);
        });
      } else {
        link.href = url;
        link.target = "_blank";
        link.rel = "noopener";
      }
      document.body.append(link);
      // `click()` runs the link's listeners synchronously, so the link can be removed right
      // afterwards.
      link.click();
      link.remove();
    },
  };
}
