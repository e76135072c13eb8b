import type { Flag, Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { keepOwnCookie } from "../../core/session/browser-session.ts";
import { accepted } from "../../records/accepted-answer.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { lookUpUser } from "../../records/user-requests.ts";
import { type ForgotPasswordAnswer, getForgotPasswordAjaxParams } from "../../services/forgot-password.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { lateRequestsArrive } from "../../utilities/pending.ts";

const users = <Value>(KIV: Kiv, userid: Id, path: string, data: Record<string, unknown>, outcome: Outcome) =>
  KIV.ajaxRest<Value>({
    searchPath: `users/${pathSegment(userid)}/${path}`,
    ajax: { options: { method: "PUT" }, data },
    loading: { enabled: true },
    handlesNoAnswer: true,
    outcome,
  });

type Validation = ResponseEnvelope<{ validated?: UserFields["validated"] }>;

/**
 * A code that was taken before is refused: in another window, or when only the answer was lost. The person's record
 * tells.
 */
export async function validateContact(KIV: Kiv, userid: Id, vcode: string, outcome: Outcome): Promise<Validation> {
  const before = Number(KIV.getLoggedUserDataField("validated") || 0);
  const answer: Validation = await users(KIV, userid, "_validate", { vcode, userid }, outcome);
  if (answer.result === "OK") return answer;
  const validated = (await lookUpUser(KIV, userid))?.validated;
  const isNew = Number(validated ?? 0) > before;
  return isNew ? { result: "OK", return: { validated } } : answer;
}

/** Sends another code; to a corrected contact, where one is given. */
export const sendContactCode = (KIV: Kiv, userid: Id, outcome: Outcome, newPhone?: string) =>
  users<{ receiver?: string }>(KIV, userid, "_vcode", { userid, ...(newPhone && { newPhone }) }, outcome);

/** `datum` is what the platform asked for besides the name, by its field. */
type Datum = { key: string; value: string | null };
const given = ({ key, value }: Datum) => (key && value ? { [key]: value } : {});

export interface RecoverySent extends ForgotPasswordAnswer {
  /** Empty where the clinic still sends new passwords in place of codes. */
  is_new_otp_flow?: Flag;
}

/** Asks for the code that stands in for a forgotten password. Rejects with the refusal. */
export function requestForgotPassword(KIV: Kiv, username: string, datum: Datum, outcome: Outcome) {
  const request = { ...getForgotPasswordAjaxParams(KIV, { username, ...given(datum) }), outcome };
  return accepted(
    KIV.ajaxRest({ ...request, loading: undefined, bypassCheckResponse: true, handlesNoAnswer: true }) as Promise<
      ResponseEnvelope & RecoverySent
    >,
  );
}

/** Where the clinic sends new passwords in place of codes. */
export const requestNewPassword = (KIV: Kiv, data: Record<string, unknown>) =>
  KIV.ajaxRest({ ...getForgotPasswordAjaxParams(KIV, data) }) as Promise<
    ResponseEnvelope & ForgotPasswordAnswer & { phone?: string }
  >;

/** Signs in with the code. Rejects with the refusal, whose `return` may tell the attempts left. */
export const validateForgotOtp = (KIV: Kiv, username: string, datum: Datum, otp: string, outcome: Outcome) =>
  accepted(
    KIV.ajaxRest<UserFields>({
      searchPath: "users/_forgot_otp_validation",
      ajax: { options: { method: "PUT" }, data: { username, otp, ...given(datum) } },
      bypassCheckResponse: true,
      handlesNoAnswer: true,
      outcome,
      onWithheld: () => keepOwnCookie(KIV),
    }),
  );

/**
 * Nobody needs to be signed in to confirm a second contact, so this goes past the request layer and its session. There
 * is no record to look at after a lost answer either: the same code, sent once more, tells whether it is taken. Nothing
 * when nobody can tell; a refusal may then mean that the first one has arrived.
 */
export async function validateSecondaryContact(
  KIV: Kiv,
  token: string,
  vcode: string,
): Promise<ResponseEnvelope | undefined> {
  const query = new URLSearchParams({
    service: "user",
    fn: "validateSecondaryContact",
    token,
    vcode,
    dbName: KIV.getDbName(),
  });
  const address = `${KIV.config.getProtocol()}//${KIV.config.get("hostname")}/token.php?${query}`;
  const send = (): Promise<ResponseEnvelope | undefined> =>
    fetch(address)
      .then((answer) => answer.json())
      .catch(() => undefined);
  const answer = await send();
  if (answer) return answer;
  await lateRequestsArrive();
  const second = await send();
  return second?.result === "OK" ? second : undefined;
}
