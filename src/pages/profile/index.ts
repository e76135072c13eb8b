/*
 * Registers the profile sub-app and connects its routes and events to its screens. A route runs an
 * action directly, while most events first clear the alert and change the address, then run the
 * same action. Each action goes through one shared runner, which hands over the guard, sets the
 * document title and opens a screen whose module is imported on demand. The sub-app object also
 * carries a slot for screen state, which is emptied whenever the sub-app starts or stops.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { getPageTitle, setDocumentTitle } from "../../shell/document-title.ts";
import { t } from "../../translations/translator.ts";
import { formatCommunicationData } from "./communication-channels.ts";
import { type CreateScreen, openScreen } from "./open-screen.ts";
import { guardProfile } from "./profile-guard.ts";
import { goBackToProfile } from "./profile-navigation.ts";
import { goBackToAnchorPageWithUserID } from "./return-page.ts";

export interface ProfileApp extends SubApp {
  title: string;
  /** A slot in which a screen can keep its state. Emptied when the sub-app starts or stops. */
  store?: unknown;
  formatCommunicationData(data: Record<string, unknown>): void;
  goBackToAnchorPageWithUserID(userid: Id | undefined, alert?: AlertOptions | null): void;
}

/**
 * With `showForm` set, the relatives screen gets the title for a new relative. If it is false or
 * missing, it gets the title of the list.
 */
interface FamilyOptions {
  showForm?: boolean;
}

/**
 * Merges the profile events into the shared event map, so that their names and arguments are
 * type-checked. Each tuple lists the arguments that the handlers in `register` receive.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "profile:new": [];
    "profile:edit": [];
    "profile:family:new": [options?: FamilyOptions];
    "profile:family:list": [options?: FamilyOptions];
    "profile:family:edit": [userid: Id];
    "profile:payment_method": [];
    "profile:advanced_options": [];
    "profile:ot_registration": [];
  }
}

export function register(KIV: Kiv): void {
  // Refers to `app` before its declaration. This works because the function runs only when the
  // sub-app starts or stops, after `app` has been assigned.
  const clearStore = () => {
    app.store = undefined;
  };
  const app: ProfileApp = {
    name: "ProfileApp",
    page: "profile",
    title: t("Change My Profile Information/Password"),
    onStart: clearStore,
    onStop: clearStore,
    // Binds `KIV`, so that callers of the sub-app object pass only their own arguments.
    formatCommunicationData: (data) => formatCommunicationData(KIV, data),
    goBackToAnchorPageWithUserID: (userid, alert) => goBackToAnchorPageWithUserID(KIV, userid, alert),
  };
  KIV.registerSubApp(app);

  // Common path of all screens. The type parameter ties the loader to its parameters, so a screen
  // cannot be started with those of another one. Without `name`, the title is that of the page.
  const runScreen = <Parameters>(
    load: () => Promise<CreateScreen<Parameters>>,
    parameters: Parameters,
    name?: string,
  ) => {
    const openWithTitle = () => {
      setDocumentTitle(KIV, name ?? getPageTitle(KIV, app.page));
      return openScreen(KIV, load, parameters);
    };
    // Passes the guard as a function next to the action instead of calling it here. Title and
    // screen are both set inside the action, so neither changes until `executeAction` runs it.
    KIV.executeAction(app.name, openWithTitle, [], () => guardProfile(KIV));
  };

  // The import runs when a screen is opened, not at registration. Later calls reuse the module
  // that is already loaded. Plain, one-time and SPID registration share this loader and differ
  // only in parameters and title.
  const loadRegistration = async () => (await import("./registration/index.tsx")).newProfile;
  const loadFamily = async () => (await import("./relatives/index.tsx")).newFamily;
  const loadFamilyMember = async () => (await import("./relatives/index.tsx")).editFamily;
  const loadInvitation = async () => (await import("./invitation/index.ts")).invitation;
  const loadExpired = async () => (await import("./expired/index.ts")).index;

  const newProfile = () => runScreen(loadRegistration, {}, t("Kiv New Registration Fill Form"));
  const editProfile = () => runScreen(async () => (await import("./editing/index.tsx")).editProfile, undefined);
  // Returns an action instead of running it. `t(name)` is therefore evaluated each time the part
  // is opened, not when the routes are built.
  const createPartAction = (part: "details" | "password", name: string) => () =>
    runScreen(async () => (await import("./editing/index.tsx")).editProfilePart, part, t(name));
  const newFamily = (options: FamilyOptions = {}) =>
    runScreen(loadFamily, options, options.showForm ? t("Kiv New Relative") : t("Family List"));
  // `showForm` comes after the spread, so it overrides whatever the event's sender has passed.
  // Spreading undefined options is harmless.
  const familyForm = (options?: FamilyOptions) => newFamily({ ...options, showForm: true });
  const familyList = (options?: FamilyOptions) => newFamily({ ...options, showForm: false });
  // Turns a numeric id into text, so 42 becomes "42", and a missing id into an empty string.
  const editFamily = (id: Id | null) => runScreen(loadFamilyMember, { id: String(id ?? "") }, t("Family List"));
  const newProfileByAdmin = () =>
    runScreen(async () => (await import("./admin/index.tsx")).newProfile, undefined, t("Kiv New Patient"));
  const editProfileByAdmin = (id: string | null) =>
    runScreen(async () => (await import("./admin/index.tsx")).editProfile, { id: id ?? "" }, t("Kiv Patient Details"));
  const showExpired = () => runScreen(loadExpired, {});
  const showExpiredWithOtp = () => runScreen(loadExpired, { enableOtpForExpiredPassword: true });
  const showPaymentMethod = () =>
    runScreen(async () => (await import("./stored-card/index.ts")).paymentMethod, undefined);
  const showAdvancedOptions = () =>
    runScreen(
      async () => (await import("./advanced-options/index.tsx")).advancedOptions,
      undefined,
      t("Kiv Profile Privacy"),
    );
  const showOTRegistration = () =>
    runScreen(loadRegistration, { showOTRegistration: true }, t("One Time Registration Title"));
  const invitation = () => runScreen(loadInvitation, undefined);
  const renewPassword = (id: string | null) =>
    runScreen(async () => (await import("./renew-password/index.ts")).index, { id: id ?? "" });
  // Unlike the other actions with an id, this one passes undefined if the id is missing, because
  // the id is optional in its route.
  const completeProfile = (id: string | null) =>
    runScreen(async () => (await import("./completion/index.tsx")).complete, { id: id ?? undefined });
  const addPhone = () => runScreen(async () => (await import("./phone/index.tsx")).addPhone, undefined);
  const updatePrivacy = () => runScreen(async () => (await import("./privacy-update/index.ts")).index, undefined);
  const spid = (tokenid: string | null) =>
    runScreen(loadRegistration, { tokenid: tokenid ?? "", fromSpid: true }, t("Kiv New Registration Fill Form"));

  // Parameters missing from the address are normalized to null here, and each action then chooses
  // its own replacement. `profile/family` leaves `showForm` unset, whereas the routes ending in
  // `new` and `list` set it to true or false.
  KIV.addInitializer(() =>
    addRoutes({
      profile: newProfile,
      "profile/register": newProfile,
      "profile/profile": editProfile,
      "profile/edit": editProfile,
      "profile/details": createPartAction("details", "Kiv Profile My Details"),
      "profile/password": createPartAction("password", "Kiv Profile Change Password"),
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

  // Wraps an action for use as an event handler. The argument types are taken from the action, so
  // the handler accepts exactly what the action does.
  const createEventHandler =
    <Arguments extends unknown[]>(route: string, action: (...actionArguments: Arguments) => void) =>
    (...actionArguments: Arguments) => {
      // Closes the alert of a previous attempt.
      KIV.execute("KIV:clearAlert");
      // Changes the address without asking for a trigger, which is why the action is called
      // explicitly afterwards. The address comes first, so that guard and screen start after the
      // change.
      KIV.navigate(route, {});
      action(...actionArguments);
    };
  KIV.on("profile:new", createEventHandler("profile/register", newProfile));
  const openProfile = createEventHandler("profile/edit", editProfile);
  // Tries three ways in order: going back to the profile, opening it anew, or returning to the
  // anchor page. The first that applies ends the handler, so the page is never changed twice.
  KIV.on("profile:edit", () => {
    if (goBackToProfile(KIV)) return;
    if (KIV.canNavigateToPage("profile", "profile/edit")) openProfile();
    // If the user cannot open the profile itself, returns to the page that has opened this part.
    else KIV.goToAnchorPage(null, KIV.getFirstActivePage().page);
  });
  KIV.on("profile:family:new", createEventHandler("profile/family/new", familyForm));
  KIV.on("profile:family:list", createEventHandler("profile/family/list", familyList));
  // Builds the handler per event, because the route depends on the id. Only the address gets the
  // encoded id: for "a/b" it ends in "a%2Fb", while `editFamily` receives "a/b".
  KIV.on("profile:family:edit", (id) => createEventHandler(`profile/family/${encodeURIComponent(id)}`, editFamily)(id));
  KIV.on("profile:payment_method", createEventHandler("profile/payment_method", showPaymentMethod));
  KIV.on("profile:advanced_options", createEventHandler("profile/advanced_options", showAdvancedOptions));
  KIV.on("profile:ot_registration", createEventHandler("profile/ot_registration", showOTRegistration));
}
