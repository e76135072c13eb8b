/*
 * Checks who gets an unsent text back: found switches the signed-in user and the owner of the
 * store together, then reads through a fresh unsentWords.
 */
import { expect, it } from "vitest";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { unsentWords } from "./unsent.ts";

it("gives words back to whoever wrote them, and loses them when somebody else comes", () => {
  let user: string | undefined = "1";
  const localStorage = windowStore({}, user);
  const KIV = fakeKiv({ getLoggedUserId: () => user, isKioskKiv: () => false, localStorage });
  // As after a reload.
  const unsent = () => unsentWords<{ text: string }>(KIV, "letter");
  const found = (reader: string | undefined, isAwaited = false) => {
    user = reader;
    localStorage.passOn(reader ?? "", isAwaited);
    return unsent().read()?.text;
  };
  unsent().keep("1", { text: "Dear doctor" });
  // The visitor's read runs forgetDraft too, and the text of an awaited owner must survive that.
  expect([found("1"), found(undefined, true), found("1")]).toEqual(["Dear doctor", undefined, "Dear doctor"]);
  expect([found("2"), found("1")]).toEqual([undefined, undefined]);
  // Without an owner, keep takes its forgetting branch.
  unsent().keep(undefined, { text: "Dear clinic" });
  expect(found(undefined)).toBeUndefined();
});
