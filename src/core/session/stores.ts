import type { Kiv } from "../kiv.ts";
import { responseCache } from "../requests/response-cache.ts";
import { dropCookies } from "./frame-session.ts";
import { type Departure, handOver } from "./hand-over.ts";
import type { LoginData } from "./login.ts";

export interface StoreMembers {
  /** Key of the permanent store. */
  generateApplicationPermanentId(): string;
  /** What the phone app keeps to sign in by itself, without the password; nothing in a browser. */
  getLoginData(): LoginData | undefined;
  /** The same with the password, which only the device's protected storage holds. */
  getLoginDataWithPassword(): Promise<LoginData | undefined>;
  /** False in a browser, where nothing is kept. */
  setLoginData(data: LoginData): boolean;
  resetLoginData(): boolean;

  /** Ends the session on this device, whatever the platform thinks of it. */
  resetSession(departure?: Departure): void;
  resetSessionCookies(): void;
  resetResponseCache(): true;
  /** Drops the kept answers of a function or REST path. */
  clearResponseCacheItemsByJsonFn(name: string): true;
}

export function storeMembers(KIV: Kiv): StoreMembers {
  // A person may have an account at each clinic of the app.
  const passwordEntry = () => `login_password.${KIV.getDbName()}`;

  const ignoreFailure = () => {
    // Without the protected storage the person types the password next time.
  };

  const members: StoreMembers = {
    generateApplicationPermanentId: () => `KIV.permanent.${KIV.getDbName()}`,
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
      KIV.permanentLocalStorage.unset("login_data", "dossierSubSession");
      KIV.bridge.credentials.remove(passwordEntry()).catch(ignoreFailure);
      return true;
    },

    resetSession(departure = {}) {
      if (!departure.keepsLoginData) members.resetLoginData();
      handOver(KIV, undefined, departure);
    },
    resetSessionCookies() {
      if (KIV.config.isMobileApp()) KIV.bridge.cookies.clear().catch(ignoreFailure);
      // A link's session has none: they are those of the other windows.
      else if (!KIV.browserStore) dropCookies();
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
