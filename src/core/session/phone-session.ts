import type { Kiv } from "../kiv.ts";
import { findCentreStores } from "./browser-session.ts";
import type { LoginData } from "./login.ts";

export interface PhoneSessionMembers {
  /** Returns the login data that the phone app has stored, without the password. Undefined in a browser. */
  getLoginData(): LoginData | undefined;
  /** Returns the login data with the password from the device's protected storage. */
  getLoginDataWithPassword(): Promise<LoginData | undefined>;
  /** Returns false in a browser, where nothing is stored. */
  setLoginData(data: LoginData): boolean;
  resetLoginData(isForAllClinics?: boolean): boolean;
}

/** Imported on demand, because only the phone app needs it. */
export const importSessionRenewal = () => import("./renew-session.ts");

export function createPhoneSessionMembers(KIV: Kiv): PhoneSessionMembers {
  // Contains the clinic's name, because a user may have an account at each clinic of the app.
  const getPasswordKey = (clinic = KIV.getDbName()) => `login_password.${clinic}`;

  const ignoreFailure = () => {
    // Without the protected storage the user must enter the password next time.
  };

  return {
    getLoginData: () => (KIV.config.isMobileApp() ? KIV.permanentLocalStorage?.get("login_data") : undefined),
    async getLoginDataWithPassword() {
      const data = KIV.getLoginData();
      if (!data) return undefined;
      const password = await KIV.bridge.credentials.get(getPasswordKey()).catch(() => undefined);
      return password ? { ...data, password } : data;
    },
    setLoginData({ password, ...data }) {
      if (!KIV.config.isMobileApp()) return false;
      KIV.permanentLocalStorage.set("login_data", data);
      if (password) KIV.bridge.credentials.set(getPasswordKey(), password).catch(ignoreFailure);
      return true;
    },
    resetLoginData(isForAllClinics) {
      if (!KIV.config.isMobileApp()) return false;
      KIV.permanentLocalStorage.unset("login_data", "dossierSubSession");
      const clinics = isForAllClinics
        ? findCentreStores(() => true).map(({ id }) => id.replace("KIV.permanent.", ""))
        : [];
      for (const clinic of new Set([KIV.getDbName(), ...clinics])) {
        KIV.bridge.credentials.remove(getPasswordKey(clinic)).catch(ignoreFailure);
      }
      return true;
    },
  };
}
