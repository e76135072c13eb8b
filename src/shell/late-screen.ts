import type { Kiv } from "../core/kiv.ts";
import { showFailedPage } from "../core/navigation/page-problem.ts";

/**
 * Shows a screen whose code comes when it is first opened, unless the person has gone elsewhere meanwhile. Where the
 * code cannot be loaded, the page says so and offers to try again.
 */
export async function showLateScreen<Code>(
  KIV: Kiv,
  load: () => Promise<Code>,
  show: (code: Code) => void,
): Promise<void> {
  const [page, route] = [KIV.getCurrentPage() ?? "", KIV.getCurrentRoute() ?? ""];
  const isHere = () => KIV.getCurrentRoute() === route;
  KIV.TM.blockLoading({}, true);
  try {
    const code = await KIV.retryLoad(load);
    if (isHere()) show(code);
  } catch (failure) {
    KIV.log(failure);
    if (isHere()) showFailedPage(KIV, page, route);
  }
}
