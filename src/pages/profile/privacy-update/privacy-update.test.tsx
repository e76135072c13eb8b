/*
 * Tests the form that asks a user to accept a privacy policy: the tick that enables the button,
 * the request made for the acceptance, the fallback that saves it in the profile, and a refusal of
 * both. `renderForm` mounts the form on a fake KIV that gives every request the same response, and
 * returns the mocks, so a test can replace the first answer before it clicks.
 */
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { UpdatePrivacyForm } from "./update-privacy-form.tsx";

// A form left over from an earlier test would make the role queries find more than one button.
afterEach(cleanup);

function renderForm(response: object) {
  const alert = vi.fn();
  const ajaxRest = vi.fn().mockResolvedValue(response);
  const getLoggedUserId = vi.fn(() => "1001");
  const members = { ajaxRest, getLoggedUserId, setPrivacyHistoryPrivacyModified: vi.fn(), goToAnchorPage: vi.fn() };
  const KIV = fakeKiv({
    ...members,
    localStorage: createTestWindowStore(),
    getPrivacyHistoryPrivacyModified: () => null,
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

const clickUpdate = () => fireEvent.click(screen.getByRole("button", { name: "Update" }));
const clickCheckbox = () => fireEvent.click(screen.getByRole("checkbox"));

it("sends the acceptance only if the checkbox is ticked, and opens the next page", async () => {
  const page = renderForm({ result: "OK", return: 1770000000 });
  // The button is disabled both before the first tick and after the box is unticked again, so
  // neither click sends a request.
  clickUpdate();
  clickCheckbox();
  clickCheckbox();
  clickUpdate();
  expect(page.ajaxRest).not.toHaveBeenCalled();
  clickCheckbox();
  clickUpdate();
  await waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalledWith(null, "search"));
  expect(page.setPrivacyHistoryPrivacyModified).toHaveBeenCalledWith(1770000000);
});

it.each([
  { result: "ERROR", exception: "NO_ANSWER" },
  { result: "ERROR", msg: "Unknown request" },
  { result: "EXCEPTION", exception: "ANY_OTHER" },
])("saves the acceptance in the profile if the platform refuses its own request for it with %o", async (refusal) => {
  const page = renderForm({ result: "OK" });
  // Only the first request gets the refusal. The profile request that follows gets the "OK" from
  // `renderForm`, so the next page opens.
  page.ajaxRest.mockResolvedValueOnce(refusal);
  clickCheckbox();
  clickUpdate();
  await waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalled());
  const savedConsent = expect.objectContaining({
    searchPath: "users/1001",
    ajax: expect.objectContaining({ data: { userid: "1001", privacy: 1 } }),
  });
  expect(page.ajaxRest).toHaveBeenCalledWith(savedConsent);
});

it("saves nothing in the profile of another user who has signed in meanwhile", async () => {
  const page = renderForm({ result: "ERROR", msg: "Unknown request" });
  // The user changes from 1001 to 1002 while the first request is under way, so its refusal must
  // not lead to the profile request.
  page.ajaxRest.mockImplementationOnce(async () => {
    page.getLoggedUserId.mockReturnValue("1002");
    return { result: "ERROR", msg: "Unknown request" };
  });
  clickCheckbox();
  clickUpdate();
  // A spinner replaces the form while saving, so the checkbox is back only once the attempt has
  // ended. Counting the requests earlier could miss a second one.
  await screen.findByRole("checkbox");
  expect(page.ajaxRest).toHaveBeenCalledTimes(1);
});

it("keeps the form after a refusal", async () => {
  // This response answers the profile request too, so the fallback fails as well and the user sees
  // its message.
  const page = renderForm({ result: "ERROR", msg: "Not now" });
  clickCheckbox();
  clickUpdate();
  const alert = expect.objectContaining({ type: "danger", msg: "Not now" });
  await waitFor(() => expect(page.alert).toHaveBeenCalledWith(alert));
  // The tick outlasts the spinner because the form component itself stays mounted and keeps its
  // state.
  expect((await screen.findByRole("checkbox")).getAttribute("aria-checked")).toBe("true");
  expect(page.goToAnchorPage).not.toHaveBeenCalled();
});
