import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { UpdatePrivacyForm } from "./update-privacy-form.tsx";

afterEach(cleanup);

function open(response: object) {
  const alert = vi.fn();
  const ajaxRest = vi.fn().mockResolvedValue(response);
  const members = { ajaxRest, setPrivacyHistoryPrivacyModified: vi.fn(), goToAnchorPage: vi.fn() };
  const KIV = fakeKiv({
    ...members,
    localStorage: createTestWindowStore(),
    getPrivacyHistoryPrivacyModified: () => null,
    getLoggedUserId: () => "1001",
    getDbName: () => "demo",
    isNavigationBlocked: () => false,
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
const clickCheckbox = () => fireEvent.click(screen.getByRole("checkbox"));

it("sends the acceptance only if the checkbox is ticked, and opens the next page", async () => {
  const page = open({ result: "OK", return: 1770000000 });
  update();
  clickCheckbox();
  clickCheckbox();
  update();
  expect(page.ajaxRest).not.toHaveBeenCalled();
  clickCheckbox();
  update();
  await waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalledWith(null, "search"));
  expect(page.setPrivacyHistoryPrivacyModified).toHaveBeenCalledWith(1770000000);
});

it("keeps the form after a refusal", async () => {
  const page = open({ result: "ERROR", msg: "Not now" });
  clickCheckbox();
  update();
  const alert = expect.objectContaining({ type: "danger", msg: "Not now" });
  await waitFor(() => expect(page.alert).toHaveBeenCalledWith(alert));
  expect((await screen.findByRole("checkbox")).getAttribute("aria-checked")).toBe("true");
  expect(page.goToAnchorPage).not.toHaveBeenCalled();
});
