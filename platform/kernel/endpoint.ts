import type { Person } from "../demo/people.ts";
import type { Session } from "../resources/sessions-store.ts";
import type { Envelope } from "./answers.ts";
import type { Clinic } from "./clinic.ts";
import type { Fields } from "./fields.ts";

export interface Call {
  clinic: Clinic;
  method: string;
  /** Parts of the path that the endpoint names with a colon, decoded. */
  path: Record<string, string>;
  /** Everything sent, from the query and the body, without the parameters that every request carries. */
  data: Fields;
  lang: string;
  /** Set when the request names a running session. */
  session: Session | undefined;
  /** Whose session it is. */
  person: Person | undefined;
  /** The session that only the cookie knows; a start request names none itself. */
  cookieSessionId: string;
  /** Hands the session to the browser; an empty id takes it away. */
  setSessionCookie(sessionid: string): void;
}

/** A call that could only be made by somebody signed in. */
export interface SignedInCall extends Call {
  session: Session;
  person: Person;
}

/**
 * Who may call: `anyone` (a session that has ended is refused), `signedIn`, `backOffice`,
 * or `unchecked`, for the requests that begin or end a session and must work with an old one.
 */
export type Audience = "anyone" | "signedIn" | "backOffice" | "unchecked";

/** Accepted parameters, separated by blanks; any other one is refused by name. */
type Names = string;

interface Contract {
  accepts?: Names;
  /** Query parameters of a request that sends its data in the body. */
  query?: Names;
}

type Reply = Envelope | Response;

export interface Endpoint {
  api: "rest" | "function" | "service";
  method: string;
  /** REST path (several, separated by blanks, when they answer alike), function name, or file and service such as "token.php user/loginUserWithAuthMode". */
  name: string;
  audience: Audience;
  accepts: Set<string>;
  query: Set<string>;
  answer(call: Call): Reply | Promise<Reply>;
}

const words = (names = "") => new Set(names.split(/\s+/).filter(Boolean));

type Answer<For extends Audience> = (
  call: For extends "signedIn" | "backOffice" ? SignedInCall : Call,
) => Reply | Promise<Reply>;

const endpoint =
  (api: Endpoint["api"]) =>
  <For extends Audience>(
    method: string,
    name: string,
    audience: For,
    contract: Contract,
    answer: Answer<For>,
  ): Endpoint => ({
    api,
    method,
    name,
    audience,
    accepts: words(contract.accepts),
    query: words(contract.query),
    // The dispatcher calls an endpoint only with the kind of call that its audience promises.
    answer: answer as Endpoint["answer"],
  });

/** `rest("PUT", "users/:id", "signedIn", { accepts: "fname lname" }, (call) => ok())` */
export const rest = endpoint("rest");
/** `json.php?fn=<name>` */
export const fn = endpoint("function");
/** `token.php?service=<service>&fn=<name>` and the other addresses that links lead to. */
export const service = endpoint("service");
