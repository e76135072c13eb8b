import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/return-route.ts";
import type { Id } from "../../core/platform-data.ts";
import { appRouter } from "../../framework/index.ts";
import {
  deleteProtectedRoute,
  isDossierAccessValid,
  isRecordOfUserOrFamilyMember,
  openOwnRecordInstead,
  openProtectedRoute,
  saveProtectedRoute,
} from "../../health-record/access.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { empty } from "../../utilities/emptiness.ts";

/**
 * What a page requires. If the requirement is not met, `dossierGuard` redirects. "record" requires an unlocked record,
 * "open" requires nothing, not even a sign-in.
 */
export type PageRequirement =
  /** The entry page: always redirects to the record or to the next step. */
  | "start"
  | "record"
  /** The page with the missing steps. Redirects to the record once it is unlocked. */
  | "access"
  | "forcedCode"
  /** The page for disabled records. Redirects once the record is enabled. */
  | "closed"
  | "open";

/** Opens a page without a history entry. Returns false, so that a guard can return the result. */
export function redirect(openPage: () => void): false {
  appRouter.runWithRedirects(openPage);
  return false;
}

/** Returns to the list that opened the page. After a direct link, `openParent` opens the parent page instead. */
export function goBack(KIV: Kiv, openParent: () => void): void {
  if (!goBackToList(KIV)) redirect(openParent);
}

export function openSavedPageOrRecord(KIV: Kiv, userid: Id | null): void {
  if (!openProtectedRoute(KIV, userid)) redirect(() => KIV.trigger("new-dossier:show", userid));
}

/** Redirects to the missing steps. Saves the current route, so that it opens afterwards. */
export function redirectToAccessSteps(KIV: Kiv, userid: Id | null): false {
  saveProtectedRoute(KIV, userid);
  return redirect(() => KIV.trigger("new-dossier:auth", userid, true));
}

/**
 * Returns whether the page may open. If not, opens another page instead, for example the sign-in or the page with the
 * missing steps.
 */
export function dossierGuard(KIV: Kiv, requirement: PageRequirement, userid: Id | null | undefined): boolean {
  if (requirement === "open") return true;
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "dossier", route: KIV.getCurrentRoute() } });
    return false;
  }
  const user = getLoggedHealthRecordUser(KIV);
  const ownId = KIV.getLoggedUserId();
  if (!user.isUserCertified() && !KIV.config.isExternalUserAllowed(KIV, "dossier", "activation")) {
    return requirement === "closed" || redirect(() => KIV.trigger("new-dossier:disabled", ownId));
  }
  if (requirement === "access" && empty(userid)) return true;
  const id = requirement === "start" ? user.getFirstRecordOwnerId() : userid;
  // Redirects if the record belongs neither to the user nor to a family member, because anybody can change the id in
  // the URL.
  if (!isRecordOfUserOrFamilyMember(KIV, id)) {
    openOwnRecordInstead(KIV, id, () => redirect(() => KIV.trigger("new-dossier:show", ownId)));
    return false;
  }
  if (!user._isDossierActive(id))
    return requirement === "closed" || redirect(() => KIV.trigger("new-dossier:disabled", id));
  if (requirement === "closed") return redirect(() => KIV.trigger("new-dossier:show", id));
  if (requirement === "forcedCode") return true;

  const isUnlocked = isDossierAccessValid(KIV, id);
  if (requirement === "record") {
    return isUnlocked || redirectToAccessSteps(KIV, id ?? null);
  }
  if (isUnlocked) return redirect(() => KIV.trigger("new-dossier:show", id));
  if (requirement === "access") return true;
  // Deletes the saved route, because a user who opens the record from the menu expects its start page.
  deleteProtectedRoute(KIV);
  return redirect(() => KIV.trigger("new-dossier:auth", id, true));
}
