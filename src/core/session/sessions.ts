import { empty, getTimestamp, realEmpty, wholeNumber } from "../../utilities/index.ts";
import { constants } from "../constants.ts";
import type { SessionRecord } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { wayBack } from "../navigation/way-back.ts";
import type { AlertOptions } from "../page/commands.ts";
import { keepFrameSession } from "./frame-session.ts";
import { handOver } from "./hand-over.ts";
import { storesOfSession } from "./link-session.ts";
import type { LoginData } from "./login.ts";
import { endOfOneVisit, leaveOneTimePages } from "./one-visit.ts";
import { sessionLimits } from "./session-limits.ts";

declare module "../kiv.ts" {
  interface AppEvents {
    /** The time of somebody without an account is nearly over; `end` in seconds. */
    "one-visit:ending": [end: number];
  }
}

export interface SessionMembers {
  /** `owesCode` is asked once it is known who has come. */
  setSession(
    sessionid?: string | null,
    user?: Partial<UserFields> | null,
    loginData?: LoginData | null,
    owesCode?: () => boolean,
  ): void;
  /** The pending timer of a one-time user's session. */
  OneTimeUserCountdownKillSession: ReturnType<typeof setTimeout> | null;
  /** `isAnew`: they are still at it, and the time begins again. */
  startCountdownKillSession(isAnew?: boolean): void;
  killOneTimeSession(expired?: boolean, alert?: AlertOptions | null): void;
  /** Whether this user has to confirm a contact by a code. */
  isValidationEnabled(): boolean;
  notUserLandingPageAfterLogin(language?: string): void;
  getMainLoggedUserData(): Record<string, unknown>;

  /** Hands the limits of a session record on; an empty record takes them away. */
  followSessionLimits(session?: SessionRecord | null): void;
  /** Set by the page shell. What is called before is kept and handed over once the page shell sets it. */
  handleIdleExpiration?: (expiry?: number | string, duration?: number | string) => void;
  handleAbsoluteExpiration?: (expiry?: number | string) => void;

  /** A sign-in that still owes its one-time code, in every tab and after a reload. */
  isLoginCodePending(): boolean;
  demandLoginCode(): void;
  /** Unix seconds at which the code that is owed was last sent, from whatever tab; 0 when none was. */
  loginCodeSentAt(): number;
  noteLoginCodeSent(): void;
  /** To be called when the platform has accepted the code. */
  acceptLoginCode(): void;
}

const SESSION_START = "OneTimeUserCountdownKillSession";
/** Stands beside the session id, which all tabs share: true, or the time at which the code was last sent. */
const PENDING_CODE = "loginCodePending";
const CODE_TIME = "otpLoginTimestamp";
/** Seconds before its end at which somebody without an account hears of it. */
const WARNING = 60;
/** Longest wait for the platform's word on a logout that takes place anyway. */
const LOGOUT_PATIENCE = 10_000;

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

const seconds = () => Math.floor(getTimestamp());

function oneTimeSession(KIV: Kiv) {
  /** The time is over whatever the platform says: a session that it refuses to end is ended here. */
  async function endExpiredSession(): Promise<void> {
    const patience = new Promise((resolve) => setTimeout(resolve, LOGOUT_PATIENCE));
    await Promise.race([KIV.LM.doLogout(true, null, true).catch(() => false), patience]);
    if (!KIV.isLoggedIn()) return;
    KIV.resetSession();
    KIV.resetSessionCookies();
  }

  return {
    startCountdownKillSession(isAnew = false) {
      if (!KIV.isOneTimeUser() || (KIV.OneTimeUserCountdownKillSession !== null && !isAnew)) return;
      clearTimeout(KIV.OneTimeUserCountdownKillSession ?? undefined);
      const { localStorage: own, permanentLocalStorage: shared } = KIV;
      if (isAnew || !own.has(SESSION_START)) {
        const start = seconds();
        own.set(SESSION_START, start);
        shared.set(SESSION_START, start);
      }
      const look = (toldOf?: number) => {
        // The person may be at it in another window.
        const start = Math.max(Number(own.get(SESSION_START)) || 0, shared.get(SESSION_START) ?? 0);
        const end = start + constants.OTU_SESSION_DURATION;
        const left = end - seconds();
        if (left <= 0) return void KIV.killOneTimeSession(true);
        const isNear = left <= WARNING;
        const wait = 1000 * (isNear ? left : left - WARNING);
        KIV.OneTimeUserCountdownKillSession = setTimeout(look, wait, isNear ? end : undefined);
        if (isNear && toldOf !== end) KIV.trigger("one-visit:ending", end);
      };
      KIV.OneTimeUserCountdownKillSession = setTimeout(look);
    },
    async killOneTimeSession(expired = false, alert: AlertOptions | null = null) {
      const told = expired ? { ...endOfOneVisit(KIV), type: "warning" as const } : alert;
      // A message says that another limit has ended the session.
      if (told) await endExpiredSession();
      else await KIV.LM.doLogout(true);
      leaveOneTimePages(KIV, told);
    },
  };
}

export function sessionMembers(KIV: Kiv): SessionMembers {
  const { followSessionLimits } = sessionLimits(KIV);
  const setting = (name: "validation_required" | "backofficeUsersVcodeEnabled") => KIV.config.getInstanceConfig(name);

  function markLoginCode(pending: true | undefined): void {
    if (pending) KIV.permanentLocalStorage.set(PENDING_CODE, true);
    else for (const store of storesOfSession(KIV)) store.unset(PENDING_CODE);
    // Where nothing else can be stored, the next start would not know of the code.
    keepFrameSession(KIV, pending ? null : KIV.getSessionid());
    // Left behind, the time of an earlier code would spare the next sign-in its own.
    KIV.localStorage.unset(CODE_TIME);
    const kept = KIV.getLoginData();
    if (kept) KIV.setLoginData({ ...kept, loginCodePending: pending });
  }

  return {
    ...oneTimeSession(KIV),
    OneTimeUserCountdownKillSession: null,
    followSessionLimits,

    setSession(sessionid, user, loginData, owesCode) {
      if (!sessionid) return KIV.resetSession();
      handOver(KIV, { sessionid, user, owesCode });
      if (!loginData) return;
      // A sign-in without a password must not leave that of the person before.
      if (!loginData.password) KIV.resetLoginData();
      KIV.setLoginData(loginData);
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
      // A chosen time, a request to the clinic, or an appointment that is being moved.
      const isUnderWay = /summary|\/(deferred|request|thanks)\b|reservationid(=|%3D)\w/.test(route);
      const leadsBack =
        (["availabilities", "search"].includes(page) && isUnderWay) ||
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

    isLoginCodePending: () => storesOfSession(KIV).some((store) => store.has(PENDING_CODE)),
    demandLoginCode: () => markLoginCode(true),
    acceptLoginCode: () => markLoginCode(undefined),
    loginCodeSentAt() {
      const times = [...storesOfSession(KIV).map((store) => store.get(PENDING_CODE)), KIV.localStorage.get(CODE_TIME)];
      return Math.max(0, ...times.filter((time) => typeof time === "number"));
    },
    noteLoginCodeSent() {
      const now = seconds();
      KIV.localStorage.set(CODE_TIME, now);
      if (KIV.isLoginCodePending()) KIV.permanentLocalStorage.set(PENDING_CODE, now);
    },
  };
}
