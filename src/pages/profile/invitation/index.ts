import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { endInvitation, isInvitationUsed } from "../../../core/session/owed-proof.ts";
import { t } from "../../../phrases/translator.ts";
import type { User, UserData } from "../../../records/user.ts";
import { getUserInfoFieldDescriptor, type UserInfoField } from "../../../records/user-info-field.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { afterInvitation } from "../after-invitation.ts";
import { acceptedInvitation, newPassword } from "../changes.ts";
import { type FormField, type FormHandle, type FormValues, profileFormView } from "../form/index.tsx";
import { FROM_VOICE_SYSTEM } from "../registration/settings.ts";
import type { Screen } from "../screen.ts";
import { invitationConsents } from "./consents.ts";
import { invitationText } from "./invitation-text.tsx";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Which datum proves who has opened the invitation: 0 surname, 1 e-mail, 2 document, 3 birthday. */
    kivInviteValidationField: number | string;
  }
}

interface VerificationField extends UserInfoField {
  /** Set when the record lacks the clinic's datum and the surname stands in for it. */
  fieldToCheck?: "lname";
}

export function selectCorrectVerificationField(KIV: Kiv, configValue: unknown): VerificationField {
  const chosen = getUserInfoFieldDescriptor(KIV, configValue);
  const record: Record<string, unknown> = { ...KIV.getLoggedUserData() };
  return empty(record[chosen.name]) ? { ...getUserInfoFieldDescriptor(KIV, 0), fieldToCheck: "lname" } : chosen;
}

/** A doctor only chooses a password; everybody else also proves who they are. */
const update = (KIV: Kiv, user: User, data: UserData, outcome: Outcome): Promise<ResponseEnvelope> =>
  KIV.getLoggedUser().isResourceLoggedIn()
    ? user.updatePassword(data, outcome)
    : user.updateUserAfterInvitation(data, outcome);

const identityField = ({ name, type, placeholder, dataValidationError }: VerificationField): FormField => ({
  name,
  key: name,
  section: "name",
  kind: name === "birthday" ? "birthday" : type,
  label: placeholder,
  error: dataValidationError,
  isRequired: true,
  isLocked: false,
});

function goOn(KIV: Kiv): void {
  const { page, route } = afterInvitation(KIV.getCurrentRoute() ?? "");
  const isFromVoiceSystem = Number(KIV.querystring.registration_src) === FROM_VOICE_SYSTEM;
  if (page === "search") KIV.changePage(page, route);
  else if (isFromVoiceSystem) KIV.changePage("search");
  else KIV.changePage(page, null, { alert: { type: "success", msg: t("Kiv Invite User Validation Success") } });
}

async function accept(KIV: Kiv, values: FormValues, form: FormHandle): Promise<void> {
  const isDoctor = KIV.getLoggedUser().isResourceLoggedIn();
  const { registration_src } = KIV.querystring;
  const { name, fieldToCheck = null } = selectCorrectVerificationField(
    KIV,
    KIV.config.getInstanceConfig("kivInviteValidationField"),
  );
  const { [name]: value_to_check, ...others } = values;
  const user = KIV.request("user:entity:new");
  user.set(KIV.getLoggedUserData() ?? {});
  const data = {
    ...(isDoctor ? values : { ...others, value_to_check, field_to_check: fieldToCheck }),
    ...(registration_src && { registration_src }),
  };
  // A record tells of a consent, and of no password.
  await makeChange(KIV, isDoctor ? newPassword : acceptedInvitation, {
    matter: "password",
    about: t("Save New Password"),
    data: {},
    send: (outcome) => update(KIV, user, data as UserData, outcome),
    onKnown({ state }) {
      if (state !== "made") return;
      endInvitation(KIV);
      form.markSaved();
    },
    show: ({ state }, alert, outcome) => (state === "made" ? goOn(KIV) : outcome.tell(alert)),
  });
}

/** A link that no longer signs in leaves whoever was signed in here before, and whose password it must not change. */
function leaveUsed(KIV: Kiv): void {
  const { fname = "", lname = "" } = KIV.getLoggedUserData() ?? {};
  const msg = t("Kiv Invitation Used", [escapeMarkup(`${fname} ${lname}`.trim())]);
  const alert = { type: "info" as const, msg };
  const { page, route } = afterInvitation(KIV.getCurrentRoute() ?? "");
  if (KIV.isAdminLoggedIn()) {
    KIV.localStorage.set("alert", alert);
    KIV.notUserLandingPageAfterLogin();
  } else {
    KIV.changePage(page, route, { alert });
  }
}

/** Somebody whom the clinic has registered chooses a password and becomes the account's owner. */
export const invitation: Screen<void> = (KIV) => {
  if (isInvitationUsed(KIV, KIV.getLoggedUserData() ?? {})) return () => leaveUsed(KIV);
  KIV.trigger("showBack", false);
  const isDoctor = KIV.getLoggedUser().isResourceLoggedIn();
  const { privacy } = KIV.getLoggedUserData() ?? {};
  const datum = selectCorrectVerificationField(KIV, KIV.config.getInstanceConfig("kivInviteValidationField"));
  const view = profileFormView(KIV, {
    settings: {
      variant: "invitation",
      extraFields: [...(isDoctor ? [] : [identityField(datum)]), ...invitationConsents(KIV)],
    },
    user: { privacy },
    draft: "invitation",
    onSubmit: ({ values }, form) => accept(KIV, values, form),
    slots: { top: invitationText(KIV, isDoctor, datum.name) },
  });
  return [view, "never ages"];
};
