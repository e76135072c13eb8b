import type { Kiv } from "../kiv.ts";
import { dropAnswers } from "./outcome.ts";

declare module "../kiv.ts" {
  interface AppEvents {
    /** Somebody looks at the app again, be it after a moment in another window. */
    "app:seen": [];
    /**
     * The same after a while: a page whose content ages shows what is true now. It fetches behind the page, takes away
     * nothing that the person has typed or chosen, and says nothing of a failure.
     */
    "data:aged": [];
  }
}

/** Milliseconds out of sight after which the clinic may have changed something. */
const WHILE = 60_000;
/** Browsers tell of one return by two events, and by either alone where a window was only covered or another one used. */
const TOGETHER = 50;

export function watchReturns(KIV: Kiv): void {
  let leftAt: number | undefined = document.hasFocus() ? undefined : Date.now();
  let timer: ReturnType<typeof setTimeout>;
  const leave = () => {
    clearTimeout(timer);
    // A window beside another one may be put away much later.
    leftAt ??= Date.now();
  };
  const tell = () => {
    const isAged = leftAt !== undefined && Date.now() - leftAt > WHILE;
    leftAt = undefined;
    KIV.trigger("app:seen");
    if (!isAged) return;
    dropAnswers(KIV, "appointments");
    KIV.trigger("data:aged");
  };
  const comeBack = () => {
    clearTimeout(timer);
    timer = setTimeout(tell, TOGETHER);
  };
  window.addEventListener("blur", leave);
  window.addEventListener("focus", comeBack);
  document.addEventListener("visibilitychange", () => (document.visibilityState === "visible" ? comeBack() : leave()));
}
