/*
 * Leads a user through password recovery, from naming the account to entering the code that was
 * sent. showPasswordRecovery creates the store and mounts ForgotPasswordPage, which picks a card
 * by the view in the store. The cards do not call each other: they dispatch forgotPassword or
 * verifyForgotCode, and the resulting state decides what is shown next. Typed text stays local to
 * a card until it is submitted. A username passed in from another page is submitted without a
 * click.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import { formatCountdown, getInstanceDateOrder } from "../../../core/formats/date-helpers.ts";
import { getDatePlaceholder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  createKitView,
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
import {
  PageBackButton,
  SignInStepCard,
  useHeaderBackButton,
  useHideBottomBar,
  useSecondsLeft,
} from "../../../shell/components/index.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { normalizeFieldValue } from "../../../utilities/person-data.ts";
import { parsePhoneDigits } from "../../../utilities/phone-number.ts";
import { validator } from "../../../utilities/validator.ts";
import { normalizeUsername } from "../normalize-username.ts";
import {
  createForgotStore,
  forgotPassword,
  getCodeLength,
  isCodeRecoveryEnabled,
  type RecoveryState,
  type RecoveryStore,
  verifyForgotCode,
} from "./store.ts";

const useRecoveryState = useSelector.withTypes<RecoveryState>();
const useRecoveryDispatch = useDispatch.withTypes<RecoveryStore["dispatch"]>();

/** Translation keys of the texts that explain why the additional field is needed, by the name of the field. */
const additionalFieldTextKeys: Record<string, string> = declareTranslationKeys({
  lname: "Kiv Additional Information lname",
  email: "Kiv Additional Information email",
  idnumber: "Kiv Additional Information idnumber",
  birthday: "Kiv Additional Information birthday",
});

const HintText = ({ children }: { children: ReactNode }) => (
  <UiText size="medium" color="text_light">
    {children}
  </UiText>
);

const LoadingCard = () => (
  <SignInStepCard>
    <UiSpinner />
  </SignInStepCard>
);

/**
 * Selects view and isPending separately, so changes to other parts of the state do not render the
 * frame again. The header button and the button on the page share goBack.
 */
function ForgotPasswordPage({ initialName }: { initialName?: string }) {
  const KIV = useKiv();
  const view = useRecoveryState((state) => state.view);
  const isPending = useRecoveryState((state) => state.isPending);
  const goBack = () => KIV.navigateBack();
  useHeaderBackButton(goBack);
  useHideBottomBar();
  // The code and attempts cards are replaced by the loading card from here, but the initial view
  // draws its own. It has to stay mounted during a request: a new mount would lose the typed
  // values and submit initialName again.
  return (
    <div className="qv-page-stack qv-page-stack--narrow">
      <PageBackButton onClick={goBack} />
      {view === "FORGOT_INITIAL_VIEW" && <ForgotInitialView initialName={initialName} />}
      {view === "FORGOT_VCODE_VIEW" && (isPending ? <LoadingCard /> : <ForgotCodeView />)}
      {view === "FORGOT_MAX_ATTEMPTS_VIEW" && (isPending ? <LoadingCard /> : <ForgotMaxAttemptsView />)}
      {view === "FORGOT_USER_BLOCKED_VIEW" && <ForgotUserBlockedView />}
    </div>
  );
}

/** Accepts more email addresses than the validation of new ones, because existing accounts may have unusual domains. */
const isEmailOrPhoneNumber = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) || validator.isPhoneNumber(text);

const normalizeRecoveryUsername = (typed: string) => normalizeUsername(parsePhoneDigits(typed) || typed);

/**
 * Collects the email address or phone number and, if the store asks for it, one additional field.
 * While a request runs it returns the loading card but stays mounted, so its local state is kept.
 */
function ForgotInitialView({ initialName }: { initialName?: string }) {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const { username, isPending, additionalField, isUserUnknown } = useRecoveryState((state) => state);
  // Uses || and not ??, because an empty username in the store must give way to initialName.
  const [name, setName] = useState(username || initialName || "");
  const [additionalValue, setAdditionalValue] = useState(additionalField.value ?? "");
  const [invalidFields, setInvalidFields] = useState({ name: false, datum: false });
  const inputElement = useRef<HTMLInputElement>(null);

  // Takes the text as an argument because its callers hold it in different places: the field's
  // Enter key passes its value, the button passes name, and the effect below passes initialName.
  const submit = (typed: string) => {
    const text = normalizeRecoveryUsername(typed);
    // Kept in a constant, because the state set below can be read in the next render at the
    // earliest. The additional value counts as invalid only if its field is shown and blank.
    const newInvalidFields = {
      name: !isEmailOrPhoneNumber(text),
      datum: additionalField.show && !additionalValue.trim(),
    };
    setInvalidFields(newInvalidFields);
    if (!newInvalidFields.name && !newInvalidFields.datum) {
      // An empty additional value is sent as null. The normalized text goes to the thunk, while
      // the field keeps what was typed.
      dispatch(forgotPassword(KIV, text, normalizeFieldValue(additionalField.key, additionalValue, undefined) || null));
    }
  };

  // Submits the username at once if another page has passed it on.
  const submitInitialName = useRef(submit);
  // Calls submit through the ref from the first render. As a direct dependency, submit would be a
  // new function in each render and send the request again and again.
  useEffect(() => {
    if (initialName) submitInitialName.current(initialName);
  }, [initialName]);
  // The field is not in the document while the loading card is shown, so it is focused when
  // isPending turns false, both at the start and after a failed request.
  useEffect(() => {
    if (!isPending) inputElement.current?.focus({ preventScroll: true });
  }, [isPending]);

  // Must stay below the hooks, because React needs the same hooks in the same order in each
  // render.
  if (isPending) return <LoadingCard />;
  const additionalFieldError = invalidFields.datum ? t("KIV Forgot Additional Information Error") : undefined;
  // Type 3 gets the date input, other types a text input. An additional field without a text of
  // its own is explained with the one for lname. The register button needs both an unknown user
  // and an instance that allows guest registration.
  return (
    <SignInStepCard title={t("Password Recovery Title")}>
      <HintText>
        {t(isCodeRecoveryEnabled(KIV) ? "Kiv Forgot Send Disposable Code" : "Kiv Forgot Send Password")}
      </HintText>
      <UiFormField title={t("Forgot Media Label")}>
        <UiTextInput
          ref={inputElement}
          placeholder=""
          size="big"
          value={name}
          autoComplete="username"
          onChange={setName}
          keySubmit={submit}
          error={invalidFields.name ? t("KIV Forgot Username Error") : undefined}
          e2eid="forgot-password-input"
        />
      </UiFormField>
      {additionalField.show && (
        <UiFormField
          title={additionalField.placeholder}
          description={t(additionalFieldTextKeys[additionalField.key] ?? "Kiv Additional Information lname")}
        >
          {additionalField.type === 3 ? (
            <UiDateInput
              placeholder={getDatePlaceholder(KIV)}
              pattern={getInstanceDateOrder(KIV)}
              size="big"
              value={additionalValue}
              onChange={setAdditionalValue}
              error={additionalFieldError}
            />
          ) : (
            <UiTextInput
              placeholder=""
              size="big"
              value={additionalValue}
              onChange={setAdditionalValue}
              keySubmit={() => submit(name)}
              error={additionalFieldError}
              e2eid="forgot-password-additional-field-input"
            />
          )}
        </UiFormField>
      )}
      <UiButton size="big" width="100%" onClick={() => submit(name)} e2eid="forgot-password-proceed-btn">
        {t("Proceed")}
      </UiButton>
      {isUserUnknown && KIV.config.isAllowedGuestRegistration() && (
        <UiButton size="big" width="100%" type="light" onClick={() => KIV.changePage("profile", "profile/register")}>
          {t(KIV.config.isOtuFirst(KIV) ? "Goto One Time Registration" : "Register")}
        </UiButton>
      )}
      {isUserUnknown && validator.lacksCountryCode(name) && <HintText>{t("Kiv Number From Abroad")}</HintText>}
      {isUserUnknown && <HintText>{t("Kiv Forgot Contact Changed")}</HintText>}
    </SignInStepCard>
  );
}

/**
 * Asks for the code that was sent. It is unmounted while a request runs, so a rejected code is
 * gone afterwards unless the store has kept it as uncheckedCode.
 */
function ForgotCodeView() {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const { isSentBySms, attempt, resendAllowedAt, uncheckedCode = "", username } = useRecoveryState((state) => state);
  // Shows the username only if the code was sent there. For example, the code may arrive by email although the user has
  // typed a phone number.
  const isUsernameReceiver = isSentBySms ? validator.isPhoneNumber(username) : username.includes("@");
  // Read once per mount, so the number of boxes, the hint text and the completeness check agree
  // for as long as the card is shown.
  const [length] = useState(() => getCodeLength(KIV));
  // Starts with the same value as the code input below. If a complete code is restored, the button
  // is therefore enabled without typing.
  const [code, setCode] = useState(uncheckedCode);
  // Passed on without a factor, so the recovery store has to keep this time in milliseconds.
  const secondsLeft = useSecondsLeft(resendAllowedAt);
  const isComplete = code.length === length;
  const button = useRef<HTMLButtonElement>(null);
  // Moves the focus to the button after the last digit, so that Enter submits the code.
  useEffect(() => {
    // The effect runs after the render that enabled the button. Focusing it earlier would fail,
    // because a disabled button cannot take the focus.
    if (isComplete) button.current?.focus();
  }, [isComplete]);
  // The remaining attempts are shown from 1 upwards, so 0 hides the line. When the countdown
  // reaches 0, a link takes its place and calls forgotPassword without a name or an additional
  // value.
  return (
    <SignInStepCard title={t("KIV Enter Temporary Code")}>
      <HintText>
        {isSentBySms
          ? t("KIV Enter Temporary Code Description SMS", [length])
          : t("KIV Enter Temporary Code Description Email", [length])}
      </HintText>
      {isUsernameReceiver && <HintText>{username}</HintText>}
      {attempt.isWrong && (
        <div role="alert">
          <UiText color="danger" size="medium">
            {t("KIV Wrong Vcode Inserted")}
          </UiText>
        </div>
      )}
      {attempt.left > 0 && <HintText>{t("KIV Left Attempts", [attempt.left])}</HintText>}
      <UiCodeInput length={length} defaultValue={uncheckedCode} onChange={setCode} focusOnMount />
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
        <ResendCountdown seconds={secondsLeft} />
      ) : (
        <div className="qv-screen-card__timer">
          {t("KIV Ask new Code")}{" "}
          <button type="button" className="qv-link" onClick={() => dispatch(forgotPassword(KIV))}>
            {t("KIV Send New Code")}
          </button>
        </div>
      )}
      <HintText>{t("Kiv Code Receiver Gone")}</HintText>
    </SignInStepCard>
  );
}

/**
 * Has no timer of its own: the card that shows it counts with useSecondsLeft and passes in the new
 * number.
 */
function ResendCountdown({ seconds }: { seconds: number }) {
  const KIV = useKiv();
  return (
    <div role="timer" className="qv-screen-card__timer">
      {`${t("KIV Wait for New Code")} ${formatCountdown(KIV, seconds)}`}
    </div>
  );
}

const ClockIcon = () => (
  <div className="qv-screen-card__icon">
    <UiIcon name="ClockLight" color="primary" size="xxxl" />
  </div>
);

/**
 * Makes the user wait before a new code can be requested. Unlike on the code card, the button is
 * visible during the countdown, but disabled until secondsLeft is 0.
 */
function ForgotMaxAttemptsView() {
  const KIV = useKiv();
  const dispatch = useRecoveryDispatch();
  const secondsLeft = useSecondsLeft(useRecoveryState((state) => state.resendAllowedAt));
  return (
    <SignInStepCard title={t("KIV Max Attempts")}>
      <HintText>{t("KIV Max Attempts Description One")}</HintText>
      <HintText>{t("KIV Max Attempts Description Two")}</HintText>
      <ClockIcon />
      {secondsLeft > 0 && <ResendCountdown seconds={secondsLeft} />}
      <UiButton size="big" width="100%" disabled={secondsLeft > 0} onClick={() => dispatch(forgotPassword(KIV))}>
        {t("KIV Send New Code")}
      </UiButton>
    </SignInStepCard>
  );
}

/**
 * Offers no action and no countdown, so the ways out are the back buttons of the surrounding page.
 */
const ForgotUserBlockedView = () => (
  <SignInStepCard title={t("KIV User Blocked")}>
    <HintText>{t("KIV User Blocked Description One")}</HintText>
    <HintText>{t("KIV User Blocked Description Two")}</HintText>
    <ClockIcon />
  </SignInStepCard>
);

/**
 * Shows the password recovery. Asks for an email address or phone number if `username` is empty or an identity number,
 * because no code can be sent to an identity number.
 */
export function showPasswordRecovery(KIV: Kiv, { username }: { username?: string }): void {
  // An "@" is enough to count as a contact; otherwise parsePhoneDigits has to find a number. The
  // fallback to an empty string covers a missing username.
  const isContact = username?.includes("@") || parsePhoneDigits(username ?? "") !== undefined;
  // Has three outcomes: a missing or empty username stays as it is, a contact is normalized, and
  // anything else becomes "". An empty name starts no request, so the user sees an empty form.
  const initialName = username && (isContact ? normalizeRecoveryUsername(username) : "");
  // The store and the page receive the same name: the store as its starting value, the page as the
  // signal to submit at once.
  const store = createForgotStore(KIV, initialName);
  KIV.mainRegion.show(createKitView(KIV, <ForgotPasswordPage initialName={initialName} />, store), "never ages");
}
