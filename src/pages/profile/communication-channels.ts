import type { Kiv } from "../../core/kiv.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { empty } from "../../utilities/emptiness.ts";

export const CHANNEL_FIELDS = ["wants_sms", "wants_email", "wants_voice"];

/** Combines the three flags into the platform's single value. "sms" means text messages and calls. */
export function getCommunicationValue({
  wants_sms,
  wants_email,
  wants_voice,
}: Record<string, unknown>): "all" | "sms" | "email" | "none" {
  const byPhone = !empty(wants_sms) || !empty(wants_voice);
  if (byPhone) return empty(wants_email) ? "sms" : "all";
  return empty(wants_email) ? "none" : "email";
}

const isChannelWanted = (
  { communication }: UserFields,
  flag: unknown,
  ...matchingValues: UserFields["communication"][]
): boolean =>
  matchingValues.includes(communication || "all") &&
  (flag === undefined || flag === null || flag === "" || !empty(flag));

/**
 * Returns the channels that the user accepts. `communication` and the channel's own flag must both allow a channel,
 * because `communication` does not distinguish text messages from calls, and the flags may be outdated.
 */
export const getCommunicationChannels = (user: UserFields) => ({
  wants_sms: isChannelWanted(user, user.wants_sms, "sms", "all"),
  wants_email: isChannelWanted(user, user.wants_email, "email", "all"),
  wants_voice: isChannelWanted(user, user.wants_voice, "sms", "all"),
});

/**
 * Adds `communication`, the platform's single value for the three channel fields. Removes all channel data if the form
 * or the clinic does not ask for channels, because missing fields would otherwise count as refusals.
 */
export function formatCommunicationData(KIV: Kiv, data: Record<string, unknown>): void {
  const hasChannelFields = CHANNEL_FIELDS.some((name) => name in data);
  if (hasChannelFields && KIV.config.isSettingOn("showRegistrationCommunicationOptions")) {
    data.communication = getCommunicationValue(data);
    return;
  }
  for (const name of [...CHANNEL_FIELDS, "communication"]) delete data[name];
}
