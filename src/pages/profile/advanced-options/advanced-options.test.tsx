import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { sessionKiv } from "../../../core/session/session-testing.ts";
import { canRequest, type Removal } from "./removal.ts";
import { saveAnswer } from "./settings.ts";
import { useSaved } from "./use-saved.ts";

it.each([
  [0, true, [true, true, true]],
  [0, false, [false, true, true]],
  [1, true, [false, false, true]],
  ["3", true, [false, false, false]],
  [5, true, [false, true, true]],
  [undefined, true, [true, true, true]],
])("with the request %s and an active record (%s)", (hide_history, isActive, expected) => {
  const removals: Removal[] = ["dossier", "partial", "full"];
  expect(removals.map((removal) => canRequest(removal, hide_history, isActive))).toEqual(expected);
});

/** A platform that answers when the test says so. */
function answers() {
  const waiting: ((isSaved: boolean | undefined) => void)[] = [];
  const save = vi.fn((_: string) => new Promise<boolean | undefined>((settle) => waiting.push(settle)));
  const answer = (isSaved: boolean | undefined) => act(async () => waiting.shift()?.(isSaved));
  return { save, answer };
}

it("puts a refused answer back to what is stored", async () => {
  const { save, answer } = answers();
  const { result } = renderHook(() => useSaved<string>("off", save));
  act(() => result.current.change("on"));
  expect(result.current).toMatchObject({ value: "on", isSaving: true });
  await answer(false);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it("sends quick changes one after the other, and the last one in any case", async () => {
  const { save, answer } = answers();
  const { result } = renderHook(() => useSaved<string>("a", save));
  for (const value of ["b", "c", "d"]) act(() => result.current.change(value));
  await answer(true);
  await answer(true);
  expect(save.mock.calls).toEqual([["b"], ["d"]]);
  expect(result.current).toMatchObject({ value: "d", isSaving: false });
});

it("sends the later answer in any case when nobody can tell what has become of the first", async () => {
  const { save, answer } = answers();
  const { result } = renderHook(() => useSaved<string>("off", save));
  for (const value of ["on", "off"]) act(() => result.current.change(value));
  await answer(undefined);
  expect(save.mock.calls).toEqual([["on"], ["off"]]);
  await answer(undefined);
  expect(save).toHaveBeenCalledTimes(2);
  expect(result.current).toMatchObject({ value: "off", isSaving: false });
});

it.each([
  ["1", true],
  ["0", false],
  [undefined, undefined],
])("looks a consent up whose answer was lost: %s", async (privacy_promotions, isSaved) => {
  vi.useFakeTimers();
  const { KIV, signIn } = sessionKiv();
  signIn({ privacy_promotions: "0" });
  const lost = { result: "ERROR", exception: NO_ANSWER };
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) =>
    ajax?.options?.method === "GET" && privacy_promotions
      ? { result: "OK", return: { privacy_promotions } }
      : lost) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", vi.fn());
  const saving = saveAnswer(KIV, { privacy_promotions: "1" });
  await vi.advanceTimersByTimeAsync(3000);
  expect(await saving).toBe(isSaved);
  expect(KIV.getLoggedUserDataField("privacy_promotions")).toBe(privacy_promotions ?? "0");
  vi.useRealTimers();
});
