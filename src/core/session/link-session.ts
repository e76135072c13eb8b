import { constants } from "../constants.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import { type AlertOptions, createNextPageAlert } from "../page/commands.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import { getSharedStore } from "./browser-session.ts";

const LINK_AUTH_MODES: unknown[] = [constants.AUTH_MODE_KEZ111, constants.AUTH_MODE_FROM_PAYMENT];

/** Whether a link from the clinic has signed this user in. */
export const isSignedInByLink = (user?: Partial<UserFields> | null): boolean =>
  LINK_AUTH_MODES.includes(user?.auth_mode);

const hasLinkSession = (KIV: Kiv) => KIV.linkSession !== undefined && KIV.isLoggedIn();

/** Whether the page may be opened in a session that a link has opened. Always true in other sessions. */
export const isPageAllowedForLink = (KIV: Kiv, page: string, route?: string): boolean =>
  !hasLinkSession(KIV) || page === "login" || Boolean(KIV.linkRules?.isRouteAllowed(page, route));

export const getLinkHome = (KIV: Kiv): PageRoute | undefined =>
  hasLinkSession(KIV) ? KIV.linkRules?.getHomeRoute() : undefined;

/** Returns the alert after a session has ended. Payment links have their own alert. */
export const getSessionEndAlert = (KIV: Kiv, translationKey = "Kiv Absolute Timeout Expired"): AlertOptions =>
  (KIV.linkSession && KIV.linkRules?.getEndAlert()) || createNextPageAlert(translationKey);

export const createLinkStore = (KIV: Kiv): StorageModel<SharedValues> =>
  new StorageModel({ id: `KIV.link.${KIV.getDbName()}`, type: "sessionStorage" });

/**
 * Switches between the browser's session, which all windows share, and the session of a link, which only exists in this
 * window. A link's session is stored in the window and changes neither the cookie nor the shared store.
 */
export function switchSessionStore(
  KIV: Kiv,
  shouldUseLinkStore: boolean,
  linkStore?: StorageModel<SharedValues>,
): void {
  if (shouldUseLinkStore === Boolean(KIV.linkSession)) return;
  if (shouldUseLinkStore) {
    KIV.linkSession = { browserStore: KIV.permanentLocalStorage };
    KIV.permanentLocalStorage = linkStore ?? createLinkStore(KIV);
  } else {
    KIV.permanentLocalStorage.destroy();
    KIV.permanentLocalStorage = getSharedStore(KIV);
    KIV.linkSession = undefined;
  }
}
