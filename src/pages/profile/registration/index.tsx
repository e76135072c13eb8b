/*
 * Builds the registration page and takes a submitted form to the matching request. `newProfile`
 * first settles the external identity, the variant and the form settings, and only then renders
 * `Registration`. On submit, the survey answer and the registration source are added, and the path
 * splits: external sign-ins are sent directly, one-time users skip the search for duplicates, and
 * ordinary registrations may first pass the confirmation dialog and then that search. The dialog
 * is tied to the submission by a promise whose resolver is kept in React state.
 */
import { useEffect, useState } from "react";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import { checkEarlierSubmission } from "../../../core/page/change-tracker.ts";
import { createKitView, useKiv } from "../../../kit/index.ts";
import type { UserFields } from "../../../records/user.ts";
import { syncReturnRouteWithHistory } from "../../../scheduling/booking-return-route.ts";
import { useHeaderBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { formatCommunicationData } from "../communication-channels.ts";
import { checkDuplicatesBeforeRegistration } from "../duplicates/index.ts";
import { type FormHandle, type FormSettings, type FormValues, type FormVariant, ProfileForm } from "../form/index.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { addSurveyAnswer, createSurveyFields } from "../survey/index.ts";
import { ConfirmDataDialog } from "./confirm-data-dialog.tsx";
import {
  type ExternalIdentity,
  getCallerPhone,
  getPendingBookingText,
  leaveExpiredSignIn,
  loadOrFetchExternalIdentity,
  saveOrLoadSignInToken,
} from "./external-identity.ts";
import { createNewAccountChangeOptions, newAccountChange } from "./registration-changes.ts";
import { RegistrationHeader } from "./registration-header.tsx";
import {
  createRegistrationRequestContext,
  registerAsOneTimeUser,
  registerExternalUser,
  saveNewUser,
} from "./save-registration.ts";
import "./registration.css";
import "./settings.ts";

/**
 * `fromSpid` takes precedence over `showOTRegistration`. `tokenid` is read only together with
 * `fromSpid` and may be missing after a reload, when the saved token is used.
 */
interface RegistrationOptions {
  showOTRegistration?: boolean;
  fromSpid?: boolean;
  tokenid?: string;
}

/**
 * `externalSignIn` is set exactly when `variant` is "signOn", because `newProfile` renders no page
 * for an external sign-in without an identity.
 */
interface RegistrationProps {
  variant: FormVariant;
  user: UserFields;
  settings: FormSettings;
  bookingText?: string;
  externalSignIn?: { tokenid: string; identity: ExternalIdentity };
}

/**
 * Sets up the header. Only one-time users get a back button. After an external sign-in, an alert asks the user to
 * complete the registration.
 */
function useRegistrationPageHeader(variant: FormVariant): void {
  const KIV = useKiv();
  // Shows no back button if a link for one-time users has opened the app, because going back would lead here again.
  const canGoBack = variant === "oneTime" && !KIV.config.isOtuFirst(KIV);
  // The hook is called with undefined instead of being skipped, because React needs the same hooks
  // in each render.
  useHeaderBackButton(canGoBack ? () => KIV.navigateBack() : undefined);
  useEffect(() => {
    if (variant !== "signOn") return;
    KIV.execute("KIV:alert", { type: "info", msg: t("KIV Spid Complete Profile Page Info") });
    KIV.trigger("header:show", true);
    // Runs when the page closes, so the header shown for this variant does not stay on the next
    // page.
    return () => void KIV.trigger("header:show", false);
  }, [KIV, variant]);
}

function Registration({ variant, user, settings, bookingText, externalSignIn }: RegistrationProps) {
  const KIV = useKiv();
  useRegistrationPageHeader(variant);
  // Holds the data on display and the resolver that `confirmData` waits for. Undefined means that
  // the dialog is closed.
  const [pendingConfirmation, setPendingConfirmation] = useState<{
    data: FormValues;
    answer(isConfirmed: boolean): void;
  }>();

  const confirmData = async (data: FormValues) => {
    // The promise's own resolver is stored as `answer`, so the submission pauses here until the
    // dialog calls it: false for editing or closing, true for confirming.
    const isConfirmed = await new Promise<boolean>((answer) => setPendingConfirmation({ data, answer }));
    setPendingConfirmation(undefined);
    return isConfirmed;
  };

  // Serves both the form's own validation and the search for duplicates, so either refusal is
  // counted under the same event.
  const reportInvalidData = (msg: string) => {
    const event = externalSignIn
      ? ANALYTICS_EVENTS.EXTERNAL_REGISTRATION_REFUSED
      : ANALYTICS_EVENTS.REGISTRATION_REFUSED;
    AnalyticsSender.send(event, { msg });
  };

  const registerUser = async (data: FormValues, form: FormHandle) => {
    // A new object, because `formatCommunicationData` adds and removes fields in place and `data`
    // should stay as submitted.
    const dataToSend: FormValues = { ...data, ...(variant === "oneTime" && { onetime_user: "1" }) };
    formatCommunicationData(KIV, dataToSend);
    if (variant === "oneTime") return registerAsOneTimeUser(KIV, dataToSend, form);
    // Skips the search for duplicates if an earlier attempt may have created the account already, because the search
    // would find that account.
    const hasEarlierAttempt = await checkEarlierSubmission(
      KIV,
      newAccountChange,
      createNewAccountChangeOptions(KIV, dataToSend),
    );
    const checkedData = hasEarlierAttempt
      ? dataToSend
      : await checkDuplicatesBeforeRegistration(
          KIV,
          dataToSend,
          form,
          reportInvalidData,
          createRegistrationRequestContext(KIV, dataToSend),
        );
    // An empty result means that the check has stopped the registration, so nothing is saved.
    if (checkedData) await saveNewUser(KIV, checkedData, form);
  };

  const submitForm = async (values: FormValues, form: FormHandle) => {
    const { registration_src } = KIV.querystring;
    const sourceField: FormValues = registration_src ? { registration_src } : {};
    // The source is spread last, so the value from the URL wins over a form value of the same
    // name.
    const data = { ...addSurveyAnswer(KIV, values, variant === "oneTime"), ...sourceField };
    AnalyticsSender.send(
      externalSignIn ? ANALYTICS_EVENTS.EXTERNAL_REGISTRATION_SENT : ANALYTICS_EVENTS.REGISTRATION_SENT,
    );
    // Returns before the confirmation and the search for duplicates, which apply only to the other
    // variants.
    if (externalSignIn) return registerExternalUser(KIV, externalSignIn.tokenid, data, externalSignIn.identity, form);
    const needsConfirmation = KIV.config.isSettingOn("patientCheckDataDuringRegistration");
    // The dialog opens only if the setting is on and the variant is "registration"; a one-time
    // user goes straight on. If the user chooses to edit, the submission ends here without a
    // request.
    if (!needsConfirmation || variant !== "registration" || (await confirmData(data))) await registerUser(data, form);
  };

  return (
    <>
      <ProfileForm
        settings={settings}
        user={user}
        draft={externalSignIn ? `sign-on-${externalSignIn.tokenid}` : variant}
        onSubmit={({ values }, form) => submitForm(values, form)}
        onRefused={(fields) => reportInvalidData(`Invalid fields: ${fields.join(",")}`)}
        slots={{ top: <RegistrationHeader variant={variant} bookingText={bookingText} /> }}
      />
      <ConfirmDataDialog
        data={pendingConfirmation?.data}
        onEdit={() => pendingConfirmation?.answer(false)}
        onConfirm={() => pendingConfirmation?.answer(true)}
      />
    </>
  );
}

export const newProfile: CreateScreen<RegistrationOptions> = async (
  KIV,
  { showOTRegistration, fromSpid, ...options },
) => {
  syncReturnRouteWithHistory(KIV);
  // Deletes a family member who was saved for the next sign-in, because that sign-in may be by another account holder.
  KIV.localStorage.unset("familyToAdd");
  // An empty token makes the function fall back to the saved one, which is how a reload continues
  // the same sign-in.
  const tokenid = fromSpid ? saveOrLoadSignInToken(KIV, options.tokenid ?? "") : "";
  const identity = fromSpid ? await loadOrFetchExternalIdentity(KIV, tokenid) : undefined;
  // Returns a function instead of a page: it deletes the saved sign-in and opens the login with an
  // alert.
  if (fromSpid && !identity) return () => leaveExpiredSignIn(KIV);
  const variant = fromSpid ? "signOn" : showOTRegistration ? "oneTime" : "registration";
  // A caller's number is both filled in and locked. It is spread after the identity's fields
  // below, so it replaces a phone number from there.
  const callerPhone = getCallerPhone(KIV);
  const settings: FormSettings = {
    variant,
    lockedFields: callerPhone ? ["phone"] : [],
    extraFields: createSurveyFields(KIV, { isOneTime: variant === "oneTime" }),
  };
  const page = (
    <Registration
      variant={variant}
      user={{ ...identity?.user, ...(callerPhone && { phone: callerPhone }) }}
      settings={settings}
      bookingText={getPendingBookingText(KIV)}
      externalSignIn={identity && { tokenid, identity }}
    />
  );
  return [createKitView(KIV, page), "never ages"];
};
