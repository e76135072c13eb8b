/*
 * Replaces an expired password, confirms that for three seconds and then opens the next page.
 * `isCompleted` is the switch between form and confirmation. It is set by the form after a
 * successful save, or by the storage listener when another window was faster, and both ways start
 * the same timer. Inside the form, one `pendingAction` covers saving and requesting a code, so
 * neither starts while the other is running.
 */
import { type ReactNode, useEffect, useState } from "react";
import { createPageLeftCheck } from "../../../core/page/page-left-check.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { UiButton, UiFormField, UiIcon, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { SignInStepCard, useHeaderBackButton, useHideBottomBar } from "../../../shell/components/index.ts";
import { continueAfterSignIn } from "../../../shell/continue-after-sign-in.ts";
import { notifyResponseError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { PasswordField, useNewPassword } from "../password/index.tsx";
import { resendVerificationCode, updateLocalUserAfterPasswordRenewal, updatePassword } from "./requests.ts";

const SUCCESS_DURATION_MS = 3000;

export const createExpiredPasswordPage = (needsCode: boolean): ReactNode => (
  <ExpiredPasswordPage needsCode={needsCode} />
);

function ExpiredPasswordPage({ needsCode }: { needsCode: boolean }) {
  const KIV = useKiv();
  const [isCompleted, setIsCompleted] = useState(false);
  useHeaderBackButton();
  useHideBottomBar();
  useEffect(() => {
    // Finishes this page if another window has changed the password. Otherwise the user would replace that new
    // password.
    const getChangedAt = () => KIV.permanentLocalStorage.get("passwordChangedAt") ?? 0;
    // Taken when the effect starts, so that only a later change counts. With nothing stored it is
    // 0, and the first timestamp written is already greater.
    const previousChangedAt = getChangedAt();
    const checkOtherWindow = () => {
      // Storage events also arrive for other keys. Comparing the times ignores those, since the
      // stored time has not moved.
      if (getChangedAt() <= previousChangedAt) return;
      updateLocalUserAfterPasswordRenewal(KIV);
      setIsCompleted(true);
    };
    // Browsers send this event to the other windows of the same origin, not to the one that wrote
    // the value. A save in this window therefore completes through `onCompleted` instead.
    window.addEventListener("storage", checkOtherWindow);
    return () => window.removeEventListener("storage", checkOtherWindow);
  }, [KIV]);
  useEffect(() => {
    if (!isCompleted) return;
    // Without `reset_pwd_src` in the address this compares NaN, which equals nothing, so the user
    // goes on to "search".
    const isFromBackOffice = Number(KIV.querystring.reset_pwd_src) === KIV.constants.RESET_PASSWORD_FROM_BACKOFFICE;
    // Opens no page if the user has already chosen another one, which may still be loading.
    const hasLeftPage = createPageLeftCheck();
    // The check runs when the timer fires, not when it is set, so a page chosen during the three
    // seconds still counts.
    const openNextPage = () => hasLeftPage() || continueAfterSignIn(KIV, isFromBackOffice ? "reservations" : "search");
    const timer = setTimeout(openNextPage, SUCCESS_DURATION_MS);
    // Leaving the page for good cancels the timer, which would otherwise open a page from a
    // component that is gone.
    return () => clearTimeout(timer);
  }, [KIV, isCompleted]);

  if (!isCompleted) return <ExpiredPasswordForm needsCode={needsCode} onCompleted={() => setIsCompleted(true)} />;
  return (
    <SignInStepCard>
      <div role="status">
        <div className="qv-screen-card__icon">
          <UiIcon name="CircleCheckLight" color="success" size="xxxl" />
        </div>
        <div className="qv-text-center qv-text-bold">{t("Password Update Completed")}</div>
      </div>
    </SignInStepCard>
  );
}

function ExpiredPasswordForm({ needsCode, onCompleted }: { needsCode: boolean; onCompleted: () => void }) {
  const KIV = useKiv();
  const newPassword = useNewPassword();
  const [code, setCode] = useState("");
  const [pendingAction, setPendingAction] = useState<"update" | "code">();

  const savePassword = async () => {
    // Also ignores a click while a code is being requested, when the button is not shown as
    // loading.
    if (!newPassword.text || pendingAction) return;
    setPendingAction("update");
    // The code is passed only if this page asks for one, without the spaces that pasting may add.
    // A refusal leaves the form in place with the typed text, so the user can correct it.
    await updatePassword(KIV, newPassword.text, needsCode ? code.trim() : undefined, {
      show: ({ state }, alert, requestContext) => (state === "made" ? onCompleted() : requestContext.notify(alert)),
    });
    // Also reached after a refusal, so that the user can try again.
    setPendingAction(undefined);
  };
  const sendCode = async () => {
    if (pendingAction) return;
    setPendingAction("code");
    // Removes the alert of an earlier attempt, which could be mistaken for the answer to this one.
    KIV.execute("KIV:clearAlert");
    const requestContext = createRequestContext(KIV, { subjectName: t("Setup New Password") });
    const response = await resendVerificationCode(KIV);
    // Asking again too soon only means waiting, so it is shown as a warning. Other failures are
    // shown as "danger".
    const isTooEarly = response.exception === "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND";
    if (response.result === "OK") requestContext.notify({ type: "success", msg: t("KIV New Vcode Sent Success") });
    else notifyResponseError(KIV, response, isTooEarly ? "warning" : "danger", requestContext);
    setPendingAction(undefined);
  };

  return (
    <SignInStepCard title={t("Setup New Password")}>
      <PasswordField
        password={newPassword}
        label={t("Kiv Patient Enter New Password Placeholder")}
        rulesTitle={t("KIV New Password Must Contain")}
      />
      {needsCode && (
        <>
          <UiText size="large" weight="bold">
            {t("KIV Admin Ask New Code Title")}
          </UiText>
          <UiFormField title={t("Registration Code")} description={t("KIV Admin Ask New Code Description")}>
            <UiTextInput placeholder="" size="big" autoComplete="one-time-code" value={code} onChange={setCode} />
          </UiFormField>
          <div>
            {t("KIV Ask new Code")}{" "}
            <button
              type="button"
              className="qv-link"
              aria-busy={pendingAction === "code" || undefined}
              onClick={() => void sendCode()}
            >
              {t("KIV Send New Code")}
            </button>
          </div>
        </>
      )}
      <UiButton
        size="big"
        width="100%"
        disabled={!newPassword.state.isAccepted}
        loading={pendingAction === "update"}
        onClick={() => void savePassword()}
      >
        {t("Save New Password")}
      </UiButton>
    </SignInStepCard>
  );
}
