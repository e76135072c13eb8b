import type { Kiv } from "../core/kiv.ts";

/**
 * Shows the loading mask while a task is running. Restores the scroll position afterwards, unless a message or another
 * page has appeared.
 */
export async function runWithLoadingMask<Result>(KIV: Kiv, task: () => Promise<Result>): Promise<Result> {
  const getPageState = () => [
    document.getElementById("main-region")?.firstElementChild,
    document.getElementById("alert-region")?.firstElementChild,
    window.location.hash,
  ];
  const previousState = getPageState();
  const scrollPosition = KIV.TM.getScrollPosition();
  KIV.TM.blockLoading();
  try {
    return await task();
  } finally {
    KIV.TM.unblockLoading();
    const currentState = getPageState();
    if (scrollPosition > 0 && previousState.every((part, index) => part === currentState[index]))
      KIV.TM.setScrollPosition(scrollPosition);
  }
}
