import type { Id, ResponseEnvelope } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";

export interface CheckinData {
  checkin_code?: string | null;
  resid: Id;
  resourceName?: string | null;
  checkin_info?: unknown;
}

export interface CheckinMembers {
  /** Rejects with the platform's answer when it refuses, or with the failure of the exchange. */
  callCheckin(data: CheckinData): Promise<ResponseEnvelope | undefined>;
}

export declare function checkinMembers(KIV: Kiv): CheckinMembers;
