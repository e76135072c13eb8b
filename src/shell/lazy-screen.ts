import type { Kiv } from "../core/kiv.ts";
import { showErrorPage } from "../core/navigation/error-page.ts";
import { createPageLeftCheck } from "../core/page/page-left-check.ts";

/**
 * Loads a screen's code when the screen is first opened, and shows it unless the user has left the page. After an
 * error, shows an error page with a button to try again.
 */
export async function showLazyScreen<Code>(
  KIV: Kiv,
  load: () => Promise<Code>,
  show: (code: Code) => unknown,
): Promise<void> {
  const [page, route] = [KIV.getCurrentPage() ?? "", KIV.getCurrentRoute() ?? ""];
  const isLeft = createPageLeftCheck();
  KIV.TM.blockLoading({}, true);
  try {
    const code = await KIV.retryLoad(load);
    if (!isLeft()) await show(code);
  } catch (error) {
    KIV.log(error);
    if (!isLeft()) showErrorPage(KIV, page, route);
  }
}
