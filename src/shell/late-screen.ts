import type { Kiv } from "../core/kiv.ts";
import { showFailedPage } from "../core/navigation/page-problem.ts";
import { watchPage } from "../core/page/left-page.ts";

/**
 * Shows a screen whose code comes when it is first opened, unless the person has gone elsewhere meanwhile. Where it cannot
 * be loaded or shown, the page says so and offers to try again.
 */
export async function showLateScreen<Code>(
  KIV: Kiv,
  load: () => Promise<Code>,
  show: (code: Code) => unknown,
): Promise<void> {
  const [page, route] = [KIV.getCurrentPage() ?? "", KIV.getCurrentRoute() ?? ""];
  const isLeft = watchPage();
  KIV.TM.blockLoading({}, true);
  try {
    const code = await KIV.retryLoad(load);
    if (!isLeft()) await show(code);
  } catch (failure) {
    KIV.log(failure);
    if (!isLeft()) showFailedPage(KIV, page, route);
  }
}
