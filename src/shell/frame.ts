import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { applyAccent } from "./accent.ts";
import { registerFooter } from "./footer/index.ts";
import { registerHeader } from "./header/index.ts";
import { startSessionTimeouts } from "./timeouts/index.ts";

/** Puts what stands around every page in place: colours, layout, header and footer. */
export function startFrame(KIV: Kiv): void {
  const { classList } = document.documentElement;
  classList.toggle("qv-embedded", KIV.config.getInclusionType(KIV) === constants.KIV_LOCATION_EMBEDDED);
  applyAccent(KIV);
  registerHeader(KIV);
  registerFooter(KIV);
  startSessionTimeouts(KIV);
}
