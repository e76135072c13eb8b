import { dateObjToHumanTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { PageRoute } from "../../../core/navigation/page-route.ts";
import { getReturnRoute } from "../../../core/navigation/return-route.ts";
import { type Flag, isFlagOn } from "../../../core/platform-data.ts";
import { isInsurerPortal } from "../../../core/session/insurer-portal.ts";
import { getFirstTextExpiryOfOtherUsers } from "../../../core/storage/drafts.ts";
import type { UserFields } from "../../../records/user.ts";
import { formatDraftServiceNames } from "../../../scheduling/booking-return-route.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getExternalSignIns } from "../single-sign-on/external-sign-in-options.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Whether users can sign in with their identity number. */
    idnumberKivRegistration: Flag;
    userInfoPolicy: Record<string, number | string | undefined>;
    /** An additional field that some clinics require besides the password. */
    legacyAuthenticationFactor: { enabled?: Flag; placeholder?: string };
  }
}

/** Why the sign-in page was opened, and values that other pages have passed to it. */
export interface SignInParameters {
  isDeferred?: boolean;
  /** Shows the standard form, even if the clinic has its own. */
  forced?: boolean;
  fromForgot?: string;
  fromRegister?: string;
  /** A family member who is added as soon as the user has signed in. */
  familyToAdd?: Partial<UserFields> | null;
  accountHolderLogin?: string;
  /**
   * Result of the last request for a new password, for example "waiting" or "duplicates". `media` says how the password
   * was sent.
   */
  status?: string;
  media?: string;
  attempt?: number | string;
  translate1?: string;
  translate2?: string;
  phone?: string;
}

/** Returns the translation key of the title. It says which page requires the sign-in. */
export function getSignInTitleKey({ page, route }: PageRoute, allowsFamilies: boolean): string {
  const addFamilySuffix = (key: string) => (allowsFamilies ? `${key} Family Member` : key);
  if (page && route) {
    // With this route, the user asks the clinic to arrange an appointment.
    if (/^(\w+\/)?deferred\b/.test(route)) return "Kiv Login Deferred";
    const isCancelling = route.includes("cancel");
    if (page === "availabilities") return addFamilySuffix("Kiv Login Panel Book Tab");
    if (page === "reservations")
      return addFamilySuffix(`Kiv Login Panel ${isCancelling ? "Cancel" : "Reservations"} Tab`);
    if (page === "dossier") return addFamilySuffix("Kiv Login Panel Dossier Tab");
    if (page === "payment") return `${addFamilySuffix("New Kiv Login Panel")}: payment`;
    if (page === "talk_doctor") return "Kiv Login Panel Contact Doctor Tab";
  }
  return addFamilySuffix("New Kiv Login Panel");
}

function getFamilyMemberContact(KIV: Kiv, familyMember: SignInParameters["familyToAdd"]): unknown {
  const policy = KIV.config.getInstanceConfig("userInfoPolicy") ?? {};
  if (KIV.config.isCompulsory(policy.kivMobile)) return familyMember?.phone;
  return KIV.config.isCompulsory(policy.kivEmail) ? familyMember?.email : undefined;
}

/** Returns the username from the URL if `doLogin` is "true". Passwords in the URL are ignored. */
const getUsernameFromUrl = ({ querystring }: Kiv) =>
  querystring.doLogin === "true" ? querystring.username : undefined;

/**
 * Returns a notice that says until when the unsent texts of another user are kept, or undefined if there are none. The
 * notice does not contain the texts, because somebody else may sign in.
 */
function getOtherUserTextExpiryNotice(KIV: Kiv): string | undefined {
  const expiry = getFirstTextExpiryOfOtherUsers(KIV);
  if (expiry === Number.POSITIVE_INFINITY) return undefined;
  const date = new Date(expiry * 1000);
  return t("Kiv Unsaved Waits", [`${formatWeekdayDateMonth(KIV, date)}, ${dateObjToHumanTime(KIV, date)}`]);
}

export function getSignInTemplateData(KIV: Kiv, parameters: SignInParameters) {
  const { config } = KIV;
  const { fromRegister, fromForgot, familyToAdd, accountHolderLogin, phone } = parameters;
  const knownNames = [
    phone,
    accountHolderLogin,
    getFamilyMemberContact(KIV, familyToAdd),
    fromRegister,
    fromForgot,
    getUsernameFromUrl(KIV),
  ];
  const additionalFieldSettings = config.getInstanceConfig("legacyAuthenticationFactor");
  const acceptsIdNumber = config.isSettingOn("idnumberKivRegistration");
  const titleKey = getSignInTitleKey(getReturnRoute(KIV), config.allowFamilies());
  // Inside a sentence the label starts with a lowercase letter, except for abbreviations such as "ID number".
  const lowercaseFirstLetter = (text: string) => text.replace(/^\p{Lu}(?=\p{Ll})/u, (letter) => letter.toLowerCase());
  const [contactText, passwordText] = [t("Email address or Mobile number"), t("Password")];
  const externalSignIns = getExternalSignIns(KIV);
  const pendingServices = formatDraftServiceNames(KIV);
  // True if the user was signed in by a link. Such users already have an account, and only need the password.
  const isByLink = KIV.isLoggedIn();
  return {
    ...externalSignIns,
    signupLink: t("Kiv External Signup Link"),
    // Shows a button that leads to the insurer's sign-in. Links in messages open this standard form, but some patients
    // have an insurer's account.
    hasInsurersSignIn: isInsurerPortal(KIV),
    isByLink,
    reminders: [
      isByLink && t("Kiv Link Needs Password"),
      pendingServices && t("Kiv Currently Booking", [pendingServices]),
      getOtherUserTextExpiryNotice(KIV),
    ].filter(Boolean),
    panelTitle: t(parameters.isDeferred ? "Kiv Login Deferred" : titleKey),
    showDefaultAccount: Boolean(familyToAdd && fromRegister && fromForgot),
    userName: knownNames.find((name) => !empty(name)) ?? "",
    userLabel: acceptsIdNumber ? `${contactText} ${t("Or")} ${lowercaseFirstLetter(t("Idnumber"))}` : contactText,
    passwordLabel: acceptsIdNumber ? `${passwordText} ${t("Or")} ${lowercaseFirstLetter(t("Ticket"))}` : passwordText,
    factorLabel: isFlagOn(additionalFieldSettings?.enabled) ? additionalFieldSettings?.placeholder?.trim() : undefined,
    relativeText:
      familyToAdd && t("Kiv Relative Waits", [`${familyToAdd.fname ?? ""} ${familyToAdd.lname ?? ""}`.trim()]),
    offersRegistration:
      !familyToAdd && !externalSignIns.loginWithSaml && !isByLink && config.isAllowedGuestRegistration(),
    // Some links ask for a registration without an account (`otufirst` in the URL).
    registration: config.isOtuFirst(KIV) ? "Goto One Time Registration" : "Register",
    // True if the clinic sends no messages. Users can then neither recover a password nor complete a registration.
    isMessagingOff: !config.isSettingOn("notify"),
    // True on a kiosk, where the browser must not save the username and password for the next visitor.
    isSharedDevice: Boolean(KIV.isKioskKiv()),
  };
}
