import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { UpdatePrivacyForm } from "./update-privacy-form.tsx";

afterEach(cleanup);

function open(answer: object) {
  const alert = vi.fn();
  const ajaxRest = vi.fn().mockResolvedValue(answer);
  const members = { ajaxRest, setPrivacyHistoryPrivacyModified: vi.fn(), goToAnchorPage: vi.fn() };
  const KIV = fakeKiv({
    ...members,
    localStorage: windowStore(),
    getPrivacyHistoryPrivacyModified: () => null,
    getLoggedUserId: () => "1001",
    getDbName: () => "demo",
    isUserHeld: () => false,
    isLoggedIn: () => true,
    isOneTimeUser: () => false,
    isSSOUser: () => false,
    checkUserLanguage: () => undefined,
    constants: {},
    config: { isMobile: () => false, getInstanceConfig: () => "", get: () => "en", getAccessPointConfig: () => ({}) },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  render(
    <KivProvider value={KIV}>
      <UpdatePrivacyForm />
    </KivProvider>,
  );
  return { ...members, alert };
}

const update = () => fireEvent.click(screen.getByRole("button", { name: "Update" }));
const tick = () => fireEvent.click(screen.getByRole("checkbox"));

it("sends the acceptance once it is given, and leads on", async () => {
  const page = open({ result: "OK", return: 1770000000 });
  update();
  tick();
  tick();
  update();
  expect(page.ajaxRest).not.toHaveBeenCalled();
  tick();
  update();
  await waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalledWith(null, "search"));
  expect(page.setPrivacyHistoryPrivacyModified).toHaveBeenCalledWith(1770000000);
});

it("keeps the form after a refusal", async () => {
  const page = open({ result: "ERROR", msg: "Not now" });
  tick();
  update();
  const alert = expect.objectContaining({ type: "danger", msg: "Not now" });
  await waitFor(() => expect(page.alert).toHaveBeenCalledWith(alert));
  expect((await screen.findByRole("checkbox")).getAttribute("aria-checked")).toBe("true");
  expect(page.goToAnchorPage).not.toHaveBeenCalled();
});
