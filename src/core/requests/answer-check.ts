import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import { log, weAreOnDevelopment } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import { offerAnotherTry } from "../navigation/page-problem.ts";
import { keepWayBackBehind } from "../navigation/way-back.ts";
import type { Outcome } from "../page/outcome.ts";
import { endSession } from "../session/hand-over.ts";
import { endOfSession } from "../session/link-session.ts";
import { endOfOneVisit, leaveOneTimePages } from "../session/one-visit.ts";
import { tellSender } from "./request-sender.ts";

export interface AnswerCheckMembers {
  /**
   * Gives an ordinary answer back. An exception is shown to the user or acted on here and then ends the handling of the
   * answer by a `HandledException`; only the maintenance exception answers nothing. What stands on the page stays; a
   * page that has nothing to show yet offers another try. `sentBy` is the session that the request was sent with, null
   * for a visitor's; an answer that comes from `ajaxRest` is known by itself.
   */
  checkAjaxResponse<Answer extends ResponseEnvelope>(answer: Answer, sentBy?: string | null): Answer | undefined;
}

/** Raised after the user has been told: whoever catches it must not tell again. */
export class HandledException extends Error {
  readonly response: { data: string };

  constructor(readonly answer: ResponseEnvelope) {
    const data = describe(answer);
    super(data);
    this.response = { data };
  }
}

interface Origin {
  /** The session that asked. */
  sentBy: string | null;
  /** The page that wanted to know has been left, so that a failure is no news. */
  isStale?: () => boolean;
  outcome?: Outcome;
}

/** Answers may be checked later by whoever asked. */
const origins = new WeakMap<object, Origin>();

export function rememberRequest(answer: ResponseEnvelope, origin: Origin): void {
  // An answer that is no record has nothing to check.
  if (Object(answer) === answer) origins.set(answer, origin);
}

export function senderOf(KIV: Kiv, answer: object): string | null {
  const sentBy = origins.get(answer)?.sentBy;
  return sentBy === undefined ? (KIV.getSessionid() ?? null) : sentBy;
}

const describe = ({ exception = "", msg = "" }: ResponseEnvelope) => `${exception}: ${msg}`;

/**
 * The clinic's own system failed behind the platform; another search may avoid what it cannot answer. A time that
 * somebody else has taken meanwhile is no failure.
 */
const CLINIC_SYSTEM_FAILURE = /^(INTEGRATION|MEMBERS|PROVIDER(?!_RESERVATION))_/;

/** These two end the session whatever `result` they come with. */
const LOST_SESSION = ["VELQUIN_NOT_LOGGED_IN", "HTTP_METHOD_NOT_IMPLEMENTED"];

export const isSessionLost = ({ exception = "" }: ResponseEnvelope): boolean => LOST_SESSION.includes(exception);

const asksToSignIn = (answer: ResponseEnvelope) => answer.exception === "VELQUIN_LOGIN_FIRST" || isSessionLost(answer);

function askToSignIn(KIV: Kiv): void {
  const [page, route] = [KIV.getCurrentPage(), KIV.getCurrentRoute()];
  // Who was signed in did not ask for the sign-in page; a visitor did, and reads there why it is needed.
  const alert = KIV.getSessionid() ? endOfSession(KIV) : undefined;
  if (KIV.isLoggedIn()) {
    const end = KIV.isOneTimeUser() && endOfOneVisit(KIV);
    endSession(KIV);
    if (end) leaveOneTimePages(KIV, end);
    else KIV.changePage("login", null, { alert });
    return;
  }
  const anchor = page && !isSignInStep(page, route) ? { page, route } : undefined;
  if (anchor) keepWayBackBehind(KIV);
  KIV.changePage("login", null, { anchor, alert });
}

function offerUpdate(KIV: Kiv, answer: ResponseEnvelope): void {
  let link = "";
  if (KIV.config.isAppleDevice()) link = answer.appleAppLink || KIV.constants.APP_STORE_URL;
  else if (KIV.config.isAndroidDevice()) link = answer.androidAppLink || KIV.constants.GOOGLE_PLAY_STORE_URL;
  const dialog = KIV.Common?.Views.view_functions.loadingAppDialog({
    link,
    msg: answer.msg ?? "",
    btn_msg: empty(answer.buttonMsg) ? t("Mobile App Do Upgrade") : (answer.buttonMsg ?? ""),
    external: true,
  });
  if (dialog) KIV.execute("KIV:dialog:show", dialog);
}

/** What the person is told of an exception; a developer is told its code too. */
export function explainException(KIV: Kiv, answer: ResponseEnvelope): string | undefined {
  const { exception = "", msg } = answer;
  const isPlain = exception === "VELQUIN_EMPTY_RESPONSE" || exception === "VELQUIN_SERVICE_UNAVAILABLE";
  if (!isPlain && weAreOnDevelopment(KIV)) return describe(answer);
  return CLINIC_SYSTEM_FAILURE.test(exception) ? t("Kiv not allowed") : msg;
}

function handleException(KIV: Kiv, answer: ResponseEnvelope): void {
  const { exception = "" } = answer;
  if (asksToSignIn(answer)) askToSignIn(KIV);
  else if (exception === "VELQUIN_MOBILE_APP_NOT_UPDATED") offerUpdate(KIV, answer);
  else if (!origins.get(answer)?.isStale?.()) {
    const msg = explainException(KIV, answer);
    // Another search is no other try at a change.
    const showChangeSearch = !origins.get(answer)?.outcome && CLINIC_SYSTEM_FAILURE.test(exception);
    const alert = { type: "danger" as const, msg, ...(showChangeSearch && { showChangeSearch }) };
    tellSender(KIV, { outcome: origins.get(answer)?.outcome }, alert);
  }
}

export function answerCheckMembers(KIV: Kiv): AnswerCheckMembers {
  return {
    checkAjaxResponse(answer, sentBy = senderOf(KIV, answer)) {
      log(KIV, `Ajax result: ${answer.result}`);
      const { result, exception = "" } = answer;
      if (result !== "EXCEPTION" && !isSessionLost(answer)) return answer;
      if (exception === "VELQUIN_SERVICE_NOT_ALLOWED") {
        KIV.isMaintenanceMode = true;
        location.hash = "maintenance";
        return undefined;
      }
      // Somebody else has signed in since, or the session is known to have ended: this answer is not about them.
      if (asksToSignIn(answer) && sentBy !== (KIV.getSessionid() ?? null)) throw new HandledException(answer);
      // Such a page says itself what the exception is. Whoever has left a change needs no other page than theirs.
      const isLeft = origins.get(answer)?.outcome?.isHere() === false;
      if (!asksToSignIn(answer) && !isLeft) offerAnotherTry(KIV);
      handleException(KIV, answer);
      KIV.TM.unblockLoading(false);
      throw new HandledException(answer);
    },
  };
}
