import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { readRecord } from "../core/memory/web-storage.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { getDefaultDossierAuth } from "../core/session/dossier-auth.ts";
import { t } from "../phrases/translator.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { neverSettles } from "../utilities/pending.ts";
import { Pollinger } from "../utilities/poller.ts";
import { accepted } from "./accepted-answer.ts";
import { HealthRecordPerson, isDossierSyncFresh, isRecentSync } from "./health-record-person.ts";
import { User } from "./user.ts";
import type { UserFields } from "./user-fields.ts";
import {
  confirmDossierPrivacyRequest,
  confirmDossierStrongAuthRequest,
  sendDossierOtpRequest,
  updateDossierLastAccessRequest,
  verifyDossierOtpRequest,
} from "./user-requests.ts";

type UserAnswer = ResponseEnvelope<UserFields>;

const SYNC_INTERVAL = 10_000;
const DOSSIER_SYNC_LIMIT = 600_000;
const RESERVATIONS_SYNC_LIMIT = 120_000;

/**
 * The steps that open the health record, and the waits for the clinic's systems. The names with an underscore serve the
 * newer health-record pages, which keep their own access record in the store.
 */
export class HealthRecordUser extends HealthRecordPerson {
  /**
   * Rejects with a refusal. Who asked under a session that is over never hears back: the record may be another
   * person's by then.
   */
  private async accepted<Answer extends ResponseEnvelope>(request: Promise<Answer>): Promise<Answer> {
    const isSameSession = this.watchSession();
    try {
      const answer = await accepted(request);
      return isSameSession() ? answer : neverSettles();
    } catch (refusal) {
      return isSameSession() ? Promise.reject(refusal) : neverSettles();
    }
  }

  private watchSession(): () => boolean {
    const session = this.get("sessionid");
    return () => this.get("sessionid") === session;
  }

  private takeConfirmation(id: Id, fields: UserFields | undefined, ofRelative: (keyof UserFields)[]): void {
    if (!fields) return;
    const confirmed = Object.fromEntries(ofRelative.map((name) => [name, fields[name]]));
    this.take(this.isOwnId(id) ? fields : this.withRelative(id, confirmed));
  }

  private takePrivacy(id: Id, { return: fields }: UserAnswer): void {
    const inOneStep = this.app.config.isSettingOn("enableLightDossierActivation");
    this.takeConfirmation(id, fields, inOneStep ? ["dossier_privacy", "dossier_strong_auth"] : ["dossier_privacy"]);
  }

  /** Rejects with a refusal, so that no page goes on without accepted terms. */
  async confirmDossierPrivacy(id: Id, outcome?: Outcome): Promise<UserAnswer> {
    const answer = await this.accepted(confirmDossierPrivacyRequest(this.app, id, outcome));
    this.takePrivacy(id, answer);
    return answer;
  }

  async _confirmDossierPrivacy(id: Id, outcome?: Outcome): Promise<Id> {
    await this.confirmDossierPrivacy(id, outcome);
    return id;
  }

  async confirmDossierTwoFactor(data: Record<string, unknown>, id: Id, loading = true): Promise<UserAnswer> {
    const answer = await this.accepted(
      this.app.ajaxRest<UserFields>({
        searchPath: `users/${pathSegment(id)}/_dossier_strong_auth`,
        ajax: { options: { method: "POST" }, data },
        bypassCheckResponse: true,
        handlesNoAnswer: true,
        loading: { enabled: loading },
      }),
    );
    this.takeConfirmation(id, answer.return, ["dossier_strong_auth"]);
    return answer;
  }

  async _confirmDossierTwoFactor(
    id: Id,
    identificationField: unknown,
    episodeLegacyId: unknown,
    loading = true,
  ): Promise<Id> {
    const answer = await this.accepted(
      confirmDossierStrongAuthRequest(this.app, id, identificationField, episodeLegacyId, loading),
    );
    this.takeConfirmation(id, answer.return, ["dossier_strong_auth"]);
    return id;
  }

  /** After a code of the clinic's own system, which counts as strong authentication. */
  _setDossierTwoFactor(data: UserFields & { userid: Id }): void {
    const { userid, dossier_strong_auth } = data;
    this.take(
      this.isOwnId(userid)
        ? { ...data, legacy_otp_validated: true }
        : this.withRelative(userid, { dossier_strong_auth, legacy_otp_validated: true }),
    );
  }

  sendOTPVerification(): Promise<ResponseEnvelope> {
    return this.accepted(
      this.app.ajaxRest({
        searchPath: `users/${pathSegment(this.id)}/_dossier_otp`,
        ajax: { options: { method: "GET" } },
        loading: { enabled: true },
      }),
    );
  }

  _sendOTPVerification(id: Id): Promise<ResponseEnvelope> {
    return this.accepted(sendDossierOtpRequest(this.app, id));
  }

  confirmOTPVerification(code: string): Promise<ResponseEnvelope> {
    return this.accepted(verifyDossierOtpRequest(this.app, this.id ?? "", code));
  }

  async _confirmOTPVerification(id: Id, code: string): Promise<Id> {
    await this.accepted(verifyDossierOtpRequest(this.app, id, code));
    this._renewDossierOTPExpiration();
    return id;
  }

  private renew(name: "otp_expiration" | "subsession_expiration"): void {
    const store = this.app.permanentLocalStorage;
    const stored = readRecord(store.get("dossierAuth") ?? null) ?? getDefaultDossierAuth(this.app);
    store.set("dossierAuth", JSON.stringify({ ...stored, [name]: Math.floor(getTimestamp()) }));
  }
  _renewDossierOTPExpiration(): void {
    this.renew("otp_expiration");
  }
  _renewDossierSubSessionExpiration(): void {
    this.renew("subsession_expiration");
  }

  /** Without a stored password the person has to sign in again, and comes back to this page. */
  private async isStoredPassword(password: string): Promise<boolean> {
    const { app } = this;
    try {
      return await app.LM.checkPasswordStored(password);
    } catch {
      const anchor = { page: app.getCurrentPage() ?? "", route: app.getCurrentRoute() };
      // Nobody who is signed in gets to the sign-in page.
      await app.LM.doLogout(true, null, true);
      app.changePage("login", null, { anchor, alert: { type: "info", msg: t("Dossier Needs Password Sign In") } });
      return neverSettles();
    }
  }

  async confirmSubSessionPassword({ password }: { password: string }): Promise<true> {
    return (await this.isStoredPassword(password)) || Promise.reject(false);
  }

  async _confirmSubSessionPassword({ password }: { password: string }): Promise<true> {
    if (!(await this.isStoredPassword(password))) return Promise.reject({ msg: t("Passwords do not match.") });
    return this._confirmSubSessionBiometrics();
  }

  /** The device has recognised the person already. */
  async _confirmSubSessionBiometrics(): Promise<true> {
    this._renewDossierSubSessionExpiration();
    return true;
  }

  private waitUntil(isDone: (answer: UserAnswer) => boolean, maxExecutionTime: number): Promise<UserAnswer> {
    const isSameSession = this.watchSession();
    return Pollinger({
      pollingFunction: async () => {
        const answer = await this.searchUserRest({ loading: { enabled: false }, background: true });
        return isSameSession() ? answer : neverSettles();
      },
      stopFunction: isDone,
      timeout: SYNC_INTERVAL,
      maxExecutionTime,
      stopOnWindowsChange: true,
    }).run();
  }

  /** When the clinic's system last sent the person's documents, by the platform's answer. */
  private syncTime({ return: user }: UserAnswer, id?: Id | null): UserFields["dossier_syncd"] {
    return this.isOwnId(id) ? user?.dossier_syncd : user?.parents_info?.[String(id)]?.dossier_syncd;
  }

  /** Rejects with the type "maxExecutionTime" when the clinic's system takes too long, as the other waits do. */
  notifyOnDossierSynced(id?: Id | null): Promise<UserAnswer> {
    return this.waitUntil((answer) => isRecentSync(this.syncTime(answer, id)), DOSSIER_SYNC_LIMIT);
  }

  _confirmDossierSyncronization(id?: Id | null): Promise<UserAnswer> {
    return this.waitUntil((answer) => {
      const dossier_syncd = this.syncTime(answer, id);
      if (this.isOwnId(id)) this.take(answer.return ?? {});
      else if (id && !empty(dossier_syncd)) this.set(this.withRelative(id, { dossier_syncd }));
      return isDossierSyncFresh(this.app, dossier_syncd);
    }, DOSSIER_SYNC_LIMIT);
  }

  notifyOnReservationsSynced(): Promise<UserAnswer> {
    return this.waitUntil(({ return: user }) => {
      if (user) this.set({ reservations_syncd: user.reservations_syncd });
      return this.isReservationsSynced();
    }, RESERVATIONS_SYNC_LIMIT);
  }

  async updateDossierLastAccess(): Promise<UserAnswer> {
    const answer = await this.accepted(updateDossierLastAccessRequest(this.app, this.id ?? ""));
    this.take(answer.return ?? {});
    return answer;
  }
}

// Only some pages need these members: everybody's record has them as soon as one of those is there.
for (const { prototype } of [HealthRecordPerson, HealthRecordUser]) {
  const { constructor: _, ...members } = Object.getOwnPropertyDescriptors(prototype);
  Object.defineProperties(User.prototype, members);
}

export const healthRecordUser = (KIV: Kiv): HealthRecordUser => KIV.getLoggedUser() as HealthRecordUser;
