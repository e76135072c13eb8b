import type { Kiv } from "../core/kiv.ts";
import { hasReturnRoute, saveReturnRoute } from "../core/navigation/return-route.ts";
import type { Id } from "../core/platform-data.ts";
import { User } from "./user.ts";

/** Whether this id belongs to the signed-in user or to one of the user's family members. */
export const isUserOrFamilyMember = (KIV: Kiv, userid: Id | null | undefined): boolean =>
  Object.hasOwn(User.getReservationUsersByPatient(KIV), String(userid));

/**
 * Opens the current link again if the user switches to another account on this page, and the link is for that account's
 * user or a family member. Call this when the app says that a link may be for another account.
 */
export function reopenLinkAfterUserSwitch(KIV: Kiv, route = KIV.getCurrentRoute() ?? ""): void {
  const [page = ""] = route.split("/");
  const [, userid] = /\/user(?:id)?\/([^/]+)/.exec(route) ?? [];
  // Does nothing if the link is for the signed-in user or a family member. The app has then refused the link for
  // another reason, and would refuse it again.
  if (isUserOrFamilyMember(KIV, userid)) return;
  const setReturnRoute = () => {
    if (isUserOrFamilyMember(KIV, userid) && !hasReturnRoute(KIV)) saveReturnRoute(KIV, { page, route });
  };
  const waitForNextSignIn = () => void KIV.vent.once("session:set", setReturnRoute);
  KIV.vent.once("session:ending", waitForNextSignIn);
  KIV.once("subapp:stop", () => KIV.vent.off("session:ending", waitForNextSignIn));
}
