/*
 * Tests which removals a patient can request, how an automatically saved value behaves while
 * requests are running, and how a consent is judged after its response was lost. The tests of the
 * hook hold every response back until they release it, so that they can make changes in between.
 * The last group uses a fake session and fake timers, so it needs neither a platform nor real
 * waiting.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { canRequestRemoval, type RemovalType } from "./removal-request.ts";
import { savePrivacyOption } from "./save-privacy-option.ts";
import { useAutoSavedValue } from "./use-auto-saved-value.ts";

// The second value can be a number or a string, as in 1 and "3". If it is undefined, the result is
// the same as for 0.
it.each([
  ["all removals before the first request", 0, true, ["dossier", "partial", "full"]],
  ["no removal of a health record that is not active", 0, false, ["partial", "full"]],
  ["only the removal of the account after that of past appointments", 1, true, ["full"]],
  ["nothing after the removal of the account", "3", true, []],
  ["no second removal of the health record", 5, true, ["partial", "full"]],
  ["all removals if the platform sends no previous request", undefined, true, ["dossier", "partial", "full"]],
])("a patient can request %s", (_, hide_history, isActive, expectedRemovals) => {
  // Filters the complete list, so that each case also proves which removals are not offered.
  const removals: RemovalType[] = ["dossier", "partial", "full"];
  expect(removals.filter((removal) => canRequestRemoval(removal, hide_history, isActive))).toEqual(expectedRemovals);
});

/** Creates a `save` function whose response arrives when the test calls `respond`. */
function createDelayedSave() {
  // Holds one resolver per call of save, oldest first, so responses arrive in the order of the
  // requests.
  const pendingResponses: ((isSaved: boolean | undefined) => void)[] = [];
  const save = vi.fn((_: string) => new Promise<boolean | undefined>((resolve) => pendingResponses.push(resolve)));
  // Wrapped in act, so that React has applied the resulting updates before the test continues.
  // Without a pending request, nothing happens.
  const respond = (isSaved: boolean | undefined) => act(async () => pendingResponses.shift()?.(isSaved));
  return { save, respond };
}

it("restores the saved value after a refusal", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("off", save));
  act(() => result.current.change("on"));
  // The new value is visible before the response arrives, which is why a refusal has to restore
  // the old one.
  expect(result.current).toMatchObject({ value: "on", isSaving: true });
  await respond(false);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it("sends the first and the last of several quick changes, one after the other", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("a", save));
  // The value "b" is sent immediately. While it is pending, "d" replaces "c", so only "d" is sent
  // after the first response.
  for (const value of ["b", "c", "d"]) act(() => result.current.change(value));
  await respond(true);
  await respond(true);
  expect(save.mock.calls).toEqual([["b"], ["d"]]);
  expect(result.current).toMatchObject({ value: "d", isSaving: false });
});

it("sends the later value if the result of the first one is unknown", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("off", save));
  // The last value equals the initial one but still has to be sent, because the platform may have
  // stored "on" in the meantime.
  for (const value of ["on", "off"]) act(() => result.current.change(value));
  await respond(undefined);
  expect(save.mock.calls).toEqual([["on"], ["off"]]);
  await respond(undefined);
  // A second unknown result must not trigger another request.
  expect(save).toHaveBeenCalledTimes(2);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it.each([
  ["saved if the platform's record contains it", "1", true],
  ["not saved if the platform's record does not contain it", "0", false],
  ["neither saved nor refused if the platform's record cannot be fetched", undefined, undefined],
])("after a lost response, a consent counts as %s", async (_, privacy_promotions, isSaved) => {
  // Has to come before the save, so that the timers it starts are already the fake ones.
  vi.useFakeTimers();
  const { KIV, signIn } = fakeKivWithSession();
  signIn({ privacy_promotions: "0" });
  const noResponse = { result: "ERROR", exception: NO_RESPONSE_EXCEPTION };
  // Only a GET request can succeed, and only if the case supplies a value. The save itself always
  // ends without a response, so the outcome depends on the record that is fetched afterwards.
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) =>
    ajax?.options?.method === "GET" && privacy_promotions
      ? { result: "OK", return: { privacy_promotions } }
      : noResponse) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", vi.fn());
  const savingPromise = savePrivacyOption(KIV, { privacy_promotions: "1" });
  // Advances the fake clock and lets pending promises continue, so that the save can finish.
  await vi.advanceTimersByTimeAsync(3000);
  expect(await savingPromise).toBe(isSaved);
  // The session takes over the fetched value, and keeps its initial "0" if nothing could be
  // fetched.
  expect(KIV.getLoggedUserDataField("privacy_promotions")).toBe(privacy_promotions ?? "0");
  vi.useRealTimers();
});
