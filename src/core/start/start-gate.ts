import Cookies from "js-cookie";

const GATE = "disableMainBuildStart";

export interface GateDecision {
  starts: boolean;
  /** The hosting shell should keep a copy of the main build. */
  asksForDownload: boolean;
}

/**
 * A hosting page that runs another build keeps this one from starting by a cookie: the first load starts and arms the
 * gate, the next one does not start and clears it.
 */
export function passStartGate(): GateDecision {
  const gate = Cookies.get(GATE);
  if (gate === undefined) return { starts: true, asksForDownload: false };
  Cookies.remove(GATE, { path: "" });
  if (Number(gate) === 2) return { starts: false, asksForDownload: false };
  if (Number(gate) !== 1) return { starts: true, asksForDownload: false };
  Cookies.set(GATE, "2", { path: "" });
  return { starts: true, asksForDownload: Cookies.get("mainLoaded") === undefined };
}
