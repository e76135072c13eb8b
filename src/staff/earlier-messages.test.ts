/*
 * Plays three changes of patient in a row and checks where `gatherMessages` puts the messages each
 * time. The order matters, as each call relies on the times and the line that earlier calls left
 * behind.
 */
import { expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { gatherMessages } from "./earlier-messages.ts";

test("for the next patient several messages that were read take one line, and a success that was read goes", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  document.body.innerHTML = `<div id="alert-region"></div>`;
  const region = document.getElementById("alert-region") as HTMLElement;
  const KIV = fakeKiv({ isAdminLoggedIn: () => true, alertRegion: { el: region } });
  const tell = (name: string, type: string, age: number) => {
    const place = Object.assign(document.createElement("div"), { id: `late-alert-${name}` });
    place.dataset.at = String(Date.now() - age);
    place.innerHTML = `<p class="qv-alert--${type}">${name}<button class="js-alert-close"></button></p>`;
    place.querySelector("button")?.addEventListener("click", () => place.replaceChildren());
    // Lands behind the region, so a message found in front of it must have been moved there.
    document.body.append(place);
  };
  const line = () => region.previousElementSibling as HTMLDetailsElement;
  const listed = () => [...line().querySelectorAll("p")].map(({ textContent }) => textContent);

  const standing = () => [...document.body.children].map(({ id, tagName }) => id || tagName);

  tell("refused", "danger", 60_000);
  tell("unknown", "warning", 60_000);
  tell("read", "success", 60_000);
  gatherMessages(KIV);
  // The closed success still stands, emptied, behind the region; the slice leaves it out.
  expect(standing().slice(0, 3)).toEqual(["late-alert-refused", "late-alert-unknown", "alert-region"]);

  vi.advanceTimersByTime(10_000);
  tell("late", "danger", 100);
  gatherMessages(KIV);
  expect(standing().slice(0, 3)).toEqual(["DETAILS", "late-alert-late", "alert-region"]);

  vi.advanceTimersByTime(10_000);
  gatherMessages(KIV);
  // All three are taken out and put back in page order, so the newest comes last.
  expect([line().tagName, line().open, listed()]).toEqual(["DETAILS", false, ["refused", "unknown", "late"]]);
  vi.useRealTimers();
  // The list of buttons is static, so the loop reaches each one although every click removes its
  // button.
  for (const button of line().querySelectorAll("button")) button.click();
  // The line hides itself in a MutationObserver, which runs after the clicks, hence the wait.
  await vi.waitFor(() => expect(line().hidden).toBe(true));
});
