/*
 * Guides a person with an expired password from the form to a short confirmation and on to the
 * next page. The outer component owns `isCompleted` and the two effects: one listens for a
 * password chosen in another window, the other starts the departure once `isCompleted` is true.
 * The form reports success through `onCompleted` and is then replaced, along with its typed text.
 * Its `pending` state lets one request run at a time.
 */
import { type ReactNode, useEffect, useState } from "react";
import { watchPage } from "../../../core/page/left-page.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { UiButton, UiFormField, UiIcon, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard, useHeaderBack, useHiddenBottomBar } from "../../../shell/components/index.ts";
import { goOn } from "../../../shell/go-on.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import { PasswordField, useNewPassword } from "../password/index.tsx";
import { endExpiry, resendOtp, updatePassword } from "./requests.ts";

/** Long enough to read that it worked. */
const COMPLETED_SHOWN_MS = 3000;

/**
 * `withCode` decides whether the form shows the code field and whether a code goes along with the
 * password.
 */
export const expiredPasswordPage = (withCode: boolean): ReactNode => <ExpiredPasswordPage withCode={withCode} />;

function ExpiredPasswordPage({ withCode }: { withCode: boolean }) {
  const KIV = useKiv();
  const [isCompleted, setCompleted] = useState(false);
  useHeaderBack();
  useHiddenBottomBar();
  useEffect(() => {
    // Once it is chosen in another window, another one chosen here would take its place.
    const chosenAt = () => KIV.permanentLocalStorage.get("passwordChosenAt") ?? 0;
    // The starting point for the comparison below. If the stored time was 1000 on opening, an
    // event that still finds 1000 is ignored and one that finds 2000 completes the page.
    const before = chosenAt();
    const follow = () => {
      if (chosenAt() <= before) return;
      // The other window has updated only its own copy of the user, so this one must do the same
      // before it leads on.
      endExpiry(KIV);
      setCompleted(true);
    };
    // The window that writes to the storage gets no such event itself; its own save arrives
    // through `onCompleted`.
    window.addEventListener("storage", follow);
    return () => window.removeEventListener("storage", follow);
  }, [KIV]);
  useEffect(() => {
    if (!isCompleted) return;
    // A missing source becomes NaN and so never matches; the way then leads to "search" instead of
    // "reservations".
    const isFromBackOffice = Number(KIV.querystring.reset_pwd_src) === KIV.constants.RESET_PASSWORD_FROM_BACKOFFICE;
    // Whoever has chosen another page still sees this one until that has come.
    const isLeft = watchPage();
    // `||` stops at a true `isLeft()`, so `goOn` is not called for someone who has already chosen
    // another page.
    const leave = () => isLeft() || goOn(KIV, isFromBackOffice ? "reservations" : "search");
    const timer = setTimeout(leave, COMPLETED_SHOWN_MS);
    // Clears the timer on unmount, so that it cannot lead away from whatever is shown by then.
    return () => clearTimeout(timer);
  }, [KIV, isCompleted]);

  if (!isCompleted) return <ExpiredPasswordForm withCode={withCode} onCompleted={() => setCompleted(true)} />;
  return (
    <ScreenCard>
      <div role="status">
        <div className="qv-screen-card__icon">
          <UiIcon name="CircleCheckLight" color="success" size="xxxl" />
        </div>
        <div className="qv-text-center qv-text-bold">{t("Password Update Completed")}</div>
      </div>
    </ScreenCard>
  );
}

function ExpiredPasswordForm({ withCode, onCompleted }: { withCode: boolean; onCompleted: () => void }) {
  const KIV = useKiv();
  const password = useNewPassword();
  const [code, setCode] = useState("");
  const [pending, setPending] = useState<"update" | "code">();

  // The form stays while the platform answers, with what was typed.
  const save = async () => {
    // Repeats in code what the button shows, and also covers a running code request, during which
    // the button does not look busy.
    if (!password.text || pending) return;
    setPending("update");
    // Without `withCode` the code is undefined rather than empty. Success swaps the form for the
    // confirmation; any other state is told as an alert above an unchanged form.
    await updatePassword(KIV, password.text, withCode ? code.trim() : undefined, {
      show: ({ state }, alert, outcome) => (state === "made" ? onCompleted() : outcome.tell(alert)),
    });
    // Frees both actions again, also after a refusal.
    setPending(undefined);
  };
  const sendCode = async () => {
    if (pending) return;
    setPending("code");
    // An old alert would otherwise stand beside the answer to this request.
    KIV.execute("KIV:clearAlert");
    const outcome = awaitOutcome(KIV, { about: t("Setup New Password") });
    const answer = await resendOtp(KIV);
    // Too early a request is no real failure, because the person need only wait; hence the milder
    // alert type.
    const isTooEarly = answer.exception === "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND";
    if (answer.result === "OK") outcome.tell({ type: "success", msg: t("KIV New Vcode Sent Success") });
    else tellRefusal(KIV, answer, isTooEarly ? "warning" : "danger", outcome);
    setPending(undefined);
  };

  return (
    <ScreenCard title={t("Setup New Password")}>
      <PasswordField
        password={password}
        label={t("Kiv Patient Enter New Password Placeholder")}
        rulesTitle={t("KIV New Password Must Contain")}
      />
      {withCode && (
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
              aria-busy={pending === "code" || undefined}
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
        disabled={!password.state.isAccepted}
        loading={pending === "update"}
        onClick={() => void save()}
      >
        {t("Save New Password")}
      </UiButton>
    </ScreenCard>
  );
}
