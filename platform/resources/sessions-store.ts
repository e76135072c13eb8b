import { type Person, people } from "../demo/people.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { offersConvention } from "../kernel/conventions.ts";
import type { Fields } from "../kernel/fields.ts";

export interface Session {
  sessionid: string;
  userid: string;
  /**
   * "from_kez111" after a sign-in with a link from the clinic's own booking page, "from_payment" after one with a
   * payment link, otherwise empty.
   */
  auth_mode: string;
  idleEnd: number;
  absoluteEnd: number;
  /** True after the user has entered the code for health records. */
  isHealthRecordUnlocked?: boolean;
}

const sessions = defineClinicState(() => new Map<string, Session>());

const getEndTime = (clinic: Clinic, seconds: number) => (seconds ? clinic.unixSeconds() + seconds : 0);

export const openSession = (clinic: Clinic, person: Person, auth_mode = ""): Session => {
  const session: Session = {
    sessionid: clinic.newSecret(),
    userid: person.id,
    auth_mode,
    idleEnd: getEndTime(clinic, clinic.sessionLimits.idle),
    absoluteEnd: getEndTime(clinic, clinic.sessionLimits.absolute),
  };
  sessions(clinic).set(session.sessionid, session);
  person.isUnused = false;
  return session;
};

export const closeSession = (clinic: Clinic, sessionid: string): void => {
  sessions(clinic).delete(sessionid);
};

export const closeUserSessions = (clinic: Clinic, userid: string): void => {
  for (const { sessionid, userid: owner } of sessions(clinic).values()) {
    if (owner === userid) closeSession(clinic, sessionid);
  }
};

/** Returns an active session, or undefined. Deletes the session if it has expired or its user no longer exists. */
export const findSession = (clinic: Clinic, sessionid: string): Session | undefined => {
  const session = sessions(clinic).get(sessionid);
  if (!session) return undefined;
  const isExpired = [session.idleEnd, session.absoluteEnd].some((end) => end > 0 && end <= clinic.unixSeconds());
  if (!isExpired && people(clinic).has(session.userid)) return session;
  closeSession(clinic, sessionid);
  return undefined;
};

/**
 * Restarts the session's idle time. Call this only when the app's countdown restarts too, for example when a page loads
 * or when the user chooses to stay signed in.
 */
export const extendSession = (clinic: Clinic, session: Session): void => {
  session.idleEnd = getEndTime(clinic, clinic.sessionLimits.idle);
};

/** Creates the session's fields for the app. Empty values mean no limit. */
export const createSessionRecord = (clinic: Clinic, { idleEnd, absoluteEnd }: Session): Fields =>
  offersConvention(clinic, "sessionLimits")
    ? {
        idle_expiration: idleEnd || "",
        idle_duration: idleEnd ? clinic.sessionLimits.idle : "",
        absolute_expiration: absoluteEnd || "",
      }
    : { expires: idleEnd };
