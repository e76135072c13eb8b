import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute, goBackToList, returnsToSlots } from "../../../core/navigation/return-route.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { Id } from "../../../core/platform-data.ts";
import { goBackToAnchorPageWithUserID } from "../return-page.ts";

/** Returns a function that goes back to the page that needed a patient, or undefined if no page did. */
export function createReturnWithPatient(KIV: Kiv): ((userid: Id, alert?: AlertOptions) => void) | undefined {
  const { page, route } = getReturnRoute(KIV);
  const requestRoutePart = usesNewerPage(KIV, "search") ? "/deferred" : "/thanks";
  const isPatientNeeded =
    ["availabilities", "dossier"].includes(page) || route.includes(requestRoutePart) || route.includes("/user");
  return isPatientNeeded ? (userid, alert) => goBackToAnchorPageWithUserID(KIV, userid, alert) : undefined;
}

function getPreviousLevel(KIV: Kiv): "booking" | "list" | "profile" {
  if (returnsToSlots(KIV) || getReturnRoute(KIV).route.includes("search/deferred")) return "booking";
  const current = KIV.getCurrentRoute();
  const hasFamilyMembers = KIV.getLoggedUser().getParentsNumber() > 0;
  return current === "profile/family/list" || current === "profile/family" || !hasFamilyMembers ? "profile" : "list";
}

/** Whether there is a page to go back to. If the clinic hides the profile, users leave the family through the menu. */
export const canGoBackFromFamily = (KIV: Kiv): boolean =>
  getPreviousLevel(KIV) !== "profile" || KIV.canNavigateToPage("profile", "profile/edit");

/**
 * Goes one level up: from a family member to the list, from the list to the profile, or to the booking that needed a
 * patient.
 */
export function goBackFromFamily(KIV: Kiv): void {
  const previousLevel = getPreviousLevel(KIV);
  if (previousLevel === "booking") {
    if (!goBackToList(KIV)) KIV.goToAnchorPage();
  } else KIV.trigger(previousLevel === "profile" ? "profile:edit" : "profile:family:list");
}
