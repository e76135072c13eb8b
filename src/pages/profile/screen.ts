import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import type { PageReading } from "../../core/page/readings.ts";
import { history, type View } from "../../screen/index.ts";

/** Leads the person elsewhere, who has nothing to see here. */
type WayOn = () => void;

type Shown = readonly [view: View, reading: PageReading];

/** Makes what stands on the page. */
export type Screen<Parameters> = (KIV: Kiv, parameters: Parameters) => Shown | WayOn | Promise<Shown | WayOn>;

/** Each screen's code comes when it is first opened; one that arrives after the person has gone on does nothing. */
export function screenOpener(KIV: Kiv, appName: string) {
  let latest = 0;
  return async <Parameters>(load: () => Promise<Screen<Parameters>>, parameters: Parameters): Promise<void> => {
    latest += 1;
    const opening = latest;
    const route = KIV.getCurrentRoute() ?? "";
    const isSignedIn = KIV.isLoggedIn();
    const isWanted = () => opening === latest && KIV.currentApp?.name === appName;
    try {
      const screen = await KIV.retryLoad(load);
      if (!isWanted()) return;
      const result = await screen(KIV, parameters);
      if (!isWanted()) return;
      if (typeof result !== "function") KIV.mainRegion.show(...result);
      // A session that has ended meanwhile leads to the sign-in, and from there back to this page.
      else if (KIV.isLoggedIn() === isSignedIn) history.leadOn(result);
    } catch (failure) {
      KIV.log(failure);
      if (isWanted()) showFailedPage(KIV, "profile", route);
    }
  };
}
