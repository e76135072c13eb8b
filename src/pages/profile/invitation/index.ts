/*
 * Shows the screen on which an invited user sets a password, and sends the result to the platform.
 * An invitation that was used already leads to another page; otherwise a form is built whose
 * identity field and text depend on whether a doctor is signed in. On submit, the identity field
 * is chosen again from the user's record, its value is renamed for the request, and the change
 * goes through `submitChange`. Only the state "made" removes the pending invitation, marks the
 * form as saved and opens the next page.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { deletePendingInvitation, isInvitationAccepted } from "../../../core/session/pending-verification.ts";
import type { ProfileFormData, User } from "../../../records/user.ts";
import { getUserInfoFieldDescriptor, type IdentityCheckField } from "../../../records/user-info-field.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { getPageAfterInvitation } from "../after-invitation.ts";
import { createProfileFormView, type FormField, type FormHandle, type FormValues } from "../form/index.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { invitationChange, newPasswordChange } from "../profile-changes.ts";
import { REGISTRATION_SOURCE_VOICE_SYSTEM } from "../registration/settings.ts";
import { createInvitationConsentFields } from "./invitation-consents.ts";
import { renderInvitationText } from "./invitation-text.tsx";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Which field proves the identity of an invited user: 0 surname, 1 email, 2 document, 3 birthday. */
    kivInviteValidationField: number | string;
  }
}

interface InvitationIdentityField extends IdentityCheckField {
  /** Set if the user has to type the surname, because the record lacks the configured field. */
  fieldToCheck?: "lname";
}

/**
 * Without user data the record is an empty object, so the surname is asked for.
 */
export function selectCorrectVerificationField(KIV: Kiv, fieldCode: unknown): InvitationIdentityField {
  const configuredField = getUserInfoFieldDescriptor(KIV, fieldCode);
  const record: Record<string, unknown> = { ...KIV.getLoggedUserData() };
  // With 3 configured and no birthday in the record, this gives the surname's descriptor plus
  // `fieldToCheck`. With a birthday, the configured descriptor comes back without `fieldToCheck`.
  return empty(record[configuredField.name])
    ? { ...getUserInfoFieldDescriptor(KIV, 0), fieldToCheck: "lname" }
    : configuredField;
}

/** Updates the invited user. Doctors only set a password, other users also prove their identity. */
const update = (
  KIV: Kiv,
  newUser: User,
  data: ProfileFormData,
  requestContext: RequestContext,
): Promise<ResponseEnvelope> =>
  KIV.getLoggedUser().isResourceLoggedIn()
    ? newUser.updatePassword(data, requestContext)
    : newUser.updateUserAfterInvitation(data, requestContext);

/**
 * The form returns the typed value under `name`, and `acceptInvitation` takes it out of the values
 * by that same name.
 */
const createIdentityField = ({ name, type, placeholder, dataValidationError }: InvitationIdentityField): FormField => ({
  name,
  key: name,
  section: "name",
  kind: name === "birthday" ? "birthday" : type,
  label: placeholder,
  error: dataValidationError,
  isRequired: true,
  isLocked: false,
});

function openNextPage(KIV: Kiv): void {
  const { page, route } = getPageAfterInvitation(KIV.getCurrentRoute() ?? "");
  // An undefined parameter becomes NaN, which equals nothing, so the comparison is then false.
  const isFromVoiceSystem = Number(KIV.querystring.registration_src) === REGISTRATION_SOURCE_VOICE_SYSTEM;
  // The search page is tested first so that it keeps its route. The voice system only matters if
  // another page would follow, and only that other page gets the success alert.
  if (page === "search") KIV.changePage(page, route);
  else if (isFromVoiceSystem) KIV.changePage("search");
  else KIV.changePage(page, null, { alert: { type: "success", msg: t("Kiv Invite User Validation Success") } });
}

async function acceptInvitation(KIV: Kiv, values: FormValues, form: FormHandle): Promise<void> {
  const isDoctor = KIV.getLoggedUser().isResourceLoggedIn();
  const { registration_src } = KIV.querystring;
  // Null stands for the configured field, "lname" for the surname that replaces it.
  const { name, fieldToCheck = null } = selectCorrectVerificationField(
    KIV,
    KIV.config.getInstanceConfig("kivInviteValidationField"),
  );
  // Separates the proof of identity from the values to be saved. With the field `birthday`, its
  // value leaves `otherValues` and is sent as `value_to_check` instead. Doctors have no such
  // field, so their values are sent as they are.
  const { [name]: value_to_check, ...otherValues } = values;
  const user = KIV.request("user:entity:new");
  user.set(KIV.getLoggedUserData() ?? {});
  const data = {
    ...(isDoctor ? values : { ...otherValues, value_to_check, field_to_check: fieldToCheck }),
    ...(registration_src && { registration_src }),
  };
  // Uses `newPasswordChange` for doctors, because they only set a password. No record contains the password, so the
  // result stays unknown if the response is lost.
  await submitChange(KIV, isDoctor ? newPasswordChange : invitationChange, {
    subject: "password",
    subjectName: t("Save New Password"),
    data: {},
    send: (requestContext) => update(KIV, user, data as ProfileFormData, requestContext),
    // Any other state leaves the pending invitation in place and the form unsaved.
    onOutcomeKnown({ state }) {
      if (state !== "made") return;
      deletePendingInvitation(KIV);
      form.markSaved();
    },
    show: ({ state }, alert, requestContext) => (state === "made" ? openNextPage(KIV) : requestContext.notify(alert)),
  });
}

/**
 * Leaves the page with an alert, because the invitation was used already. The signed-in user may be somebody else,
 * whose password must not change.
 */
function leaveUsedInvitation(KIV: Kiv): void {
  // The defaults and `trim` cover a missing name: "Ana" without a surname gives "Ana", with no
  // trailing space.
  const { fname = "", lname = "" } = KIV.getLoggedUserData() ?? {};
  const msg = t("Kiv Invitation Used", [escapeHtml(`${fname} ${lname}`.trim())]);
  const alert = { type: "info" as const, msg };
  const { page, route } = getPageAfterInvitation(KIV.getCurrentRoute() ?? "");
  if (KIV.isAdminLoggedIn()) {
    // The landing call below takes no alert, so the alert has to be stored before it.
    KIV.localStorage.set("alert", alert);
    KIV.notUserLandingPageAfterLogin();
  } else {
    KIV.changePage(page, route, { alert });
  }
}

/** Lets a user whom the clinic has registered set a password for the new account. */
export const invitation: CreateScreen<void> = (KIV) => {
  // The returned function is run by `openScreen` as a redirect. It must not be called here,
  // because `openScreen` first checks whether the user is still on the page.
  if (isInvitationAccepted(KIV, KIV.getLoggedUserData() ?? {})) return () => leaveUsedInvitation(KIV);
  KIV.trigger("showBack", false);
  const isDoctor = KIV.getLoggedUser().isResourceLoggedIn();
  const { privacy } = KIV.getLoggedUserData() ?? {};
  // Has to be the same choice as in `acceptInvitation`, which looks up the typed value by this
  // field's name. Both therefore use the same function and setting.
  const identityField = selectCorrectVerificationField(KIV, KIV.config.getInstanceConfig("kivInviteValidationField"));
  const view = createProfileFormView(KIV, {
    settings: {
      variant: "invitation",
      extraFields: [...(isDoctor ? [] : [createIdentityField(identityField)]), ...createInvitationConsentFields(KIV)],
    },
    user: { privacy },
    draft: "invitation",
    onSubmit: ({ values }, form) => acceptInvitation(KIV, values, form),
    slots: { top: renderInvitationText(KIV, isDoctor, identityField.name) },
  });
  return [view, "never ages"];
};
