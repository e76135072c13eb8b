import { constants } from "../constants.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import type { SharedValues } from "../memory/remembered.ts";
import { StorageModel } from "../memory/storage.ts";
import { browserStore } from "./browser-session.ts";

const modes: unknown[] = [constants.AUTH_MODE_KEZ111, constants.AUTH_MODE_FROM_PAYMENT];

/** Whether a link of the clinic's has signed them in. */
export const isOfLink = (user?: Partial<UserFields> | null): boolean => modes.includes(user?.auth_mode);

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
