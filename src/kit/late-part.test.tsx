/*
 * Checks a part whose code arrives after its control has rendered. `Control` passes the shared
 * `part` to `useLatePart` and renders what comes back, so each test must assign `part` before
 * rendering. One test lets the first load fail, the other opens two controls that wait for the
 * same load.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { useEffect } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { KivProvider } from "./kiv-context.ts";
import { type LatePart, latePart } from "./late-part.ts";
import { useLatePart } from "./use-late-part.ts";

afterEach(cleanup);

const load = vi.fn();
/** Made by the test: what is there before it begins has been loaded for it. */
let part: LatePart<object>;
const close = vi.fn();

function Control({ open }: { open: boolean }) {
  const Part = useLatePart(part, open, close);
  return open && Part ? <Part /> : null;
}

test("a part that cannot be had is told of, and the next tap tries again", async () => {
  load.mockRejectedValueOnce(new Error("offline")).mockResolvedValue(() => <p>The list</p>);
  part = latePart(load);
  const alert = vi.fn();
  // Runs the load once without repeating it, so the rejection reaches the control directly.
  const KIV = fakeKiv({ retryLoad: (again: () => Promise<void>) => again() });
  KIV.commands.setHandlers({ "KIV:alert:danger": alert });
  const show = (open: boolean) => (
    <KivProvider value={KIV}>
      <Control open={open} />
    </KivProvider>
  );
  const { rerender } = render(show(true));
  // Lets the pending promises settle inside `act`, so the state updates they cause are rendered
  // before the expectations.
  await act(async () => {});
  expect([alert.mock.calls.length, close.mock.calls.length]).toEqual([1, 1]);

  rerender(show(false));
  rerender(show(true));
  expect(await screen.findByText("The list")).toBeTruthy();
  expect(alert).toHaveBeenCalledOnce();
});

test("two that are wanted before their code is there come one after the other, as dialogs must", async () => {
  const shown: number[] = [];
  part = latePart(async () => () => {
    // Counts the dialogs on the page when each one mounts. Mounting both together would give [2,
    // 2] instead of [1, 2].
    useEffect(() => void shown.push(screen.getAllByText("A dialog").length), []);
    return <p>A dialog</p>;
  });
  const KIV = fakeKiv({ retryLoad: (again: () => Promise<void>) => again() });
  render(
    <KivProvider value={KIV}>
      <Control open />
      <Control open />
    </KivProvider>,
  );
  await act(async () => {});
  expect(shown).toEqual([1, 2]);
});
