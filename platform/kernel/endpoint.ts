import type { Person } from "../demo/people.ts";
import type { Session } from "../resources/sessions-store.ts";
import type { Clinic } from "./clinic.ts";
import type { Fields } from "./fields.ts";
import type { Envelope } from "./responses.ts";

export interface EndpointCall {
  clinic: Clinic;
  method: string;
  /** Values of the path's placeholders, decoded: `id` for "users/:id". */
  path: Record<string, string>;
  /** Fields from the query and the body, without the parameters that every request carries. */
  data: Fields;
  lang: string;
  /** Undefined unless the request contains the id of an active session. */
  session: Session | undefined;
  /** The user of the session. */
  person: Person | undefined;
  /** Session id from the cookie. Start requests contain no other one. */
  cookieSessionId: string;
  /** Sends the session cookie to the browser; an empty id deletes the cookie. */
  setSessionCookie(sessionid: string): void;
}

/** A call to an endpoint that requires a signed-in user. */
export interface SignedInCall extends EndpointCall {
  session: Session;
  person: Person;
}

/**
 * Who may call an endpoint. `anyone` still rejects an expired session. `unchecked` also accepts an expired one, because
 * these requests begin or end a session.
 */
export type Audience = "anyone" | "signedIn" | "backOffice" | "unchecked";

/** Accepted parameters, separated by blanks. Requests with other parameters are rejected. */
type ParameterNames = string;

interface EndpointParameters {
  accepts?: ParameterNames;
  /** Accepted query parameters of a request whose data is in the body. */
  query?: ParameterNames;
}

type EndpointResponse = Envelope | Response;

export interface Endpoint {
  api: "rest" | "function" | "service";
  method: string;
  /**
   * REST path (or several, separated by blanks), function name, or file and service such as "token.php
   * user/loginUserWithAuthMode".
   */
  name: string;
  audience: Audience;
  accepts: Set<string>;
  query: Set<string>;
  answer(call: EndpointCall): EndpointResponse | Promise<EndpointResponse>;
}

const words = (names = "") => new Set(names.split(/\s+/).filter(Boolean));

type EndpointHandler<AllowedAudience extends Audience> = (
  call: AllowedAudience extends "signedIn" | "backOffice" ? SignedInCall : EndpointCall,
) => EndpointResponse | Promise<EndpointResponse>;

const endpoint =
  (api: Endpoint["api"]) =>
  <AllowedAudience extends Audience>(
    method: string,
    name: string,
    audience: AllowedAudience,
    parameters: EndpointParameters,
    handler: EndpointHandler<AllowedAudience>,
  ): Endpoint => ({
    api,
    method,
    name,
    audience,
    accepts: words(parameters.accepts),
    query: words(parameters.query),
    // The cast is safe because the dispatcher checks the audience before it calls the endpoint.
    answer: handler as Endpoint["answer"],
  });

/** `rest("PUT", "users/:id", "signedIn", { accepts: "fname lname" }, (call) => ok())` */
export const rest = endpoint("rest");
/** `json.php?fn=<name>` */
export const fn = endpoint("function");
/** `token.php?service=<service>&fn=<name>`, and the other URLs that links in messages open. */
export const service = endpoint("service");
