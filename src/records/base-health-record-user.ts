import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id } from "../core/platform-data.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { User } from "./user.ts";
import { getSecondSurname, type UserFields } from "./user-fields.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The user opens the health record with a one-time code instead of the password. */
    dossierOTPVerification: Flag;
    /** Accepting the terms is enough to activate a health record. */
    enableLightDossierActivation: Flag;
  }
}

const SYNC_MAX_AGE_S = 3600;
const PASSWORD_CONFIRMATION_MAX_AGE_S = 3600;
const CODE_CONFIRMATION_MAX_AGE_S = 1800;

/** Data of the user or a family member, for the pages of the health record. */
export interface DossierUserInfo
  extends Pick<
    UserFields,
    "dossier_privacy" | "dossier_strong_auth" | "fname" | "social_name" | "lname" | "gender" | "dossier_syncd"
  > {
  id: Id | undefined;
  lname2: string;
}

export const isRecentSync = (syncTimestamp: unknown) =>
  !empty(syncTimestamp) && Number(syncTimestamp) >= Math.floor(getTimestamp()) - SYNC_MAX_AGE_S;

/**
 * Whether the clinic's own system has sent the documents within the last hour. Always true for clinics without such a
 * connection.
 */
export const isDossierSyncFresh = (KIV: Kiv, syncTimestamp: unknown): boolean =>
  !KIV.config.isDossierIntegrated(KIV) || isRecentSync(syncTimestamp);

/** Adds methods that check access to the health records of the user and of family members. */
export class BaseHealthRecordUser extends User {
  protected isOwnId(id?: Id | null): boolean {
    return empty(id) || String(id) === String(this.id);
  }

  private findFamilyMember(id?: Id | null): UserFields | undefined {
    return this.get("parents_info")?.[String(id)];
  }

  /**
   * Returns the user's data if `id` is empty or the user's own, or else the data of the family member with this id.
   * Returns undefined for any other id.
   */
  protected findDossierPerson(id?: Id | null): UserFields | undefined {
    return this.isOwnId(id) ? this.attributes : this.findFamilyMember(id);
  }

  private isPersonFieldSet(name: keyof UserFields, id?: Id | null): boolean {
    return !empty((this.findDossierPerson(id) ?? this.attributes)[name]);
  }

  /** Returns `parents_info` with the changed data of one family member. */
  protected getChangedFamilyMembers(id: Id, fields: UserFields): { parents_info: Record<string, UserFields> } {
    const parents_info = { ...this.get("parents_info") };
    if (parents_info[id]) parents_info[id] = { ...parents_info[id], ...fields };
    return { parents_info };
  }

  isDossierPrivacyValid(id?: Id | null): boolean {
    return this.isPersonFieldSet("dossier_privacy", id);
  }
  _isDossierPrivacyValid(id?: Id | null): boolean {
    return this.isDossierPrivacyValid(id);
  }

  isDossierTwoFactorValid(id?: Id | null): boolean {
    return this.isPersonFieldSet("dossier_strong_auth", id);
  }
  _isDossierTwoFactorValid(id?: Id | null): boolean {
    return this.isDossierTwoFactorValid(id);
  }

  isResultsPrivacyDenied(id?: Id | null): boolean {
    return this.isPersonFieldSet("results_privacy_denied", id);
  }

  private isConfirmedWithin(key: "dossierSubSession" | "dossierOTPVerification", maxAge: number): boolean {
    const confirmedAt = this.app.permanentLocalStorage.get(key);
    return !empty(confirmedAt) && Number(confirmedAt) + maxAge > getTimestamp();
  }

  /**
   * Whether the password was confirmed within the last hour. Always true outside the phone app, because only the phone
   * app asks for the password again.
   */
  isDossierSubSessionValid(): boolean {
    return (
      !this.app.config.isMobileApp() || this.isConfirmedWithin("dossierSubSession", PASSWORD_CONFIRMATION_MAX_AGE_S)
    );
  }

  isDossierOTPVerifcationValid(): boolean {
    return this.isConfirmedWithin("dossierOTPVerification", CODE_CONFIRMATION_MAX_AGE_S);
  }

  isDossierAuthValid(id?: Id | null): boolean {
    if (!this.isDossierPrivacyValid(id) || !this.isDossierTwoFactorValid(id)) return false;
    return this.app.config.isSettingOn("dossierOTPVerification")
      ? this.isDossierOTPVerifcationValid()
      : this.isDossierSubSessionValid();
  }

  isDossierActive(id?: Id | null): boolean {
    const person = this.findDossierPerson(id);
    return person !== undefined && empty(person.results_privacy_denied);
  }
  _isDossierActive(id?: Id | null): boolean {
    return this.isDossierActive(id);
  }

  private isHealthRecordActivated(id?: Id | null): boolean {
    return this.isDossierPrivacyValid(id) && this.isDossierTwoFactorValid(id) && this.isDossierActive(id);
  }

  isDossierEnabled(): boolean {
    return [undefined, ...Object.keys(this.get("parents_info") ?? {})].some((id) => this.isHealthRecordActivated(id));
  }

  /**
   * Returns the id of the person whose health record opens first. This is the user, unless only family members have an
   * activated record and the clinic shows the records of family members.
   */
  getFirstRecordOwnerId(): Id | undefined {
    const opensOwnRecord = this.isHealthRecordActivated() || !this.app.config.isDossierDropdownEnabled(this.app);
    return (
      (opensOwnRecord ? undefined : this.getParentsIds().find((id) => this.isHealthRecordActivated(id))) ?? this.id
    );
  }

  isDossierSynced(id?: Id | null): boolean {
    return isDossierSyncFresh(this.app, this.findDossierPerson(id)?.dossier_syncd);
  }

  getDossierSynced(id?: Id | null): UserFields["dossier_syncd"] {
    return this.app.config.isDossierIntegrated(this.app) ? this.findDossierPerson(id)?.dossier_syncd : getTimestamp();
  }

  isReservationsSynced(): boolean {
    return getTimestamp() - Number(this.get("reservations_syncd") ?? Number.NaN) < SYNC_MAX_AGE_S;
  }

  _getDossierUserInfo(id?: Id | null): DossierUserInfo | null {
    const person = this.findDossierPerson(id);
    if (!person) return null;
    const { dossier_privacy, dossier_strong_auth, fname, social_name, lname, gender, dossier_syncd } = person;
    return {
      id: this.isOwnId(id) ? this.id : (id ?? undefined),
      dossier_privacy,
      dossier_strong_auth,
      fname,
      social_name,
      lname,
      lname2: getSecondSurname(person),
      gender,
      dossier_syncd,
    };
  }

  /** Returns the user first, followed by the family members whose data is loaded. */
  _getDossierUsers(): DossierUserInfo[] {
    return [undefined, ...this.getParentsIds()].flatMap((id) => this._getDossierUserInfo(id) ?? []);
  }
}
