import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { User, UserData } from "../../../records/user.ts";
import { getUserInfoFieldDescriptor, type UserInfoField } from "../../../records/user-info-field.ts";
import { empty } from "../../../utilities/emptiness.ts";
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

interface InvitationOptions {
  searchQueryString?: string;
  /** The invitation stood in the way of a search, which goes on afterwards. */
  fromSearchFallbackInvitation?: boolean;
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
export const update = (KIV: Kiv, user: User, data: UserData): Promise<ResponseEnvelope> =>
  KIV.getLoggedUser().isResourceLoggedIn() ? user.updatePassword(data) : user.updateUserAfterInvitation(data);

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

function goOn(KIV: Kiv, { searchQueryString: query, fromSearchFallbackInvitation }: InvitationOptions): void {
  const isFromVoiceSystem = Number(KIV.querystring.registration_src) === FROM_VOICE_SYSTEM;
  if (fromSearchFallbackInvitation) {
    // The route has been decoded once on its way here.
    const criteria = query && encodeURIComponent(query);
    if (usesNewerPage(KIV, "search")) KIV.changePage("search", ["query", criteria].filter(Boolean).join("/"));
    else KIV.changePage("search", ["search", KIV.config.getDefaultSearchEntity(), criteria].filter(Boolean).join("/"));
  } else if (isFromVoiceSystem) {
    KIV.changePage("search");
  } else {
    const alert = { type: "success" as const, msg: t("Kiv Invite User Validation Success") };
    KIV.changePage("reservations", null, { alert });
  }
}

async function accept(KIV: Kiv, values: FormValues, form: FormHandle, options: InvitationOptions): Promise<void> {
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
  try {
    await update(KIV, user, data as UserData);
  } catch (refusal) {
    const { msg } = (refusal ?? {}) as Partial<ResponseEnvelope>;
    KIV.execute("KIV:alert:danger", { msg: msg || t("Something Went Wrong") });
    return;
  }
  form.markSaved();
  goOn(KIV, options);
}

/** Somebody whom the clinic has registered chooses a password and becomes the account's owner. */
export const invitation: Screen<InvitationOptions> = (KIV, options) => {
  KIV.trigger("showBack", false);
  const isDoctor = KIV.getLoggedUser().isResourceLoggedIn();
  const { privacy } = KIV.getLoggedUserData() ?? {};
  const datum = selectCorrectVerificationField(KIV, KIV.config.getInstanceConfig("kivInviteValidationField"));
  return profileFormView(KIV, {
    settings: {
      variant: "invitation",
      extraFields: [...(isDoctor ? [] : [identityField(datum)]), ...invitationConsents(KIV)],
    },
    user: { privacy },
    draft: "invitation",
    onSubmit: ({ values }, form) => accept(KIV, values, form, options),
    slots: { top: invitationText(isDoctor) },
  });
};
