import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { t } from "../../phrases/translator.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { nameWindow, pageName } from "../../shell/window-name.ts";
import { goBackToAnchorPageWithUserID } from "./anchor-page.ts";
import { formatCommunicationData } from "./communication.ts";
import { profileGuard } from "./guard.ts";
import { goBackToProfile } from "./parts.ts";
import { openScreen, type Screen } from "./screen.ts";

export interface ProfileApp extends SubApp {
  title: string;
  /** For the screen that is open; emptied with each start and stop. */
  store?: unknown;
  formatCommunicationData(data: Record<string, unknown>): void;
  goBackToAnchorPageWithUserID(userid: Id | undefined, alert?: AlertOptions | null): void;
}

interface RelativesOptions {
  showForm?: boolean;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "profile:new": [];
    "profile:edit": [];
    "profile:family:new": [options?: RelativesOptions];
    "profile:family:list": [options?: RelativesOptions];
    "profile:family:edit": [userid: Id];
    "profile:payment_method": [];
    "profile:advanced_options": [];
    "profile:ot_registration": [];
  }
}

export function register(KIV: Kiv): void {
  const dropStore = () => {
    app.store = undefined;
  };
  const app: ProfileApp = {
    name: "ProfileApp",
    page: "profile",
    title: t("Change My Profile Information/Password"),
    onStart: dropStore,
    onStop: dropStore,
    formatCommunicationData: (data) => formatCommunicationData(KIV, data),
    goBackToAnchorPageWithUserID: (userid, alert) => goBackToAnchorPageWithUserID(KIV, userid, alert),
  };
  KIV.registerSubApp(app);

  const run = <Parameters>(load: () => Promise<Screen<Parameters>>, parameters: Parameters, name?: string) => {
    const openNamed = () => {
      nameWindow(KIV, name ?? pageName(KIV, app.page));
      return openScreen(KIV, load, parameters);
    };
    KIV.executeAction(app.name, openNamed, [], () => profileGuard(KIV));
  };

  const registration = async () => (await import("./registration/index.tsx")).newProfile;
  const relatives = async () => (await import("./relatives/index.tsx")).newFamily;
  const relative = async () => (await import("./relatives/index.tsx")).editFamily;
  const invitationScreen = async () => (await import("./invitation/index.ts")).invitation;
  const expired = async () => (await import("./expired/index.ts")).index;

  const newProfile = () => run(registration, {}, t("Kiv New Registration Fill Form"));
  const editProfile = () => run(async () => (await import("./editing/index.tsx")).editProfile, undefined);
  const editPart = (part: "details" | "password", name: string) => () =>
    run(async () => (await import("./editing/index.tsx")).editPart, part, t(name));
  const newFamily = (options: RelativesOptions = {}) =>
    run(relatives, options, options.showForm ? t("Kiv New Relative") : t("Family List"));
  const familyForm = (options?: RelativesOptions) => newFamily({ ...options, showForm: true });
  const familyList = (options?: RelativesOptions) => newFamily({ ...options, showForm: false });
  const editFamily = (id: Id | null) => run(relative, { id: String(id ?? "") }, t("Family List"));
  const newProfileByAdmin = () =>
    run(async () => (await import("./admin/index.tsx")).newProfile, undefined, t("Kiv New Patient"));
  const editProfileByAdmin = (id: string | null) =>
    run(async () => (await import("./admin/index.tsx")).editProfile, { id: id ?? "" }, t("Kiv Patient Details"));
  const showExpired = () => run(expired, {});
  const showExpiredWithOtp = () => run(expired, { enableOtpForExpiredPassword: true });
  const showPaymentMethod = () => run(async () => (await import("./stored-card/index.ts")).paymentMethod, undefined);
  const showAdvancedOptions = () =>
    run(
      async () => (await import("./advanced-options/index.tsx")).advancedOptions,
      undefined,
      t("Kiv Profile Privacy"),
    );
  const showOTRegistration = () => run(registration, { showOTRegistration: true }, t("One Time Registration Title"));
  const invitation = () => run(invitationScreen, undefined);
  const renewPassword = (id: string | null) =>
    run(async () => (await import("./renew-password/index.ts")).index, { id: id ?? "" });
  const completeProfile = (id: string | null) =>
    run(async () => (await import("./completion/index.tsx")).complete, { id: id ?? undefined });
  const addPhone = () => run(async () => (await import("./phone/index.tsx")).addPhone, undefined);
  const updatePrivacy = () => run(async () => (await import("./privacy-update/index.ts")).index, undefined);
  const spid = (tokenid: string | null) =>
    run(registration, { tokenid: tokenid ?? "", fromSpid: true }, t("Kiv New Registration Fill Form"));

  KIV.addInitializer(() =>
    addRoutes({
      profile: newProfile,
      "profile/register": newProfile,
      "profile/profile": editProfile,
      "profile/edit": editProfile,
      "profile/details": editPart("details", "Kiv Profile My Details"),
      "profile/password": editPart("password", "Kiv Profile Change Password"),
      "profile/family": () => newFamily(),
      "profile/family/new": () => familyForm(),
      "profile/family/list": () => familyList(),
      "profile/family/:id": (id) => editFamily(id ?? null),
      "profile/admin/profile/new": newProfileByAdmin,
      "profile/admin/profile/:id": (id) => editProfileByAdmin(id ?? null),
      "profile/expired": showExpired,
      "profile/expired/otp": showExpiredWithOtp,
      "profile/payment_method": showPaymentMethod,
      "profile/advanced_options": showAdvancedOptions,
      "profile/ot_registration": showOTRegistration,
      "profile/invitation": invitation,
      "profile/invitation/search-fallback/query(/:encoded_querystring)": invitation,
      "profile/renew-password/:id": (id) => renewPassword(id ?? null),
      "profile/complete(/:id)": (id) => completeProfile(id ?? null),
      "profile/admin/phone": addPhone,
      "profile/update_privacy": updatePrivacy,
      "profile/spid(/:tokenid)": (tokenid) => spid(tokenid ?? null),
    }),
  );

  const show =
    <Arguments extends unknown[]>(route: string, action: (...given: Arguments) => void) =>
    (...given: Arguments) => {
      // What was said of an earlier try is over.
      KIV.execute("KIV:clearAlert");
      KIV.navigate(route, {});
      action(...given);
    };
  KIV.on("profile:new", show("profile/register", newProfile));
  const openProfile = show("profile/edit", editProfile);
  KIV.on("profile:edit", () => {
    if (goBackToProfile(KIV)) return;
    if (KIV.canNavigateToPage("profile", "profile/edit")) openProfile();
    // Where the clinic hides the profile, its parts that are open lead back to whatever wanted them.
    else KIV.goToAnchorPage(null, KIV.getFirstActivePage().page);
  });
  KIV.on("profile:family:new", show("profile/family/new", familyForm));
  KIV.on("profile:family:list", show("profile/family/list", familyList));
  KIV.on("profile:family:edit", (id) => show(`profile/family/${encodeURIComponent(id)}`, editFamily)(id));
  KIV.on("profile:payment_method", show("profile/payment_method", showPaymentMethod));
  KIV.on("profile:advanced_options", show("profile/advanced_options", showAdvancedOptions));
  KIV.on("profile:ot_registration", show("profile/ot_registration", showOTRegistration));
}
