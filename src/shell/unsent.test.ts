import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { unsentWords } from "./unsent.ts";

it("gives words back to whoever wrote them, and loses them when somebody else looks", () => {
  let user: string | undefined;
  const KIV = fakeKiv({ getLoggedUserId: () => user, getDbName: () => "demo", isKioskKiv: () => false });
  // As after a reload.
  const unsent = () => unsentWords<{ text: string }>(KIV, "letter");
  const found = (...readers: (string | undefined)[]) =>
    readers.map((reader) => {
      user = reader;
      return unsent().read()?.text;
    });
  unsent().keep("1", { text: "Dear doctor" });
  expect(found("1", "1")).toEqual(["Dear doctor", "Dear doctor"]);
  expect(found("2", "1")).toEqual([undefined, undefined]);
  unsent().keep(undefined, { text: "Dear clinic" });
  expect(found(undefined)).toEqual([undefined]);
});
