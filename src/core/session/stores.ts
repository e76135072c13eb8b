import Cookies from "js-cookie";
import { escapePattern } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import { responseCache } from "../requests/response-cache.ts";
import { closeHealthRecord } from "./dossier-auth.ts";
import { keepFrameSession } from "./frame-session.ts";
import type { LoginData } from "./login.ts";
import type { WindowValues } from "./remembered.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";
import { readItem, readRecord, removeItem, removeItemsMatching } from "./web-storage.ts";

export interface StoreMembers {
  /** Key of the permanent store. */
  generateApplicationPermanentId(): string;
  /** Key of the session store; with `withoutSession` what the keys of all sessions of this clinic begin with. */
  generateApplicationId(withoutSession?: boolean): string;
  /**
   * Takes the session store's content along to the signed-in user's session, or to the visitor's. The user record must
   * carry the new session already.
   */
  moveSessionStore(sessionid?: string | null, loginData?: LoginData | null): void;

  /** What the phone app keeps to sign in by itself, without the password; nothing in a browser. */
  getLoginData(): LoginData | undefined;
  /** The same with the password, which only the device's protected storage holds. */
  getLoginDataWithPassword(): Promise<LoginData | undefined>;
  /** False in a browser, where nothing is kept. */
  setLoginData(data: LoginData): boolean;
  resetLoginData(): boolean;

  /** Drops the key from the session store when the session ends. */
  setLocalStorageDisposable(key: keyof WindowValues & string): void;
  cleanLocalStorage(): void;
  /** Leaves the query parameter out of the address that a logout leads to. */
  setQuerystringDisposable(name: string): void;
  cleanQuerystringDisposables(): void;

  /** Ends the session on this device, whatever the platform thinks of it. */
  resetSession(keepsLoginData?: boolean): void;
  resetSessionCookies(): void;
  resetResponseCache(): true;
  /** Drops the kept answers of a function or REST path. */
  clearResponseCacheItemsByJsonFn(name: string): true;
}

const VISITOR = "guest";
const SESSION_COOKIES = ["sessionid", "sessionName", "sessionProfile", "sessionUserId", "PHPSESSID"];

/** A window that starts again, signed in beside it by another one, finds what its visitor was about to do. */
export function takeVisitorStoreAlong(KIV: Kiv): void {
  const key = `${KIV.generateApplicationId(true)}.${VISITOR}`;
  const visitors = readRecord(readItem("sessionStorage", key));
  if (!visitors || !KIV.getSessionid()) return;
  removeItem("sessionStorage", key);
  KIV.localStorage.set({ ...visitors, ...KIV.localStorage.attributes });
}

export function storeMembers(KIV: Kiv): StoreMembers {
  const generateApplicationId = (withoutSession = false) => {
    const prefix = `KIV.${KIV.getDbName()}`;
    return withoutSession ? prefix : `${prefix}.${KIV.getSessionid() || VISITOR}`;
  };

  // A person may have an account at each clinic of the app.
  const passwordEntry = () => `login_password.${KIV.getDbName()}`;

  const withEntry = <Entry>(entries: Entry[] = [], entry: Entry) =>
    entries.includes(entry) ? entries : [...entries, entry];

  const ignoreFailure = () => {
    // Without the protected storage the person types the password next time.
  };

  const members: StoreMembers = {
    generateApplicationPermanentId: () => `KIV.permanent.${KIV.getDbName()}`,
    generateApplicationId,

    moveSessionStore(sessionid, loginData) {
      // At once, since the other windows hear of each change.
      if (sessionid) KIV.permanentLocalStorage.set({ sessionid, userid: KIV.getLoggedUserId() });
      else KIV.permanentLocalStorage.unset("sessionid", "userid");
      keepFrameSession(KIV, sessionid);
      // With the point, or the stores of a clinic whose name begins alike would go too.
      const ownStores = `^${escapePattern(`${generateApplicationId(true)}.`)}`;
      const moved = KIV.localStorage.clone();
      removeItemsMatching(ownStores);
      StorageAdaptor.removeItemByRegExp(ownStores).catch(ignoreFailure);
      KIV.localStorage = moved.moveTo(generateApplicationId());
      if (!loginData || !members.setLoginData(loginData)) return;
      // A sign-in without one must not leave the password of the person before.
      if (!loginData.password) KIV.bridge.credentials.remove(passwordEntry()).catch(ignoreFailure);
    },

    getLoginData: () => (KIV.config.isMobileApp() ? KIV.permanentLocalStorage?.get("login_data") : undefined),
    async getLoginDataWithPassword() {
      const data = members.getLoginData();
      if (!data) return undefined;
      const password = await KIV.bridge.credentials.get(passwordEntry()).catch(() => undefined);
      return password ? { ...data, password } : data;
    },
    setLoginData({ password, ...data }) {
      if (!KIV.config.isMobileApp()) return false;
      KIV.permanentLocalStorage.set("login_data", data);
      if (password) KIV.bridge.credentials.set(passwordEntry(), password).catch(ignoreFailure);
      return true;
    },
    resetLoginData() {
      if (!KIV.config.isMobileApp()) return false;
      KIV.permanentLocalStorage.unset("login_data");
      KIV.permanentLocalStorage.unset("dossierSubSession");
      KIV.bridge.credentials.remove(passwordEntry()).catch(ignoreFailure);
      return true;
    },

    setLocalStorageDisposable: (key) =>
      void KIV.localStorage.set(
        "localStorageDisposableList",
        withEntry(KIV.localStorage.get("localStorageDisposableList"), key),
      ),
    cleanLocalStorage() {
      const disposable = KIV.localStorage.get("localStorageDisposableList") ?? [];
      KIV.localStorage.unset(...disposable, "localStorageDisposableList");
      closeHealthRecord(KIV);
    },
    setQuerystringDisposable: (name) =>
      void KIV.localStorage.set(
        "querystringDisposableList",
        withEntry(KIV.localStorage.get("querystringDisposableList"), name),
      ),
    cleanQuerystringDisposables: () => void KIV.localStorage.unset("querystringDisposableList"),

    resetSession(keepsLoginData = false) {
      KIV.setSession();
      if (!keepsLoginData) members.resetLoginData();
      members.cleanLocalStorage();
      members.cleanQuerystringDisposables();
      KIV.vent.trigger("session:reset");
    },
    resetSessionCookies() {
      if (KIV.config.isMobileApp()) KIV.bridge.cookies.clear().catch(ignoreFailure);
      else for (const name of SESSION_COOKIES) Cookies.remove(name, { path: "/" });
    },
    resetResponseCache() {
      responseCache.clear();
      return true;
    },
    clearResponseCacheItemsByJsonFn(name) {
      for (const key of Object.keys(responseCache.entries)) if (key.includes(`/${name}`)) responseCache.clearItem(key);
      return true;
    },
  };
  return members;
}
