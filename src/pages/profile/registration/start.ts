import type { Kiv } from "../../../core/kiv.ts";
import { keepDraft, readDraft } from "../../../core/memory/drafts.ts";
import { t } from "../../../phrases/translator.ts";
import { getToken27 } from "../../../records/sso-requests.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { waitingServices } from "../../../visit/behind-sign-in.ts";
import { FROM_VOICE_SYSTEM } from "./settings.ts";

/** What an identity provider knows of a new person, and where the sign-on was to lead. */
export interface Identity {
  user: UserFields;
  forcedPage?: string;
  forcedRoute?: string;
}

const SIGN_ON = "sign-on";

/**
 * Whoever opened the address again, here or elsewhere, would read whose sign-on it was. So the token leaves it, and waits
 * for a reload and the way back as what is typed does.
 */
export function hideToken(KIV: Kiv, tokenid: string): string {
  if (!tokenid) return String(readDraft(KIV, SIGN_ON).tokenid ?? "");
  keepDraft(KIV, SIGN_ON, { tokenid });
  KIV.navigate("profile/spid", { replace: true }, true);
  return tokenid;
}

/** Nothing when the sign-on can no longer be finished. */
export async function readIdentity(KIV: Kiv, tokenid: string): Promise<Identity | undefined> {
  if (!tokenid) return undefined;
  const token = await getToken27(KIV, tokenid).catch(() => undefined);
  if (!token?.entity_data) return undefined;
  const { force_page, force_route, ...user } = token.entity_data;
  return { user, forcedPage: force_page || undefined, forcedRoute: force_route || undefined };
}

export function leaveExpiredSignOn(KIV: Kiv): void {
  KIV.changePage("login", null, { alert: { type: "danger", msg: t("Sign On Registration Expired") } });
}

/** The appointment on whose way the person registers. */
export function bookingText(KIV: Kiv): string | undefined {
  const services = waitingServices(KIV);
  return services ? t("KIV Currently Booking", [services]) : undefined;
}

/** The number from which somebody has called the clinic's voice system. */
export function calledFrom(KIV: Kiv): string | undefined {
  const { registration_src, phone } = KIV.querystring;
  return Number(registration_src) === FROM_VOICE_SYSTEM && !empty(phone) ? phone : undefined;
}
