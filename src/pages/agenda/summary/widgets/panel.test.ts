import { beforeEach, expect, it, vi } from "vitest";
import { shellKiv } from "../../../../shell/testing.ts";
import { openNexodata } from "./nexodata.ts";
import { openOsigu } from "./osigu.ts";

const script = vi.hoisted(() => ({ arrive: () => {} }));
vi.mock(import("../../../../services/provider-script.ts"), async (original) => ({
  ...(await original()),
  loadConfiguredScript: () =>
    new Promise((resolve) => {
      script.arrive = () => resolve(document.createElement("script"));
    }),
}));

const service = "https://prescriptions.example";

function openPage() {
  const { KIV } = shellKiv({ config: { isLocalHost: () => false } });
  openNexodata(KIV, `${service}/write?for=7`, { fname: "Anna", lname: "Rinaldi" });
  const frame = document.querySelector<HTMLIFrameElement>("#nexodata_widget");
  const say = (type: string, origin = service, source: Window | null = frame?.contentWindow ?? null) =>
    window.dispatchEvent(new MessageEvent("message", { data: { type }, origin, source }));
  const isOpen = () => document.querySelector("#nexodata_widget_container") !== null;
  const isLocked = () => document.body.style.position === "fixed";
  return { KIV, say, isOpen, isLocked };
}

beforeEach(() => {
  document.body.innerHTML = '<main id="main-region"></main>';
});

it("a prescription's page closes when it says so itself, and for nobody else", () => {
  const { say, isOpen, isLocked } = openPage();
  say("cancel", "https://elsewhere.example");
  say("cancel", service, window);
  say("loaded");
  expect([isOpen(), isLocked()]).toEqual([true, true]);
  expect(document.querySelector("#nexodata_widget_container")?.textContent).toContain("Anna Rinaldi");
  say("prescricao");
  expect([isOpen(), isLocked()]).toEqual([false, false]);
});

it("a patient's prescription does not lie over the sign-in page once the session has ended", () => {
  const { KIV, isOpen, isLocked } = openPage();
  KIV.vent.trigger("session:reset");
  expect([isOpen(), isLocked()]).toEqual([false, false]);
});

it("a page without a safe address is not framed", () => {
  const { KIV } = shellKiv({ config: { isLocalHost: () => false } });
  for (const address of ["http://prescriptions.example", "javascript:alert(1)", ""]) {
    expect(() => openNexodata(KIV, address, {})).toThrow();
  }
});

it("a prescription whose script comes late does not open over the next patient", async () => {
  const { KIV } = shellKiv();
  const draw = vi.fn();
  window.EPrescriptionWidget = { createWidget: draw };
  let isOnShow = true;
  const opening = openOsigu(KIV, "L", { fname: "Anna" }, () => isOnShow);
  isOnShow = false;
  script.arrive();
  await opening;
  expect([draw.mock.calls.length, document.querySelector("#osigu_widget_container")]).toEqual([0, null]);
});
