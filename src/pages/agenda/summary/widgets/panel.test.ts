/*
 * Checks when a prescription panel closes, releases the scroll lock or stays unopened. openPage
 * opens the Nexodata page on a fake KIV and returns helpers that send messages and read the
 * document, so the tests judge the visible result. The Osigu test instead decides when the mocked
 * script finishes loading.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { fakeKivWithPageHelpers } from "../../../../shell/testing.ts";
import { openNexodata } from "./nexodata.ts";
import { openOsigu } from "./osigu.ts";

/**
 * Vitest moves vi.mock above ordinary declarations, so the object that its factory shares with the
 * tests has to be hoisted too. Each mocked load replaces finishLoading with the function that
 * resolves it.
 */
const script = vi.hoisted(() => ({ finishLoading: () => {} }));
vi.mock(import("../../../../services/external-script.ts"), async (original) => ({
  ...(await original()),
  loadConfiguredScript: () =>
    new Promise((resolve) => {
      script.finishLoading = () => resolve(document.createElement("script"));
    }),
}));

const service = "https://prescriptions.example";

function openPage() {
  const { KIV } = fakeKivWithPageHelpers({ config: { isLocalHost: () => false } });
  openNexodata(KIV, `${service}/write?for=7`, { fname: "Anna", lname: "Rinaldi" });
  const frame = document.querySelector<HTMLIFrameElement>("#nexodata_widget");
  // By default the message seems to come from the opened frame, with the service's origin. A test
  // overrides one of the two to imitate another sender.
  const postMessage = (type: string, origin = service, source: Window | null = frame?.contentWindow ?? null) =>
    window.dispatchEvent(new MessageEvent("message", { data: { type }, origin, source }));
  const isOpen = () => document.querySelector("#nexodata_widget_container") !== null;
  const isLocked = () => document.body.style.position === "fixed";
  return { KIV, postMessage, isOpen, isLocked };
}

beforeEach(() => {
  // openServicePanel inserts the panel after #main-region and would insert nothing without it.
  document.body.innerHTML = '<main id="main-region"></main>';
});

it("closes the prescription page only after a message from its own frame", () => {
  const { postMessage, isOpen, isLocked } = openPage();
  postMessage("cancel", "https://elsewhere.example");
  postMessage("cancel", service, window);
  // Sender and origin are right here, but this type must leave the panel open.
  postMessage("loaded");
  expect([isOpen(), isLocked()]).toEqual([true, true]);
  expect(document.querySelector("#nexodata_widget_container")?.textContent).toContain("Anna Rinaldi");
  postMessage("prescricao");
  expect([isOpen(), isLocked()]).toEqual([false, false]);
});

it("closes the prescription page when the session ends", () => {
  const { KIV, isOpen, isLocked } = openPage();
  KIV.vent.trigger("session:reset");
  expect([isOpen(), isLocked()]).toEqual([false, false]);
});

it("refuses to open a page with an unsafe URL", () => {
  const { KIV } = fakeKivWithPageHelpers({ config: { isLocalHost: () => false } });
  for (const url of ["http://prescriptions.example", "javascript:alert(1)", ""]) {
    expect(() => openNexodata(KIV, url, {})).toThrow();
  }
});

it("does not open a prescription if the doctor has left the page while the script was loading", async () => {
  const { KIV } = fakeKivWithPageHelpers();
  const createWidget = vi.fn();
  window.EPrescriptionWidget = { createWidget };
  let isStillOnPage = true;
  // Not awaited yet, because the load stays pending until finishLoading runs. This leaves time to
  // change isStillOnPage in between.
  const opening = openOsigu(KIV, "L", { fname: "Anna" }, () => isStillOnPage);
  isStillOnPage = false;
  script.finishLoading();
  await opening;
  expect([createWidget.mock.calls.length, document.querySelector("#osigu_widget_container")]).toEqual([0, null]);
});
