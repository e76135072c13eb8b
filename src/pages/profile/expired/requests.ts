import type { Kiv } from "../../../core/kiv.ts";
import { type ChangePage, makeChange, type Result } from "../../../core/page/ledger.ts";
import { certain } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { duePassword } from "../changes.ts";

const ownPath = (KIV: Kiv, path: string) => `users/${pathSegment(KIV.getLoggedUserId())}/${path}`;

/** Nothing more is due once the password is chosen, in this window or in another. */
export const endExpiry = (KIV: Kiv): void =>
  KIV.updateLoggedUserData({
    pwd_expired: 0,
    // Whoever has come as far as this has used a code that went to the contact.
    ...(KIV.isValidationEnabled() && { validated: Math.floor(getTimestamp()) }),
  });

/** Stores the new password of the signed-in person, for the phone's own sign-in too. */
export function updatePassword(
  KIV: Kiv,
  password: string,
  otp: string | undefined,
  page: ChangePage<UserFields>,
): Promise<Result<UserFields>> {
  const userid = KIV.getLoggedUserId();
  return makeChange(KIV, duePassword, {
    ...page,
    matter: "password",
    about: t("Setup New Password"),
    data: {},
    send: (outcome) =>
      KIV.ajaxRest({
        searchPath: ownPath(KIV, "_password"),
        ajax: { options: { method: "PUT" }, data: { password, pwd_expired: 0, ...(otp && { forgot_vcode: otp }) } },
        ...certain,
        outcome,
      }),
    onKnown({ state }) {
      if (state !== "made" || KIV.getLoggedUserId() !== userid) return;
      endExpiry(KIV);
      KIV.permanentLocalStorage.set("passwordChosenAt", Date.now());
      const kept = KIV.getLoginData();
      if (kept) KIV.setLoginData({ ...kept, password });
    },
  });
}

export const resendOtp = (KIV: Kiv) =>
  KIV.ajaxRest({
    searchPath: ownPath(KIV, "_vcode"),
    ajax: { options: { method: "PUT" } },
    bypassCheckResponse: true,
    handlesNoAnswer: true,
  });
