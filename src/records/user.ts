/*
 * Sends changes of users to the platform and copies them into the local records once the platform
 * has accepted them. `save` validates the data, registers or updates the user, and reports the
 * result as an event through `applySavedData`. Profile, password, history and favorite updates go
 * through `applyData` instead, which also keeps the signed-in user's record in step. Because a
 * record can change its id while a request is running, several methods remember the id first and
 * ignore the data of a late response. `registerUserRecords` makes the records available to the
 * rest of the app as request handlers.
 */
import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import { BaseCollection } from "../core/requests/base-records.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { parseStoredRecord } from "../core/storage/web-storage.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { BaseUser } from "./base-user.ts";
import { createListFetcher } from "./list-fetcher.ts";
import { deletePrescriptionAfterStaffSignIn } from "./prescription-search.ts";
import { requireOkResponse, triggerResultEvent } from "./response-result.ts";
import { convertToResponseFields, getFullName, type UserFields } from "./user-fields.ts";

export type { StoredPaymentMethod, UserFields } from "./user-fields.ts";

/** The data that profile pages send: fields of the user, and the clinic's own questions. */
export type ProfileFormData = UserFields & { password?: string; parentid?: Id; [field: string]: unknown };

/** A person for whom the user can book. */
export interface PatientOption {
  id: string;
  name: string;
  selected: boolean;
}

/**
 * For these fields, `update` replaces an empty string with the text "null" if the record holds
 * something other than an empty string.
 */
const FIELDS_CLEARED_BY_NULL = [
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

/** Exceptions that mean: the data was saved, but a changed contact has to be verified again. */
const SAVED_BUT_UNVERIFIED_EXCEPTIONS = [
  "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
  "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED",
  "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED",
];

/**
 * These responses do not have the result "OK", so a check of `result` alone would discard data
 * that the platform has stored. A response without an exception gives false.
 */
const isSavedButUnverified = (response: ResponseEnvelope) =>
  SAVED_BUT_UNVERIFIED_EXCEPTIONS.includes(response.exception ?? "");

/**
 * Makes requests of forms settle after an error, so that the form can be used again. If the request rejects, the user
 * has been notified already. The change tracker handles missing responses.
 */
const FORM_REQUEST_OPTIONS = { preventThrowException: true, handlesNoResponse: true } satisfies RequestOptions;

/**
 * Ids arrive as numbers or as text, so 20 and "20" have to match. The check for an empty id
 * prevents two missing ids from matching as "undefined".
 */
const isSameId = (a: unknown, b: unknown) => !empty(a) && String(a) === String(b);

/**
 * Both levels are optional, because the stored history may be absent or unreadable.
 */
interface PrivacyHistory {
  privacy?: { modified?: number | string | null };
}

/** The signed-in user, or a patient that a page has loaded. */
export class User extends BaseUser {
  /** Returns the translation key of an error for each invalid field. */
  validate(data: ProfileFormData): { fname?: string; privacy?: string } | undefined {
    // Example: for an existing user, `{ phone: "" }` passes, but `{ fname: "" }` fails. A new user
    // fails without a name, and also with `privacy: 0`, which counts as empty.
    const errors: { fname?: string; privacy?: string } = {};
    // For an existing user, only changed fields are sent.
    const isNameSent = this.isNew() || "fname" in data;
    if (isNameSent && empty(data.fname)) errors.fname = "First name is required.";
    if (this.isNew() && empty(data.privacy)) errors.privacy = "Privacy NO";
    return empty(errors) ? undefined : errors;
  }

  /** Registers a new user, or updates an existing one. Returns false if `validationError` contains errors. */
  save(
    data: ProfileFormData,
    isFamilyMember = false,
    options: Partial<RequestOptions> = {},
  ): Promise<ResponseEnvelope> | false {
    // This is overwritten on each call, so errors of an earlier attempt disappear once the data is
    // valid.
    this.validationError = this.validate(data) ?? null;
    if (this.validationError) return false;
    // Remembered for the comparison after the response. If the record has another id by then, the
    // caller still gets the response, but no field is set and no event is triggered.
    const { id } = this;
    const request = this.isNew() ? this.registration(data, isFamilyMember) : this.update(data);
    // Later spreads win: `options` can override the defaults and the request. The merge is
    // shallow, so an `ajax` option would replace the method and the body together.
    return this.app
      .ajaxRest({ ...FORM_REQUEST_OPTIONS, ...request, ...options })
      .then((response) => (this.id === id ? this.applySavedData(response, data) : response));
  }

  /**
   * The data for a family member must contain `parentid`, which becomes part of the path. The
   * campaign value `__utmz` from the query string is added to a copy of the data, and only if no
   * admin is signed in.
   */
  private registration(data: ProfileFormData, isFamilyMember: boolean): RequestOptions {
    const { __utmz } = this.app.querystring;
    const body = __utmz && !this.app.isAdminLoggedIn() ? { ...data, __utmz } : data;
    const request = { ajax: { options: { method: "POST" as const }, data: body } };
    return isFamilyMember
      ? { searchPath: `users/${encodePathSegment(data.parentid)}/children`, ...request }
      : { fetch_fn: "register_user", ...request };
  }

  private update(data: ProfileFormData): RequestOptions {
    // The changes go into a copy, because `save` later passes the original `data` to
    // `applySavedData`. Otherwise the text "null" meant for the platform would be mixed into the
    // form data.
    const body: ProfileFormData = { ...data, userid: this.id };
    for (const name of FIELDS_CLEARED_BY_NULL) {
      if (data[name] === "" && this.get(name) !== "") body[name] = "null";
    }
    return this.createPutRequest("", body);
  }

  /**
   * `path` is appended to the user's own path: for the id 5, "" gives `users/5` and "/_password"
   * gives `users/5/_password`.
   */
  private createPutRequest(path: string, data: object, options: Partial<RequestOptions> = {}): RequestOptions {
    const ajax = { options: { method: "PUT" as const }, data: { ...data } };
    return { searchPath: `users/${encodePathSegment(this.id)}${path}`, ajax, ...options };
  }

  /**
   * Example: an "ERROR" with one of the exceptions for unverified contacts still stores the data
   * and triggers "sync". Any other error leaves the fields alone and triggers "invalid".
   */
  private applySavedData(response: ResponseEnvelope, data: ProfileFormData): ResponseEnvelope {
    const isInvalidated = isSavedButUnverified(response);
    const isSaved = response.result === "OK" || isInvalidated;
    // The fields are set before the event is triggered, so listeners already read the new values.
    // `validated` comes last in the object, so it overrides a value from the form.
    if (isSaved)
      this.set(isInvalidated ? { ...convertToResponseFields(data), validated: "" } : convertToResponseFields(data));
    return triggerResultEvent(this, response, isSaved);
  }

  /**
   * Updates this record, and the signed-in user's record if both belong to the same person. Ignores the data if the
   * user has signed out since the request was sent. Also ignores `auth_mode`, which only the sign-in sets.
   */
  protected applyData({ auth_mode: _, ...data }: UserFields, id = this.id): void {
    // Callers that wait for a response pass the id from before the request. Without this check, a
    // late response could write one person's data into another person's record.
    if (this.id !== id) return;
    this.set(data);
    const signedInUser = this.app.getLoggedUser();
    // The signed-in user may be a separate object with the same id. If it is this very object, the
    // fields have been set already.
    if (signedInUser !== this && isSameId(signedInUser.id, this.id)) signedInUser.set(data);
  }

  /**
   * Meant to be called on the signed-in user's record: `userid` names the person to update, either
   * that user or a family member.
   */
  async completeProfile(data: ProfileFormData, userid: Id, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    const response = await this.app.ajaxRest({
      searchPath: `users/${encodePathSegment(userid)}`,
      ajax: { options: { method: "PUT" }, data: { ...data, userid, forceUserDataUpdate: 1 } },
      ...FORM_REQUEST_OPTIONS,
      requestContext,
    });
    const isSaved = response.result === "OK" || isSavedButUnverified(response);
    // With the signed-in user 20 and `userid` 7, a saved change returns here, because the family
    // member's data must not enter this record. A refused change goes on for either person, so
    // that the error event is triggered.
    return isSaved && !isSameId(userid, this.app.getLoggedUserId()) ? response : this.applySavedData(response, data);
  }

  /**
   * Sets no fields itself. Listeners learn of the result through the event.
   */
  async destroy(options: Partial<RequestOptions> = {}): Promise<ResponseEnvelope> {
    const response = await this.app.ajaxRest({
      searchPath: `users/${encodePathSegment(this.id)}`,
      ajax: { options: { method: "DELETE" } },
      ...FORM_REQUEST_OPTIONS,
      ...options,
    });
    return triggerResultEvent(this, response);
  }

  /**
   * The caller gets no result, and the record does not take over the device data.
   */
  updateDeviceDatas(deviceData: Record<string, unknown>): void {
    this.app.ajaxRest(this.createPutRequest("", deviceData, { bypassCheckResponse: true }));
  }

  /**
   * Unlike `save`, this neither validates the data nor triggers a result event, so callers have to
   * inspect the returned response. Only the result "OK" updates the records.
   */
  async updateUserData(data: ProfileFormData, options: Partial<RequestOptions> = {}): Promise<ResponseEnvelope> {
    const { id } = this;
    const response = await this.app.ajaxRest(this.createPutRequest("", data, { ...FORM_REQUEST_OPTIONS, ...options }));
    if (response.result === "OK") this.applyData(data, id);
    return response;
  }

  async updatePhone(data: ProfileFormData, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    const { id } = this;
    const response = await this.app.ajaxRest(
      this.createPutRequest("", data, { ...FORM_REQUEST_OPTIONS, requestContext }),
    );
    const isSaved = response.result === "OK" || isSavedButUnverified(response);
    // The new number is kept even if it still has to be confirmed. `validated` is cleared in each
    // saved case, including a plain "OK".
    if (isSaved && this.id === id) this.set({ ...data, validated: "" });
    return response;
  }

  updateUserAfterInvitation(data: ProfileFormData, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    return this.changePassword("/_pwd_and_privacy", data, requestContext);
  }

  async updatePassword(data: ProfileFormData, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    const response = await this.changePassword("/_password", data, requestContext);
    // Becomes falsy if the change was refused or no login is stored. In both cases there is
    // nothing to update.
    const savedLogin = response.result === "OK" && this.app.getLoginData();
    // Without this, the automatic sign-in would go on using the old password.
    if (savedLogin && data.password) this.app.setLoginData({ ...savedLogin, password: data.password });
    return response;
  }

  /**
   * Shared by both password methods, which differ in their path. `updatePassword` additionally
   * renews the stored login.
   */
  private async changePassword(
    path: string,
    data: ProfileFormData,
    requestContext?: RequestContext,
  ): Promise<ResponseEnvelope> {
    const { id } = this;
    const options = { ...FORM_REQUEST_OPTIONS, loading: { enabled: true }, requestContext };
    const response = await this.app.ajaxRest(this.createPutRequest(path, data, options));
    // The time is in whole seconds: 1700000000999 ms becomes 1700000000. If validation is
    // disabled, this is `false`, and spreading `false` below adds no field.
    const validated = this.app.isValidationEnabled() && { validated: Math.floor(Date.now() / 1000) };
    if (response.result === "OK")
      this.applyData({ ...convertToResponseFields(data), ...validated, pwd_expired: 0 }, id);
    return response;
  }

  /**
   * Requests the removal of the user's past appointments ("partial"), the health record ("dossier") or the whole
   * account ("full").
   */
  async hideHistory(
    data: { hide_history: "partial" | "full" | "dossier"; hide_relatives_history?: 0 | 1 },
    requestContext?: RequestContext,
  ): Promise<ResponseEnvelope> {
    const { id } = this;
    const request = this.createPutRequest("/_hide_history", data, { ...FORM_REQUEST_OPTIONS, requestContext });
    const response = await this.app.ajaxRest<{ results?: UserFields }>(request);
    // The new field values come from the response, not from `data`, which only describes what to
    // remove.
    if (response.result === "OK") this.applyData(response.return?.results ?? {}, id);
    return response;
  }

  /** Adds or updates a family member of the signed-in user. Removes the family member if no data is given. */
  updateLoggedUserDataParents(userid: Id, familyMember?: UserFields): boolean {
    // A missing id is an error of the caller and throws, whereas a user who is not logged in only
    // leads to `false`.
    if (empty(userid)) throw new ReferenceError("The 'userid' parameters id mandatory");
    if (!this.isLoggedIn()) return false;
    // Destructuring builds new objects without this person, so the stored ones are not modified.
    // Leaving the entry out already completes a removal; the block below puts it back for an
    // addition or update.
    const { [userid]: _name, ...parents } = this.get("parents") ?? {};
    const { [userid]: _info, ...parents_info } = this.get("parents_info") ?? {};
    if (familyMember) {
      parents[userid] = getFullName(familyMember);
      parents_info[userid] = familyMember;
    }
    // Set before `parents`, so the details are in place by the time the list of names changes.
    this.set({ parents_info });
    this.set({ parents });
    return true;
  }

  setFavorite(resourceid: Id, resourceName: string, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    return this.changeFavorites({
      requestContext,
      ajax: { options: { method: "POST" }, data: { resourceid, resourceName } },
    });
  }

  unsetFavorite(resourceid: Id, requestContext?: RequestContext): Promise<ResponseEnvelope> {
    return this.changeFavorites({
      requestContext,
      ajax: { options: { method: "DELETE" } },
      querystring: { resourceid },
    });
  }

  /**
   * The path uses the id of the signed-in user, not of this record. It is spread last, so
   * `request` cannot replace it.
   */
  private async changeFavorites(request: RequestOptions): Promise<ResponseEnvelope> {
    const userid = this.app.getLoggedUserId();
    const searchPath = `users/${encodePathSegment(userid)}/_favorite_resource`;
    const response = await this.app.ajaxRest<UserFields>({ ...FORM_REQUEST_OPTIONS, ...request, searchPath });
    // The user may have signed out or changed during the request. In that case the returned
    // favorites are ignored.
    const isSameUser = this.app.getLoggedUserId() === userid;
    if (response.result === "OK" && isSameUser) this.applyData(response.return ?? {});
    return response;
  }

  async extendSession(): Promise<ResponseEnvelope> {
    const searchPath = `users/${encodePathSegment(this.get("userid"))}/sessions`;
    const request = { searchPath, ajax: { options: { method: "GET" as const } } };
    const response = await requireOkResponse(this.app.ajaxRest<UserFields["session"]>(request));
    this.set({ session: response.return });
    // Compares the objects, not their ids: the app's session limits change only if this is the
    // signed-in user's own record.
    if (this === this.app.getLoggedUser()) this.app.updateSessionLimits(response.return);
    return response;
  }

  /**
   * Returns the response without setting its fields on this record.
   */
  searchUserRest(options: RequestOptions = {}): Promise<ResponseEnvelope<UserFields>> {
    return this.app.ajaxRest({
      searchPath: `users/${encodePathSegment(this.id)}`,
      ajax: { options: { method: "GET" } },
      loading: { enabled: true },
      ...options,
    });
  }

  /**
   * Falls back to an empty history, so callers can read and spread the result without further
   * checks.
   */
  private getPrivacyHistory(): PrivacyHistory {
    return parseStoredRecord(this.get("privacy_history") ?? null) ?? {};
  }

  getPrivacyHistoryPrivacyModified(): number | string | null {
    // A missing time, 0 and an empty string all become null.
    return this.getPrivacyHistory().privacy?.modified || null;
  }

  setPrivacyHistoryPrivacyModified(modified: number | string): void {
    const history = this.getPrivacyHistory();
    // Keeps the other entries: `{"a":1,"privacy":{"modified":5}}` with 99 becomes
    // `{"a":1,"privacy":{"modified":99}}`.
    this.set({ privacy_history: JSON.stringify({ ...history, privacy: { ...history.privacy, modified } }) });
  }

  /** Returns the signed-in user and the family members by id. `userid`, or else the signed-in user, is selected. */
  static getReservationUsersByPatient(KIV: Kiv, userid?: Id | null): Record<string, PatientOption> {
    const user = KIV.getLoggedUserData();
    const ownId = KIV.getLoggedUserId();
    if (!user || ownId === undefined) return {};
    // If the given id belongs to none of these people, nobody is selected, and
    // `getSelectedReservationUserid` returns undefined.
    const selected = empty(userid) ? ownId : userid;
    const people = Object.entries({ ...user.parents });
    // Keyed by id, so a family member entry with the user's own id would replace the user's entry.
    // Integer-like ids are listed in ascending order, so the user is not necessarily first.
    return Object.fromEntries(
      [[String(ownId), getFullName(user)] as const, ...people].map(([id, name]) => [
        id,
        { id, name, selected: isSameId(id, selected) },
      ]),
    );
  }

  static getSelectedReservationUserid(people: Record<string, PatientOption>): string | undefined {
    return Object.values(people).find(({ selected }) => selected)?.id;
  }
}

export class Users extends BaseCollection<User> {
  override readonly fetch_fn = "search_users";
  override readonly searchPath = "users";

  override get model() {
    return User;
  }

  /**
   * Gives callers the plain response instead of a collection of records.
   */
  static searchUsersRest(KIV: Kiv, querystring: Record<string, unknown>): Promise<ResponseEnvelope> {
    return KIV.ajaxRest({
      searchPath: "users",
      querystring,
      ajax: { options: { method: "GET" } },
      loading: { enabled: true },
    });
  }
}

/**
 * Adds the types of the requests handled below to the app's interface. Keep the names and
 * signatures in step with `registerUserRecords`.
 */
declare module "../core/kiv.ts" {
  interface InternalRequests {
    "user:entities": (querystring?: Record<string, unknown>) => Promise<Users>;
    "user:entity": (userid: Id) => Promise<User>;
    "user:entities:new": () => Users;
    "user:entity:new": () => User;
    "user:entities:static": () => typeof Users;
    "user:entity:static": () => typeof User;
    /**
     * Call this after each sign-in. If staff have signed in, deletes a visitor's prescription that contains an identity
     * number.
     */
    "prescription:settle": () => void;
  }
}

/**
 * Call this before anything requests one of these names. The "new" handlers create a separate
 * object on each request.
 */
export function registerUserRecords(KIV: Kiv): void {
  const newUser = () => new User(undefined, { KIV });
  const newUsers = () => new Users(undefined, { KIV });
  KIV.reqres.setHandlers({
    "user:entities": createListFetcher(KIV, newUsers),
    "user:entity": async (userid) => {
      // A new user has no id yet, so the path is passed explicitly. If loading fails with a
      // rejection, the request rejects too.
      const user = newUser();
      await user.fetch(KIV, { searchPath: `users/${encodePathSegment(userid)}` });
      return user;
    },
    "user:entities:new": newUsers,
    "user:entity:new": newUser,
    "user:entities:static": () => Users,
    "user:entity:static": () => User,
    "prescription:settle": () => deletePrescriptionAfterStaffSignIn(KIV),
  });
}
