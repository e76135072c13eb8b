import type { Id, ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { Outcome } from "../page/outcome.ts";

export interface CheckinData {
  checkin_code?: string | null;
  /** The same, for platforms that know it by the older name. */
  checkinCode?: string | null;
  resid: Id;
  resourceName?: string | null;
  checkin_info?: unknown;
}

export type CheckinAnswer = ResponseEnvelope & { checkin_info?: unknown };

export interface CheckinMembers {
  /** Rejects with the platform's answer when it refuses, or with the failure of the exchange. */
  callCheckin(data: CheckinData, outcome?: Outcome): Promise<ResponseEnvelope | undefined>;
}

/** Few visits have one, so that its code comes with the tap. */
export const checkinMembers = (KIV: Kiv): CheckinMembers => ({
  callCheckin: async (...given) => (await import("./checkin-request.ts")).callCheckin(KIV, ...given),
});
