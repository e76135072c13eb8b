import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { UiDialog } from "./dialog.tsx";
import { dialogPlacement } from "./dialog-placement.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test("a closed dialog fades out before it leaves the page, and stays when it is opened again meanwhile", () => {
  const dialog = (open: boolean) => <UiDialog open={open}>Text</UiDialog>;
  const { rerender } = render(dialog(true));
  rerender(dialog(false));
  wait(299);
  expect(screen.queryByText("Text")).not.toBeNull();
  rerender(dialog(true));
  wait(1000);
  expect(screen.queryByText("Text")).not.toBeNull();
  rerender(dialog(false));
  wait(300);
  expect(screen.queryByText("Text")).toBeNull();
});

test("an open dialog without content draws nothing", () => {
  render(<UiDialog open title="Title" onClose={() => {}} />);
  expect(screen.queryByRole("dialog")).toBeNull();
});

test.each([
  ["closable", {}, 1, true],
  ["closable by its mark only", { outClick: false }, 1, true],
  ["not closable", { outClick: false, closeButton: false }, 0, false],
])("Escape asks a dialog that is %s to close accordingly", (_, props, calls, mark) => {
  const onClose = vi.fn();
  render(
    <UiDialog open title="Title" onClose={onClose} {...props}>
      Text
    </UiDialog>,
  );
  const dialog = screen.getByRole("dialog", { name: "Title" });
  expect(dialog.contains(document.activeElement)).toBe(true);
  expect(!!screen.queryByRole("button", { name: "Close" })).toBe(mark);
  fireEvent.keyDown(dialog, { key: "Escape" });
  expect(onClose).toHaveBeenCalledTimes(calls);
});

test("a phone's way back closes the dialog, as long as it is open", () => {
  const watchers = new Set<{ onclose?: () => void }>();
  class CloseWatcher {
    onclose?: () => void;
    constructor() {
      watchers.add(this);
    }
    destroy() {
      watchers.delete(this);
    }
  }
  vi.stubGlobal("CloseWatcher", CloseWatcher);
  const onClose = vi.fn();
  const dialog = (open: boolean) => (
    <UiDialog open={open} onClose={onClose}>
      Text
    </UiDialog>
  );
  const { rerender } = render(dialog(true));
  for (const { onclose } of watchers) onclose?.();
  expect(onClose).toHaveBeenCalledOnce();
  rerender(dialog(false));
  expect(watchers.size).toBe(0);
  vi.unstubAllGlobals();
});

test("in a frame the dialog lines up with its opener, unless it would leave the page", () => {
  const page = { bottom: 2000, height: 2000 };
  const lower = { top: 1860, bottom: 1900 };
  expect(dialogPlacement(lower, page, 350)).toMatchObject({ top: "auto", bottom: "100px" });
  expect(dialogPlacement(lower, page, 1900)).toEqual({});
  const upper = { top: 200, bottom: 240 };
  expect(dialogPlacement(upper, page, 350)).toMatchObject({ top: "200px", bottom: "auto" });
  expect(dialogPlacement(upper, page, 1800)).toBeUndefined();
  expect(dialogPlacement(upper, page, Number.NaN)).toMatchObject({ top: "200px" });
});
