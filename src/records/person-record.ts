/*
 * Holds the fields of one person and derives the sign-in state and roles from them on each call,
 * so there is no separate role state to keep in step. Values enter through `set`, which adjusts
 * the fields and drops some names before the base class stores them. The role questions go through
 * a few private helpers that first look for a session id. A change to `sessionid` thus affects
 * nearly every answer at once.
 */
import { constants } from "../core/constants.ts";
import { BaseModel, type SetOptions } from "../core/requests/base-records.ts";
import { secondaryConstants } from "../core/secondary-constants.ts";
import { empty } from "../utilities/emptiness.ts";
import { type UserFields, withClinicsBirthday } from "./user-fields.ts";

/** Needed once to reach the platform; a record outlives the form by far and is shown, logged and stored. */
const NEVER_ON_A_RECORD = ["password", "value_to_check", "field_to_check"];

/** Who a person is and, while signed in, in which role. Without a session every role is denied. */
export class PersonRecord extends BaseModel<UserFields> {
  override readonly fetch_fn = "search_user";
  override readonly searchPath = "users";

  override defaults(): UserFields {
    return { memberid: null, fname: "", parents: {} };
  }

  override getIdFieldName(): string {
    return "memberid";
  }

  protected override getIdFieldNames(): string[] {
    return ["memberid", "userid"];
  }

  override set(fields: UserFields, options?: SetOptions): this;
  override set<Name extends keyof UserFields>(
    name: Name,
    value: UserFields[Name] | undefined,
    options?: SetOptions,
  ): this;
  /**
   * Brings both call forms to one object of fields: set("fname", "Ada") becomes { fname: "Ada" }
   * with the options in third place, while the object form has them in second place.
   */
  override set(first: UserFields | keyof UserFields, second?: unknown, third?: SetOptions): this {
    const [fields, options] =
      typeof first === "string" ? [{ [first]: second }, third] : [first, second as SetOptions | undefined];
    // Filters after `withClinicsBirthday`, so its result is covered too. The names are compared at
    // the top level; nested objects are kept as they are. Null fields count as an empty object.
    const kept = Object.entries(withClinicsBirthday(fields ?? {})).filter(
      ([name]) => !NEVER_ON_A_RECORD.includes(name),
    );
    return super.set(Object.fromEntries(kept), options);
  }

  /**
   * The session id alone decides this. The user ids play no part.
   */
  isLoggedIn(): boolean {
    return !empty(this.get("sessionid"));
  }

  /**
   * Returns false without a session, but undefined if there is a session and the field is missing.
   * Callers that tell the two apart rely on this.
   */
  private whileLoggedIn<Value>(value: Value): Value | false {
    return this.isLoggedIn() && value;
  }
  private isSet(name: keyof UserFields): boolean {
    return this.isLoggedIn() && !empty(this.get(name));
  }
  /**
   * Does not check the session, so callers must do so first. Number() lets "2" match 2; a missing
   * field becomes NaN and matches no profile.
   */
  private hasProfile(profile: number): boolean {
    return Number(this.get("is_admin")) === profile;
  }
  private hasAuthMode(mode: string): boolean {
    return this.isLoggedIn() && this.get("auth_mode") === mode;
  }

  /**
   * Returns the raw field, which may be text, whereas `hasProfile` compares it as a number.
   */
  getLoggedUserProfile() {
    return this.whileLoggedIn(this.get("is_admin"));
  }
  getLoggedUserPosition() {
    return this.whileLoggedIn(this.get("position"));
  }
  getLoggedUserId() {
    return this.whileLoggedIn(this.get("userid"));
  }
  isResourceLoggedIn(): boolean {
    return this.isLoggedIn() && this.get("position") === "resource";
  }
  /**
   * A resource is recognised by position, and its level by profile. The operator profile alone is
   * not enough to tell an advanced resource from an operator, so the next two methods also look at
   * the position.
   */
  isBaseResourceLoggedIn(): boolean {
    return this.isResourceLoggedIn() && this.hasProfile(constants.VIEWER);
  }
  isAdvancedResourceLoggedIn(): boolean {
    return this.isResourceLoggedIn() && this.hasProfile(constants.OPERATOR);
  }
  isOperatorNotResourceLoggedIn(): boolean {
    return this.isLoggedIn() && !this.isResourceLoggedIn() && this.hasProfile(constants.OPERATOR);
  }
  isFromKEZ111(): boolean {
    return this.hasAuthMode(constants.AUTH_MODE_KEZ111);
  }
  isFromAuthModePayment(): boolean {
    return this.hasAuthMode(constants.AUTH_MODE_FROM_PAYMENT);
  }
  /**
   * Compares the sign-in mode, while `isSpidUser` reads a separate field of the record. One can
   * hold without the other.
   */
  isFromAuthModeSpid(): boolean {
    return this.hasAuthMode(secondaryConstants.AUTH_MODE_SPID);
  }
  isAuthModeEnabled(): boolean {
    return this.isSet("auth_mode");
  }
  isOneTimeUser(): boolean {
    return this.isSet("onetime_user");
  }
  isSSOUser(): boolean {
    return this.isSet("is_sso_user");
  }
  isSamlUser(): boolean {
    return this.isSet("is_saml_user");
  }
  isOrvessaUser(): boolean {
    return this.isSet("is_orvessa_user");
  }
  isSpidUser(): boolean {
    return this.isSet("is_spid_user");
  }
  /**
   * The ids are the keys of `parents`: { "12": {}, "15": {} } gives ["12", "15"] and a count of 2.
   * Null or no session gives an empty list.
   */
  getParentsIds(): string[] {
    return this.isLoggedIn() ? Object.keys(this.get("parents") ?? {}) : [];
  }
  getParentsNumber(): number {
    return this.getParentsIds().length;
  }
  isUserCertified(): boolean {
    return !empty(this.get("certified"));
  }
  /**
   * Has no session check: it returns the record's fields even when nobody is signed in, not false
   * like the getters above.
   */
  getLoggedUserData(): UserFields {
    return this.toJSON() as UserFields;
  }
}
