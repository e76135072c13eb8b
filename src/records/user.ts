import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { readRecord } from "../core/memory/web-storage.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { BaseCollection } from "../core/requests/base-records.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { accepted, announce } from "./accepted-answer.ts";
import { listFetcher } from "./list-request.ts";
import { PersonRecord } from "./person-record.ts";
import { settlePrescription } from "./prescription-search.ts";
import { asStored, fullName, type UserFields } from "./user-fields.ts";

export type { StoredPayment, UserFields } from "./user-fields.ts";

/** Form data as the profile pages send it: fields of the person, and whatever else the clinic asks for. */
export type UserData = UserFields & { password?: string; parentid?: Id; [field: string]: unknown };

/** Someone a booking can be made for. */
export interface ReservationUser {
  id: string;
  name: string;
  selected: boolean;
}

const CLEARED_BY_NULL = [
  "address",
  "birthday",
  "city",
  "country",
  "cp",
  "email",
  "gender",
  "phone",
  "hometel",
  "province",
  "skypeid",
];

/** The platform has stored the data, but a changed contact has to be validated again. */
const STORED_BUT_INVALIDATED = [
  "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
  "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED",
  "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED",
];

const isStoredButInvalidated = (answer: ResponseEnvelope) => STORED_BUT_INVALIDATED.includes(answer.exception ?? "");

/**
 * The form with what was typed stays, whatever happens to the request. A rejection means that the person has been told
 * already; a lost answer is the ledger's.
 */
const FROM_A_FORM = { preventThrowException: true, handlesNoAnswer: true } satisfies RequestOptions;

const sameId = (a: unknown, b: unknown) => !empty(a) && String(a) === String(b);

interface PrivacyHistory {
  privacy?: { modified?: number | string | null };
}

/** A person: the signed-in user, or a patient that a page has loaded. */
export class User extends PersonRecord {
  /** What must be mended before the data can be sent: text keys by field. */
  validate(data: UserData): { fname?: string; privacy?: string } | undefined {
    const errors: { fname?: string; privacy?: string } = {};
    // Of a known person only what has changed is sent.
    const isNameSent = this.isNew() || "fname" in data;
    if (isNameSent && empty(data.fname)) errors.fname = "First name is required.";
    if (this.isNew() && empty(data.privacy)) errors.privacy = "Privacy NO";
    return empty(errors) ? undefined : errors;
  }

  /** Registers a new person, or updates this one. False when `validationError` says what is missing. */
  save(data: UserData, asRelative = false, options: Partial<RequestOptions> = {}): Promise<ResponseEnvelope> | false {
    this.validationError = this.validate(data) ?? null;
    if (this.validationError) return false;
    const { id } = this;
    const request = this.isNew() ? this.registration(data, asRelative) : this.update(data);
    return this.app
      .ajaxRest({ ...FROM_A_FORM, ...request, ...options })
      .then((answer) => (this.id === id ? this.takeSaved(answer, data) : answer));
  }

  private registration(data: UserData, asRelative: boolean): RequestOptions {
    const { __utmz } = this.app.querystring;
    const body = __utmz && !this.app.isAdminLoggedIn() ? { ...data, __utmz } : data;
    const request = { ajax: { options: { method: "POST" as const }, data: body } };
    return asRelative
      ? { searchPath: `users/${pathSegment(data.parentid)}/children`, ...request }
      : { fetch_fn: "register_user", ...request };
  }

  private update(data: UserData): RequestOptions {
    const body: UserData = { ...data, userid: this.id };
    for (const name of CLEARED_BY_NULL) {
      if (data[name] === "" && this.get(name) !== "") body[name] = "null";
    }
    return this.put("", body);
  }

  private put(path: string, data: object, options: Partial<RequestOptions> = {}): RequestOptions {
    const ajax = { options: { method: "PUT" as const }, data: { ...data } };
    return { searchPath: `users/${pathSegment(this.id)}${path}`, ajax, ...options };
  }

  private takeSaved(answer: ResponseEnvelope, data: UserData): ResponseEnvelope {
    const isInvalidated = isStoredButInvalidated(answer);
    const isStored = answer.result === "OK" || isInvalidated;
    if (isStored) this.set(isInvalidated ? { ...asStored(data), validated: "" } : asStored(data));
    return announce(this, answer, isStored);
  }

  /**
   * The signed-in record takes the data too when it is the same person's. Whoever has signed out since leaves none. How they
   * have come only the sign-in says.
   */
  protected take({ auth_mode: _, ...data }: UserFields, id = this.id): void {
    if (this.id !== id) return;
    this.set(data);
    const signedIn = this.app.getLoggedUser();
    if (signedIn !== this && sameId(signedIn.id, this.id)) signedIn.set(data);
  }

  async completeProfile(data: UserData, userid: Id, outcome?: Outcome): Promise<ResponseEnvelope> {
    const answer = await this.app.ajaxRest({
      searchPath: `users/${pathSegment(userid)}`,
      ajax: { options: { method: "PUT" }, data: { ...data, userid, forceUserDataUpdate: 1 } },
      ...FROM_A_FORM,
      outcome,
    });
    const isStored = answer.result === "OK" || isStoredButInvalidated(answer);
    return isStored && !sameId(userid, this.app.getLoggedUserId()) ? answer : this.takeSaved(answer, data);
  }

  async destroy(options: Partial<RequestOptions> = {}): Promise<ResponseEnvelope> {
    const answer = await this.app.ajaxRest({
      searchPath: `users/${pathSegment(this.id)}`,
      ajax: { options: { method: "DELETE" } },
      ...FROM_A_FORM,
      ...options,
    });
    return announce(this, answer);
  }

  updateDeviceDatas(deviceData: Record<string, unknown>): void {
    this.app.ajaxRest(this.put("", deviceData, { bypassCheckResponse: true }));
  }

  async updateUserData(data: UserData, options: Partial<RequestOptions> = {}): Promise<ResponseEnvelope> {
    const { id } = this;
    const answer = await this.app.ajaxRest(this.put("", data, { ...FROM_A_FORM, ...options }));
    if (answer.result === "OK") this.take(data, id);
    return answer;
  }

  async updatePhone(data: UserData, outcome?: Outcome): Promise<ResponseEnvelope> {
    const { id } = this;
    const answer = await this.app.ajaxRest(this.put("", data, { ...FROM_A_FORM, outcome }));
    const isStored = answer.result === "OK" || isStoredButInvalidated(answer);
    if (isStored && this.id === id) this.set({ ...data, validated: "" });
    return answer;
  }

  updateUserAfterInvitation(data: UserData, outcome?: Outcome): Promise<ResponseEnvelope> {
    return this.changePassword("/_pwd_and_privacy", data, outcome);
  }

  async updatePassword(data: UserData, outcome?: Outcome): Promise<ResponseEnvelope> {
    const answer = await this.changePassword("/_password", data, outcome);
    const kept = answer.result === "OK" && this.app.getLoginData();
    if (kept && data.password) this.app.setLoginData({ ...kept, password: data.password });
    return answer;
  }

  private async changePassword(path: string, data: UserData, outcome?: Outcome): Promise<ResponseEnvelope> {
    const { id } = this;
    const options = { ...FROM_A_FORM, loading: { enabled: true }, outcome };
    const answer = await this.app.ajaxRest(this.put(path, data, options));
    const validated = this.app.isValidationEnabled() && { validated: Math.floor(Date.now() / 1000) };
    if (answer.result === "OK") this.take({ ...asStored(data), ...validated, pwd_expired: 0 }, id);
    return answer;
  }

  /** Hides the person's past appointments or health record from others. */
  async hideHistory(
    data: { hide_history: "partial" | "full" | "dossier"; hide_relatives_history?: 0 | 1 },
    outcome?: Outcome,
  ): Promise<ResponseEnvelope> {
    const { id } = this;
    const request = this.put("/_hide_history", data, { ...FROM_A_FORM, outcome });
    const answer = await this.app.ajaxRest<{ results?: UserFields }>(request);
    if (answer.result === "OK") this.take(answer.return?.results ?? {}, id);
    return answer;
  }

  /** Adds a relative, or removes the one with this id when no data is given. */
  updateLoggedUserDataParents(userid: Id, relative?: UserFields): boolean {
    if (empty(userid)) throw new ReferenceError("The 'userid' parameters id mandatory");
    if (!this.isLoggedIn()) return false;
    const { [userid]: _name, ...parents } = this.get("parents") ?? {};
    const { [userid]: _info, ...parents_info } = this.get("parents_info") ?? {};
    if (relative) {
      parents[userid] = fullName(relative);
      parents_info[userid] = relative;
    }
    this.set({ parents_info });
    this.set({ parents });
    return true;
  }

  setFavorite(resourceid: Id, resourceName: string, outcome?: Outcome): Promise<ResponseEnvelope> {
    return this.changeFavorites({ outcome, ajax: { options: { method: "POST" }, data: { resourceid, resourceName } } });
  }

  unsetFavorite(resourceid: Id, outcome?: Outcome): Promise<ResponseEnvelope> {
    return this.changeFavorites({ outcome, ajax: { options: { method: "DELETE" } }, querystring: { resourceid } });
  }

  private async changeFavorites(request: RequestOptions): Promise<ResponseEnvelope> {
    const userid = this.app.getLoggedUserId();
    const searchPath = `users/${pathSegment(userid)}/_favorite_resource`;
    const answer = await this.app.ajaxRest<UserFields>({ ...FROM_A_FORM, ...request, searchPath });
    const isOwn = this.app.getLoggedUserId() === userid;
    if (answer.result === "OK" && isOwn) this.take(answer.return ?? {});
    return answer;
  }

  /** Puts the end of an idle session off. */
  async extendSession(): Promise<ResponseEnvelope> {
    const searchPath = `users/${pathSegment(this.get("userid"))}/sessions`;
    const request = { searchPath, ajax: { options: { method: "GET" as const } } };
    const answer = await accepted(this.app.ajaxRest<UserFields["session"]>(request));
    this.set({ session: answer.return });
    if (this === this.app.getLoggedUser()) this.app.followSessionLimits(answer.return);
    return answer;
  }

  searchUserRest(options: RequestOptions = {}): Promise<ResponseEnvelope<UserFields>> {
    return this.app.ajaxRest({
      searchPath: `users/${pathSegment(this.id)}`,
      ajax: { options: { method: "GET" } },
      loading: { enabled: true },
      ...options,
    });
  }

  private privacyHistory(): PrivacyHistory {
    return readRecord(this.get("privacy_history") ?? null) ?? {};
  }

  getPrivacyHistoryPrivacyModified(): number | string | null {
    return this.privacyHistory().privacy?.modified || null;
  }

  setPrivacyHistoryPrivacyModified(modified: number | string): void {
    const history = this.privacyHistory();
    this.set({ privacy_history: JSON.stringify({ ...history, privacy: { ...history.privacy, modified } }) });
  }

  /** The signed-in user and the relatives, by id; the given person, or the user, is selected. */
  static getReservationUsersByPatient(KIV: Kiv, userid?: Id | null): Record<string, ReservationUser> {
    const user = KIV.getLoggedUserData();
    const ownId = KIV.getLoggedUserId();
    if (!user || ownId === undefined) return {};
    const selected = empty(userid) ? ownId : userid;
    const people = Object.entries({ ...user.parents });
    return Object.fromEntries(
      [[String(ownId), fullName(user)] as const, ...people].map(([id, name]) => [
        id,
        { id, name, selected: sameId(id, selected) },
      ]),
    );
  }

  static getSelectedReservationUserid(people: Record<string, ReservationUser>): string | undefined {
    return Object.values(people).find(({ selected }) => selected)?.id;
  }
}

export class Users extends BaseCollection<User> {
  override readonly fetch_fn = "search_users";
  override readonly searchPath = "users";

  override get model() {
    return User;
  }

  static searchUsersRest(KIV: Kiv, querystring: Record<string, unknown>): Promise<ResponseEnvelope> {
    return KIV.ajaxRest({
      searchPath: "users",
      querystring,
      ajax: { options: { method: "GET" } },
      loading: { enabled: true },
    });
  }
}

declare module "../core/kiv.ts" {
  interface Requests {
    "user:entities": (querystring?: Record<string, unknown>) => Promise<Users>;
    "user:entity": (userid: Id) => Promise<User>;
    "user:entities:new": () => Users;
    "user:entity:new": () => User;
    "user:entities:static": () => typeof Users;
    "user:entity:static": () => typeof User;
    /** Somebody has signed in: staff find nothing of a visitor's prescription. */
    "prescription:settle": () => void;
  }
}

export function registerUserRecords(KIV: Kiv): void {
  const newUser = () => new User(undefined, { KIV });
  const newUsers = () => new Users(undefined, { KIV });
  KIV.reqres.setHandlers({
    "user:entities": listFetcher(KIV, newUsers),
    "user:entity": async (userid) => {
      const user = newUser();
      await user.fetch(KIV, { searchPath: `users/${pathSegment(userid)}` });
      return user;
    },
    "user:entities:new": newUsers,
    "user:entity:new": newUser,
    "user:entities:static": () => Users,
    "user:entity:static": () => User,
    "prescription:settle": () => settlePrescription(KIV),
  });
}
