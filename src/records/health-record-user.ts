import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import { getDefaultDossierAuth } from "../core/session/dossier-auth.ts";
import { parseStoredRecord } from "../core/storage/web-storage.ts";
import { t } from "../translations/translator.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { Pollinger } from "../utilities/poller.ts";
import { waitForever } from "../utilities/promises.ts";
import { BaseHealthRecordUser, isDossierSyncFresh, isRecentSync } from "./base-health-record-user.ts";
import { requireOkResponse } from "./response-result.ts";
import { User } from "./user.ts";
import type { UserFields } from "./user-fields.ts";
import {
  confirmDossierPrivacyRequest,
  confirmDossierStrongAuthRequest,
  sendDossierOtpRequest,
  updateDossierLastAccessRequest,
  verifyDossierOtpRequest,
} from "./user-requests.ts";

type UserResponse = ResponseEnvelope<UserFields>;

const SYNC_POLLING_INTERVAL_MS = 10_000;
const DOSSIER_SYNC_TIMEOUT_MS = 600_000;
const RESERVATIONS_SYNC_TIMEOUT_MS = 120_000;

/**
 * The steps with which a user opens the health record, and methods that wait for new data from the clinic's own system.
 * Methods with an underscore that confirm a password or a one-time code also save the time in `dossierAuth`.
 */
export class HealthRecordUser extends BaseHealthRecordUser {
  /**
   * Rejects if the response is not "OK". Never settles if the session has changed meanwhile, because the record may
   * then belong to another user.
   */
  private async requireOkInSession<Answer extends ResponseEnvelope>(request: Promise<Answer>): Promise<Answer> {
    const isSameSession = this.createSessionCheck();
    try {
      const response = await requireOkResponse(request);
      return isSameSession() ? response : waitForever();
    } catch (refusal) {
      return isSameSession() ? Promise.reject(refusal) : waitForever();
    }
  }

  private createSessionCheck(): () => boolean {
    const sessionId = this.get("sessionid");
    return () => this.get("sessionid") === sessionId;
  }

  private applyConfirmation(
    id: Id,
    fields: UserFields | undefined,
    familyMemberFieldNames: (keyof UserFields)[],
  ): void {
    if (!fields) return;
    const confirmedFields = Object.fromEntries(familyMemberFieldNames.map((name) => [name, fields[name]]));
    this.applyData(this.isOwnId(id) ? fields : this.getChangedFamilyMembers(id, confirmedFields));
  }

  private applyPrivacyConfirmation(id: Id, { return: fields }: UserResponse): void {
    const isActivatedInOneStep = this.app.config.isSettingOn("enableLightDossierActivation");
    this.applyConfirmation(
      id,
      fields,
      isActivatedInOneStep ? ["dossier_privacy", "dossier_strong_auth"] : ["dossier_privacy"],
    );
  }

  /**
   * Saves that the person has accepted the terms of the health record. Rejects if the platform refuses, so that the
   * health record stays closed.
   */
  async confirmDossierPrivacy(id: Id, requestContext?: RequestContext): Promise<UserResponse> {
    const response = await this.requireOkInSession(confirmDossierPrivacyRequest(this.app, id, requestContext));
    this.applyPrivacyConfirmation(id, response);
    return response;
  }

  async _confirmDossierPrivacy(id: Id, requestContext?: RequestContext): Promise<Id> {
    await this.confirmDossierPrivacy(id, requestContext);
    return id;
  }

  async confirmDossierTwoFactor(data: Record<string, unknown>, id: Id, loading = true): Promise<UserResponse> {
    const response = await this.requireOkInSession(
      this.app.ajaxRest<UserFields>({
        searchPath: `users/${encodePathSegment(id)}/_dossier_strong_auth`,
        ajax: { options: { method: "POST" }, data },
        bypassCheckResponse: true,
        handlesNoResponse: true,
        loading: { enabled: loading },
      }),
    );
    this.applyConfirmation(id, response.return, ["dossier_strong_auth"]);
    return response;
  }

  async _confirmDossierTwoFactor(
    id: Id,
    identificationField: unknown,
    episodeLegacyId: unknown,
    loading = true,
  ): Promise<Id> {
    const response = await this.requireOkInSession(
      confirmDossierStrongAuthRequest(this.app, id, identificationField, episodeLegacyId, loading),
    );
    this.applyConfirmation(id, response.return, ["dossier_strong_auth"]);
    return id;
  }

  /**
   * Updates the person's data after a code of the clinic's own system was confirmed, which counts as strong
   * authentication.
   */
  _setDossierTwoFactor(data: UserFields & { userid: Id }): void {
    const { userid, dossier_strong_auth } = data;
    this.applyData(
      this.isOwnId(userid)
        ? { ...data, legacy_otp_validated: true }
        : this.getChangedFamilyMembers(userid, { dossier_strong_auth, legacy_otp_validated: true }),
    );
  }

  sendOTPVerification(): Promise<ResponseEnvelope> {
    return this.requireOkInSession(
      this.app.ajaxRest({
        searchPath: `users/${encodePathSegment(this.id)}/_dossier_otp`,
        ajax: { options: { method: "GET" } },
        loading: { enabled: true },
      }),
    );
  }

  _sendOTPVerification(id: Id): Promise<ResponseEnvelope> {
    return this.requireOkInSession(sendDossierOtpRequest(this.app, id));
  }

  confirmOTPVerification(code: string): Promise<ResponseEnvelope> {
    return this.requireOkInSession(verifyDossierOtpRequest(this.app, this.id ?? "", code));
  }

  async _confirmOTPVerification(id: Id, code: string): Promise<Id> {
    await this.requireOkInSession(verifyDossierOtpRequest(this.app, id, code));
    this._renewDossierOTPExpiration();
    return id;
  }

  private saveConfirmationTime(name: "otp_expiration" | "subsession_expiration"): void {
    const store = this.app.permanentLocalStorage;
    const stored = parseStoredRecord(store.get("dossierAuth") ?? null) ?? getDefaultDossierAuth(this.app);
    store.set("dossierAuth", JSON.stringify({ ...stored, [name]: Math.floor(getTimestamp()) }));
  }
  _renewDossierOTPExpiration(): void {
    this.saveConfirmationTime("otp_expiration");
  }
  _renewDossierSubSessionExpiration(): void {
    this.saveConfirmationTime("subsession_expiration");
  }

  /**
   * Compares the password with the stored one. If none is stored, the user has to sign in again and then returns to
   * this page.
   */
  private async isStoredPassword(password: string): Promise<boolean> {
    const { app } = this;
    try {
      return await app.LM.checkPasswordStored(password);
    } catch {
      const anchor = { page: app.getCurrentPage() ?? "", route: app.getCurrentRoute() };
      // Signs out first, because signed-in users cannot open the sign-in page.
      await app.LM.doLogout(true, null, true);
      app.changePage("login", null, { anchor, alert: { type: "info", msg: t("Dossier Needs Password Sign In") } });
      return waitForever();
    }
  }

  async confirmSubSessionPassword({ password }: { password: string }): Promise<true> {
    return (await this.isStoredPassword(password)) || Promise.reject(false);
  }

  async _confirmSubSessionPassword({ password }: { password: string }): Promise<true> {
    if (!(await this.isStoredPassword(password))) return Promise.reject({ msg: t("Passwords do not match.") });
    return this._confirmSubSessionBiometrics();
  }

  /**
   * Saves the time at which the user was recognised. Call this after the device has recognised the user by fingerprint
   * or face.
   */
  async _confirmSubSessionBiometrics(): Promise<true> {
    this._renewDossierSubSessionExpiration();
    return true;
  }

  private pollUserUntil(isDone: (response: UserResponse) => boolean, maxExecutionTime: number): Promise<UserResponse> {
    const isSameSession = this.createSessionCheck();
    return Pollinger({
      pollingFunction: async () => {
        const response = await this.searchUserRest({ loading: { enabled: false }, background: true });
        return isSameSession() ? response : waitForever();
      },
      stopFunction: isDone,
      timeout: SYNC_POLLING_INTERVAL_MS,
      maxExecutionTime,
      stopOnWindowsChange: true,
    }).run();
  }

  /** Returns when the clinic's system has last sent the documents of the user or a family member. */
  private getSyncTime({ return: user }: UserResponse, id?: Id | null): UserFields["dossier_syncd"] {
    return this.isOwnId(id) ? user?.dossier_syncd : user?.parents_info?.[String(id)]?.dossier_syncd;
  }

  /**
   * Waits until the clinic's own system has sent the documents. Like the other polling methods, rejects with the type
   * "maxExecutionTime" if this takes too long.
   */
  notifyOnDossierSynced(id?: Id | null): Promise<UserResponse> {
    return this.pollUserUntil((response) => isRecentSync(this.getSyncTime(response, id)), DOSSIER_SYNC_TIMEOUT_MS);
  }

  _confirmDossierSyncronization(id?: Id | null): Promise<UserResponse> {
    return this.pollUserUntil((response) => {
      const dossier_syncd = this.getSyncTime(response, id);
      if (this.isOwnId(id)) this.applyData(response.return ?? {});
      else if (id && !empty(dossier_syncd)) this.set(this.getChangedFamilyMembers(id, { dossier_syncd }));
      return isDossierSyncFresh(this.app, dossier_syncd);
    }, DOSSIER_SYNC_TIMEOUT_MS);
  }

  notifyOnReservationsSynced(): Promise<UserResponse> {
    return this.pollUserUntil(({ return: user }) => {
      if (user) this.set({ reservations_syncd: user.reservations_syncd });
      return this.isReservationsSynced();
    }, RESERVATIONS_SYNC_TIMEOUT_MS);
  }

  async updateDossierLastAccess(): Promise<UserResponse> {
    const response = await this.requireOkInSession(updateDossierLastAccessRequest(this.app, this.id ?? ""));
    this.applyData(response.return ?? {});
    return response;
  }
}

// Adds the health record's methods to the class `User`, so that existing users have them too. Only pages that need
// these methods load this file.
for (const { prototype } of [BaseHealthRecordUser, HealthRecordUser]) {
  const { constructor: _, ...members } = Object.getOwnPropertyDescriptors(prototype);
  Object.defineProperties(User.prototype, members);
}

export const getLoggedHealthRecordUser = (KIV: Kiv): HealthRecordUser => KIV.getLoggedUser() as HealthRecordUser;
