/*
 * Takes the page with fake timers from typing a password to the end of the confirmation, then
 * counts the page changes. Both cases follow the same steps and differ only in whether the page is
 * marked as left during the confirmation.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { markPageAsLeft } from "../../../core/page/page-left-check.ts";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { createExpiredPasswordPage } from "./expired-password-page.tsx";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it.each([
  ["the next page opens", false],
  ["no page opens if the user has already chosen another one", true],
])("after the new password was saved, %s", async (_description, hasLeftPage) => {
  vi.useFakeTimers();
  const ok = { result: "OK" } as const;
  // Prepared responses by request path: first the strength check, then the save.
  const responses = { "password/_validatestrength": ok, "users/7/_password": ok };
  const { KIV, changePage, signIn } = fakeKivWithSession({ responses });
  signIn({ pwd_expired: 1 });
  // The page reads a constant and the save asks whether validation is enabled, so both must exist
  // on the fake.
  Object.assign(KIV, { constants: {}, isValidationEnabled: () => false });
  const { container } = render(<KivProvider value={KIV}>{createExpiredPasswordPage(false)}</KivProvider>);
  // The async variant lets promises settle between timers, and `act` applies the resulting state
  // updates before the next step.
  const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  fireEvent.change(container.querySelector("input") as HTMLInputElement, { target: { value: "Stronger-2026" } });
  await advanceTime(1000);
  fireEvent.click(screen.getByRole("button", { name: "Save New Password" }));
  await advanceTime(1000);
  screen.getByRole("status");
  // Has to happen while the confirmation is showing. The 5000 ms that follow outlast its 3000 ms,
  // so the timer has fired before the count.
  if (hasLeftPage) markPageAsLeft();
  await advanceTime(5000);
  expect(changePage).toHaveBeenCalledTimes(hasLeftPage ? 0 : 1);
});
