import type { Kiv } from "../kiv.ts";

/** Numbers are typed in groups, and with or without the country code. */
const plain = (contact: string): string => contact.replace(/^0+|[^\w@]/g, "").toLowerCase();

export const isSameContact = (one?: string | null, other?: string | null): boolean =>
  Boolean(one && other && plain(one) === plain(other));

/** The phone app signs in by itself with the name that was typed, which may be a contact that its person has changed since. */
export function followContact(KIV: Kiv, before: string | null | undefined, now: unknown): void {
  const kept = KIV.getLoginData();
  if (!now || !kept?.user || !before) return;
  if (plain(before).endsWith(plain(kept.user))) KIV.setLoginData({ ...kept, user: String(now) });
}
