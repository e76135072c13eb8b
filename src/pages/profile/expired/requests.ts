import type { Kiv } from "../../../core/kiv.ts";
import { accepted } from "../../../records/accepted-answer.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";

const ownPath = (KIV: Kiv, path: string) => `users/${pathSegment(KIV.getLoggedUserId())}/${path}`;

/** Stores the new password of the signed-in person, for the phone's own sign-in too. Rejects with the refusal. */
export async function updatePassword(KIV: Kiv, password: string, otp?: string): Promise<void> {
  await accepted(
    KIV.ajaxRest({
      searchPath: ownPath(KIV, "_password"),
      ajax: { options: { method: "PUT" }, data: { password, pwd_expired: 0, ...(otp && { forgot_vcode: otp }) } },
      bypassCheckResponse: true,
    }),
  );
  KIV.updateLoggedUserData({
    pwd_expired: 0,
    // Whoever has come as far as this has used a code that went to the contact.
    ...(KIV.isValidationEnabled() && { validated: Math.floor(getTimestamp()) }),
  });
  const kept = KIV.getLoginData();
  if (kept) KIV.setLoginData({ ...kept, password });
}

/** Rejects with the refusal. */
export const resendOtp = (KIV: Kiv) =>
  accepted(
    KIV.ajaxRest({
      searchPath: ownPath(KIV, "_vcode"),
      ajax: { options: { method: "PUT" } },
      bypassCheckResponse: true,
    }),
  );
