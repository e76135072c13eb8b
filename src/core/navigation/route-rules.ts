/** Who wants to go where, as far as signing in and the account's state decide about it. */
export interface Visit {
  page: string;
  route: string;
  user: "nobody" | "patient" | "back-office";
  /** Signed in with the password, while the clinic's one-time code is still to come. */
  owesLoginCode: boolean;
  isPasswordExpired: boolean;
  isFromKez111: boolean;
  hasPhone: boolean;
  /** The clinic wants a code from its back-office users too. */
  backOfficeCodes: boolean;
  /** A contact is still to be confirmed: the clinic insists on it, reminds of it, or leaves it at that. */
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

const passwordSteps = ["profile/expired/otp", "profile/expired", "profile/invitation"];

/** A code from the clinic signs in a one-time visitor, too, and is their only way back to the appointment. */
const openToOneTimeUsers = /^(login|profile\/(ot_registration$|renew-password))|print/;

function rulingForVisitor({ route, ...visit }: Visit): Ruling | undefined {
  if (visit.registersOneTimeUsersFirst && !openToOneTimeUsers.test(route)) {
    return detour("profile", "profile/ot_registration", true);
  }
  return visit.mustSignIn ? detour("login", undefined, true) : undefined;
}

function rulingForBackOffice({ route, ...visit }: Visit): Ruling | undefined {
  if (!visit.backOfficeCodes || route === "profile/admin/phone") return undefined;
  if (!visit.hasPhone) return detour("profile", "profile/admin/phone", true);
  const mustRenew = visit.isPasswordExpired && !visit.isFromKez111 && route !== "profile/expired/otp";
  return mustRenew ? detour("profile", "profile/expired/otp", true) : undefined;
}

function rulingForPassword({ page, route, ...visit }: Visit): Ruling | undefined {
  const mustRenew = visit.isPasswordExpired && !visit.isFromKez111;
  if (mustRenew && page !== "profile" && !passwordSteps.includes(route)) {
    return detour("profile", "profile/expired", true);
  }
  return !visit.isPasswordExpired && route === "profile/expired" ? { kind: "landing" } : undefined;
}

/** People may look after their own data while a contact is still to be confirmed. */
const ownData = /^profile\/(edit|family|advanced_options)/;

function rulingForContact({ page, route, contactCode, isPasswordExpired }: Visit): Ruling {
  if (isPasswordExpired) return { kind: "open", remindsOfContactCode: false };
  const isElsewhere = page !== "login" && page !== "profile" && route !== "login/vcode";
  if (contactCode !== "demanded") {
    return { kind: "open", remindsOfContactCode: isElsewhere && contactCode === "reminded" };
  }
  // The menu is closed meanwhile: only the reminder leads on from there.
  return isElsewhere ? detour("login", "vcode") : { kind: "open", remindsOfContactCode: ownData.test(route) };
}

/** The first rule that has something to say decides. */
export function ruleOn(visit: Visit): Ruling {
  if (visit.user === "nobody") return rulingForVisitor(visit) ?? { kind: "open", remindsOfContactCode: false };
  if (visit.user === "patient" && visit.owesLoginCode) {
    // Any other demand would lead away from the code page, and the code would lead straight back to it. Only a contact
    // can be put right before: a code that is sent to a wrong one never arrives.
    const mayConfirmContact = visit.contactCode !== "none" && visit.route === "login/vcode";
    if (visit.route === "login/otp" || mayConfirmContact) return { kind: "settled" };
    return detour("login", visit.contactCode === "demanded" ? "vcode" : "otp");
  }
  const forBackOffice = visit.user === "back-office" ? rulingForBackOffice(visit) : undefined;
  return forBackOffice ?? rulingForPassword(visit) ?? rulingForContact(visit);
}
