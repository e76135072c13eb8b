import { mayUseBackOffice, people } from "../demo/people.ts";
import { findSession } from "../resources/sessions-store.ts";
import { exception, mistake } from "./answers.ts";
import type { Clinic } from "./clinic.ts";
import type { Call, Endpoint } from "./endpoint.ts";
import { type Fields, parseBody, parseForm, text } from "./fields.ts";

/** What came in over the wire, before anything about it is believed. */
export interface Incoming {
  api: Endpoint["api"];
  method: string;
  name: string;
  query: string;
  body: string;
  bearer: string;
  cookieSessionId: string;
}

const everyRequest = new Set(
  "fn service dbName version lang client nocache kiosk auth_mode fromApp application kivAllowMultipleReservations cacheKiv".split(
    " ",
  ),
);

const segments = (path: string) => path.split("/").filter(Boolean);

const decoded = (segment: string): string => {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw mistake(`"${segment}" is not encoded as a part of an address.`);
  }
};

/** Parts of the path by name, or nothing when the endpoint has another path. */
const matchPath = (pattern: string, path: string): Record<string, string> | undefined => {
  const wanted = segments(pattern);
  const given = segments(path);
  if (wanted.length !== given.length) return undefined;
  const named: Record<string, string> = {};
  for (const [position, part] of wanted.entries()) {
    const value = given[position] ?? "";
    if (part.startsWith(":")) named[part.slice(1)] = decoded(value);
    else if (part !== value) return undefined;
  }
  return named;
};

const placeholders = (endpoint: Endpoint) => endpoint.name.split(":").length;

const findEndpoint = (endpoints: Endpoint[], { api, method, name }: Incoming) => {
  const matches = endpoints
    .filter((endpoint) => endpoint.api === api)
    .flatMap((endpoint) => endpoint.name.split(" ").map((pattern) => ({ endpoint, path: matchPath(pattern, name) })))
    .filter((match) => match.path !== undefined)
    // "users/_forgot" is itself, not the user with the id "_forgot".
    .sort((a, b) => placeholders(a.endpoint) - placeholders(b.endpoint));
  if (!matches.length) throw mistake(`The platform knows no "${name}".`);
  const match = matches.find(({ endpoint }) => endpoint.method.split(" ").includes(method));
  if (!match) throw mistake(`${method} is not offered on "${name}".`, "HTTP_METHOD_NOT_IMPLEMENTED");
  return { endpoint: match.endpoint, path: match.path ?? {} };
};

const checkNames = (endpoint: Endpoint, place: string, fields: Fields, accepted: (name: string) => boolean) => {
  const unknown = Object.keys(fields).filter((name) => !accepted(name));
  if (unknown.length) {
    throw mistake(
      `${endpoint.name} does not take the ${place} parameter ${unknown.map((name) => `"${name}"`).join(", ")}.`,
      "STAND_IN_UNKNOWN_PARAMETER",
    );
  }
};

const readData = (endpoint: Endpoint, incoming: Incoming): { data: Fields; query: Fields } => {
  const query = parseForm(incoming.query);
  const hasBody = incoming.method === "POST" || incoming.method === "PUT";
  const { accepts, query: inQuery } = endpoint;
  const free = accepts.has("*");
  const common = (name: string) =>
    everyRequest.has(name) ||
    (name === "sessionid" && endpoint.api === "function" && endpoint.name !== "start_new_kiv");
  const dataInQuery = !hasBody || endpoint.api === "function";
  checkNames(
    endpoint,
    "query",
    query,
    (name) => common(name) || inQuery.has(name) || inQuery.has("*") || (dataInQuery && (free || accepts.has(name))),
  );
  let body: Fields = {};
  if (hasBody) {
    try {
      body = parseBody(incoming.body);
    } catch {
      throw mistake(`The body of ${endpoint.name} is neither a form nor JSON.`);
    }
    checkNames(endpoint, "body", body, (name) => free || accepts.has(name));
  }
  const wanted = Object.entries(query).filter(([name]) => !common(name) || accepts.has(name) || inQuery.has(name));
  return { data: { ...Object.fromEntries(wanted), ...body }, query };
};

export const dispatch = async (
  clinic: Clinic,
  endpoints: Endpoint[],
  incoming: Incoming,
  setSessionCookie: (sessionid: string) => void,
) => {
  const { endpoint, path } = findEndpoint(endpoints, incoming);
  const { data, query } = readData(endpoint, incoming);
  const sessionid = endpoint.api === "function" ? text(query.sessionid) : incoming.bearer;
  const session = sessionid ? findSession(clinic, sessionid) : undefined;
  const person = session && people(clinic).get(session.userid);

  if (endpoint.audience !== "unchecked" && sessionid && !session) {
    throw exception("VELQUIN_NOT_LOGGED_IN", "Your session has ended. Please sign in again.");
  }
  if (["signedIn", "backOffice"].includes(endpoint.audience) && !person) {
    throw exception("VELQUIN_LOGIN_FIRST", "Please sign in first.");
  }
  if (endpoint.audience === "backOffice" && person && !mayUseBackOffice(person)) {
    throw exception("VELQUIN_LOGIN_FIRST", "This page is for the clinic's staff.");
  }
  const call: Call = {
    clinic,
    method: incoming.method,
    path,
    data,
    lang: text(query.lang) || text(clinic.settings.defaultLanguage),
    session,
    person,
    cookieSessionId: incoming.cookieSessionId,
    setSessionCookie,
  };
  return endpoint.answer(call);
};
