import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { log, weAreOnDevelopment } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { offerRetryIfPageIsMissing } from "../navigation/error-page.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import { saveOuterReturnRoute } from "../navigation/return-route.ts";
import type { RequestContext } from "../page/request-context.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { getSessionEndAlert } from "../session/link-session.ts";
import { getOneTimeSessionEndAlert, redirectAfterOneTimeSession } from "../session/one-time-user.ts";
import { expireSession } from "../session/switch-user.ts";
import { notifySender } from "./request-sender.ts";

export interface ResponseCheckMembers {
  /**
   * Returns the response if it contains no exception. Otherwise handles the exception, for example with an alert, and
   * throws a `HandledException`. Returns undefined during maintenance. `senderSessionid` is the session that has sent
   * the request, or null for a visitor. Responses from `ajaxRest` do not need it.
   */
  checkAjaxResponse<Response extends ResponseEnvelope>(
    response: Response,
    senderSessionid?: string | null,
  ): Response | undefined;
}

/** Thrown after the app has handled an exception, so the caller must not show an error. */
export class HandledException extends Error {
  readonly response: { data: string };

  constructor(readonly handledResponse: ResponseEnvelope) {
    const data = formatException(handledResponse);
    super(data);
    this.response = { data };
  }
}

interface RequestSender {
  /** Null if a visitor has sent the request. */
  senderSessionid: string | null;
  /** True after the user has left the page that requested the data. Errors are then not shown. */
  isStale?: () => boolean;
  requestContext?: RequestContext;
}

/**
 * The session and the page that requested each response. Error handling uses them later, when the user or the page may
 * have changed.
 */
const requestSenders = new WeakMap<object, RequestSender>();

export function registerRequestSender(response: ResponseEnvelope, sender: RequestSender): void {
  // Ignores responses that are not objects, because a WeakMap only accepts objects as keys.
  if (Object(response) === response) requestSenders.set(response, sender);
}

export function getSenderSessionid(KIV: Kiv, response: object): string | null {
  const senderSessionid = requestSenders.get(response)?.senderSessionid;
  return senderSessionid === undefined ? (KIV.getSessionid() ?? null) : senderSessionid;
}

const formatException = ({ exception = "", msg = "" }: ResponseEnvelope) => `${exception}: ${msg}`;

/**
 * Matches exceptions of the clinic's own system, which a different search may avoid. Does not match the exceptions for
 * a slot that somebody else has just booked.
 */
const CLINIC_SYSTEM_EXCEPTION_PATTERN = /^(INTEGRATION|MEMBERS|PROVIDER(?!_RESERVATION))_/;

/** The platform does not offer this request, or not without a session. */
export const NOT_OFFERED_EXCEPTION = "HTTP_METHOD_NOT_IMPLEMENTED";

/** These exceptions end the session whatever the `result` is. */
const LOST_SESSION_EXCEPTIONS = ["VELQUIN_NOT_LOGGED_IN", NOT_OFFERED_EXCEPTION];

export const isSessionLost = ({ exception = "" }: ResponseEnvelope): boolean =>
  LOST_SESSION_EXCEPTIONS.includes(exception);

const requiresSignIn = (response: ResponseEnvelope) =>
  response.exception === "VELQUIN_LOGIN_FIRST" || isSessionLost(response);

function expireSessionAndRedirect(KIV: Kiv): void {
  const [page, route] = [KIV.getCurrentPage(), KIV.getCurrentRoute()];
  // Only shows an alert to users whose session has ended. The sign-in page itself tells visitors why they should sign
  // in.
  const alert = KIV.getSessionid() ? getSessionEndAlert(KIV) : undefined;
  if (KIV.isLoggedIn()) {
    const endAlert = KIV.isOneTimeUser() && getOneTimeSessionEndAlert(KIV);
    expireSession(KIV);
    if (endAlert) redirectAfterOneTimeSession(KIV, endAlert);
    else KIV.changePage("login", null, { alert });
    return;
  }
  const anchor = page && !isSignInStep(page, route) ? { page, route } : undefined;
  if (anchor) saveOuterReturnRoute(KIV);
  KIV.changePage("login", null, { anchor, alert });
}

function showUpdateDialog(KIV: Kiv, response: ResponseEnvelope): void {
  let link = "";
  if (KIV.config.isAppleDevice()) link = response.appleAppLink || KIV.constants.APP_STORE_URL;
  else if (KIV.config.isAndroidDevice()) link = response.androidAppLink || KIV.constants.GOOGLE_PLAY_STORE_URL;
  const dialog = KIV.Common?.Views.view_functions.loadingAppDialog({
    link,
    msg: response.msg ?? "",
    btn_msg: empty(response.buttonMsg) ? t("Mobile App Do Upgrade") : (response.buttonMsg ?? ""),
    external: true,
  });
  if (dialog) KIV.execute("KIV:dialog:show", dialog);
}

/**
 * Returns the message for an exception. Exceptions of the clinic's own system get a general text. On development
 * systems, most messages are replaced by the exception's code and original message.
 */
export function getExceptionMessage(KIV: Kiv, response: ResponseEnvelope): string | undefined {
  const { exception = "", msg } = response;
  const isGeneralException = exception === "VELQUIN_EMPTY_RESPONSE" || exception === "VELQUIN_SERVICE_UNAVAILABLE";
  if (!isGeneralException && weAreOnDevelopment(KIV)) return formatException(response);
  return CLINIC_SYSTEM_EXCEPTION_PATTERN.test(exception) ? t("Kiv not allowed") : msg;
}

function handleException(KIV: Kiv, response: ResponseEnvelope): void {
  const { exception = "" } = response;
  if (requiresSignIn(response)) expireSessionAndRedirect(KIV);
  else if (exception === "VELQUIN_MOBILE_APP_NOT_UPDATED") showUpdateDialog(KIV, response);
  else if (!requestSenders.get(response)?.isStale?.()) {
    const msg = getExceptionMessage(KIV, response);
    // Offers another search only after a failed search. It would not help if a change has failed.
    const showChangeSearch =
      !requestSenders.get(response)?.requestContext && CLINIC_SYSTEM_EXCEPTION_PATTERN.test(exception);
    const alert = { type: "danger" as const, msg, ...(showChangeSearch && { showChangeSearch }) };
    notifySender(KIV, { requestContext: requestSenders.get(response)?.requestContext }, alert);
  }
}

export function createResponseCheckMembers(KIV: Kiv): ResponseCheckMembers {
  return {
    checkAjaxResponse(response, senderSessionid = getSenderSessionid(KIV, response)) {
      log(KIV, `Ajax result: ${response.result}`);
      const { result, exception = "" } = response;
      if (result !== "EXCEPTION" && !isSessionLost(response)) return response;
      if (exception === "VELQUIN_SERVICE_NOT_ALLOWED") {
        KIV.isMaintenanceMode = true;
        location.hash = "maintenance";
        return undefined;
      }
      // Leaves the current session unchanged, because the request belongs to a previous session.
      if (requiresSignIn(response) && senderSessionid !== (KIV.getSessionid() ?? null))
        throw new HandledException(response);
      // Lets a page without content offer to try again, unless the user has left the page from which a change was sent.
      const hasLeftPage = requestSenders.get(response)?.requestContext?.isStillOnPage() === false;
      if (!requiresSignIn(response) && !hasLeftPage) offerRetryIfPageIsMissing(KIV);
      handleException(KIV, response);
      KIV.TM.unblockLoading(false);
      throw new HandledException(response);
    },
  };
}
