import type { Id, ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { tellFailure } from "../page/ledger.ts";

export interface CheckinData {
  checkin_code?: string | null;
  /** The same, for platforms that know it by the older name. */
  checkinCode?: string | null;
  resid: Id;
  resourceName?: string | null;
  checkin_info?: unknown;
}

export type CheckinAnswer = ResponseEnvelope & { checkin_info?: unknown };

/** Where somebody checks in, who hears in any case what has become of it. */
export interface CheckinPage {
  /** What they know the appointment by. */
  about: string;
  isShown?(): boolean;
  /** To whoever has stayed, in place of the message. */
  show?: typeof tellFailure;
  /** `info` says where to wait. */
  onCheckedIn?(info: unknown): void;
}

export interface CheckinMembers {
  /** Rejects with the platform's answer when it refuses, or with the failure of the exchange. */
  callCheckin(data: CheckinData, page?: CheckinPage): Promise<ResponseEnvelope | undefined>;
}

/** Few visits have one, so that its code comes with the tap. */
export const checkinMembers = (KIV: Kiv): CheckinMembers => ({
  callCheckin: async (...given) => (await import("./checkin-request.ts")).callCheckin(KIV, ...given),
});
