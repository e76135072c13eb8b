import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { bookingWaits, goBackToList, wayBack } from "../../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { goBackToAnchorPageWithUserID } from "../anchor-page.ts";

/** How to go on for a relative on the page that wanted one; nothing when the person came for the family's sake. */
export function awaitedReturn(KIV: Kiv): ((userid: Id, alert?: AlertOptions) => void) | undefined {
  const { page, route } = wayBack(KIV);
  const ofSearch = usesNewerPage(KIV, "search") ? "/deferred" : "/thanks";
  const isAwaited = ["availabilities", "dossier"].includes(page) || route.includes(ofSearch) || route.includes("/user");
  return isAwaited ? (userid, alert) => goBackToAnchorPageWithUserID(KIV, userid, alert) : undefined;
}

function stepOut(KIV: Kiv): "booking" | "list" | "profile" {
  if (bookingWaits(KIV) || wayBack(KIV).route.includes("search/deferred")) return "booking";
  const current = KIV.getCurrentRoute();
  const hasList = KIV.getLoggedUser().getParentsNumber() > 0;
  return current === "profile/family/list" || current === "profile/family" || !hasList ? "profile" : "list";
}

/** Where the clinic hides the profile, the family stands alone, and the menu is the way to other pages. */
export const hasWayOut = (KIV: Kiv): boolean =>
  stepOut(KIV) !== "profile" || KIV.canNavigateToPage("profile", "profile/edit");

/** One step out: from a person to the list, from the list to the profile; or to the booking that wanted a relative. */
export function leaveRelatives(KIV: Kiv): void {
  const step = stepOut(KIV);
  if (step === "booking") {
    if (!goBackToList(KIV)) KIV.goToAnchorPage();
  } else KIV.trigger(step === "profile" ? "profile:edit" : "profile:family:list");
}
