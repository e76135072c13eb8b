import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { nextAccessStep, openBehindCode, readAccess } from "../../../health-record/access.ts";
import { isRefusedCode } from "../../../health-record/code.ts";
import { awaitAccess, missingDatumText } from "../../../health-record/outcomes.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { type DossierApp, leadTo, routes, stayingHere } from "../app.ts";
import { OTPVerification, Privacy, SubSession, TwoFactor } from "./views.ts";

const refusalOf = (refusal: unknown) => (refusal ?? {}) as Partial<ResponseEnvelope<{ receiver?: string }>>;

function tell(KIV: Kiv, outcome: Outcome, refusal: unknown, text = refusalOf(refusal).msg): void {
  if (followAppWideRefusal(KIV, refusalOf(refusal))) return;
  outcome.tell({ type: "danger", msg: text || t("There were errors") });
}

/** On the page the next step says that this one was taken. */
function finish(outcome: Outcome, goOn: () => void): void {
  if (outcome.isHere()) goOn();
  else outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
}

function showTerms(KIV: Kiv, userid: string, goOn: () => void): void {
  const view = new Privacy(KIV, userid);
  view.on("dossier:privacy:submit", () => {
    const outcome = awaitAccess(KIV, userid);
    healthRecordUser(KIV)
      .confirmDossierPrivacy(userid, outcome)
      // Of an exception the patient has been told.
      .then(
        () => finish(outcome, goOn),
        (refusal) => refusal && tell(KIV, outcome, refusal),
      );
  });
  KIV.mainRegion.show(view, "never ages");
}

function showIdentity(KIV: Kiv, userid: string, goOn: () => void): void {
  const view = new TwoFactor(KIV, userid);
  view.on("dossier:twofactor:submit", (data: Record<string, unknown>) => {
    const outcome = awaitAccess(KIV, userid);
    healthRecordUser(KIV)
      .confirmDossierTwoFactor(data, userid)
      .then(
        () => finish(outcome, goOn),
        (refusal) => tell(KIV, outcome, refusal, missingDatumText(KIV, userid, refusal)),
      );
  });
  KIV.mainRegion.show(view, "never ages");
}

function showCode(KIV: Kiv, app: DossierApp, userid: string, goOn: () => void): void {
  const user = healthRecordUser(KIV);
  const view = new OTPVerification(KIV, userid);
  const send = async () => {
    const outcome = awaitAccess(KIV, userid);
    try {
      const answer = await user.sendOTPVerification();
      if (view.isDestroyed) return;
      const msg = t("Dossier OTP Just Sent", [refusalOf(answer).return?.receiver]);
      KIV.execute("KIV:alert", { type: "success", msg, ignoreTimeout: true });
    } catch (refusal) {
      if (!view.isDestroyed) tell(KIV, outcome, refusal, t(refusalOf(refusal).msg ?? ""));
    }
  };
  view.on("dossier:otp:resend", send);
  view.on("dossier:otp:submit", async (code: string) => {
    const outcome = awaitAccess(KIV, userid);
    try {
      const { msg } = await user.confirmOTPVerification(code);
      app.state.otpVerificationSuccess = msg;
      KIV.permanentLocalStorage.set("dossierOTPVerification", getTimestamp());
      goOn();
    } catch (refusal) {
      const { msg } = refusalOf(refusal);
      const isWrong = isRefusedCode(refusal);
      tell(KIV, outcome, refusal, isWrong ? msg && t("Dossier Invalid Token") : msg);
      view.tryAgain(isWrong);
    }
  });
  KIV.mainRegion.show(view, "never ages");
  send();
}

async function showPassword(KIV: Kiv, userid: string, goOn: () => void): Promise<void> {
  const route = KIV.getCurrentRoute();
  const confirm = () => {
    KIV.permanentLocalStorage.set("dossierSubSession", getTimestamp());
    goOn();
  };
  const { biometrics } = KIV.bridge;
  const kind = KIV.config.isAppleDevice() ? await biometrics.availableKind().catch(() => undefined) : undefined;
  const isKnown =
    kind !== undefined &&
    (await biometrics.verify({ description: t("Scan your fingerprint please") }).catch(() => false));
  if (KIV.getCurrentRoute() !== route) return;
  if (isKnown) {
    confirm();
    return;
  }
  const view = new SubSession(KIV, userid);
  view.on("dossier:subsession:submit", (data: { password: string }) => {
    view.setError("");
    healthRecordUser(KIV)
      .confirmSubSessionPassword(data)
      .then(confirm, () => view.setError(t("Passwords do not match.")));
  });
  KIV.mainRegion.show(view, "never ages");
}

/** Shows what is still missing before the record opens, step by step, and then the page that was asked for. */
export function showAccess(KIV: Kiv, app: DossierApp, userid: string): void {
  const isHere = stayingHere(KIV);
  const goOn = () => {
    // An answer that comes late opens nothing over the page that the person has gone to.
    if (!isHere()) return;
    KIV.execute("KIV:clearAlert");
    showAccess(KIV, app, userid);
  };
  const step = nextAccessStep(readAccess(KIV, userid));
  if (step === "stranger") leadTo(KIV, "dossier");
  else if (step === "terms") showTerms(KIV, userid, goOn);
  else if (step === "identity") showIdentity(KIV, userid, goOn);
  else if (step === "code") showCode(KIV, app, userid, goOn);
  else if (step === "password") showPassword(KIV, userid, goOn);
  else {
    const { otpVerificationSuccess: msg } = app.state;
    app.state.otpVerificationSuccess = undefined;
    // A message scrolls to the top, so it comes before the list goes on where it stood.
    if (msg) KIV.execute("KIV:alert", { type: "success", msg: t(msg) });
    if (!openBehindCode(KIV, userid)) leadTo(KIV, routes.record(userid));
  }
}
