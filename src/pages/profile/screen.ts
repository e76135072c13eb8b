import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import type { View } from "../../screen/index.ts";

/** Makes what stands on the page. Nothing when it has led the person elsewhere instead. */
export type Screen<Parameters> = (KIV: Kiv, parameters: Parameters) => View | undefined | Promise<View | undefined>;

/** Each screen's code comes when it is first opened; one that arrives after the person has gone on is not shown. */
export function screenOpener(KIV: Kiv, appName: string) {
  let latest = 0;
  return async <Parameters>(load: () => Promise<Screen<Parameters>>, parameters: Parameters): Promise<void> => {
    latest += 1;
    const opening = latest;
    const route = KIV.getCurrentRoute() ?? "";
    const isWanted = () => opening === latest && KIV.currentApp?.name === appName;
    try {
      const screen = await KIV.retryLoad(load);
      if (!isWanted()) return;
      const view = await screen(KIV, parameters);
      if (view && isWanted()) KIV.mainRegion.show(view);
    } catch (failure) {
      KIV.log(failure);
      if (isWanted()) showFailedPage(KIV, "profile", route);
    }
  };
}
