import type { Clinic } from "./clinic.ts";

/**
 * What this platform offers beyond the API that every platform has to offer. `ONLINE.md` lists the same for the
 * operators of real platforms. `POST /_control` switches each convention off, and `e2e/conventions.test.ts` tests what
 * the app does without it.
 */
const conventions = [
  /** Lists and deletes the documents of an appointment: `GET` and `DELETE reservations/<resid>/downloads`. */
  "appointmentDocuments",
  /** Saves when a patient has accepted the privacy policy: `PUT users/<id>/_privacy`. */
  "privacyAcceptance",
  /** Accepts `PUT users/<id>` with only the changed fields of a form. */
  "partialUserUpdates",
  /** Sends the data of a new user from an identity provider more than once: `GET token/27/<id>`. */
  "repeatedIdentityData",
  /** Names the limits of a session `idle_expiration`, `idle_duration` and `absolute_expiration`. */
  "sessionLimits",
  /** Creates a token for a URL that opens without a session: `POST token`. */
  "accessTokens",
  /** Accepts results' passwords, emails and support messages in the body of a request, not only in its URL. */
  "formPosts",
  /** Keeps a slot for the user who is booking it: `POST availabilities/_lock`. */
  "slotLocks",
] as const;

export type Convention = (typeof conventions)[number];

/** Returns whether the platform offers a convention. Responses leave out the fields of the others. */
export const offersConvention = (clinic: Clinic, convention: Convention): boolean =>
  !clinic.disabledConventions.has(convention);

export const switchConventions = (clinic: Clinic, changes: Partial<Record<Convention, boolean>>): void => {
  for (const [name, isOffered] of Object.entries(changes)) {
    const convention = conventions.find((candidate) => candidate === name);
    if (!convention) throw new Error(`There is no convention "${name}".`);
    if (isOffered) clinic.disabledConventions.delete(convention);
    else clinic.disabledConventions.add(convention);
  }
};
