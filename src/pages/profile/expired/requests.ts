import type { Kiv } from "../../../core/kiv.ts";
import { type ChangeCallbacks, type ChangeResult, submitChange } from "../../../core/page/change-tracker.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../../core/requests/requests.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { expiredPasswordChange } from "../profile-changes.ts";

const getOwnUserPath = (KIV: Kiv, path: string) => `users/${encodePathSegment(KIV.getLoggedUserId())}/${path}`;

/** Updates the app's copy of the user's data after the password was renewed in this or another window. */
export const updateLocalUserAfterPasswordRenewal = (KIV: Kiv): void =>
  KIV.updateLoggedUserData({
    pwd_expired: 0,
    // Treats the contact as verified, because users who had forgotten their password have typed a code that was sent
    // there.
    ...(KIV.isValidationEnabled() && { validated: Math.floor(getTimestamp()) }),
  });

/** Saves the new password of the signed-in user, also for the phone app's automatic sign-in. */
export function updatePassword(
  KIV: Kiv,
  password: string,
  otp: string | undefined,
  page: ChangeCallbacks<UserFields>,
): Promise<ChangeResult<UserFields>> {
  const userid = KIV.getLoggedUserId();
  return submitChange(KIV, expiredPasswordChange, {
    ...page,
    subject: "password",
    subjectName: t("Setup New Password"),
    data: {},
    send: (requestContext) =>
      KIV.ajaxRest({
        searchPath: getOwnUserPath(KIV, "_password"),
        ajax: { options: { method: "PUT" }, data: { password, pwd_expired: 0, ...(otp && { forgot_vcode: otp }) } },
        ...ALWAYS_SETTLE_OPTIONS,
        requestContext,
      }),
    onOutcomeKnown({ state }) {
      if (state !== "made" || KIV.getLoggedUserId() !== userid) return;
      updateLocalUserAfterPasswordRenewal(KIV);
      KIV.permanentLocalStorage.set("passwordChangedAt", Date.now());
      const loginData = KIV.getLoginData();
      if (loginData) KIV.setLoginData({ ...loginData, password });
    },
  });
}

export const resendVerificationCode = (KIV: Kiv) =>
  KIV.ajaxRest({
    searchPath: getOwnUserPath(KIV, "_vcode"),
    ajax: { options: { method: "PUT" } },
    bypassCheckResponse: true,
    handlesNoResponse: true,
  });
