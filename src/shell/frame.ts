import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { keepClearOfHeader } from "../utilities/seen-part.ts";
import { applyAccent } from "./accent.ts";
import { registerFooter } from "./footer/index.ts";
import { registerHeader } from "./header/index.ts";
import { startSessionTimeouts } from "./timeouts/index.ts";
import { nameWindow, pageName } from "./window-name.ts";

/** A link without a target only runs something, also in the clinics' own texts: the page keeps its address. */
function keepAddress(event: Event): void {
  if (event.target instanceof Element && event.target.closest('a[href="#"]')) event.preventDefault();
}

/** Puts what stands around every page in place: colours, layout, header and footer. At a kiosk it asks who is there. */
export function startFrame(KIV: Kiv): Promise<void> {
  const { classList } = document.documentElement;
  classList.toggle("qv-embedded", KIV.config.getInclusionType(KIV) === constants.KIV_LOCATION_EMBEDDED);
  applyAccent(KIV);
  keepClearOfHeader(Number.parseInt(String(KIV.config.getInstanceConfig("kivScrollTopOffset")), 10));
  document.addEventListener("click", keepAddress, true);
  registerHeader(KIV);
  registerFooter(KIV);
  KIV.on("subapp:start", (page) => nameWindow(KIV, pageName(KIV, page)));
  return startSessionTimeouts(KIV);
}
