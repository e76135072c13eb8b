import { constants } from "../constants.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import type { SharedValues } from "../memory/remembered.ts";
import { StorageModel } from "../memory/storage.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import { type AlertOptions, infoForNext } from "../page/commands.ts";
import { browserStore } from "./browser-session.ts";

const modes: unknown[] = [constants.AUTH_MODE_KEZ111, constants.AUTH_MODE_FROM_PAYMENT];

/** Whether a link of the clinic's has signed them in. */
export const isOfLink = (user?: Partial<UserFields> | null): boolean => modes.includes(user?.auth_mode);

const isByLink = (KIV: Kiv) => KIV.linkSession !== undefined && KIV.isLoggedIn();

/** True for everybody whom no link has signed in. */
export const isOpenByLink = (KIV: Kiv, page: string, route?: string): boolean =>
  !isByLink(KIV) || page === "login" || Boolean(KIV.linkRules?.isOpen(page, route));

export const homeOfLink = (KIV: Kiv): PageRoute | undefined => (isByLink(KIV) ? KIV.linkRules?.home() : undefined);

/** What is said once a session is over. */
export const endOfSession = (KIV: Kiv, phrase = "Kiv Absolute Timeout Expired"): AlertOptions =>
  (KIV.linkSession && KIV.linkRules?.end()) || infoForNext(phrase);

export const storeOfLink = (KIV: Kiv): StorageModel<SharedValues> =>
  new StorageModel({ id: `KIV.link.${KIV.getDbName()}`, type: "sessionStorage" });

/**
 * A session is the browser's, and all its windows share it, or a link's, which only its own window knows of: that one is
 * kept in the window's store, and touches neither the cookie nor what the others share.
 */
export function chooseStore(KIV: Kiv, isLinks: boolean, ofLink?: StorageModel<SharedValues>): void {
  if (isLinks === Boolean(KIV.linkSession)) return;
  if (isLinks) {
    KIV.linkSession = { browserStore: KIV.permanentLocalStorage };
    KIV.permanentLocalStorage = ofLink ?? storeOfLink(KIV);
  } else {
    KIV.permanentLocalStorage.destroy();
    KIV.permanentLocalStorage = browserStore(KIV);
    KIV.linkSession = undefined;
  }
}
