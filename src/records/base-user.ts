/*
 * Keeps one person's fields in a record and answers questions about session, role and sign-in
 * method from those fields. Writes through `set` get the clinic's birthday format and then lose
 * the send-only fields before they reach the base model. The position and profile checks start at
 * `isLoggedIn`, which looks only at `sessionid`, and narrow from there by `position` and the
 * number in `is_admin`. This class caches no answer, so a changed field shows in the next call.
 */
import { appConstants } from "../core/app-constants.ts";
import { constants } from "../core/constants.ts";
import { BaseModel, type SetOptions } from "../core/requests/base-records.ts";
import { empty } from "../utilities/emptiness.ts";
import { applyClinicBirthdayFormat, type UserFields } from "./user-fields.ts";

/**
 * Fields that are only sent to the platform and never stored in the record, because records are shown, logged and
 * saved.
 */
const SEND_ONLY_FIELDS = ["password", "value_to_check", "field_to_check"];

/** A person's data and, if signed in, the person's role. Without a session, all roles are false. */
export class BaseUser extends BaseModel<UserFields> {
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
  override set(first: UserFields | keyof UserFields, second?: unknown, third?: SetOptions): this {
    // Brings both call forms into one shape. `set("fname", "Ada")` becomes `{ fname: "Ada" }` with
    // the third argument as options, while with an object the second argument holds the options.
    const [fields, options] =
      typeof first === "string" ? [{ [first]: second }, third] : [first, second as SetOptions | undefined];
    // Filtering builds a new object instead of deleting from the given one. `set("password", "x")`
    // therefore reaches the base method with no fields at all, and so does a null or undefined
    // first argument.
    const storedFields = Object.entries(applyClinicBirthdayFormat(fields ?? {})).filter(
      ([name]) => !SEND_ONLY_FIELDS.includes(name),
    );
    return super.set(Object.fromEntries(storedFields), options);
  }

  isLoggedIn(): boolean {
    return !empty(this.get("sessionid"));
  }

  /**
   * Callers read the field before the session check, but the value leaves this method only with a
   * session.
   */
  private getIfLoggedIn<Value>(value: Value): Value | false {
    return this.isLoggedIn() && value;
  }
  private isFieldSet(name: keyof UserFields): boolean {
    return this.isLoggedIn() && !empty(this.get(name));
  }
  /**
   * Converts before comparing, so the text "5" matches the number 5. It does not look at the
   * session, so callers must check that first.
   */
  private hasProfile(profile: number): boolean {
    return Number(this.get("is_admin")) === profile;
  }
  /**
   * Compares without conversion, unlike `hasProfile`, so `auth_mode` must have the same type as
   * the constant.
   */
  private hasAuthMode(mode: string): boolean {
    return this.isLoggedIn() && this.get("auth_mode") === mode;
  }

  getLoggedUserProfile() {
    return this.getIfLoggedIn(this.get("is_admin"));
  }
  getLoggedUserPosition() {
    return this.getIfLoggedIn(this.get("position"));
  }
  getLoggedUserId() {
    return this.getIfLoggedIn(this.get("userid"));
  }
  isResourceLoggedIn(): boolean {
    return this.isLoggedIn() && this.get("position") === "resource";
  }
  isBaseResourceLoggedIn(): boolean {
    return this.isResourceLoggedIn() && this.hasProfile(constants.VIEWER);
  }
  isAdvancedResourceLoggedIn(): boolean {
    return this.isResourceLoggedIn() && this.hasProfile(constants.OPERATOR);
  }
  /**
   * An operator whose position is `resource` counts in `isAdvancedResourceLoggedIn` instead, so
   * the two are never true together.
   */
  isOperatorNotResourceLoggedIn(): boolean {
    return this.isLoggedIn() && !this.isResourceLoggedIn() && this.hasProfile(constants.OPERATOR);
  }
  isFromKEZ111(): boolean {
    return this.hasAuthMode(constants.AUTH_MODE_KEZ111);
  }
  isFromAuthModePayment(): boolean {
    return this.hasAuthMode(constants.AUTH_MODE_FROM_PAYMENT);
  }
  isFromAuthModeSpid(): boolean {
    return this.hasAuthMode(appConstants.AUTH_MODE_SPID);
  }
  isAuthModeEnabled(): boolean {
    return this.isFieldSet("auth_mode");
  }
  isOneTimeUser(): boolean {
    return this.isFieldSet("onetime_user");
  }
  isSSOUser(): boolean {
    return this.isFieldSet("is_sso_user");
  }
  isSamlUser(): boolean {
    return this.isFieldSet("is_saml_user");
  }
  isOrvessaUser(): boolean {
    return this.isFieldSet("is_orvessa_user");
  }
  /**
   * Reads a flag of its own, while `isFromAuthModeSpid` compares `auth_mode`, so the two can
   * differ.
   */
  isSpidUser(): boolean {
    return this.isFieldSet("is_spid_user");
  }
  /**
   * The ids are the keys of `parents`, so numeric ids come back as text. A null `parents` gives an
   * empty list.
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
  getLoggedUserData(): UserFields {
    return this.toJSON() as UserFields;
  }
}
