/*
 * Answers questions about the signed-in user from the user record in the application state and
 * from the instance's config. Nothing is cached here: the record is looked up again on each call,
 * so answers follow changes of the state. Several functions call others through the KIV object,
 * not directly, so the members must be merged into that object before those are called, and
 * replacing one there also changes the functions built on it.
 */
import { empty, encodePathSegment, realEmpty, toInteger } from "../utilities/index.ts";
import { constants } from "./constants.ts";
import type { Kiv, User, UserFields } from "./kiv.ts";
import type { Id, ResponseEnvelope } from "./platform-data.ts";

/**
 * Functions about the signed-in user and that user's rights. Most of them return false, null or undefined if no user is
 * signed in.
 */
export interface UserAccessorMembers {
  getLoggedUser(): User;
  isLoggedIn(): boolean;
  getSessionid(): string | undefined;
  getLoggedUserData(): UserFields | undefined;
  getLoggedUserDataField<Name extends keyof UserFields>(name: Name): UserFields[Name] | undefined;
  updateLoggedUserData(fields: Partial<UserFields>): void;
  updateLoggedUserDataField(fields: Partial<UserFields>): void;
  updateLoggedUserDataParents(userid: Id, familyMember?: UserFields): boolean;
  getPrivacyHistoryPrivacyModified(): number | string | null;
  setPrivacyHistoryPrivacyModified(time: number | string): void;
  getLoggedUserId(): Id | undefined;
  getLoggedUserPosition(): string | undefined;
  getLoggedUserProfile(): number | string | undefined;
  isFromKEZ111(): boolean;
  isFromAuthModePayment(): boolean;
  isAuthModeEnabled(): boolean;
  isResourceLoggedIn(): boolean;
  isBaseResourceLoggedIn(): boolean;
  isAdvancedResourceLoggedIn(): boolean;
  isOperatorNotResourceLoggedIn(): boolean;
  isOneTimeUser(): boolean;
  isSSOUser(): boolean;
  isSamlUser(): boolean;
  isOrvessaUser(): boolean;
  isSpidUser(): boolean;
  isOperatorOrAdvancedResource(): boolean;
  /** Any back-office user, not only administrators. */
  isAdminLoggedIn(): boolean;
  isViewerLoggedIn(): boolean;
  isUserTrusted(): boolean;
  isLoggedUserValidated(): boolean;
  sendVcode(userid: Id): Promise<ResponseEnvelope<{ receiver?: string }> | undefined>;
  getDbName(): string;
  getDBNameById(id: Id): string;
  /** Returns the user's language if the app should switch to it. */
  checkUserLanguage(): string | undefined;
  isDownloadPageActivated(): boolean;
}

/**
 * Compared by strict equality in `isAdminLoggedIn`, so a profile that arrives as a string must
 * become an integer first.
 */
const BACK_OFFICE_PROFILES: number[] = [constants.ADMIN, constants.SUPER_ADMIN, constants.VIEWER, constants.OPERATOR];

/**
 * `Number(null)` is 0, which would turn a missing value into a real score. Comparing with NaN is
 * false, so a missing value on either side never passes: 5 >= NaN is false, while 5 >= 0 would be
 * true.
 */
const toNumberOrNaN = (value: unknown) => (realEmpty(value) ? Number.NaN : Number(value));

export function createUserAccessorMembers(KIV: Kiv): UserAccessorMembers {
  // Undefined until the start has created the user's record. The first requests are sent before.
  const user = (): User | undefined => KIV.state?.loggedUser;
  // Does not check that someone is signed in. Callers that depend on this must check it
  // themselves, as `getSessionid` does.
  const field = <Name extends keyof UserFields>(name: Name): UserFields[Name] | undefined => user()?.get(name);

  return {
    // Has no fallback, unlike the functions below: it throws while `KIV.state` is undefined, so
    // call it only after the start has created the state.
    getLoggedUser: () => KIV.state.loggedUser,
    isLoggedIn: () => user()?.isLoggedIn() ?? false,
    getSessionid: () => (KIV.isLoggedIn() ? field("sessionid") : undefined),
    getLoggedUserData: () => (KIV.isLoggedIn() ? user()?.getLoggedUserData() : undefined),
    getLoggedUserDataField: field,
    // Without a record the new values are dropped silently.
    updateLoggedUserData: (fields) => void user()?.set(fields),
    updateLoggedUserDataField: (fields) => void user()?.set(fields),
    updateLoggedUserDataParents: (userid, familyMember) =>
      user()?.updateLoggedUserDataParents(userid, familyMember) ?? false,
    getPrivacyHistoryPrivacyModified: () => user()?.getPrivacyHistoryPrivacyModified() ?? null,
    setPrivacyHistoryPrivacyModified: (time) => void user()?.setPrivacyHistoryPrivacyModified(time),
    // Uses `||`, so that false, 0 and an empty text also become undefined and callers have one
    // case to check.
    getLoggedUserId: () => user()?.getLoggedUserId() || undefined,
    getLoggedUserPosition: () => user()?.getLoggedUserPosition() || undefined,
    getLoggedUserProfile: () => {
      const profile = user()?.getLoggedUserProfile();
      // Only false means "no profile" here. A profile of 0 is kept, which `||` would lose.
      return profile === false ? undefined : profile;
    },
    isFromKEZ111: () => user()?.isFromKEZ111() ?? false,
    isFromAuthModePayment: () => user()?.isFromAuthModePayment() ?? false,
    isAuthModeEnabled: () => user()?.isAuthModeEnabled() ?? false,
    isResourceLoggedIn: () => user()?.isResourceLoggedIn() ?? false,
    isBaseResourceLoggedIn: () => user()?.isBaseResourceLoggedIn() ?? false,
    isAdvancedResourceLoggedIn: () => user()?.isAdvancedResourceLoggedIn() ?? false,
    isOperatorNotResourceLoggedIn: () => user()?.isOperatorNotResourceLoggedIn() ?? false,
    isOneTimeUser: () => user()?.isOneTimeUser() ?? false,
    isSSOUser: () => user()?.isSSOUser() ?? false,
    isSamlUser: () => user()?.isSamlUser() ?? false,
    isOrvessaUser: () => user()?.isOrvessaUser() ?? false,
    isSpidUser: () => user()?.isSpidUser() ?? false,
    isOperatorOrAdvancedResource: () => KIV.isOperatorNotResourceLoggedIn() || KIV.isAdvancedResourceLoggedIn(),
    isAdminLoggedIn: () => BACK_OFFICE_PROFILES.includes(toInteger(KIV.getLoggedUserProfile())),
    isViewerLoggedIn: () => toInteger(KIV.getLoggedUserProfile()) === constants.VIEWER,
    // One-time users pass whatever their score is. For others, a score equal to the threshold is
    // enough.
    isUserTrusted: () =>
      KIV.isOneTimeUser() ||
      toNumberOrNaN(field("trustability")) >= toNumberOrNaN(KIV.config.getInstanceConfig("trustabilityMinThreshold")),
    isLoggedUserValidated: () => KIV.isSamlUser() || !empty(field("validated")),
    sendVcode: (userid) =>
      KIV.ajaxRest({
        searchPath: `users/${encodePathSegment(userid)}/_vcode`,
        ajax: { options: { method: "PUT" } },
        loading: { enabled: true },
        bypassCheckResponse: true,
      }),
    getDbName: () => KIV.config.get("dbName") ?? "",
    // In a portal instance, the id "42@north" gives "north". The ids "42" and "42@" have no name
    // after the sign and fall back to the current database, as does every id in other instances.
    getDBNameById: (id) => (KIV.config.isPortalInstance() && String(id).split("@")[1]) || KIV.getDbName(),
    // Only reports the language and leaves the switch to the caller. With "it" as the app's
    // language, a user with "de" gets "de", and a user with "it" gets undefined.
    checkUserLanguage() {
      const language = field("language");
      const canSwitchLanguage = !KIV.config.isSettingOn("disableKivLanguageChoice", true);
      const hasOtherLanguage = KIV.isLoggedIn() && !empty(language) && language !== KIV.config.get("lang");
      return canSwitchLanguage && hasOtherLanguage ? String(language) : undefined;
    },
    // True only while the user's record has no `device_uuid`, in addition to the setting.
    isDownloadPageActivated: () =>
      KIV.isLoggedIn() && KIV.config.isSettingOn("enableAppDownloadBanner") && empty(field("device_uuid")),
  };
}
