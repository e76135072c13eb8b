import { demoPassword } from "./demo/people.ts";
import type { Platform } from "./start-platform.ts";

export interface ResponseBody {
  result: string;
  exception?: string;
  msg?: string;
  sessionid?: string;
  return?: unknown;
  [member: string]: unknown;
}

/** Friday, 10:00 at the clinic, which is an hour ahead of UTC. */
export const FRIDAY_MORNING = "2026-02-06T09:00:00Z";

export const getResults = <Item>(response: ResponseBody): Item[] => (response.return as { results: Item[] }).results;

/** Returns a single record, which the platform sends directly or in `results`, or the first record of a list. */
export const getRecord = ({ return: value }: ResponseBody): Record<string, unknown> => {
  const record = value as Record<string, unknown>;
  return [(record.results as Record<string, unknown> | undefined) ?? record].flat()[0] ?? {};
};

/**
 * Creates functions that send requests to the platform. They call `getPlatform` for each request, because tests start
 * the platform later.
 */
export const createTestClient = (getPlatform: () => Platform) => {
  const call = async (method: string, path: string, options: { sessionid?: string; data?: object | string } = {}) => {
    const { sessionid, data } = options;
    const response = await fetch(getPlatform().url + path, {
      method,
      headers: sessionid ? { authorization: `Bearer ${sessionid}` } : {},
      ...(data === undefined ? {} : { body: typeof data === "string" ? data : JSON.stringify(data) }),
    });
    return { body: (await response.json()) as ResponseBody, cookie: response.headers.get("set-cookie"), response };
  };

  const rest = async (method: string, path: string, sessionid = "", data?: object | string) =>
    (await call(method, `/api/v3/demo/${path}`, { sessionid, data })).body;

  const login = (user: string, secret = demoPassword) =>
    call("POST", "/json.php?fn=login&sessionid=", {
      data: new URLSearchParams({ user, password: secret }).toString(),
    });

  const signIn = async (user: string) => String((await login(user)).body.sessionid);

  return { call, rest, login, signIn };
};
