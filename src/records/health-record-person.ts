import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { User } from "./user.ts";
import { secondSurname, type UserFields } from "./user-fields.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The health record is protected by a one-time code instead of the password. */
    dossierOTPVerification: Flag;
    /** Accepting the terms activates a relative's health record in one step. */
    enableLightDossierActivation: Flag;
  }
}

const SYNC_LIFETIME = 3600;
const SUB_SESSION_LIFETIME = 3600;
const CODE_LIFETIME = 1800;

/** What the health record shows about the user or a relative. */
export interface DossierUserInfo
  extends Pick<
    UserFields,
    "dossier_privacy" | "dossier_strong_auth" | "fname" | "social_name" | "lname" | "gender" | "dossier_syncd"
  > {
  id: Id | undefined;
  lname2: string;
}

export const isRecentSync = (seconds: unknown) =>
  !empty(seconds) && Number(seconds) >= Math.floor(getTimestamp()) - SYNC_LIFETIME;

/** Whether documents are as new as the clinic's own system has them. */
export const isDossierSyncFresh = (KIV: Kiv, seconds: unknown): boolean =>
  !KIV.config.isDossierIntegrated(KIV) || isRecentSync(seconds);

/** A person who may have a health record, and may look after those of relatives. */
export class HealthRecordPerson extends User {
  protected isOwnId(id?: Id | null): boolean {
    return empty(id) || String(id) === String(this.id);
  }

  private relative(id?: Id | null): UserFields | undefined {
    return this.get("parents_info")?.[String(id)];
  }

  /** The user's own data, or a relative's; nothing for anybody else. */
  protected dossierPerson(id?: Id | null): UserFields | undefined {
    return this.isOwnId(id) ? this.attributes : this.relative(id);
  }

  private isPersonFieldSet(name: keyof UserFields, id?: Id | null): boolean {
    return !empty((this.dossierPerson(id) ?? this.attributes)[name]);
  }

  /** `parents_info` with changed data of one relative. */
  protected withRelative(id: Id, fields: UserFields): { parents_info: Record<string, UserFields> } {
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

  private isWithin(key: "dossierSubSession" | "dossierOTPVerification", lifetime: number): boolean {
    const since = this.app.permanentLocalStorage.get(key);
    return !empty(since) && Number(since) + lifetime > getTimestamp();
  }

  /** Only the phone app asks for the password again. */
  isDossierSubSessionValid(): boolean {
    return !this.app.config.isMobileApp() || this.isWithin("dossierSubSession", SUB_SESSION_LIFETIME);
  }

  isDossierOTPVerifcationValid(): boolean {
    return this.isWithin("dossierOTPVerification", CODE_LIFETIME);
  }

  isDossierAuthValid(id?: Id | null): boolean {
    if (!this.isDossierPrivacyValid(id) || !this.isDossierTwoFactorValid(id)) return false;
    return this.app.config.isSettingOn("dossierOTPVerification")
      ? this.isDossierOTPVerifcationValid()
      : this.isDossierSubSessionValid();
  }

  isDossierActive(id?: Id | null): boolean {
    const person = this.dossierPerson(id);
    return person !== undefined && empty(person.results_privacy_denied);
  }
  _isDossierActive(id?: Id | null): boolean {
    return this.isDossierActive(id);
  }

  private isActivated(id?: Id | null): boolean {
    return this.isDossierPrivacyValid(id) && this.isDossierTwoFactorValid(id) && this.isDossierActive(id);
  }

  isDossierEnabled(): boolean {
    return [undefined, ...Object.keys(this.get("parents_info") ?? {})].some((id) => this.isActivated(id));
  }

  /** Where "Health record" leads: to the own one, or to a relative's where only theirs has been activated. */
  firstRecord(): Id | undefined {
    const isOwn = this.isActivated() || !this.app.config.isDossierDropdownEnabled(this.app);
    return (isOwn ? undefined : this.getParentsIds().find((id) => this.isActivated(id))) ?? this.id;
  }

  isDossierSynced(id?: Id | null): boolean {
    return isDossierSyncFresh(this.app, this.dossierPerson(id)?.dossier_syncd);
  }

  getDossierSynced(id?: Id | null): UserFields["dossier_syncd"] {
    return this.app.config.isDossierIntegrated(this.app) ? this.dossierPerson(id)?.dossier_syncd : getTimestamp();
  }

  isReservationsSynced(): boolean {
    return getTimestamp() - Number(this.get("reservations_syncd") ?? Number.NaN) < SYNC_LIFETIME;
  }

  _getDossierUserInfo(id?: Id | null): DossierUserInfo | null {
    const person = this.dossierPerson(id);
    if (!person) return null;
    const { dossier_privacy, dossier_strong_auth, fname, social_name, lname, gender, dossier_syncd } = person;
    return {
      id: this.isOwnId(id) ? this.id : (id ?? undefined),
      dossier_privacy,
      dossier_strong_auth,
      fname,
      social_name,
      lname,
      lname2: secondSurname(person),
      gender,
      dossier_syncd,
    };
  }

  /** The user first, then the relatives whose data is known. */
  _getDossierUsers(): DossierUserInfo[] {
    return [undefined, ...this.getParentsIds()].flatMap((id) => this._getDossierUserInfo(id) ?? []);
  }
}
