import { type Person, people } from "../demo/people.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";

export interface Session {
  sessionid: string;
  userid: string;
  /** "from_kez111" or "from_payment" for sessions opened by a link. */
  auth_mode: string;
  idleEnd: number;
  absoluteEnd: number;
  /** A code has opened the health record. */
  hasHealthCode?: boolean;
}

const sessions = perClinic(() => new Map<string, Session>());

const limit = (clinic: Clinic, seconds: number) => (seconds ? clinic.unix() + seconds : 0);

export const openSession = (clinic: Clinic, person: Person, auth_mode = ""): Session => {
  const session: Session = {
    sessionid: clinic.newSecret(),
    userid: person.id,
    auth_mode,
    idleEnd: limit(clinic, clinic.sessionLimits.idle),
    absoluteEnd: limit(clinic, clinic.sessionLimits.absolute),
  };
  sessions(clinic).set(session.sessionid, session);
  person.isUnused = false;
  return session;
};

export const closeSession = (clinic: Clinic, sessionid: string): void => {
  sessions(clinic).delete(sessionid);
};

export const closeSessionsOf = (clinic: Clinic, userid: string): void => {
  for (const { sessionid, userid: owner } of sessions(clinic).values()) {
    if (owner === userid) closeSession(clinic, sessionid);
  }
};

/** A running session; one whose time is over is forgotten. */
export const findSession = (clinic: Clinic, sessionid: string): Session | undefined => {
  const session = sessions(clinic).get(sessionid);
  if (!session) return undefined;
  const over = [session.idleEnd, session.absoluteEnd].some((end) => end > 0 && end <= clinic.unix());
  if (!over && people(clinic).has(session.userid)) return session;
  closeSession(clinic, sessionid);
  return undefined;
};

/** Only signing in, a page load and the patient's own "stay signed in" move the idle limit; the app counts the same. */
export const extendSession = (clinic: Clinic, session: Session): void => {
  session.idleEnd = limit(clinic, clinic.sessionLimits.idle);
};

/** As the app keeps it; an empty value is no limit. */
export const sessionRecord = (clinic: Clinic, { idleEnd, absoluteEnd }: Session) => ({
  idle_expiration: idleEnd || "",
  idle_duration: idleEnd ? clinic.sessionLimits.idle : "",
  absolute_expiration: absoluteEnd || "",
});
