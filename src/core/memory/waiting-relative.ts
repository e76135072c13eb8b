import { getTimestamp } from "../../utilities/index.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { isSameVisitor } from "./same-visitor.ts";

/**
 * Somebody who wanted to register with a contact of another patient, and waits for that patient to sign in. Nobody else
 * may get these data, however soon they sign in here.
 */

const KEY = "familyToAdd";

type Relative = Partial<UserFields>;

/** `holdersName` is the contact that both have. */
export function keepRelative(KIV: Kiv, relative: Relative, holdersName: string | undefined): void {
  KIV.localStorage.set(KEY, { ...relative, keptAt: getTimestamp(), holdersName });
}

/** The name under which that patient signs in. */
export const nameOfHolder = (KIV: Kiv): string | undefined =>
  waitingRelative(KIV) ? KIV.localStorage.get(KEY)?.holdersName : undefined;

export function waitingRelative(KIV: Kiv): Relative | null {
  const { keptAt, holdersName: _, ...relative } = KIV.localStorage.get(KEY) ?? {};
  if (isSameVisitor(keptAt)) return relative;
  KIV.localStorage.unset(KEY);
  return null;
}
