import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

const ONLY_FUTURE = "kiv-admin-show-only-future-toggle";
const CANCELLED_TOO = "kiv-admin-show-cancel-reservation-toggle";

/** What the lists show; chosen once for the whole session, for both consoles and the search for patients. */
export interface ListOptions {
  optFutureRes: boolean;
  optCancelledRes: boolean;
}

export function readListOptions(KIV: Kiv): ListOptions {
  const stored = KIV.localStorage.get(ONLY_FUTURE) as boolean | null | undefined;
  const usual = KIV.config.isSettingOn("defaultShowOnlyFutureAppointments");
  return { optFutureRes: stored ?? usual, optCancelledRes: !empty(KIV.localStorage.get(CANCELLED_TOO)) };
}

export function storeListOptions(KIV: Kiv, { optFutureRes, optCancelledRes }: Partial<ListOptions>): void {
  if (optFutureRes !== undefined) KIV.localStorage.set(ONLY_FUTURE, optFutureRes);
  if (optCancelledRes !== undefined) KIV.localStorage.set(CANCELLED_TOO, optCancelledRes);
}

/** 1 asks for past appointments too. */
export const pastRes = ({ optFutureRes }: Pick<ListOptions, "optFutureRes">): 0 | 1 => (optFutureRes ? 0 : 1);
