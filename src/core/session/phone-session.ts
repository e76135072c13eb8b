import { getTimestamp } from "../../utilities/clock.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { Kiv } from "../kiv.ts";
import { isSessionLost } from "../requests/answer-check.ts";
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

/** Seconds. Whose session ends as soon as it has begun would be signed in again for ever. */
const PAUSE = 60;

/** The latest session that has ended, and the one that took its place. */
let renewal: { ended: string; next: Promise<string | undefined> } | undefined;

/** Rejects where nobody has answered, so that the next request tries it again. */
async function renew(KIV: Kiv, ended: string): Promise<string | undefined> {
  const data = await KIV.getLoginDataWithPassword();
  const now = getTimestamp();
  if (KIV.getSessionid() !== ended || now - (KIV.localStorage.get("signedInAnewAt") ?? 0) < PAUSE) return undefined;
  if (!data?.password) return undefined;
  if (await KIV.LM.doLogin(data, undefined, undefined, true, true)) {
    KIV.localStorage.set("signedInAnewAt", now);
    return KIV.getSessionid();
  }
  if (!KIV.getLoginData()) return undefined;
  renewal = undefined;
  throw new Error("The platform did not answer");
}

/**
 * In the phone app a person stays signed in until they sign out. Where their session has ended it signs in by itself,
 * and nothing that they have begun is lost. Answers with the new session; nothing where only the person can sign in.
 */
export async function signInAnew(KIV: Kiv, ended: string): Promise<string | undefined> {
  if (renewal?.ended !== ended) renewal = { ended, next: renew(KIV, ended) };
  const next = await renewal.next;
  return next === KIV.getSessionid() ? next : undefined;
}

/** Settles once nobody is being signed in by the app: whoever comes by a link must not give way to the person before. */
export const untilSignedInAnew = async (): Promise<unknown> => renewal?.next.catch(() => {});

/** Whoever signs out is not signed in again by what was asked before. */
export async function stopSigningInAnew(KIV: Kiv): Promise<void> {
  await untilSignedInAnew();
  renewal = { ended: KIV.getSessionid() ?? "", next: Promise.resolve(undefined) };
}

/** The phone keeps the app for days, and nobody should wait for a new session once they do something. */
export async function askForSession(KIV: Kiv): Promise<void> {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  const request = { searchPath: `users/${pathSegment(userid)}/sessions`, background: true };
  const answer = await KIV.ajaxRest({ ...request, ajax: { options: { method: "GET" } } });
  if (isSessionLost(answer)) KIV.checkAjaxResponse(answer);
}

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
