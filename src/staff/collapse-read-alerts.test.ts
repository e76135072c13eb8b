/*
 * Follows a few alerts through three calls of `collapseReadAlerts`, ten seconds apart. The steps
 * build on each other, because the function keeps its line and the time at which each alert was
 * first moved.
 */
import { expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { collapseReadAlerts } from "./collapse-read-alerts.ts";

test("collapses old messages into one line for the next patient, and closes success messages", async () => {
  // Only the date is faked; the code compares dates and sets no timers.
  vi.useFakeTimers({ toFake: ["Date"] });
  document.body.innerHTML = `<div id="alert-region"></div>`;
  const region = document.getElementById("alert-region") as HTMLElement;
  const KIV = fakeKiv({ isAdminLoggedIn: () => true, alertRegion: { el: region } });
  const showMessage = (name: string, type: string, age: number) => {
    const messageElement = Object.assign(document.createElement("div"), { id: `late-alert-${name}` });
    messageElement.dataset.at = String(Date.now() - age);
    messageElement.innerHTML = `<p class="qv-alert--${type}">${name}<button class="js-alert-close"></button></p>`;
    // Closing empties the element but leaves it in the page, where the selector for alerts then
    // skips it.
    messageElement.querySelector("button")?.addEventListener("click", () => messageElement.replaceChildren());
    document.body.append(messageElement);
  };
  // Finds the line only once no alert stands between it and the region, so it is first used after
  // the third call.
  const getDetailsElement = () => region.previousElementSibling as HTMLDetailsElement;
  const getCollapsedTexts = () => [...getDetailsElement().querySelectorAll("p")].map(({ textContent }) => textContent);

  const getElementNames = () => [...document.body.children].map(({ id, tagName }) => id || tagName);

  showMessage("refused", "danger", 60_000);
  showMessage("unknown", "warning", 60_000);
  showMessage("read", "success", 60_000);
  collapseReadAlerts(KIV);
  // Nothing collapses yet: the time above the page starts with this first call, however old an
  // alert is.
  expect(getElementNames().slice(0, 3)).toEqual(["late-alert-refused", "late-alert-unknown", "alert-region"]);

  vi.advanceTimersByTime(10_000);
  showMessage("late", "danger", 100);
  collapseReadAlerts(KIV);
  // Two alerts have now stood there for 10 seconds, more than the 5 needed, while the new one has
  // just begun.
  expect(getElementNames().slice(0, 3)).toEqual(["DETAILS", "late-alert-late", "alert-region"]);

  vi.advanceTimersByTime(10_000);
  collapseReadAlerts(KIV);
  expect([getDetailsElement().tagName, getDetailsElement().open, getCollapsedTexts()]).toEqual([
    "DETAILS",
    false,
    ["refused", "unknown", "late"],
  ]);
  vi.useRealTimers();
  for (const button of getDetailsElement().querySelectorAll("button")) button.click();
  await vi.waitFor(() => expect(getDetailsElement().hidden).toBe(true));
});
