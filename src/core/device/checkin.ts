import type { Kiv } from "../kiv.ts";
import type { notifyIfFailed } from "../page/change-tracker.ts";
import type { Id, ResponseEnvelope } from "../platform-data.ts";

export interface CheckinData {
  checkin_code?: string | null;
  /** The older name of `checkin_code`, which some platforms use. */
  checkinCode?: string | null;
  resid: Id;
  resourceName?: string | null;
  checkin_info?: unknown;
}

export type CheckinResponse = ResponseEnvelope & { checkin_info?: unknown };

/** The page from which the patient checks in, and how it shows the result. */
export interface CheckinPageOptions {
  /** The name by which the patient knows the appointment. */
  subjectName: string;
  isShown?(): boolean;
  /** Replaces the alert for a patient who is still on the page. */
  show?: typeof notifyIfFailed;
  /** `info` says where to wait. */
  onCheckedIn?(info: unknown): void;
}

export interface CheckinMembers {
  /** Rejects if the check-in did not succeed: with the platform's response, or without a reason if there is none. */
  callCheckin(data: CheckinData, page?: CheckinPageOptions): Promise<ResponseEnvelope | undefined>;
}

/** Imports the code on demand, because few appointments have a check-in. */
export const createCheckinMembers = (KIV: Kiv): CheckinMembers => ({
  callCheckin: async (...parameters) => (await import("./checkin-request.ts")).callCheckin(KIV, ...parameters),
});
