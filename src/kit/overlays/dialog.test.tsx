/*
 * Checks when a dialog is present, what closes it and which area of an iframe it may use. Most
 * checks render `UiDialog` and control `open` through rerendering, as a caller would; the iframe
 * cases call the area calculation directly. Queries follow immediately after rendering, so the
 * dialog's lazy code must already be loaded when a test starts. Fake timers let the fade be
 * checked to the millisecond.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { calculateVisibleArea, setParentHeaderHeight } from "../../utilities/visible-area.ts";
import { UiDialog } from "./dialog.tsx";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Advances the clock inside `act`, so state changes made by timers are rendered before the next
 * expectation.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test("a closed dialog fades out before it is removed, and stays if it is opened again", () => {
  const renderDialog = (open: boolean) => <UiDialog open={open}>Text</UiDialog>;
  const { rerender } = render(renderDialog(true));
  rerender(renderDialog(false));
  // One millisecond before the fade of 300 ms ends, the content must still be there. Reopening now
  // has to cancel the pending removal, which the wait of 1000 ms proves.
  wait(299);
  expect(screen.queryByText("Text")).not.toBeNull();
  rerender(renderDialog(true));
  wait(1000);
  expect(screen.queryByText("Text")).not.toBeNull();
  rerender(renderDialog(false));
  wait(300);
  expect(screen.queryByText("Text")).toBeNull();
});

test("an open dialog without content renders nothing", () => {
  render(<UiDialog open title="Title" onClose={() => {}} />);
  expect(screen.queryByRole("dialog")).toBeNull();
});

// The number is the expected count of `onClose` calls for one Escape. Turning off `outClick` alone
// leaves the close button as a way out, so Escape still works; turning off both disables it.
test.each([
  ["calls onClose if the dialog can be closed", {}, 1, true],
  ["calls onClose if only the button closes the dialog", { outClick: false }, 1, true],
  ["does nothing if the dialog cannot be closed", { outClick: false, closeButton: false }, 0, false],
])("Escape %s", (_, props, expectedCalls, hasCloseButton) => {
  const onClose = vi.fn();
  render(
    <UiDialog open title="Title" onClose={onClose} {...props}>
      Text
    </UiDialog>,
  );
  const dialog = screen.getByRole("dialog", { name: "Title" });
  expect(dialog.contains(document.activeElement)).toBe(true);
  expect(!!screen.queryByRole("button", { name: "Close" })).toBe(hasCloseButton);
  fireEvent.keyDown(dialog, { key: "Escape" });
  expect(onClose).toHaveBeenCalledTimes(expectedCalls);
});

test("the phone's back button closes an open dialog", () => {
  // Holds the watchers that are currently active. The stub adds itself when created and leaves the
  // set when destroyed, so the size shows whether the dialog cleaned up.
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
  const renderDialog = (open: boolean) => (
    <UiDialog open={open} onClose={onClose}>
      Text
    </UiDialog>
  );
  const { rerender } = render(renderDialog(true));
  // Simulates the back button. `open` is still true afterwards, because the dialog only reports
  // the wish to close; the watcher goes once the caller passes false.
  for (const { onclose } of watchers) onclose?.();
  expect(onClose).toHaveBeenCalledOnce();
  rerender(renderDialog(false));
  expect(watchers.size).toBe(0);
  vi.unstubAllGlobals();
});

// The iframe is 2000 pixels high. An area smaller than 320 pixels is enlarged to that and kept
// inside the frame, so a top of 1900 becomes 2000 - 320 = 1680. A header of 70 turns 700 and 600
// into 770 and 530, but takes nothing away when the visible part starts at 0.
test.each([
  ["in the whole iframe if the user sees all of it", { top: 0, height: 2000 }, undefined],
  ["in the visible part if the user sees the middle", { top: 700, height: 600 }, { top: 700, height: 600 }],
  ["at the end if the user sees only the last 100 pixels", { top: 1900, height: 100 }, { top: 1680, height: 320 }],
  ["at the beginning if the user does not see the iframe", { top: 0, height: 0 }, { top: 0, height: 320 }],
  [
    "below the fixed header that covers the top of the visible part",
    { top: 700, height: 600 },
    { top: 770, height: 530 },
    70,
  ],
  [
    "in the whole visible part if the fixed header is above the iframe",
    { top: 0, height: 600 },
    { top: 0, height: 600 },
    70,
  ],
])("in an iframe, a dialog is placed %s", (_, shownPart, expected, header = 0) => {
  setParentHeaderHeight(header);
  // The header height outlives a test, so it is reset even if the expectation fails. Otherwise it
  // would shift the areas of later cases.
  onTestFinished(() => setParentHeaderHeight(0));
  expect(calculateVisibleArea(shownPart, 2000)).toEqual(expected);
});
