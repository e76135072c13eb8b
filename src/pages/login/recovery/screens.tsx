/*
 * Draws the steps of the password recovery and passes what the user enters to the recovery store.
 * `showRecovery` creates the store and mounts `ForgotPasswordPage`, which picks a form by the
 * `view` in the state. The forms keep what is typed in local state until it is submitted, then
 * dispatch `forgotPassword` or `verifyForgotCode`. Those thunks change `view` and `isPending`, and
 * this brings up the next form or the spinner.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import { formatCountdown, getInstanceDateOrder } from "../../../core/formats/date-helpers.ts";
import { datePlaceholder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  kitView,
  UiButton,
  UiCodeInput,
  UiDateInput,
  UiFormField,
  UiIcon,
  UiSpinner,
  UiText,
  UiTextInput,
  useKiv,
} from "../../../kit/index.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import {
  ScreenCard,
  useHeaderBack,
  useHiddenBottomBar,
  useSecondsLeft,
  WayBack,
} from "../../../shell/components/index.ts";
import { writtenAnswer } from "../../../utilities/person-data.ts";
import { readPhoneNumber } from "../../../utilities/phone-number.ts";
import { validator } from "../../../utilities/validator.ts";
import { signInName } from "../sign-in-name.ts";
import {
  codeLength,
  createForgotStore,
  forgotPassword,
  type RecoveryState,
  type RecoveryStore,
  sendsCodes,
  verifyForgotCode,
} from "./store.ts";

const useRecovery = useSelector.withTypes<RecoveryState>();
/**
 * Typed with the store's own dispatch, because the plain `Dispatch` type accepts action objects
 * but not the thunks that the forms send.
 */
const useRecoveryDispatch = useDispatch.withTypes<RecoveryStore["dispatch"]>();

/** What the second datum is needed for, by its field. */
const datumTexts: Record<string, string> = phraseKeys({
  lname: "Kiv Additional Information lname",
  email: "Kiv Additional Information email",
  idnumber: "Kiv Additional Information idnumber",
  birthday: "Kiv Additional Information birthday",
});

const Line = ({ children }: { children: ReactNode }) => (
  <UiText size="medium" color="text_light">
    {children}
  </UiText>
);

const Wait = () => (
  <ScreenCard>
    <UiSpinner />
  </ScreenCard>
);

/**
 * The code form and the form for too many attempts are unmounted while a request runs, so they
 * start with fresh local state afterwards. The first form must stay mounted and shows the spinner
 * itself: a new mount would lose the typed text and submit `given` again after each failed
 * request.
 */
function ForgotPasswordPage({ given }: { given?: string }) {
  const KIV = useKiv();
  const view = useRecovery((state) => state.view);
  const isPending = useRecovery((state) => state.isPending);
  const goBack = () => KIV.navigateBack();
  useHeaderBack(goBack);
  useHiddenBottomBar();
  return (
    <div className="qv-page-stack qv-page-stack--narrow">
      <WayBack onClick={goBack} />
      {view === "FORGOT_INITIAL_VIEW" && <ForgotInitialView given={given} />}
      {view === "FORGOT_VCODE_VIEW" && (isPending ? <Wait /> : <ForgotCodeView />)}
      {view === "FORGOT_MAX_ATTEMPTS_VIEW" && (isPending ? <Wait /> : <ForgotMaxAttemptsView />)}
      {view === "FORGOT_USER_BLOCKED_VIEW" && <ForgotUserBlockedView />}
    </div>
  );
}

/** The strict rule for new addresses knows few endings; whoever has an account with another one needs a password too. */
const isUserName = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) || validator.isPhoneNumber(text);

/**
 * Gives a name one spelling before it is sent or compared. Text that does not read as a phone
 * number goes to `signInName` as typed.
 */
const written = (typed: string) => signInName(readPhoneNumber(typed) || typed);

/**
 * Asks for the username and, once the state says so, for a second datum. Both are checked here
 * before a request starts. A name passed as `given` is submitted without a click.
 */
function ForgotInitialView({ given }: { given?: string }) {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const { username, isPending, additionalField, isUnknown } = useRecovery((state) => state);
  // A username already in the state comes before `given`. Both are read on the first render only,
  // so later changes of the state do not overwrite what the user types.
  const [name, setName] = useState(username || given || "");
  const [datum, setDatum] = useState(additionalField.value ?? "");
  const [wrong, setWrong] = useState({ name: false, datum: false });
  const field = useRef<HTMLInputElement>(null);

  // Takes the name as an argument instead of reading `name`, because the automatic start submits
  // `given` and the text input passes its own text.
  const submit = (typed: string) => {
    const text = written(typed);
    // The datum counts as missing if it is only spaces, but a hidden field never blocks the form.
    const faults = { name: !isUserName(text), datum: additionalField.show && !datum.trim() };
    // Set even when both checks pass, so that errors from an earlier try disappear.
    setWrong(faults);
    // The name is sent in its normalized spelling, while the input keeps what was typed. An empty
    // answer for the second datum becomes null.
    if (!faults.name && !faults.datum) {
      dispatch(forgotPassword(KIV, text, writtenAnswer(additionalField.key, datum, undefined) || null));
    }
  };

  // A name that came along is enough to begin with.
  const begin = useRef(submit);
  // The ref keeps the `submit` of the first render, so typing does not run this effect again. An
  // empty `given` starts nothing. If a continued recovery already shows a later step, this form is
  // not mounted and no further code is requested.
  useEffect(() => {
    if (given) begin.current(given);
  }, [given]);
  // The spinner replaces the input during a request, so the input is a new element afterwards and
  // needs the focus again.
  useEffect(() => {
    if (!isPending) field.current?.focus({ preventScroll: true });
  }, [isPending]);

  // Must stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (isPending) return <Wait />;
  const datumError = wrong.datum ? t("KIV Forgot Additional Information Error") : undefined;
  return (
    <ScreenCard title={t("Password Recovery Title")}>
      <Line>{t(sendsCodes(KIV) ? "Kiv Forgot Send Disposable Code" : "Kiv Forgot Send Password")}</Line>
      <UiFormField title={t("Forgot Media Label")}>
        <UiTextInput
          ref={field}
          placeholder=""
          size="big"
          value={name}
          autoComplete="username"
          onChange={setName}
          keySubmit={submit}
          error={wrong.name ? t("KIV Forgot Username Error") : undefined}
          e2eid="forgot-password-input"
        />
      </UiFormField>
      {additionalField.show && (
        <UiFormField
          title={additionalField.placeholder}
          description={t(datumTexts[additionalField.key] ?? "Kiv Additional Information lname")}
        >
          {additionalField.type === 3 ? (
            <UiDateInput
              placeholder={datePlaceholder(KIV)}
              pattern={getInstanceDateOrder(KIV)}
              size="big"
              value={datum}
              onChange={setDatum}
              error={datumError}
            />
          ) : (
            <UiTextInput
              placeholder=""
              size="big"
              value={datum}
              onChange={setDatum}
              keySubmit={() => submit(name)}
              error={datumError}
              e2eid="forgot-password-additional-field-input"
            />
          )}
        </UiFormField>
      )}
      <UiButton size="big" width="100%" onClick={() => submit(name)} e2eid="forgot-password-proceed-btn">
        {t("Proceed")}
      </UiButton>
      {isUnknown && KIV.config.isAllowedGuestRegistration() && (
        <UiButton size="big" width="100%" type="light" onClick={() => KIV.changePage("profile", "profile/register")}>
          {t(KIV.config.isOtuFirst(KIV) ? "Goto One Time Registration" : "Register")}
        </UiButton>
      )}
      {isUnknown && validator.lacksCountryCode(name) && <Line>{t("Kiv Number From Abroad")}</Line>}
      {isUnknown && <Line>{t("Kiv Forgot Contact Changed")}</Line>}
    </ScreenCard>
  );
}

/**
 * Takes the code and signs in with it, or requests another one when the countdown has ended. It is
 * mounted anew after each request, so a rejected code is not left in the input.
 */
function ForgotCodeView() {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const { isSentBySms, attempt, resendAt, unanswered = "", username } = useRecovery((state) => state);
  // An identity number says nothing about where the code went.
  const isReceiver = isSentBySms ? validator.isPhoneNumber(username) : username.includes("@");
  // Read once, so the number of digits cannot change while the user types.
  const [length] = useState(() => codeLength(KIV));
  // Must start with the same value as the input's `defaultValue`, because the input reports later
  // changes through `onChange`. With a length of 6 and "123456" left from a lost response, the
  // button is enabled at once.
  const [code, setCode] = useState(unanswered);
  const secondsLeft = useSecondsLeft(resendAt);
  const isComplete = code.length === length;
  const button = useRef<HTMLButtonElement>(null);
  // The last digit leaves the keyboard's focus nowhere; from here, Enter goes on.
  useEffect(() => {
    // Works only after the render that enables the button, since a disabled button cannot take the
    // focus. An effect runs late enough for that.
    if (isComplete) button.current?.focus();
  }, [isComplete]);
  // A count of 0 hides the remaining attempts, because the store also writes 0 when the response
  // has no count. The link for a new code calls `forgotPassword` without a name, which reuses the
  // stored username and second datum.
  return (
    <ScreenCard title={t("KIV Enter Temporary Code")}>
      <Line>
        {isSentBySms
          ? t("KIV Enter Temporary Code Description SMS", [length])
          : t("KIV Enter Temporary Code Description Email", [length])}
      </Line>
      {isReceiver && <Line>{username}</Line>}
      {attempt.isWrong && (
        <div role="alert">
          <UiText color="danger" size="medium">
            {t("KIV Wrong Vcode Inserted")}
          </UiText>
        </div>
      )}
      {attempt.left > 0 && <Line>{t("KIV Left Attempts", [attempt.left])}</Line>}
      <UiCodeInput length={length} defaultValue={unanswered} onChange={setCode} takesFocus />
      <UiButton
        size="big"
        width="100%"
        ref={button}
        disabled={!isComplete}
        onClick={() => dispatch(verifyForgotCode(KIV, code))}
        e2eid="forgot-password-login-btn"
      >
        {t("Login")}
      </UiButton>
      {secondsLeft > 0 ? (
        <TimeLeft seconds={secondsLeft} />
      ) : (
        <div className="qv-screen-card__timer">
          {t("KIV Ask new Code")}{" "}
          <button type="button" className="qv-link" onClick={() => dispatch(forgotPassword(KIV))}>
            {t("KIV Send New Code")}
          </button>
        </div>
      )}
      <Line>{t("Kiv Code Receiver Gone")}</Line>
    </ScreenCard>
  );
}

/**
 * Does not count by itself: the caller passes new seconds and removes it at zero.
 */
function TimeLeft({ seconds }: { seconds: number }) {
  const KIV = useKiv();
  return (
    <div role="timer" className="qv-screen-card__timer">
      {t("KIV Wait for New Code")} {formatCountdown(KIV, seconds)}
    </div>
  );
}

const Stop = () => (
  <div className="qv-screen-card__icon">
    <UiIcon name="ClockLight" color="primary" size="xxxl" />
  </div>
);

/**
 * Blocks the button until the wait is over. The request then reuses the stored username, and a
 * success leads back to the code form.
 */
function ForgotMaxAttemptsView() {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const secondsLeft = useSecondsLeft(useRecovery((state) => state.resendAt));
  return (
    <ScreenCard title={t("KIV Max Attempts")}>
      <Line>{t("KIV Max Attempts Description One")}</Line>
      <Line>{t("KIV Max Attempts Description Two")}</Line>
      <Stop />
      {secondsLeft > 0 && <TimeLeft seconds={secondsLeft} />}
      <UiButton size="big" width="100%" disabled={secondsLeft > 0} onClick={() => dispatch(forgotPassword(KIV))}>
        {t("KIV Send New Code")}
      </UiButton>
    </ScreenCard>
  );
}

/**
 * Offers no request and no countdown. The store does not save this step, so opening the recovery
 * again starts with the first form.
 */
const ForgotUserBlockedView = () => (
  <ScreenCard title={t("KIV User Blocked")}>
    <Line>{t("KIV User Blocked Description One")}</Line>
    <Line>{t("KIV User Blocked Description Two")}</Line>
    <Stop />
  </ScreenCard>
);

/** An empty `username` begins anew with the question for it. So does a document's number, which nothing can be sent to. */
export function showRecovery(KIV: Kiv, { username }: { username?: string }): void {
  // An "@" is enough here; the stricter check of the address follows in `submit`.
  const isContact = username?.includes("@") || readPhoneNumber(username ?? "") !== undefined;
  // Three outcomes: undefined stays undefined and lets the store continue any recent recovery, a
  // contact is normalized, and an empty text or a document's number becomes "", which drops a
  // saved step of another username.
  const given = username && (isContact ? written(username) : "");
  // The store compares this name with the saved one by strict equality. The saved name went
  // through `written` when it was submitted, so this one must too, or an interrupted recovery
  // would not continue.
  const store = createForgotStore(KIV, given);
  KIV.mainRegion.show(kitView(KIV, <ForgotPasswordPage given={given} />, store), "never ages");
}
