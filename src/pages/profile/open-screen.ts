import type { Kiv } from "../../core/kiv.ts";
import { createPageLeftCheck } from "../../core/page/page-left-check.ts";
import type { PageRefreshMode } from "../../core/page/page-refresh.ts";
import { appRouter, type View } from "../../framework/index.ts";
import { showLazyScreen } from "../../shell/lazy-screen.ts";

/**
 * Opens another page instead of the requested one, for example because no data are missing or the record cannot be
 * loaded.
 */
type RedirectCallback = () => void;

type ScreenContent = readonly [view: View, refresh: PageRefreshMode];

/** Creates the view of a page, or a redirect. */
export type CreateScreen<Parameters> = (
  KIV: Kiv,
  parameters: Parameters,
) => ScreenContent | RedirectCallback | Promise<ScreenContent | RedirectCallback>;

/** Loads and shows a screen. Does nothing if the user has left the page before the data are loaded. */
export async function openScreen<Parameters>(
  KIV: Kiv,
  loadScreen: () => Promise<CreateScreen<Parameters>>,
  parameters: Parameters,
): Promise<void> {
  const hasLeftPage = createPageLeftCheck();
  const wasSignedIn = KIV.isLoggedIn();
  await showLazyScreen(KIV, loadScreen, async (createContent) => {
    const result = await createContent(KIV, parameters);
    if (hasLeftPage()) return;
    if (typeof result !== "function") KIV.mainRegion.show(...result);
    // Does not redirect if the session has ended meanwhile, because the sign-in page then leads back to this page.
    else if (KIV.isLoggedIn() === wasSignedIn) appRouter.runWithRedirects(result);
  });
}
