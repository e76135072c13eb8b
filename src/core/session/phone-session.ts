import type { Kiv } from "../kiv.ts";
import { storesOfCentres } from "./browser-session.ts";
import type { LoginData } from "./login.ts";

export interface PhoneSessionMembers {
  /** What the phone app keeps to sign in by itself, without the password; nothing in a browser. */
  getLoginData(): LoginData | undefined;
  /** The same with the password, which only the device's protected storage holds. */
  getLoginDataWithPassword(): Promise<LoginData | undefined>;
  /** False in a browser, where nothing is kept. */
  setLoginData(data: LoginData): boolean;
  resetLoginData(isForAllClinics?: boolean): boolean;
}

/** Browsers have no use for its code. */
export const loadSignInAnew = () => import("./sign-in-anew.ts");

export function phoneSessionMembers(KIV: Kiv): PhoneSessionMembers {
  // A person may have an account at each clinic of the app.
  const passwordEntry = (clinic = KIV.getDbName()) => `login_password.${clinic}`;

  const ignoreFailure = () => {
    // Without the protected storage the person types the password next time.
  };

  return {
    getLoginData: () => (KIV.config.isMobileApp() ? KIV.permanentLocalStorage?.get("login_data") : undefined),
    async getLoginDataWithPassword() {
      const data = KIV.getLoginData();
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
    resetLoginData(isForAllClinics) {
      if (!KIV.config.isMobileApp()) return false;
      KIV.permanentLocalStorage.unset("login_data", "dossierSubSession");
      const clinics = isForAllClinics
        ? storesOfCentres(() => true).map(({ id }) => id.replace("KIV.permanent.", ""))
        : [];
      for (const clinic of new Set([KIV.getDbName(), ...clinics])) {
        KIV.bridge.credentials.remove(passwordEntry(clinic)).catch(ignoreFailure);
      }
      return true;
    },
  };
}
