import { empty, realEmpty, toInteger } from "../../utilities/index.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { getReturnRoute } from "../navigation/return-route.ts";
import { type BrowserSessionMembers, createBrowserSessionMembers } from "./browser-session.ts";
import type { LoginData } from "./login.ts";
import { createLoginCodeMembers, type LoginCodeMembers } from "./login-code.ts";
import { createOneTimeUserMembers, type OneTimeUserMembers } from "./one-time-user.ts";
import { createPhoneSessionMembers, type PhoneSessionMembers } from "./phone-session.ts";
import { createSessionLimitMembers, type SessionLimitMembers } from "./session-limits.ts";
import { type SessionEndOptions, switchUser } from "./switch-user.ts";

export interface SessionMembers
  extends BrowserSessionMembers,
    PhoneSessionMembers,
    OneTimeUserMembers,
    LoginCodeMembers,
    SessionLimitMembers {
  /** `needsLoginCode` is called when the new user is known. */
  setSession(
    sessionid?: string | null,
    user?: Partial<UserFields> | null,
    loginData?: LoginData | null,
    needsLoginCode?: () => boolean,
  ): void;
  /** Ends the session on this device, even if the platform still has it. */
  resetSession(sessionEnd?: SessionEndOptions): void;
  /**
   * Whether the clinic confirms contacts of users like this one by a code. For patients this stays true after the
   * confirmation.
   */
  isValidationEnabled(): boolean;
  notUserLandingPageAfterLogin(language?: string): void;
  getMainLoggedUserData(): Record<string, unknown>;
}

const MAIN_USER_FIELDS = [
  "fname",
  "lname",
  "phone",
  "idnumber",
  "birthday",
  "email",
  "gender",
  "address",
  "cp",
  "neighborhood",
  "city",
  "province",
  "region",
  "country",
] as const;

export function createSessionMembers(KIV: Kiv): SessionMembers {
  const getSetting = (name: "validation_required" | "backofficeUsersVcodeEnabled") =>
    KIV.config.getInstanceConfig(name);

  return {
    ...createBrowserSessionMembers(KIV),
    ...createPhoneSessionMembers(KIV),
    ...createOneTimeUserMembers(KIV),
    ...createLoginCodeMembers(KIV),
    ...createSessionLimitMembers(KIV),

    setSession(sessionid, user, loginData, needsLoginCode) {
      if (!sessionid) return KIV.resetSession();
      switchUser(KIV, { sessionid, user, needsLoginCode });
      if (!loginData) return;
      // Deletes the previous user's password, because this sign-in has none.
      if (!loginData.password) KIV.resetLoginData();
      KIV.setLoginData({ ...loginData, loginCodePending: KIV.isLoginCodePending() || undefined });
    },
    resetSession(sessionEnd = {}) {
      if (!sessionEnd.keepsLoginData) KIV.resetLoginData(sessionEnd.isForAllClinics);
      switchUser(KIV, undefined, sessionEnd);
    },

    isValidationEnabled() {
      if (!KIV.isLoggedIn()) return false;
      if (!KIV.isAdminLoggedIn()) return toInteger(getSetting("validation_required")) >= 0;
      const requiredSince = getSetting("backofficeUsersVcodeEnabled");
      const validatedAt = KIV.getLoggedUserDataField("validated");
      return !empty(requiredSince) && (empty(validatedAt) || Number(validatedAt) < Number(requiredSince));
    },

    notUserLandingPageAfterLogin(language) {
      const { page, route } = getReturnRoute(KIV);
      const canUpdatePatients = !empty(KIV.getLoggedUserDataField("is_allowed_to_update_patient"));
      // Whether the route belongs to a booking summary, to a request to the clinic or to an appointment that is being
      // rescheduled. Staff return to these, but not to an ordinary search.
      const isBookingRoute = /summary|\/(deferred|request|thanks)\b|reservationid(=|%3D)\w/.test(route);
      const shouldReturn =
        page === "availabilities" ||
        (page === "search" && isBookingRoute) ||
        page === "agenda" ||
        (page === "talk_doctor" && KIV.isResourceLoggedIn()) ||
        // Returns to the patient data that were being edited when the session ended, unless the new user may not edit
        // patients.
        (page === "profile" && route.startsWith("profile/admin/") && canUpdatePatients) ||
        (page === "patients" && !KIV.isResourceLoggedIn());
      if (shouldReturn) KIV.goToAnchorPage(null, page, language);
      else if (KIV.isResourceLoggedIn()) KIV.changePage("agenda", null, { language });
      else KIV.changePage("patients", "query/&", { language });
    },

    getMainLoggedUserData() {
      const user = KIV.getLoggedUserData() ?? {};
      const data: Record<string, unknown> = { user_name: `${user.fname} ${user.lname}` };
      for (const name of MAIN_USER_FIELDS) data[name] = user[name];
      if (KIV.config.isSettingOn("showStreetNumberInAddress")) data.street_number = user.street_number;
      const secondSurname = user.lname2 || user.lname_2;
      if (!realEmpty(secondSurname)) data.lname_2 = secondSurname;
      return data;
    },
  };
}
