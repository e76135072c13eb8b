import type { Flag } from "../core/platform-data.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";

/** A link or an email with which a patient has shared a document. Timestamps are Unix times in seconds. */
export interface DocumentSharing {
  /** Empty for a link. */
  email?: string;
  onetime?: Flag;
  last_access?: number | string | null;
  expiration_timestamp?: number | string | null;
  created_timestamp?: number | string;
  /** Formatted date. */
  created?: string;
  passcode_attempts?: number;
}

/** Leaves out links, because it is unknown who has received them. */
export const filterEmailShares = (shares: DocumentSharing[]): DocumentSharing[] =>
  shares.filter(({ email }) => !empty(email));

/** After this number of wrong passcodes, the shared link no longer opens. */
const MAX_WRONG_PASSCODES = 3;

export function isShareActive(share: DocumentSharing): boolean {
  const { onetime, last_access, expiration_timestamp: end, passcode_attempts = 0 } = share;
  if (Number(passcode_attempts) >= MAX_WRONG_PASSCODES || (!empty(onetime) && !empty(last_access))) return false;
  return empty(end) || Number(end) >= getTimestamp();
}
