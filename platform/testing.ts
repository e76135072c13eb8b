import { demoPassword } from "./demo/people.ts";
import type { Platform } from "./server.ts";

export interface Answer {
  result: string;
  exception?: string;
  msg?: string;
  sessionid?: string;
  return?: unknown;
  [beside: string]: unknown;
}

/** Friday; the clinic is an hour ahead of UTC. */
export const friday = "2026-02-06T09:00:00Z";

export const results = <Item>(answer: Answer): Item[] => (answer.return as { results: Item[] }).results;

/** A single record, whichever way it came. */
export const recordOf = ({ return: value }: Answer): Record<string, unknown> => {
  const record = value as Record<string, unknown>;
  return (record.results as Record<string, unknown> | undefined) ?? record;
};

/** Calls the platform that a test runs at the moment. */
export const clientOf = (platform: () => Platform) => {
  const call = async (method: string, path: string, options: { sessionid?: string; data?: object | string } = {}) => {
    const { sessionid, data } = options;
    const response = await fetch(platform().url + path, {
      method,
      headers: sessionid ? { authorization: `Bearer ${sessionid}` } : {},
      ...(data === undefined ? {} : { body: typeof data === "string" ? data : JSON.stringify(data) }),
    });
    return { answer: (await response.json()) as Answer, cookie: response.headers.get("set-cookie"), response };
  };

  const rest = async (method: string, path: string, sessionid = "", data?: object | string) =>
    (await call(method, `/api/v3/demo/${path}`, { sessionid, data })).answer;

  const login = (user: string, secret = demoPassword) =>
    call("POST", "/json.php?fn=login&sessionid=", {
      data: new URLSearchParams({ user, password: secret }).toString(),
    });

  const signIn = async (user: string) => String((await login(user)).answer.sessionid);

  return { call, rest, login, signIn };
};
