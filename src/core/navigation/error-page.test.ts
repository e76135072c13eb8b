/*
 * Checks which text the error page shows when the alert of a failed request and the failed page
 * come in either order. Each test gets a new KIV with real regions in the document, and a mock
 * counts how often the alert is cleared. The error page module remembers the latest error until
 * the next timer, so the order of calls and the waits for setTimeout matter here.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Region, View } from "../../framework/index.ts";
import type { AlertOptions } from "../page/commands.ts";
import { fakeKiv } from "../testing.ts";
import { showAlertOnErrorPage, showErrorPage } from "./error-page.ts";

const clearAlert = vi.fn();
let KIV = fakeKiv();

beforeEach(() => {
  clearAlert.mockClear();
  document.body.innerHTML = "<main id='main-region'></main><div id='alert-region'></div>";
  window.KIV_globals = {};
  KIV = fakeKiv({
    TM: { unblockLoading: () => {} },
    mainRegion: new Region("#main-region"),
    alertRegion: new Region("#alert-region"),
    // The same page as the one that fails below, so showErrorPage adds no button to the start
    // page.
    getFirstActivePage: () => ({ page: "reservations", route: "" }),
  });
  KIV.commands.setHandler("KIV:clearAlert", clearAlert);
  // An ordinary view, so the first alert finds no error page and showAlertOnErrorPage returns
  // false.
  KIV.mainRegion.show(new View(), "never ages");
});

const showFailedReservations = () => showErrorPage(KIV, "reservations", "reservations");
const getProblemText = () => document.querySelector("[data-e2eid='page-problem'] p")?.textContent;
/**
 * Holds an entity and a tag to show that the page gets plain text: this becomes "It's late".
 */
const alert: AlertOptions = { type: "danger", msg: "It&#39;s <b>late</b>" };

test("the error page shows the request's error, whether it comes before or after the page", async () => {
  expect(showAlertOnErrorPage(KIV, alert)).toBe(false);
  showFailedReservations();
  expect([getProblemText(), clearAlert.mock.calls.length]).toEqual(["It's late", 1]);
  expect(showAlertOnErrorPage(KIV, { ...alert, msg: "Closed" })).toBe(true);
  expect(getProblemText()).toBe("Closed");
  // After an error the code that has sent the request shows the error page again, which must keep the text.
  showFailedReservations();
  expect(getProblemText()).toBe("Closed");
  // Lets the timer empty the remembered error text, which would otherwise reach the next test.
  await new Promise((resolve) => setTimeout(resolve));
});

test("removes the text about the network when the connection is back", () => {
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  showFailedReservations();
  expect(getProblemText()).toBe("Network Down");
  online.mockRestore();
  // The view's listener swaps the text only while it still is the one about the network.
  window.dispatchEvent(new Event("online"));
  expect(getProblemText()).toBe("Page Failed Text");
});

test.each<[string, AlertOptions]>([
  ["has a link", { ...alert, msg: "<a href='#x'>Call</a>" }],
  ["is about another page", { ...alert, isFromPreviousPage: true }],
  ["is a success", { ...alert, type: "success" }],
  ["was shown before the page failed", alert],
])("does not show an alert on the error page if it %s", async (situation, alertOptions) => {
  showAlertOnErrorPage(KIV, alertOptions);
  // The other rows return before any text is remembered; this one does remember it and has to
  // outlast the timer.
  if (situation === "was shown before the page failed") await new Promise((resolve) => setTimeout(resolve));
  showFailedReservations();
  expect([getProblemText(), clearAlert.mock.calls.length]).toEqual(["Page Failed Text", 0]);
});
