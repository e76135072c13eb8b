import { empty, realEmpty, wholeNumber } from "../../utilities/index.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { wayBack } from "../navigation/way-back.ts";
import { type BrowserSessionMembers, browserSessionMembers } from "./browser-session.ts";
import { type Departure, handOver } from "./hand-over.ts";
import type { LoginData } from "./login.ts";
import { type LoginCodeMembers, loginCodeMembers } from "./login-code.ts";
import { type OneVisitMembers, oneVisitMembers } from "./one-visit.ts";
import { type PhoneSessionMembers, phoneSessionMembers } from "./phone-session.ts";
import { type LimitMembers, sessionLimits } from "./session-limits.ts";

export interface SessionMembers
  extends BrowserSessionMembers,
    PhoneSessionMembers,
    OneVisitMembers,
    LoginCodeMembers,
    LimitMembers {
  /** `owesCode` is asked once it is known who has come. */
  setSession(
    sessionid?: string | null,
    user?: Partial<UserFields> | null,
    loginData?: LoginData | null,
    owesCode?: () => boolean,
  ): void;
  /** Ends the session on this device, whatever the platform thinks of it. */
  resetSession(departure?: Departure): void;
  /** Whether this user has to confirm a contact by a code. */
  isValidationEnabled(): boolean;
  notUserLandingPageAfterLogin(language?: string): void;
  getMainLoggedUserData(): Record<string, unknown>;
}

const MAIN_FIELDS = [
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

export function sessionMembers(KIV: Kiv): SessionMembers {
  const setting = (name: "validation_required" | "backofficeUsersVcodeEnabled") => KIV.config.getInstanceConfig(name);

  return {
    ...browserSessionMembers(KIV),
    ...phoneSessionMembers(KIV),
    ...oneVisitMembers(KIV),
    ...loginCodeMembers(KIV),
    ...sessionLimits(KIV),

    setSession(sessionid, user, loginData, owesCode) {
      if (!sessionid) return KIV.resetSession();
      handOver(KIV, { sessionid, user, owesCode });
      if (!loginData) return;
      // A sign-in without a password must not leave that of the person before.
      if (!loginData.password) KIV.resetLoginData();
      KIV.setLoginData({ ...loginData, loginCodePending: KIV.isLoginCodePending() || undefined });
    },
    resetSession(departure = {}) {
      if (!departure.keepsLoginData) KIV.resetLoginData(departure.isForAllClinics);
      handOver(KIV, undefined, departure);
    },

    isValidationEnabled() {
      if (!KIV.isLoggedIn()) return false;
      if (!KIV.isAdminLoggedIn()) return wholeNumber(setting("validation_required")) >= 0;
      const since = setting("backofficeUsersVcodeEnabled");
      const validated = KIV.getLoggedUserDataField("validated");
      return !empty(since) && (empty(validated) || Number(validated) < Number(since));
    },

    notUserLandingPageAfterLogin(language) {
      const { page, route } = wayBack(KIV);
      const mayUpdatePatients = !empty(KIV.getLoggedUserDataField("is_allowed_to_update_patient"));
      // A request to the clinic, or an appointment that is being moved. An ordinary search is where the app begins.
      const isUnderWay = /summary|\/(deferred|request|thanks)\b|reservationid(=|%3D)\w/.test(route);
      const leadsBack =
        page === "availabilities" ||
        (page === "search" && isUnderWay) ||
        page === "agenda" ||
        (page === "talk_doctor" && KIV.isResourceLoggedIn()) ||
        // A patient's data that were being entered when the session ended; a colleague may have no right to them.
        (page === "profile" && route.startsWith("profile/admin/") && mayUpdatePatients) ||
        (page === "patients" && !KIV.isResourceLoggedIn());
      if (leadsBack) KIV.goToAnchorPage(null, page, language);
      else if (KIV.isResourceLoggedIn()) KIV.changePage("agenda", null, { language });
      else KIV.changePage("patients", "query/&", { language });
    },

    getMainLoggedUserData() {
      const user = KIV.getLoggedUserData() ?? {};
      const data: Record<string, unknown> = { user_name: `${user.fname} ${user.lname}` };
      for (const name of MAIN_FIELDS) data[name] = user[name];
      if (KIV.config.isSettingOn("showStreetNumberInAddress")) data.street_number = user.street_number;
      const secondSurname = user.lname2 || user.lname_2;
      if (!realEmpty(secondSurname)) data.lname_2 = secondSurname;
      return data;
    },
  };
}
