/*
 * Tests the shared React dialogs and hooks, mostly by rendering once and then rendering the same
 * tree with other props. Small wrapper components call the hooks, because hooks work only inside a
 * component. Fetch responses, timers and the `showBack` event are controlled by the tests, so they
 * decide the order in which things happen.
 */
import "../../kit/test-setup.ts";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { KivProvider } from "../../kit/kiv-context.ts";
import { ConfirmActionDialog, ContentDialog, useBinaryFetch, useHeaderBackButton } from "./index.ts";

// Removes the rendered trees, or `screen` would also find the dialogs of earlier tests.
afterEach(cleanup);

test("a confirm dialog shows only the given buttons, and disables them while loading", () => {
  const onConfirm = vi.fn();
  const renderConfirmDialog = (otherProps = {}) => (
    <ConfirmActionDialog
      open
      title="Delete?"
      description="<b>For good</b><img src=x onerror=alert(1)>"
      confirmButtonLabel="Yes"
      confirmAction={onConfirm}
      {...otherProps}
    />
  );
  const { rerender } = render(renderConfirmDialog());
  // Without a `cancelButtonLabel` there is no cancel button, so only "Yes" is left.
  expect(screen.getAllByRole("button")).toHaveLength(1);
  expect(document.querySelector("[onerror]")).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Yes" }));
  // Both actions use the same mock, so one count covers both buttons and the Escape key. The first
  // click gives 1, and nothing may be added while `loaderActive` is set.
  rerender(renderConfirmDialog({ cancelButtonLabel: "No", cancelAction: onConfirm, loaderActive: true }));
  for (const button of screen.getAllByRole("button")) fireEvent.click(button);
  fireEvent.keyDown(screen.getByRole("dialog"), { key: "Escape" });
  expect(onConfirm).toHaveBeenCalledTimes(1);
});

test("a full-screen dialog hides the launcher's close button, and calls onExited after it has faded out", () => {
  vi.useFakeTimers();
  const closeButtonStates: unknown[] = [];
  // Records each call in order, so the test also notices a repeated one.
  const KIV = fakeKiv({ toggleCloseButtonLauncherEmbedded: (isShown: boolean) => closeButtonStates.push(isShown) });
  const onExited = vi.fn();
  const renderContentDialog = (open: boolean) => (
    <ContentDialog
      KIV={KIV}
      open={open}
      fullScreen
      title="Language"
      showCloseButton
      onClose={() => {}}
      onExited={onExited}
    >
      Content
    </ContentDialog>
  );
  const { rerender } = render(renderContentDialog(true));
  expect([screen.getByRole("dialog", { name: "Language" }) !== null, closeButtonStates]).toEqual([true, [false]]);
  rerender(renderContentDialog(false));
  // The launcher's button comes back as soon as `open` is false, while `onExited` still waits for
  // the fade.
  expect([onExited.mock.calls.length, closeButtonStates]).toEqual([0, [false, true]]);
  // Needs `act`, because the timers update React state.
  act(() => vi.advanceTimersByTime(300));
  expect(onExited).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});

function FetchedFile({ url }: { url: string }) {
  const { data, error, loading } = useBinaryFetch(url);
  // Joins data, error and loading into one text, in which undefined becomes empty: "Hé||false"
  // means data, no error, not loading.
  return <output>{[data, error ? "failed" : "", loading].join("|")}</output>;
}

test("useBinaryFetch returns the file of the latest URL, and never an error page", async () => {
  const resolversByUrl: Record<string, (response: Response) => void> = {};
  // Keeps the resolver of each request by its URL, so that the test can answer the requests in any
  // order.
  vi.stubGlobal("fetch", (url: string) => new Promise((resolve) => Object.assign(resolversByUrl, { [url]: resolve })));
  const { rerender } = render(<FetchedFile url="a" />);
  rerender(<FetchedFile url="b" />);
  // The hook turns each byte into one character: 72 is "H" and 233 is "é". Read as UTF-8, the
  // single byte 233 would be invalid.
  await act(async () => resolversByUrl.b?.(new Response(new Uint8Array([72, 233]))));
  // The answer for the earlier URL arrives last and must not replace the file of "b".
  await act(async () => resolversByUrl.a?.(new Response("old")));
  expect(screen.getByRole("status").textContent).toBe("Hé||false");
  rerender(<FetchedFile url="c" />);
  // `fetch` also resolves for a 404, so the hook has to check the status. Neither the error page's
  // text nor the file of "b" may remain as data.
  await act(async () => resolversByUrl.c?.(new Response("Not found", { status: 404 })));
  expect(screen.getByRole("status").textContent).toBe("|failed|false");
});

function PageWithBackButton({ onBack }: { onBack?: () => void }) {
  useHeaderBackButton(onBack);
  return null;
}

test("useHeaderBackButton keeps the back button while the page is open, and removes it afterwards", () => {
  const KIV = fakeKiv({});
  let backAction: (() => void) | undefined;
  // Stands in for the header: it holds the latest action, or none while the button is hidden.
  KIV.on("showBack", (isShown, run) => {
    backAction = isShown ? run : undefined;
  });
  // Removes the back action before running it, as the header does.
  const pressBack = () => {
    const run = backAction;
    backAction = undefined;
    run?.();
  };
  const calledActions: string[] = [];
  // An empty name stands for a page without a back action.
  const page = (name: string) => (
    <KivProvider value={KIV}>
      <PageWithBackButton onBack={name ? () => calledActions.push(name) : undefined} />
    </KivProvider>
  );
  const { rerender, unmount } = render(page("first"));
  pressBack();
  // Pressing the button has removed the action, so the hook must register the new one when the
  // page renders again.
  rerender(page("second"));
  pressBack();
  expect(calledActions).toEqual(["first", "second"]);
  rerender(page(""));
  expect(backAction).toBeUndefined();
  rerender(page("third"));
  expect(backAction).toBeDefined();
  // Leaving the page must hide the button, or it would run the action of a page that is no longer
  // open.
  unmount();
  expect(backAction).toBeUndefined();
});
