import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { canRequestRemoval, type RemovalType } from "./removal-request.ts";
import { savePrivacyOption } from "./settings.ts";
import { useAutoSavedValue } from "./use-auto-saved-value.ts";

it.each([
  [0, true, [true, true, true]],
  [0, false, [false, true, true]],
  [1, true, [false, false, true]],
  ["3", true, [false, false, false]],
  [5, true, [false, true, true]],
  [undefined, true, [true, true, true]],
])(
  "after the request %s (active health record: %s), the removals dossier, partial and full are possible: %j",
  (hide_history, isActive, expected) => {
    const removals: RemovalType[] = ["dossier", "partial", "full"];
    expect(removals.map((removal) => canRequestRemoval(removal, hide_history, isActive))).toEqual(expected);
  },
);

/** Creates a `save` function whose response arrives when the test calls `respond`. */
function createDelayedSave() {
  const pendingResponses: ((isSaved: boolean | undefined) => void)[] = [];
  const save = vi.fn((_: string) => new Promise<boolean | undefined>((resolve) => pendingResponses.push(resolve)));
  const respond = (isSaved: boolean | undefined) => act(async () => pendingResponses.shift()?.(isSaved));
  return { save, respond };
}

it("restores the saved value after a refusal", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("off", save));
  act(() => result.current.change("on"));
  expect(result.current).toMatchObject({ value: "on", isSaving: true });
  await respond(false);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it("sends the first and the last of several quick changes, one after the other", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("a", save));
  for (const value of ["b", "c", "d"]) act(() => result.current.change(value));
  await respond(true);
  await respond(true);
  expect(save.mock.calls).toEqual([["b"], ["d"]]);
  expect(result.current).toMatchObject({ value: "d", isSaving: false });
});

it("sends the later value if the result of the first one is unknown", async () => {
  const { save, respond } = createDelayedSave();
  const { result } = renderHook(() => useAutoSavedValue<string>("off", save));
  for (const value of ["on", "off"]) act(() => result.current.change(value));
  await respond(undefined);
  expect(save.mock.calls).toEqual([["on"], ["off"]]);
  await respond(undefined);
  expect(save).toHaveBeenCalledTimes(2);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it.each([
  ["1", true],
  ["0", false],
  [undefined, undefined],
])(
  "after a lost response to a consent, the platform's record (value %s) shows whether it was saved: %s",
  async (privacy_promotions, isSaved) => {
    vi.useFakeTimers();
    const { KIV, signIn } = fakeKivWithSession();
    signIn({ privacy_promotions: "0" });
    const noResponse = { result: "ERROR", exception: NO_RESPONSE_EXCEPTION };
    KIV.ajaxRest = (async ({ ajax }: RequestOptions) =>
      ajax?.options?.method === "GET" && privacy_promotions
        ? { result: "OK", return: { privacy_promotions } }
        : noResponse) as typeof KIV.ajaxRest;
    KIV.commands.setHandler("KIV:alert", vi.fn());
    const savingPromise = savePrivacyOption(KIV, { privacy_promotions: "1" });
    await vi.advanceTimersByTimeAsync(3000);
    expect(await savingPromise).toBe(isSaved);
    expect(KIV.getLoggedUserDataField("privacy_promotions")).toBe(privacy_promotions ?? "0");
    vi.useRealTimers();
  },
);
