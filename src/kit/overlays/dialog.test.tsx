import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { keepClearOfHeader, seenPart } from "../../utilities/seen-part.ts";
import { UiDialog } from "./dialog.tsx";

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

test.each([
  ["all of the frame", { top: 0, height: 2000 }, undefined],
  ["its middle", { top: 700, height: 600 }, { top: 700, height: 600 }],
  ["its last rows, which have no room for a dialog", { top: 1900, height: 100 }, { top: 1680, height: 320 }],
  ["nothing", { top: 0, height: 0 }, { top: 0, height: 320 }],
  ["its middle below a header that stays on top", { top: 700, height: 600 }, { top: 770, height: 530 }, 70],
  ["its beginning, which stands below that header", { top: 0, height: 600 }, { top: 0, height: 600 }, 70],
])("a dialog stands where the person sees %s", (_, seen, expected, header = 0) => {
  keepClearOfHeader(header);
  onTestFinished(() => keepClearOfHeader(0));
  expect(seenPart(seen, 2000)).toEqual(expected);
});
