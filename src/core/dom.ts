import type { Kiv } from "./kiv.ts";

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

export declare function domModule(KIV: Kiv): DOMModule;
