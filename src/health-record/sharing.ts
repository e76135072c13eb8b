import type { Flag } from "../core/envelope.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";

/** One way to a document that a patient has given to somebody else; moments in Unix seconds. */
export interface DocumentSharing {
  /** Empty for a link. */
  email?: string;
  onetime?: Flag;
  last_access?: number | string | null;
  expiration_timestamp?: number | string | null;
  created_timestamp?: number | string;
  /** As it is shown. */
  created?: string;
  passcode_attempts?: number;
}

/** Links are not listed: nobody knows whom they reached. */
export const sharesByEmail = (shares: DocumentSharing[]): DocumentSharing[] =>
  shares.filter(({ email }) => !empty(email));

/** So many wrong passcodes close a share. */
const WRONG_PASSCODES = 3;

export function isShareActive(share: DocumentSharing): boolean {
  const { onetime, last_access, expiration_timestamp: end, passcode_attempts = 0 } = share;
  if (Number(passcode_attempts) >= WRONG_PASSCODES || (!empty(onetime) && !empty(last_access))) return false;
  return empty(end) || Number(end) >= getTimestamp();
}
