/*
 * Works out what the family pages may offer: the sorted list, whether one more relative fits, and
 * how the form for a relative is set up. The answers come from the clinic's settings and the
 * holder's record, and nothing is changed. The settings used here are declared alongside, by
 * extending the shared interface.
 */
import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { contactsOf } from "../../../records/holder-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { FormSettings } from "../form/index.tsx";

/**
 * Merges into the existing interface, so these names are known to the typed settings wherever that
 * interface is used.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    maxRelativesNum: number | string;
    /** Relatives may have contacts of their own. */
    disableParentAuthorityOverRelatives: Flag;
    showCaregiverPrivacyPolicy: Flag;
    /** Markup above the form of a new relative. */
    preChildrenRegistrationBanner: string;
  }
}

export interface Relative {
  id: string;
  name: string;
}

/** By name, in the order that a reader expects. */
export const listRelatives = (parents: Record<string, string> | null | undefined): Relative[] =>
  Object.entries(parents ?? {})
    .map(([id, name]) => ({ id, name }))
    .sort((one, other) => one.name.toUpperCase().localeCompare(other.name.toUpperCase()));

export function mayAddRelative(KIV: Kiv, count: number): boolean {
  const limit = wholeNumber(KIV.config.getInstanceConfig("maxRelativesNum"));
  // Goes before the limit: where families are not allowed, even the first relative is refused.
  if (!KIV.config.allowFamilies()) return false;
  // A limit that is no number means no limit. With a limit of 3, a count of 2 passes and 3 does
  // not.
  return count === 0 || Number.isNaN(limit) || count < limit;
}

const ADDRESS = ["cp", "city", "address", "street_number", "province", "country", "region", "neighborhood"] as const;

const addressOf = (holder: UserFields): Partial<UserFields> =>
  Object.fromEntries(ADDRESS.map((name) => [name, holder[name]]));

export function relativeSettings(KIV: Kiv, holder: UserFields, relative: UserFields | undefined): FormSettings {
  const { config } = KIV;
  // Both are needed: the clinic's setting, and a relative without `cannot_edit`. Somebody new has
  // no such mark, so the setting alone decides.
  const hasOwnContacts = config.isSettingOn("disableParentAuthorityOverRelatives") && empty(relative?.cannot_edit);
  return {
    variant: "relative",
    part: relative && "details",
    lockedFields: hasOwnContacts ? [] : ["phone", "email"],
    inherited: contactsOf(holder),
    // Somebody new most likely lives with the holder.
    proposed: relative ? undefined : addressOf(holder),
    asksCaregiverConsent: config.isSettingOn("showCaregiverPrivacyPolicy") && empty(relative?.privacy_caregiver),
  };
}
