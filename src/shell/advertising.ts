/*
 * Rotates the blocks on the page with a chain of one-shot timers, in which each step schedules the
 * next. The pending timer's handle is kept on the returned object, so stopping cancels whichever
 * step is due. The configured entries are read separately and cached in the closure.
 */
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/index.ts";
import "./common/loading_advertising.hbs";

/** `text` is HTML. */
export interface Advertisement {
  image?: string;
  title?: string;
  text?: string;
  link?: string;
  KIVMessageURL?: string;
}

export interface AdvertisingFunctions {
  timeoutID: ReturnType<typeof setTimeout> | undefined;
  getAdvertisers(): Advertisement[];
  startAdvLoading(index?: number): void;
  stopAdvLoading(): void;
}

const ADVERTISEMENT_DURATION_MS = 10_000;

/** Creates the functions that show the clinic's advertisements in turn on the loading mask. */
export function createAdvertisingFunctions(KIV: Kiv): AdvertisingFunctions {
  let advertisements: Advertisement[] = [];

  const functions: AdvertisingFunctions = {
    timeoutID: undefined,
    getAdvertisers() {
      // An empty result is not kept: until an entry has content, each call reads the settings
      // again.
      if (advertisements.length > 0) return advertisements;
      advertisements = [1, 2, 3]
        .map(
          (position) => KIV.config.getInstanceConfig(`kivLoadingAdvertising${position}`) as Advertisement | undefined,
        )
        .filter((entry) => entry !== undefined && entry !== null)
        .filter(({ image, title, text, link }) => [image, title, text, link].some((value) => !empty(value)));
      return advertisements;
    },
    startAdvLoading(index = 0) {
      functions.stopAdvLoading();
      functions.timeoutID = setTimeout(() => {
        const blocks = document.querySelectorAll(".js-adv-elem");
        // With three blocks, index 2 leads to 3 % 3 = 0. `Math.max` avoids `% 0`, which would give
        // NaN.
        const next = (index + 1) % Math.max(1, blocks.length);
        // Hiding comes first because a single block is its own successor and would otherwise end
        // up hidden.
        KIV.TM.hide(blocks[index]);
        KIV.TM.show(blocks[next]);
        functions.startAdvLoading(next);
      }, ADVERTISEMENT_DURATION_MS);
    },
    stopAdvLoading() {
      clearTimeout(functions.timeoutID);
    },
  };
  return functions;
}
