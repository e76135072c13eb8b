import type { Kiv } from "../../core/kiv.ts";
import { watchPage } from "../../core/page/left-page.ts";
import type { PageReading } from "../../core/page/readings.ts";
import { history, type View } from "../../screen/index.ts";
import { showLateScreen } from "../../shell/late-screen.ts";

/** Leads the person elsewhere, who has nothing to see here. */
type WayOn = () => void;

type Shown = readonly [view: View, reading: PageReading];

/** Makes what stands on the page. */
export type Screen<Parameters> = (KIV: Kiv, parameters: Parameters) => Shown | WayOn | Promise<Shown | WayOn>;

/** What stands on the page may need an answer first; one that arrives after the person has gone on does nothing. */
export async function openScreen<Parameters>(
  KIV: Kiv,
  load: () => Promise<Screen<Parameters>>,
  parameters: Parameters,
): Promise<void> {
  const isLeft = watchPage();
  const isSignedIn = KIV.isLoggedIn();
  await showLateScreen(KIV, load, async (screen) => {
    const result = await screen(KIV, parameters);
    if (isLeft()) return;
    if (typeof result !== "function") KIV.mainRegion.show(...result);
    // A session that has ended meanwhile leads to the sign-in, and from there back to this page.
    else if (KIV.isLoggedIn() === isSignedIn) history.leadOn(result);
  });
}
