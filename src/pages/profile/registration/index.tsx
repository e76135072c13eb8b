import { useEffect, useState } from "react";
import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { findEarlier } from "../../../core/page/ledger.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { useHeaderBack } from "../../../shell/components/index.ts";
import { keepWayBack } from "../../../visit/behind-sign-in.ts";
import { formatCommunicationData } from "../communication.ts";
import { passDuplicateCheck } from "../duplicates/index.ts";
import { type FormHandle, type FormSettings, type FormValues, type FormVariant, ProfileForm } from "../form/index.tsx";
import type { Screen } from "../screen.ts";
import { surveyFields, withSurveyAnswer } from "../survey/index.ts";
import { accountInLedger, newAccount } from "./changes.ts";
import { ConfirmDataDialog } from "./confirm-data-dialog.tsx";
import { RegistrationHeader } from "./header.tsx";
import { awaitRegistration, saveNewUser, saveOneTimeUser, saveSpidUser } from "./save.ts";
import { bookingText, calledFrom, hideToken, type Identity, leaveExpiredSignOn, readIdentity } from "./start.ts";
import "./registration.css";
import "./settings.ts";

interface RegistrationOptions {
  showOTRegistration?: boolean;
  fromSpid?: boolean;
  tokenid?: string;
}

interface RegistrationProps {
  variant: FormVariant;
  user: UserFields;
  settings: FormSettings;
  bookingText?: string;
  signOn?: { tokenid: string; identity: Identity };
}

/** Somebody who comes from an identity provider finishes this first. */
function useRegistrationPage(variant: FormVariant): void {
  const KIV = useKiv();
  // A link for one visit begins here: whatever lies behind leads back.
  const hasWayBack = variant === "oneTime" && !KIV.config.isOtuFirst(KIV);
  useHeaderBack(hasWayBack ? () => KIV.navigateBack() : undefined);
  useEffect(() => {
    if (variant !== "signOn") return;
    KIV.execute("KIV:alert", { type: "info", msg: t("KIV Spid Complete Profile Page Info") });
    KIV.trigger("header:show", true);
    return () => void KIV.trigger("header:show", false);
  }, [KIV, variant]);
}

function Registration({ variant, user, settings, bookingText, signOn }: RegistrationProps) {
  const KIV = useKiv();
  useRegistrationPage(variant);
  const [question, ask] = useState<{ data: FormValues; answer(isRight: boolean): void }>();

  const confirm = async (data: FormValues) => {
    const isRight = await new Promise<boolean>((answer) => ask({ data, answer }));
    ask(undefined);
    return isRight;
  };

  const reportRefusal = (msg: string) => {
    const event = signOn ? analyticsEvents.SIGN_ON_REGISTRATION_REFUSED : analyticsEvents.REGISTRATION_REFUSED;
    AnalyticsSender.send(event, { msg });
  };

  const register = async (data: FormValues, form: FormHandle) => {
    const sent: FormValues = { ...data, ...(variant === "oneTime" && { onetime_user: "1" }) };
    formatCommunicationData(KIV, sent);
    if (variant === "oneTime") return saveOneTimeUser(KIV, sent, form);
    // Whoever is registered already, by a try whose answer was lost, would be found like themselves.
    const isSent = await findEarlier(KIV, newAccount, accountInLedger(KIV, sent));
    const cleared = isSent
      ? sent
      : await passDuplicateCheck(KIV, sent, form, reportRefusal, awaitRegistration(KIV, sent));
    if (cleared) await saveNewUser(KIV, cleared, form);
  };

  const submit = async (values: FormValues, form: FormHandle) => {
    const { registration_src } = KIV.querystring;
    const source: FormValues = registration_src ? { registration_src } : {};
    const data = { ...withSurveyAnswer(KIV, values, variant === "oneTime"), ...source };
    AnalyticsSender.send(signOn ? analyticsEvents.SIGN_ON_REGISTRATION_SENT : analyticsEvents.REGISTRATION_SENT);
    if (signOn) return saveSpidUser(KIV, signOn.tokenid, data, signOn.identity, form);
    const isReadAgain = KIV.config.isSettingOn("patientCheckDataDuringRegistration");
    if (!isReadAgain || variant !== "registration" || (await confirm(data))) await register(data, form);
  };

  return (
    <>
      <ProfileForm
        settings={settings}
        user={user}
        draft={signOn ? `sign-on-${signOn.tokenid}` : variant}
        onSubmit={({ values }, form) => submit(values, form)}
        onRefused={(fields) => reportRefusal(`Invalid fields: ${fields.join(",")}`)}
        slots={{ top: <RegistrationHeader variant={variant} bookingText={bookingText} /> }}
      />
      <ConfirmDataDialog
        data={question?.data}
        onEdit={() => question?.answer(false)}
        onConfirm={() => question?.answer(true)}
      />
    </>
  );
}

export const newProfile: Screen<RegistrationOptions> = async (KIV, { showOTRegistration, fromSpid, ...options }) => {
  keepWayBack(KIV);
  // Whoever registers now is not the parent for whom somebody else's child was kept.
  KIV.localStorage.unset("familyToAdd");
  const tokenid = fromSpid ? hideToken(KIV, options.tokenid ?? "") : "";
  const identity = fromSpid ? await readIdentity(KIV, tokenid) : undefined;
  if (fromSpid && !identity) return () => leaveExpiredSignOn(KIV);
  const variant = fromSpid ? "signOn" : showOTRegistration ? "oneTime" : "registration";
  const phone = calledFrom(KIV);
  const settings: FormSettings = {
    variant,
    lockedFields: phone ? ["phone"] : [],
    extraFields: surveyFields(KIV, { isOneTime: variant === "oneTime" }),
  };
  const page = (
    <Registration
      variant={variant}
      user={{ ...identity?.user, ...(phone && { phone }) }}
      settings={settings}
      bookingText={bookingText(KIV)}
      signOn={identity && { tokenid, identity }}
    />
  );
  return [kitView(KIV, page), "never ages"];
};
