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

export function isShareActive({ onetime, last_access, expiration_timestamp }: DocumentSharing): boolean {
  if (!empty(onetime)) {
    if (!empty(last_access)) return false;
  }
  return empty(expiration_timestamp) || Number(expiration_timestamp) >= getTimestamp();
}
