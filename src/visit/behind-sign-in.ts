import type { Kiv } from "../core/kiv.ts";
import { isOnTheWay, setWayBack, wayBack } from "../core/navigation/way-back.ts";
import { serviceName } from "../utilities/service-name.ts";
import { readVisit } from "./visit.ts";

/**
 * For a page that stands between a person and what they wanted: its entry in the browser's history keeps the way there.
 * Another search ends it, and a sign-in takes it, but going back leads here again, unless somebody has signed out since.
 */
export function keepWayBack(KIV: Kiv): void {
  const { state } = window.history;
  const hereSince = KIV.localStorage.get("hereSince") ?? Date.now();
  if (isOnTheWay(KIV)) {
    KIV.localStorage.set("hereSince", hereSince);
    window.history.replaceState({ ...state, wayBack: { ...wayBack(KIV), hereSince } }, "");
  } else if (state?.wayBack?.hereSince === hereSince) setWayBack(KIV, state.wayBack);
}

/** What is booked with the chosen time to which such a page leads; empty where none waits. */
export function waitingServices(KIV: Kiv): string {
  const [selected, search] = [readVisit(KIV, "selected"), readVisit(KIV, "selectedFor")];
  const isWaiting = wayBack(KIV).route.includes("/summary/");
  if (!isWaiting || !selected || !search?.typologyTitle || !search.activityTitle) return "";
  return "solutionid" in selected ? selected.availabilities.map(serviceName).join(", ") : serviceName(search);
}
