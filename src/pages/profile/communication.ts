import type { Kiv } from "../../core/kiv.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { empty } from "../../utilities/emptiness.ts";

const CHANNELS = ["wants_sms", "wants_email", "wants_voice"];

/** "sms" stands for text messages and calls together. */
export function channelOf({
  wants_sms,
  wants_email,
  wants_voice,
}: Record<string, unknown>): "all" | "sms" | "email" | "none" {
  const byPhone = !empty(wants_sms) || !empty(wants_voice);
  if (byPhone) return empty(wants_email) ? "sms" : "all";
  return empty(wants_email) ? "none" : "email";
}

const isWanted = ({ communication }: UserFields, flag: unknown, ...joined: UserFields["communication"][]): boolean =>
  joined.includes(communication || "all") && (flag === undefined || flag === null || flag === "" || !empty(flag));

/** By which ways the clinic may reach the person. Only the flags tell text messages from calls, and they may be older. */
export const channelsOf = (user: UserFields) => ({
  wants_sms: isWanted(user, user.wants_sms, "sms", "all"),
  wants_email: isWanted(user, user.wants_email, "email", "all"),
  wants_voice: isWanted(user, user.wants_voice, "sms", "all"),
});

/**
 * Joins the switches of a form into the one field that pages read back. Whoever has not been asked has not refused
 * messages either, so nothing is sent then.
 */
export function formatCommunicationData(KIV: Kiv, data: Record<string, unknown>): void {
  const isAsked = CHANNELS.some((name) => name in data);
  if (isAsked && KIV.config.isSettingOn("showRegistrationCommunicationOptions")) {
    data.communication = channelOf(data);
    return;
  }
  for (const name of [...CHANNELS, "communication"]) delete data[name];
}
