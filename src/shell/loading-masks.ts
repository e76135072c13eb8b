import type { Kiv } from "../core/kiv.ts";

export interface LoadingMasks {
  /**
   * Shows a loading mask, except in the phone app without a network. With `inMainRegion`, the mask replaces the page's
   * content. Otherwise the page is only hidden, and `unblockLoading` shows it again. A single `unblockLoading` removes
   * the mask, however often it was shown.
   */
  blockLoading(options?: unknown, inMainRegion?: boolean, withAdvertising?: boolean): void;
  unblockLoading(fromMainRegion?: unknown): void;
}

export function createLoadingMasks(KIV: Kiv): LoadingMasks {
  const region = "#loading-region";
  return {
    blockLoading(_options, inMainRegion = false, withAdvertising = false) {
      const isOffline = KIV.config.isMobileApp() && !KIV.state.networkReachability;
      const views = KIV.Common?.Views;
      if (isOffline || !views) return;

      const mask = withAdvertising ? views.view_functions.loadingFactory() : new views.Loading();
      if (inMainRegion) {
        KIV.mainRegion.show(mask, "never ages");
        return;
      }
      if (KIV.TM.isHidden(region)) KIV.TM.toggleMainRegion(region);
      KIV.loadingRegion.show(mask);
    },
    unblockLoading(fromMainRegion) {
      if (fromMainRegion) {
        KIV.mainRegion.reset();
        return;
      }
      if (!KIV.TM.isHidden(region)) KIV.TM.toggleMainRegion(region);
      KIV.loadingRegion.reset();
    },
  };
}
