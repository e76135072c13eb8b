import { type Flag, isOn } from "../../../core/envelope.ts";
import { dateObjToHumanTime, formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { othersWordsEnd } from "../../../core/memory/drafts.ts";
import type { PageRoute } from "../../../core/navigation/page-route.ts";
import { wayBack } from "../../../core/navigation/way-back.ts";
import { isInsurersPortal } from "../../../core/session/insurer-portal.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { waitingServices } from "../../../visit/behind-sign-in.ts";
import { waysIn } from "../single-sign-on/offer.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The identity number is accepted as user name. */
    idnumberKivRegistration: Flag;
    userInfoPolicy: Record<string, number | string | undefined>;
    /** A third field that some clinics ask for besides the password. */
    legacyAuthenticationFactor: { enabled?: Flag; placeholder?: string };
  }
}

/** What the person was doing, or has just done, when sign-in was asked for. */
export interface SignInParameters {
  isDeferred?: boolean;
  /** The standard form also where the clinic has one of its own. */
  forced?: boolean;
  fromForgot?: string;
  fromRegister?: string;
  /** A relative who is saved as soon as the parent has signed in. */
  familyToAdd?: Partial<UserFields> | null;
  nameOfHolder?: string;
  /** How a new password was sent, told by the platform. */
  status?: string;
  media?: string;
  attempt?: number | string;
  translate1?: string;
  translate2?: string;
  phone?: string;
}

/** Says why sign-in is needed, by the page that the person came from. */
export function panelTitleKey({ page, route }: PageRoute, allowsFamilies: boolean): string {
  const forFamilies = (key: string) => (allowsFamilies ? `${key} Family Member` : key);
  if (page && route) {
    // A request to the clinic.
    if (/^(\w+\/)?deferred\b/.test(route)) return "Kiv Login Deferred";
    const isCancelling = route.includes("cancel");
    if (page === "availabilities") return forFamilies("Kiv Login Panel Book Tab");
    if (page === "reservations") return forFamilies(`Kiv Login Panel ${isCancelling ? "Cancel" : "Reservations"} Tab`);
    if (page === "dossier") return forFamilies("Kiv Login Panel Dossier Tab");
    if (page === "payment") return `${forFamilies("New Kiv Login Panel")}: payment`;
    if (page === "talk_doctor") return "Kiv Login Panel Contact Doctor Tab";
  }
  return forFamilies("New Kiv Login Panel");
}

function relativeAddress(KIV: Kiv, relative: SignInParameters["familyToAdd"]): unknown {
  const policy = KIV.config.getInstanceConfig("userInfoPolicy") ?? {};
  if (KIV.config.isCompulsory(policy.kivMobile)) return relative?.phone;
  return KIV.config.isCompulsory(policy.kivEmail) ? relative?.email : undefined;
}

/** A start address may name the user, but never carry a password. */
const userOfAddress = ({ querystring }: Kiv) => (querystring.doLogin === "true" ? querystring.username : undefined);

/** Whoever comes may be somebody else, and reads nothing of what it is. */
function unsavedText(KIV: Kiv): string | undefined {
  const end = othersWordsEnd(KIV);
  if (end === Number.POSITIVE_INFINITY) return undefined;
  const date = new Date(end * 1000);
  return t("Kiv Unsaved Waits", [`${formatWeekdayDateMonth(KIV, date)}, ${dateObjToHumanTime(KIV, date)}`]);
}

export function signInContext(KIV: Kiv, parameters: SignInParameters) {
  const { config } = KIV;
  const { fromRegister, fromForgot, familyToAdd, nameOfHolder, phone } = parameters;
  const names = [phone, nameOfHolder, relativeAddress(KIV, familyToAdd), fromRegister, fromForgot, userOfAddress(KIV)];
  const factor = config.getInstanceConfig("legacyAuthenticationFactor");
  const acceptsIdNumber = config.isSettingOn("idnumberKivRegistration");
  const titleKey = panelTitleKey(wayBack(KIV), config.allowFamilies());
  // Within the sentence a label that stands alone elsewhere begins small, but not "ID number".
  const within = (text: string) => text.replace(/^\p{Lu}(?=\p{Ll})/u, (letter) => letter.toLowerCase());
  const [address, password] = [t("Email address or Mobile number"), t("Password")];
  const otherWays = waysIn(KIV);
  const services = waitingServices(KIV);
  // Whom a link has signed in is asked for the password of an account that they have.
  const isByLink = KIV.isLoggedIn();
  return {
    ...otherWays,
    signupLink: t("Kiv External Signup Link"),
    // Messages about a visit lead to the form that takes its code, also those who have an account there.
    hasInsurersSignIn: isInsurersPortal(KIV),
    isByLink,
    reminders: [
      isByLink && t("Kiv Link Needs Password"),
      services && t("Kiv Currently Booking", [services]),
      unsavedText(KIV),
    ].filter(Boolean),
    panelTitle: t(parameters.isDeferred ? "Kiv Login Deferred" : titleKey),
    showDefaultAccount: Boolean(familyToAdd && fromRegister && fromForgot),
    userName: names.find((name) => !empty(name)) ?? "",
    userLabel: acceptsIdNumber ? `${address} ${t("Or")} ${within(t("Idnumber"))}` : address,
    passwordLabel: acceptsIdNumber ? `${password} ${t("Or")} ${within(t("Ticket"))}` : password,
    factorLabel: isOn(factor?.enabled) ? factor?.placeholder?.trim() : undefined,
    relativeText:
      familyToAdd && t("Kiv Relative Waits", [`${familyToAdd.fname ?? ""} ${familyToAdd.lname ?? ""}`.trim()]),
    offersRegistration: !familyToAdd && !otherWays.loginWithSaml && !isByLink && config.isAllowedGuestRegistration(),
    // By a link for one visit, the way leads to the form for that.
    registration: config.isOtuFirst(KIV) ? "Goto One Time Registration" : "Register",
    // Without messages nobody can get a new password or finish a registration.
    isMessagingOff: !config.isSettingOn("notify"),
    // On a kiosk the next person must not find the name and password of the one before.
    isSharedDevice: Boolean(KIV.isKioskKiv()),
  };
}
