/*
 * Turns clinic settings and user data into what the family pages need: a sorted member list, a yes
 * or no for adding another member, and the settings of the member form. The functions keep no
 * state and read the configuration through `KIV` on each call. The form settings depend on whether
 * a family member is passed, since undefined stands for a new one.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { pickContactFields } from "../../../records/account-holder-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { FormSettings } from "../form/index.tsx";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /**
     * May arrive as text such as "3". A value that `toInteger` turns into NaN means no limit.
     */
    maxRelativesNum: number | string;
    /** Whether family members may have their own contacts. */
    disableParentAuthorityOverRelatives: Flag;
    showCaregiverPrivacyPolicy: Flag;
    /** HTML of the alert above the form for a new family member. */
    preChildrenRegistrationBanner: string;
  }
}

export interface FamilyMember {
  id: string;
  name: string;
}

/** Returns the family members, sorted by name. */
export const getFamilyMembers = (parents: Record<string, string> | null | undefined): FamilyMember[] =>
  Object.entries(parents ?? {})
    .map(([id, name]) => ({ id, name }))
    .sort((member, otherMember) => member.name.toUpperCase().localeCompare(otherMember.name.toUpperCase()));

/**
 * A count of 0 passes whatever the limit is, so a limit of 0 still permits the first member. With
 * a limit of 3, a count of 2 passes and a count of 3 does not.
 */
export function canAddFamilyMember(KIV: Kiv, count: number): boolean {
  const limit = toInteger(KIV.config.getInstanceConfig("maxRelativesNum"));
  if (!KIV.config.allowFamilies()) return false;
  return count === 0 || Number.isNaN(limit) || count < limit;
}

const ADDRESS_FIELDS = [
  "cp",
  "city",
  "address",
  "street_number",
  "province",
  "country",
  "region",
  "neighborhood",
] as const;

const getAddress = (accountHolder: UserFields): Partial<UserFields> =>
  Object.fromEntries(ADDRESS_FIELDS.map((name) => [name, accountHolder[name]]));

export function getFamilyMemberFormSettings(
  KIV: Kiv,
  accountHolder: UserFields,
  familyMember: UserFields | undefined,
): FormSettings {
  const { config } = KIV;
  // A new member has no `cannot_edit`, so the setting alone decides. For a known member, a filled
  // `cannot_edit` keeps phone and email locked even if the setting is on.
  const hasOwnContacts = config.isSettingOn("disableParentAuthorityOverRelatives") && empty(familyMember?.cannot_edit);
  return {
    variant: "relative",
    part: familyMember && "details",
    lockedFields: hasOwnContacts ? [] : ["phone", "email"],
    inheritedValues: pickContactFields(accountHolder),
    // Proposes the account holder's address, because a new family member probably lives there.
    proposedValues: familyMember ? undefined : getAddress(accountHolder),
    asksCaregiverConsent: config.isSettingOn("showCaregiverPrivacyPolicy") && empty(familyMember?.privacy_caregiver),
  };
}
