import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { bookingWaits, wayBack } from "../../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { goBackToAnchorPageWithUserID } from "../anchor-page.ts";

/** How to go on for a relative on the page that wanted one; nothing when the person came for the family's sake. */
export function awaitedReturn(KIV: Kiv): ((userid: Id, alert: AlertOptions) => void) | undefined {
  const { page, route } = wayBack(KIV);
  const ofSearch = usesNewerPage(KIV, "search") ? "/deferred" : "/thanks";
  const isAwaited = ["availabilities", "dossier"].includes(page) || route.includes(ofSearch) || route.includes("/user");
  return isAwaited ? (userid, alert) => goBackToAnchorPageWithUserID(KIV, userid, alert) : undefined;
}

/** One step out: from a person to the list, from the list to the profile; or to the booking that wanted a relative. */
export function leaveRelatives(KIV: Kiv): void {
  if (bookingWaits(KIV) || wayBack(KIV).route.includes("search/deferred")) {
    KIV.goToAnchorPage();
    return;
  }
  const current = KIV.getCurrentRoute();
  const hasList = KIV.getLoggedUser().getParentsNumber() > 0;
  const isOutermost = current === "profile/family/list" || current === "profile/family" || !hasList;
  KIV.trigger(isOutermost ? "profile:edit" : "profile:family:list");
}
