/*
 * Runs one whole cycle of locking and unlocking, including an unlock without a lock and a repeated
 * lock, neither of which may change anything.
 */
import { expect, it } from "vitest";
import { lockBodyScroll, unlockBodyScroll } from "./body-scroll.ts";

it("locks the page's scroll position and restores its style", () => {
  const { body, documentElement } = document;
  body.style.cssText = "color: red;";
  documentElement.scrollTop = 120;
  unlockBodyScroll();
  expect(body.style.cssText).toBe("color: red;");
  lockBodyScroll();
  lockBodyScroll();
  expect(body.style).toMatchObject({ position: "fixed", overflow: "hidden", width: "100%", top: "-120px", color: "" });
  // Clears the position, so that the 120 expected below can only come from the saved value.
  documentElement.scrollTop = 0;
  unlockBodyScroll();
  expect([body.style.cssText, documentElement.scrollTop]).toEqual(["color: red;", 120]);
  documentElement.scrollTop = 50;
  unlockBodyScroll();
  expect(documentElement.scrollTop).toBe(50);
});
