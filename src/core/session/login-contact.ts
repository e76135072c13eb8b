import type { Kiv } from "../kiv.ts";

/**
 * Removes separators and leading zeros and converts capital letters, because users type the same contact in different
 * ways.
 */
const normalizeContact = (contact: string): string => contact.replace(/^0+|[^\w@]/g, "").toLowerCase();

export const isSameContact = (first?: string | null, second?: string | null): boolean =>
  Boolean(first && second && normalizeContact(first) === normalizeContact(second));

/**
 * Updates the login data of the phone app after the user has changed a contact. Otherwise the automatic sign-in would
 * use the old email address or phone number.
 */
export function updateSavedLoginContact(
  KIV: Kiv,
  previousContact: string | null | undefined,
  newContact: unknown,
): void {
  const loginData = KIV.getLoginData();
  if (!newContact || !loginData?.user || !previousContact) return;
  if (normalizeContact(previousContact).endsWith(normalizeContact(loginData.user)))
    KIV.setLoginData({ ...loginData, user: String(newContact) });
}
