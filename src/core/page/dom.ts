import { t } from "../../phrases/translator.ts";
import { isAppleDevice, loadjscssfile } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";

export interface FrameOptions {
  /** Selector of the element that takes the frame. */
  container: string;
  url: string;
  hideLoadingTimeout?: number;
  loading?: boolean;
  showClose?: boolean;
  closeFunc?: () => void;
  onLoad?: (event: Event) => void;
}

/** A place that the maps service suggested, with its own field names. */
export interface SuggestedPlace {
  address_components?: { long_name: string; short_name: string; types: string[] }[];
}

export interface DOMModule {
  newIFrameElement(options: FrameOptions): void;
  loadjscssfile(path: string, onLoad?: () => void, onError?: () => void): void;
  startGoogleAutocomplete(elementId: string, callback?: (failed: boolean, place?: SuggestedPlace) => void): void;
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

const placesLibrary = () => (window as { google?: { maps?: { places?: PlacesLibrary } } }).google?.maps?.places;

function fitFrame(frame: HTMLIFrameElement): void {
  frame.style.border = "0";
  if (isAppleDevice()) {
    frame.setAttribute("scrolling", "no");
    frame.style.height = "100%";
    frame.style.width = `${window.screen.width}px`;
    return;
  }
  const navigationBar = document.querySelector<HTMLElement>("#header-region");
  frame.style.height = `${window.innerHeight - (navigationBar?.offsetHeight ?? 0)}px`;
  frame.style.width = "99%";
}

function closeLink(container: Element, closeFunc?: () => void): HTMLAnchorElement {
  const link = document.createElement("a");
  link.href = "#";
  link.textContent = "X";
  link.className = "qv-frame-close";
  link.setAttribute("aria-label", t("Close Frame"));
  link.addEventListener("click", (event) => {
    event.preventDefault();
    container.replaceChildren();
    closeFunc?.();
  });
  return link;
}

export function domModule(KIV: Kiv): DOMModule {
  return {
    newIFrameElement({ container, url, hideLoadingTimeout = 2500, loading = true, showClose, closeFunc, onLoad }) {
      const place = document.querySelector(container);
      if (!place) return;
      const frame = document.createElement("iframe");
      if (showClose) place.append(closeLink(place, closeFunc));
      if (onLoad) frame.addEventListener("load", onLoad);
      if (loading) {
        KIV.TM.blockLoading();
        setTimeout(() => KIV.TM.unblockLoading(), hideLoadingTimeout);
      }
      frame.src = url;
      fitFrame(frame);
      place.append(frame);
    },
    loadjscssfile,
    startGoogleAutocomplete(elementId, callback) {
      const answer = typeof callback === "function" ? callback : () => {};
      const places = placesLibrary();
      if (!places) return answer(true);
      const box = new places.Autocomplete(document.getElementById(elementId), { fields: ["address_components"] });
      box.addListener("place_changed", () => answer(false, box.getPlace()));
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
      link.click();
      link.remove();
    },
  };
}
