/*
 * Turns a received request into a call of the one endpoint that matches its API, path and method.
 * The path is matched first, then the parameters are checked against what the endpoint accepts,
 * and then the session and the user against its audience. A failed check throws, so a handler runs
 * only after all of them have passed. Handlers that need a signed-in user rely on this order.
 */
import { mayUseBackOffice, people } from "../demo/people.ts";
import { findSession } from "../resources/sessions-store.ts";
import type { Clinic } from "./clinic.ts";
import { offersConvention } from "./conventions.ts";
import type { Endpoint, EndpointCall } from "./endpoint.ts";
import { type Fields, parseBody, parseForm, toText } from "./fields.ts";
import { appMistake, exception } from "./responses.ts";

/** A request as it was received, before any check. */
export interface IncomingCall {
  api: Endpoint["api"];
  method: string;
  /**
   * Still percent-encoded; only the segments that fill placeholders are decoded.
   */
  name: string;
  query: string;
  body: string;
  /**
   * Session id of REST and service calls; function calls carry theirs in the query.
   */
  bearer: string;
  cookieSessionId: string;
}

/**
 * Accepted in the query of every endpoint, but not in a body unless the endpoint lists them.
 */
const commonParameters = new Set(
  "fn service dbName version lang client nocache kiosk auth_mode fromApp application kivAllowMultipleReservations cacheKiv".split(
    " ",
  ),
);

/**
 * Dropping empty segments makes leading, trailing and doubled slashes irrelevant.
 */
const splitPath = (path: string) => path.split("/").filter(Boolean);

/**
 * Runs after the path is split, so an encoded slash (`%2F`) stays inside its value.
 */
const decodeSegment = (segment: string): string => {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw appMistake(`"${segment}" is not encoded as a part of an address.`);
  }
};

/** Returns the values of the pattern's placeholders, or undefined if the path does not match the pattern. */
const matchPath = (pattern: string, path: string): Record<string, string> | undefined => {
  const patternSegments = splitPath(pattern);
  const pathSegments = splitPath(path);
  // Without this check, "users/:id" would also match "users/5/downloads", because the loop only
  // visits the pattern's segments.
  if (patternSegments.length !== pathSegments.length) return undefined;
  const pathParameters: Record<string, string> = {};
  for (const [position, patternSegment] of patternSegments.entries()) {
    const value = pathSegments[position] ?? "";
    if (patternSegment.startsWith(":")) pathParameters[patternSegment.slice(1)] = decodeSegment(value);
    else if (patternSegment !== value) return undefined;
  }
  return pathParameters;
};

/**
 * Yields one more than the number of colons, 2 for "users/:id" and 1 for "users/_forgot"; only the
 * order matters.
 */
const countPlaceholders = (endpoint: Endpoint) => endpoint.name.split(":").length;

const findEndpoint = (endpoints: Endpoint[], { api, method, name }: IncomingCall) => {
  const matches = endpoints
    .filter((endpoint) => endpoint.api === api)
    .flatMap((endpoint) => endpoint.name.split(" ").map((pattern) => ({ endpoint, path: matchPath(pattern, name) })))
    .filter((match) => match.path !== undefined)
    // Prefers patterns with fewer placeholders. Otherwise "users/:id" would match the path "users/_forgot".
    .sort((a, b) => countPlaceholders(a.endpoint) - countPlaceholders(b.endpoint));
  if (!matches.length) throw appMistake(`The platform knows no "${name}".`);
  // Searches all matching paths in sorted order, so a more specific path with another method does
  // not hide one that offers this method.
  const match = matches.find(({ endpoint }) => endpoint.method.split(" ").includes(method));
  if (!match) throw appMistake(`${method} is not offered on "${name}".`, "HTTP_METHOD_NOT_IMPLEMENTED");
  return { endpoint: match.endpoint, path: match.path ?? {} };
};

const rejectUnknownParameters = (
  endpoint: Endpoint,
  source: string,
  fields: Fields,
  isAccepted: (name: string) => boolean,
) => {
  const unknownNames = Object.keys(fields).filter((name) => !isAccepted(name));
  if (unknownNames.length) {
    throw appMistake(
      `${endpoint.name} does not take the ${source} parameter ${unknownNames.map((name) => `"${name}"`).join(", ")}.`,
      "STAND_IN_UNKNOWN_PARAMETER",
    );
  }
};

/**
 * Returns the endpoint's own fields as `data`, and the whole query as well, because `dispatch`
 * still needs `sessionid` and `lang` from it.
 */
const parseCallData = (endpoint: Endpoint, incoming: IncomingCall): { data: Fields; query: Fields } => {
  const query = parseForm(incoming.query);
  const hasBody = incoming.method === "POST" || incoming.method === "PUT";
  const { accepts, query: queryParameters } = endpoint;
  const acceptsAll = accepts.has("*");
  const isCommon = (name: string) =>
    commonParameters.has(name) ||
    (name === "sessionid" && endpoint.api === "function" && endpoint.name !== "start_new_kiv");
  // Without a body, the data can only be in the URL. Functions may have it there even with a POST;
  // other endpoints must list such parameters in `query`.
  const hasDataInQuery = !hasBody || endpoint.api === "function";
  rejectUnknownParameters(
    endpoint,
    "query",
    query,
    (name) =>
      isCommon(name) ||
      queryParameters.has(name) ||
      queryParameters.has("*") ||
      (hasDataInQuery && (acceptsAll || accepts.has(name))),
  );
  let body: Fields = {};
  if (hasBody) {
    try {
      body = parseBody(incoming.body);
    } catch {
      throw appMistake(`The body of ${endpoint.name} is neither a form nor JSON.`);
    }
    rejectUnknownParameters(endpoint, "body", body, (name) => acceptsAll || accepts.has(name));
  }
  // With `?lang=de&id=5`, only `id` becomes data, unless the endpoint itself lists `lang`.
  const queryData = Object.entries(query).filter(
    ([name]) => !isCommon(name) || accepts.has(name) || queryParameters.has(name),
  );
  // The body wins if a name occurs in both.
  return { data: { ...Object.fromEntries(queryData), ...body }, query };
};

export const dispatch = async (
  clinic: Clinic,
  endpoints: Endpoint[],
  incoming: IncomingCall,
  setSessionCookie: (sessionid: string) => void,
) => {
  const { endpoint, path } = findEndpoint(endpoints, incoming);
  if (endpoint.convention && !offersConvention(clinic, endpoint.convention))
    throw exception("HTTP_METHOD_NOT_IMPLEMENTED", `This platform does not offer "${endpoint.name}".`);
  const { data, query } = parseCallData(endpoint, incoming);
  const sessionid = endpoint.api === "function" ? toText(query.sessionid) : incoming.bearer;
  const session = sessionid ? findSession(clinic, sessionid) : undefined;
  const person = session && people(clinic).get(session.userid);

  // Comes before the sign-in check, so that an expired session gets its own exception code.
  // Endpoints that are `unchecked` go on without a session.
  if (endpoint.audience !== "unchecked" && sessionid && !session) {
    throw exception("VELQUIN_NOT_LOGGED_IN", "Your session has ended. Please sign in again.");
  }
  // Also covers a session whose user is no longer among the clinic's people.
  if (["signedIn", "backOffice"].includes(endpoint.audience) && !person) {
    throw exception("VELQUIN_LOGIN_FIRST", "Please sign in first.");
  }
  if (endpoint.audience === "backOffice" && person && !mayUseBackOffice(person)) {
    throw exception("VELQUIN_LOGIN_FIRST", "This page is for the clinic's staff.");
  }
  const call: EndpointCall = {
    clinic,
    method: incoming.method,
    path,
    data,
    lang: toText(query.lang) || toText(clinic.settings.defaultLanguage),
    session,
    person,
    cookieSessionId: incoming.cookieSessionId,
    setSessionCookie,
  };
  return endpoint.answer(call);
};
