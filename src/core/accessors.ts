import type { User, UserFields } from "../records/user.ts";
import type { Id, ResponseEnvelope } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";

/** Who is signed in, and what that person may do. Without a signed-in user every answer is false or empty. */
export interface AccessorMembers {
  getLoggedUser(): User;
  isLoggedIn(): boolean;
  getSessionid(): string | undefined;
  getLoggedUserData(): UserFields | undefined;
  getLoggedUserDataField<Name extends keyof UserFields>(name: Name): UserFields[Name] | undefined;
  updateLoggedUserData(fields: Partial<UserFields>): void;
  updateLoggedUserDataField(fields: Partial<UserFields>): void;
  updateLoggedUserDataParents(userid: Id, relative?: UserFields): boolean;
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
  sendVcode(userid: Id): Promise<ResponseEnvelope | undefined>;
  getDbName(): string;
  getDBNameById(id: Id): string;
  /** The user's own language when the app should switch to it. */
  checkUserLanguage(): string | undefined;
  isDownloadPageActivated(): boolean;
}

export declare function accessorMembers(KIV: Kiv): AccessorMembers;
