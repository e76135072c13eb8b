import type { Person } from "../demo/people.ts";
import type { Session } from "../resources/sessions-store.ts";
import type { Clinic } from "./clinic.ts";
import type { Convention } from "./conventions.ts";
import type { Fields } from "./fields.ts";
import type { Envelope } from "./responses.ts";

export interface EndpointCall {
  clinic: Clinic;
  method: string;
  /** Values of the path's placeholders, decoded: `id` for "users/:id". */
  path: Record<string, string>;
  /**
   * Fields from the query and the body. Leaves out parameters that many requests carry, such as `lang`, unless the
   * endpoint accepts them.
   */
  data: Fields;
  lang: string;
  /** Undefined unless the request contains the id of an active session. */
  session: Session | undefined;
  /** The signed-in user. */
  person: Person | undefined;
  /** Session id from the browser's cookie. The start request contains no other session id. */
  cookieSessionId: string;
  /** Sends the session cookie to the browser if this platform sets it; an empty id deletes the cookie. */
  setSessionCookie(sessionid: string): void;
}

/** A call to an endpoint that requires a signed-in user. */
export interface SignedInCall extends EndpointCall {
  session: Session;
  person: Person;
}

/**
 * Who may call an endpoint. `anyone` includes visitors, but not requests with an expired session. `unchecked` also
 * accepts an expired session, for example to sign in again or to open a link from a message.
 */
export type Audience = "anyone" | "signedIn" | "backOffice" | "unchecked";

/**
 * Names of the accepted parameters, separated by blanks; "*" accepts all. Requests with other parameters are rejected,
 * except for those that all endpoints accept, such as `lang`.
 */
type SpaceSeparatedNames = string;

interface AcceptedParameters {
  accepts?: SpaceSeparatedNames;
  /** Additional parameters that are accepted only in the URL, for requests with a body. */
  query?: SpaceSeparatedNames;
  /** The convention to which the endpoint belongs. Without one, every platform has to offer the endpoint. */
  convention?: Convention;
}

type EndpointResponse = Envelope | Response;

export interface Endpoint {
  api: "rest" | "function" | "service";
  method: string;
  /**
   * REST path (or several, separated by blanks), function name, or file, service and function:
   * "token.php/user/loginUserWithAuthMode".
   */
  name: string;
  audience: Audience;
  accepts: Set<string>;
  query: Set<string>;
  convention: Convention | undefined;
  answer(call: EndpointCall): EndpointResponse | Promise<EndpointResponse>;
}

const toNameSet = (names = "") => new Set(names.split(/\s+/).filter(Boolean));

type EndpointHandler<AllowedAudience extends Audience> = (
  call: AllowedAudience extends "signedIn" | "backOffice" ? SignedInCall : EndpointCall,
) => EndpointResponse | Promise<EndpointResponse>;

const endpoint =
  (api: Endpoint["api"]) =>
  <AllowedAudience extends Audience>(
    method: string,
    name: string,
    audience: AllowedAudience,
    parameters: AcceptedParameters,
    handler: EndpointHandler<AllowedAudience>,
  ): Endpoint => ({
    api,
    method,
    name,
    audience,
    accepts: toNameSet(parameters.accepts),
    query: toNameSet(parameters.query),
    convention: parameters.convention,
    // The cast is safe, because `dispatch` rejects requests without a user before it calls a handler that requires one.
    answer: handler as Endpoint["answer"],
  });

/**
 * Defines an endpoint of the REST API: `rest("PUT", "users/:id", "signedIn", { accepts: "fname lname" }, (call) =>
 * ok())`
 */
export const rest = endpoint("rest");
/** Defines an endpoint with the URL `json.php?fn=<name>`. */
export const fn = endpoint("function");
/**
 * Defines a function for visitors that accepts its parameters in the URL, and also in the body if the platform offers
 * the convention `formPosts`.
 */
export const formEndpoints = (name: string, accepts: SpaceSeparatedNames, handler: EndpointHandler<"anyone">) => [
  fn("GET", name, "anyone", { accepts }, handler),
  fn("POST", name, "anyone", { accepts, convention: "formPosts" }, handler),
];
/**
 * Defines an endpoint of `token.php`, `guest.php` or `backoffice.php`. The URL `token.php?service=download&fn=file` has
 * the name "token.php/download/file".
 */
export const service = endpoint("service");
