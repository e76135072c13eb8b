import { constants } from "../constants.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import type { SharedValues } from "./remembered.ts";
import { StorageModel } from "./storage.ts";
import { keysMatching } from "./web-storage.ts";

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
  if (isLinks === Boolean(KIV.browserStore)) return;
  if (isLinks) {
    KIV.browserStore = KIV.permanentLocalStorage;
    KIV.permanentLocalStorage = ofLink ?? storeOfLink(KIV);
  } else {
    KIV.permanentLocalStorage.destroy();
    KIV.permanentLocalStorage = browserStore(KIV);
    KIV.browserStore = undefined;
  }
}

/** What all windows share, whoever is signed in in this one. */
export const browserStore = (KIV: Kiv): StorageModel<SharedValues> => KIV.browserStore ?? KIV.permanentLocalStorage;

/** The centres of a clinic share the cookie, and so the session, while each has a store of its own. */
export const storesOfCentres = (isWanted: (sessionid: string | undefined) => boolean): StorageModel<SharedValues>[] =>
  keysMatching("localStorage", /^KIV\.permanent\./)
    .map((id) => new StorageModel<SharedValues>({ id, type: "localStorage" }))
    .filter((store) => isWanted(store.get("sessionid")));

/** Those that know of this session. */
export const storesOfSession = (KIV: Kiv): StorageModel<SharedValues>[] => [
  KIV.permanentLocalStorage,
  ...storesOfCentres((sessionid) => sessionid === KIV.getSessionid()),
];
