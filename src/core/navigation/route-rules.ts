import { isInvitation, type Proof } from "../session/owed-proof.ts";

/** Who wants to go where, as far as signing in and the account's state decide about it. */
export interface Visit {
  page: string;
  route: string;
  user: "nobody" | "patient" | "back-office";
  owes: Proof | undefined;
  /** Where an invitation that is owed stands. */
  invitation?: string | undefined;
  isPasswordExpired: boolean;
  hasPhone: boolean;
  /** The clinic wants a code from its back-office users too. */
  backOfficeCodes: boolean;
  contactCode: "none" | "demanded" | "reminded" | "ignored";
  /** The clinic wants people to sign in before they see this. */
  mustSignIn: boolean;
  registersOneTimeUsersFirst: boolean;
}

export interface Detour {
  page: string;
  route?: string;
  /** The person comes back to where the detour began. */
  returns?: boolean;
}

export type Ruling =
  | { kind: "detour"; detour: Detour }
  /** To the page on which this person's visit begins. */
  | { kind: "landing" }
  /** Allowed whatever other pages may still want of the person. */
  | { kind: "settled" }
  | { kind: "open"; remindsOfContactCode: boolean };

const detour = (page: string, route?: string, returns = false): Ruling => ({
  kind: "detour",
  detour: { page, route, returns },
});

const passwordSteps = ["profile/expired/otp", "profile/expired"];

/** Staff's pages for other people's data. */
const patientsData = /^profile\/admin\/profile/;

/**
 * A code from the clinic signs in a one-time visitor, too, and is their only way back to the appointment. Who has signed on
 * with a public identity finishes that.
 */
const openToOneTimeUsers = /^(login|profile\/(ot_registration$|renew-password|spid))|print/;

function rulingForVisitor({ page, route, ...visit }: Visit): Ruling | undefined {
  if (visit.registersOneTimeUsersFirst && !openToOneTimeUsers.test(route)) {
    // No other form is for them, whatever they have come for.
    return detour("profile", "profile/ot_registration", page !== "profile");
  }
  return visit.mustSignIn ? detour("login", undefined, true) : undefined;
}

function rulingForBackOffice({ route, ...visit }: Visit): Ruling | undefined {
  if (!visit.backOfficeCodes || route === "profile/admin/phone") return undefined;
  if (!visit.hasPhone) return detour("profile", "profile/admin/phone", true);
  const mustRenew = visit.owes === "new password" && route !== "profile/expired/otp";
  return mustRenew ? detour("profile", "profile/expired/otp", true) : undefined;
}

function rulingForPassword({ page, route, owes, isPasswordExpired }: Visit): Ruling | undefined {
  const isElsewhere = page !== "profile" || patientsData.test(route);
  if (owes === "new password" && isElsewhere && !passwordSteps.includes(route)) {
    return detour("profile", "profile/expired", true);
  }
  return !isPasswordExpired && route === "profile/expired" ? { kind: "landing" } : undefined;
}

/** People may look after their own data while a contact is still to be confirmed. */
const ownData = /^profile\/(edit|family|advanced_options)/;

function rulingForContact({ page, route, contactCode, isPasswordExpired }: Visit): Ruling {
  if (isPasswordExpired) return { kind: "open", remindsOfContactCode: false };
  const isOwn = page === "login" || page === "profile" || route === "login/vcode";
  const isElsewhere = !isOwn || patientsData.test(route);
  if (contactCode !== "demanded") {
    return { kind: "open", remindsOfContactCode: isElsewhere && contactCode === "reminded" };
  }
  // The menu is closed meanwhile: only the reminder leads on from there.
  return isElsewhere ? detour("login", "vcode") : { kind: "open", remindsOfContactCode: ownData.test(route) };
}

/** The first rule that has something to say decides. */
export function ruleOn(visit: Visit): Ruling {
  if (visit.user === "nobody") return rulingForVisitor(visit) ?? { kind: "open", remindsOfContactCode: false };
  if (visit.owes === "login code") {
    // Any other demand would lead away from the code page, and the code would lead straight back to it. Only a contact
    // can be put right before: a code that is sent to a wrong one never arrives.
    const mayConfirmContact = visit.contactCode !== "none" && visit.route === "login/vcode";
    if (visit.route === "login/otp" || mayConfirmContact) return { kind: "settled" };
    return detour("login", visit.contactCode === "demanded" ? "vcode" : "otp");
  }
  if (visit.owes === "invitation") {
    const isOpen = visit.page === "contactus" || isInvitation(visit.route);
    return isOpen ? { kind: "settled" } : detour("profile", visit.invitation);
  }
  const forBackOffice = visit.user === "back-office" ? rulingForBackOffice(visit) : undefined;
  return forBackOffice ?? rulingForPassword(visit) ?? rulingForContact(visit);
}
