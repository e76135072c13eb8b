import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { sessionKiv } from "../../../core/session/session-testing.ts";
import { canRequest, type Removal, requestRemoval } from "./removal.ts";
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
  const waiting: ((isSaved: boolean) => void)[] = [];
  const save = vi.fn((_: string) => new Promise<boolean>((settle) => waiting.push(settle)));
  const answer = (isSaved: boolean) => act(async () => waiting.shift()?.(isSaved));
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

/** A signed-in patient whose changes are never answered; the platform's record tells what became of them. */
function withoutAnswers(stored: Record<string, unknown>) {
  const { KIV, signIn } = sessionKiv();
  signIn({ id: 7, privacy_promotions: "0" });
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) =>
    ajax?.options?.method === "GET"
      ? { result: "OK", return: stored }
      : { result: "ERROR", exception: NO_ANSWER }) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", vi.fn());
  KIV.commands.setHandler("KIV:clearAlert", vi.fn());
  return KIV;
}

it.each([
  ["1", true],
  ["0", false],
])("looks a consent up whose answer was lost: %s", async (privacy_promotions, isSaved) => {
  const KIV = withoutAnswers({ privacy_promotions });
  expect(await saveAnswer(KIV, { privacy_promotions: "1" })).toBe(isSaved);
  expect(KIV.getLoggedUserDataField("privacy_promotions")).toBe(privacy_promotions);
});

it("looks a removal up whose answer was lost", async () => {
  const remove = (KIV: Kiv) => requestRemoval(KIV, "full", false, awaitOutcome(KIV, { about: "" }));
  await remove(withoutAnswers({ hide_history: 3 }));
  await expect(remove(withoutAnswers({ hide_history: 0 }))).rejects.toBeDefined();
});
