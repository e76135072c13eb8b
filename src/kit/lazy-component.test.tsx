/*
 * Checks the path from a lazy loader through `useLazyComponent` to the rendered component.
 * `Control` reads the shared `lazyLoader` when it renders, so a test has to assign it first. The
 * fake application object supplies `retryLoad` and receives the alert command, which makes a
 * failed load observable.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { useEffect } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { KivProvider } from "./kiv-context.ts";
import { createLazyComponentLoader, type LazyComponentLoader } from "./lazy-component.ts";
import { useLazyComponent } from "./use-lazy-component.ts";

afterEach(cleanup);

const load = vi.fn();
/** Each test creates its own loader, because `test-setup.ts` loads the components of all loaders that exist before. */
let lazyLoader: LazyComponentLoader<object>;
const close = vi.fn();

function Control({ open }: { open: boolean }) {
  const LoadedComponent = useLazyComponent(lazyLoader, open, close);
  return open && LoadedComponent ? <LoadedComponent /> : null;
}

test("shows an alert if a lazy component cannot be loaded, and tries again when it is opened again", async () => {
  // Only the first call is rejected. The loader forgets its promise after a failure, so opening
  // the control again calls `load` a second time and gets the component.
  load.mockRejectedValueOnce(new Error("offline")).mockResolvedValue(() => <p>The list</p>);
  lazyLoader = createLazyComponentLoader(load);
  const alert = vi.fn();
  const KIV = fakeKiv({ retryLoad: (load: () => Promise<void>) => load() });
  KIV.commands.setHandlers({ "KIV:alert:danger": alert });
  const renderControl = (open: boolean) => (
    <KivProvider value={KIV}>
      <Control open={open} />
    </KivProvider>
  );
  const { rerender } = render(renderControl(true));
  await act(async () => {});
  // A failed load both alerts the user and calls `close`, so the caller does not keep a dialog
  // open that cannot appear.
  expect([alert.mock.calls.length, close.mock.calls.length]).toEqual([1, 1]);

  rerender(renderControl(false));
  rerender(renderControl(true));
  expect(await screen.findByText("The list")).toBeTruthy();
  expect(alert).toHaveBeenCalledOnce();
});

test("two dialogs that load the same lazy component are rendered one after the other", async () => {
  const dialogCounts: number[] = [];
  lazyLoader = createLazyComponentLoader(async () => () => {
    // The effect runs once per dialog and records how many are on the page. [1, 2] shows that the
    // first was mounted, with its effects run, before the second was added.
    useEffect(() => void dialogCounts.push(screen.getAllByText("A dialog").length), []);
    return <p>A dialog</p>;
  });
  const KIV = fakeKiv({ retryLoad: (load: () => Promise<void>) => load() });
  render(
    <KivProvider value={KIV}>
      <Control open />
      <Control open />
    </KivProvider>,
  );
  await act(async () => {});
  expect(dialogCounts).toEqual([1, 2]);
});
