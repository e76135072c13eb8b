import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { accepted } from "../../../records/accepted-answer.ts";
import { lookUpUser } from "../../../records/user-requests.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";

const ownPath = (KIV: Kiv, path: string) => `users/${pathSegment(KIV.getLoggedUserId())}/${path}`;

/** Without an answer: a password that is stored would be refused as an old one the second time. */
async function isStored(KIV: Kiv): Promise<boolean> {
  const now = await lookUpUser(KIV, KIV.getLoggedUserId() ?? "");
  return now !== undefined && empty(now.pwd_expired);
}

/** Stores the new password of the signed-in person, for the phone's own sign-in too. Rejects with the refusal. */
export async function updatePassword(
  KIV: Kiv,
  password: string,
  otp: string | undefined,
  outcome: Outcome,
): Promise<void> {
  const userid = KIV.getLoggedUserId();
  const answer = await KIV.ajaxRest({
    searchPath: ownPath(KIV, "_password"),
    ajax: { options: { method: "PUT" }, data: { password, pwd_expired: 0, ...(otp && { forgot_vcode: otp }) } },
    bypassCheckResponse: true,
    handlesNoAnswer: true,
    outcome,
  });
  if (answer.result !== "OK" && !(answer.exception === NO_ANSWER && (await isStored(KIV)))) throw answer;
  if (KIV.getLoggedUserId() !== userid) return;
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
      handlesNoAnswer: true,
    }),
  );
