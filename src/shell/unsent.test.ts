import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { unsentWords } from "./unsent.ts";

it("gives words back to whoever wrote them, and loses them when somebody else looks", () => {
  let user: string | undefined;
  const unsent = unsentWords<string>(fakeKiv({ getLoggedUserId: () => user }));
  const found = (...readers: (string | undefined)[]) =>
    readers.map((reader) => {
      user = reader;
      return unsent.take();
    });
  unsent.keep("1", "Dear doctor");
  expect(found("1", "1")).toEqual(["Dear doctor", undefined]);
  unsent.keep("1", "Dear doctor");
  expect(found("2", "1")).toEqual([undefined, undefined]);
  unsent.keep(undefined, "Dear clinic");
  expect(found(undefined)).toEqual([undefined]);
});
