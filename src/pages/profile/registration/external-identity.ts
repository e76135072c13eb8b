import type { Kiv } from "../../../core/kiv.ts";
import { deleteDraft, loadDraft, saveDraft } from "../../../core/storage/drafts.ts";
import { getToken27 } from "../../../records/sso-requests.ts";
import type { UserFields } from "../../../records/user.ts";
import { formatDraftServiceNames } from "../../../scheduling/booking-return-route.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { REGISTRATION_SOURCE_VOICE_SYSTEM } from "./settings.ts";

/** The data of a new user from an identity provider, and the page that should open afterwards. */
export interface ExternalIdentity {
  user: UserFields;
  forcedPage?: string;
  forcedRoute?: string;
}

const EXTERNAL_SIGN_IN_DRAFT_NAME = "sign-on";

/**
 * Returns the token of an external sign-in: the one from the URL, or the saved one after a reload. Saves a token from
 * the URL as a draft and removes it from the URL, because anybody who opens the URL again could read the user's data.
 */
export function saveOrLoadSignInToken(KIV: Kiv, tokenid: string): string {
  if (!tokenid) return String(loadDraft(KIV, EXTERNAL_SIGN_IN_DRAFT_NAME).tokenid ?? "");
  saveDraft(KIV, EXTERNAL_SIGN_IN_DRAFT_NAME, { tokenid });
  KIV.navigate("profile/spid", { replace: true }, true);
  return tokenid;
}

/** Returns the data of the identity provider, or undefined if the external sign-in has expired or the request fails. */
export const fetchIdentityData = async (KIV: Kiv, tokenid: string) =>
  (await getToken27(KIV, tokenid).catch(() => undefined))?.entity_data;

/**
 * Returns the user's data, or undefined if there are none. Saves them with the token, because a platform may send them
 * only once, and the user may reload the page.
 */
export async function loadOrFetchExternalIdentity(KIV: Kiv, tokenid: string): Promise<ExternalIdentity | undefined> {
  if (!tokenid) return undefined;
  const { identity } = loadDraft(KIV, EXTERNAL_SIGN_IN_DRAFT_NAME);
  if (identity) return JSON.parse(String(identity));
  const identityData = await fetchIdentityData(KIV, tokenid);
  if (!identityData) return undefined;
  const { force_page, force_route, ...user } = identityData;
  const externalIdentity = { user, forcedPage: force_page || undefined, forcedRoute: force_route || undefined };
  saveDraft(KIV, EXTERNAL_SIGN_IN_DRAFT_NAME, { tokenid, identity: JSON.stringify(externalIdentity) });
  return externalIdentity;
}

/** Call this when the external sign-in has expired or has created an account. */
export const deleteExternalSignIn = (KIV: Kiv) => deleteDraft(KIV, EXTERNAL_SIGN_IN_DRAFT_NAME);

export function leaveExpiredSignIn(KIV: Kiv): void {
  deleteExternalSignIn(KIV);
  KIV.changePage("login", null, { alert: { type: "danger", msg: t("Sign On Registration Expired") } });
}

/**
 * Returns a text with the services of the booking that requires this registration. Returns undefined if there is no
 * such booking.
 */
export function getPendingBookingText(KIV: Kiv): string | undefined {
  const serviceNames = formatDraftServiceNames(KIV);
  return serviceNames ? t("KIV Currently Booking", [serviceNames]) : undefined;
}

/** Returns the phone number of a user who has called the clinic's voice system. */
export function getCallerPhone(KIV: Kiv): string | undefined {
  const { registration_src, phone } = KIV.querystring;
  return Number(registration_src) === REGISTRATION_SOURCE_VOICE_SYSTEM && !empty(phone) ? phone : undefined;
}
