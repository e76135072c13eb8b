import type { Kiv } from "../../../core/kiv.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { getHealthRecordAccessState, getNextAccessStep, openProtectedRoute } from "../../../health-record/access.ts";
import { createHealthRecordRequestContext, getMissingIdentityDataText } from "../../../health-record/alerts.ts";
import { isWrongCodeError } from "../../../health-record/verification.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { createSamePageCheck, type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { OTPVerification, Privacy, SubSession, TwoFactor } from "./access-views.ts";

const toErrorResponse = (error: unknown) => (error ?? {}) as Partial<ResponseEnvelope<{ receiver?: string }>>;

function notifyError(
  KIV: Kiv,
  requestContext: RequestContext,
  error: unknown,
  text = toErrorResponse(error).msg,
): void {
  if (handleAppWideError(KIV, toErrorResponse(error))) return;
  requestContext.notify({ type: "danger", msg: text || t("There were errors") });
}

/** Calls `onComplete` if the patient is still on the page. Otherwise shows a success message. */
function continueOrNotify(requestContext: RequestContext, onComplete: () => void): void {
  if (requestContext.isStillOnPage()) onComplete();
  else requestContext.notify({ type: "success", msg: t("Your request was processed successfully.") });
}

function showTermsForm(KIV: Kiv, userid: string, onComplete: () => void): void {
  const view = new Privacy(KIV, userid);
  view.on("dossier:privacy:submit", () => {
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    getLoggedHealthRecordUser(KIV)
      .confirmDossierPrivacy(userid, requestContext)
      // `error` is empty if the patient has been notified already.
      .then(
        () => continueOrNotify(requestContext, onComplete),
        (error) => error && notifyError(KIV, requestContext, error),
      );
  });
  KIV.mainRegion.show(view, "never ages");
}

function showIdentityForm(KIV: Kiv, userid: string, onComplete: () => void): void {
  const view = new TwoFactor(KIV, userid);
  view.on("dossier:twofactor:submit", (data: Record<string, unknown>) => {
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    getLoggedHealthRecordUser(KIV)
      .confirmDossierTwoFactor(data, userid)
      .then(
        () => continueOrNotify(requestContext, onComplete),
        (error) => notifyError(KIV, requestContext, error, getMissingIdentityDataText(KIV, userid, error)),
      );
  });
  KIV.mainRegion.show(view, "never ages");
}

function sendCodeAndShowForm(KIV: Kiv, app: DossierApp, userid: string, onComplete: () => void): void {
  const user = getLoggedHealthRecordUser(KIV);
  const view = new OTPVerification(KIV, userid);
  const send = async () => {
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    try {
      const response = await user.sendOTPVerification();
      if (view.isDestroyed) return;
      const msg = t("Dossier OTP Just Sent", [toErrorResponse(response).return?.receiver]);
      KIV.execute("KIV:alert", { type: "success", msg, ignoreTimeout: true });
    } catch (error) {
      if (!view.isDestroyed) notifyError(KIV, requestContext, error, t(toErrorResponse(error).msg ?? ""));
    }
  };
  view.on("dossier:otp:resend", send);
  view.on("dossier:otp:submit", async (code: string) => {
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    try {
      const { msg } = await user.confirmOTPVerification(code);
      app.state.otpVerificationSuccess = msg;
      KIV.permanentLocalStorage.set("dossierOTPVerification", getTimestamp());
      onComplete();
    } catch (error) {
      const { msg } = toErrorResponse(error);
      const isWrong = isWrongCodeError(error);
      notifyError(KIV, requestContext, error, isWrong ? msg && t("Dossier Invalid Token") : msg);
      view.focusCodeField(isWrong);
    }
  });
  KIV.mainRegion.show(view, "never ages");
  send();
}

async function verifyBiometricsOrPassword(KIV: Kiv, userid: string, onComplete: () => void): Promise<void> {
  const route = KIV.getCurrentRoute();
  const confirm = () => {
    KIV.permanentLocalStorage.set("dossierSubSession", getTimestamp());
    onComplete();
  };
  const { biometrics } = KIV.bridge;
  const biometricKind = KIV.config.isAppleDevice()
    ? await biometrics.availableKind().catch(() => undefined)
    : undefined;
  const isVerified =
    biometricKind !== undefined &&
    (await biometrics.verify({ description: t("Scan your fingerprint please") }).catch(() => false));
  if (KIV.getCurrentRoute() !== route) return;
  if (isVerified) {
    confirm();
    return;
  }
  const view = new SubSession(KIV, userid);
  view.on("dossier:subsession:submit", (data: { password: string }) => {
    view.setError("");
    getLoggedHealthRecordUser(KIV)
      .confirmSubSessionPassword(data)
      .then(confirm, () => view.setError(t("Passwords do not match.")));
  });
  KIV.mainRegion.show(view, "never ages");
}

/**
 * Shows the next step that is missing before the record can be opened. After the last step, opens the requested page.
 */
export function showNextAccessStep(KIV: Kiv, app: DossierApp, userid: string): void {
  const isStillOnPage = createSamePageCheck(KIV);
  const showNextStep = () => {
    // Does nothing if the user has left the page, because the next step would replace the new page.
    if (!isStillOnPage()) return;
    KIV.execute("KIV:clearAlert");
    showNextAccessStep(KIV, app, userid);
  };
  const step = getNextAccessStep(getHealthRecordAccessState(KIV, userid));
  if (step === "stranger") redirectTo(KIV, "dossier");
  else if (step === "terms") showTermsForm(KIV, userid, showNextStep);
  else if (step === "identity") showIdentityForm(KIV, userid, showNextStep);
  else if (step === "code") sendCodeAndShowForm(KIV, app, userid, showNextStep);
  else if (step === "password") verifyBiometricsOrPassword(KIV, userid, showNextStep);
  else {
    const { otpVerificationSuccess: msg } = app.state;
    app.state.otpVerificationSuccess = undefined;
    // Shows the message before the record opens, because a message scrolls the page to the top. The record's page then
    // restores its own scroll position.
    if (msg) KIV.execute("KIV:alert", { type: "success", msg: t(msg) });
    if (!openProtectedRoute(KIV, userid)) redirectTo(KIV, routeBuilders.record(userid));
  }
}
