import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { setParentHeaderHeight } from "../utilities/visible-area.ts";
import { applyAccentColor } from "./accent-color.ts";
import { getPageTitle, setDocumentTitle } from "./document-title.ts";
import { registerFooter } from "./footer/index.ts";
import { registerHeader } from "./header/index.ts";
import { startSessionTimeouts } from "./timeouts/index.ts";

/** Prevents links with `href="#"` from changing the URL, because they only run a script. */
function preventEmptyHashNavigation(event: Event): void {
  if (event.target instanceof Element && event.target.closest('a[href="#"]')) event.preventDefault();
}

/** Starts everything around the pages: colours, layout, header, footer and session timeouts. */
export function startShell(KIV: Kiv): Promise<void> {
  const { classList } = document.documentElement;
  classList.toggle("qv-embedded", KIV.config.getInclusionType(KIV) === constants.KIV_LOCATION_EMBEDDED);
  applyAccentColor(KIV);
  setParentHeaderHeight(Number.parseInt(String(KIV.config.getInstanceConfig("kivScrollTopOffset")), 10));
  document.addEventListener("click", preventEmptyHashNavigation, true);
  registerHeader(KIV);
  registerFooter(KIV);
  KIV.on("subapp:start", (page) => setDocumentTitle(KIV, getPageTitle(KIV, page)));
  return startSessionTimeouts(KIV);
}
