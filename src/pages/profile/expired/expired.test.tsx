/*
 * Plays through a password renewal on fake time and checks whether the page changes afterwards:
 * once normally, and not at all if the person has already left for another page.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { noteLeftPage } from "../../../core/page/left-page.ts";
import { sessionKiv } from "../../../core/session/session-testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { expiredPasswordPage } from "./page.tsx";

// Real timers come back after each case, so that fake time does not reach into the next one.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it.each([
  ["leads on", false],
  ["leads nobody away who has chosen another page, which is still on its way", true],
])("once the new password is saved, the page %s", async (_case, isLeft) => {
  vi.useFakeTimers();
  const ok = { result: "OK" } as const;
  const answers = { "password/_validatestrength": ok, "users/7/_password": ok };
  const { KIV, changePage, signIn } = sessionKiv({ answers });
  signIn({ pwd_expired: 1 });
  // With empty `constants` the comparison with the back office source is false, so the ordinary
  // way on is tested.
  Object.assign(KIV, { constants: {}, isValidationEnabled: () => false });
  const { container } = render(<KivProvider value={KIV}>{expiredPasswordPage(false)}</KivProvider>);
  // Moves the clock and lets pending promises and React updates finish, so each step sees the
  // result of the one before.
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  fireEvent.change(container.querySelector("input") as HTMLInputElement, { target: { value: "Stronger-2026" } });
  await pass(1000);
  fireEvent.click(screen.getByRole("button", { name: "Save New Password" }));
  await pass(1000);
  // `getByRole` throws if the confirmation is missing, which makes this line a check that the save
  // succeeded.
  screen.getByRole("status");
  // Comes before the 3000 ms of the confirmation are over; the next step passes 5000 ms.
  if (isLeft) noteLeftPage();
  await pass(5000);
  expect(changePage).toHaveBeenCalledTimes(isLeft ? 0 : 1);
});
