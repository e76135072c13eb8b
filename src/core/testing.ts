import { createApplication, type Kiv } from "./kiv.ts";

/**
 * An application object for tests: real buses, and of the other members only the given ones, so that a test shows what
 * the code under test relies on.
 */
export function fakeKiv(members: { [Name in keyof Kiv]?: unknown } = {}): Kiv {
  return Object.assign(createApplication(), members) as Kiv;
}
