import "../../kit/test-setup.ts";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { KivProvider } from "../../kit/kiv-context.ts";
import { ConfirmActionDialog, ContentDialog, useBinaryFetch, useHeaderBack } from "./index.ts";

afterEach(cleanup);

test("a confirmation offers only the buttons that it was given, and none while it works", () => {
  const confirm = vi.fn();
  const dialog = (more = {}) => (
    <ConfirmActionDialog
      open
      title="Delete?"
      description="<b>For good</b><img src=x onerror=alert(1)>"
      confirmButtonLabel="Yes"
      confirmAction={confirm}
      {...more}
    />
  );
  const { rerender } = render(dialog());
  expect(screen.getAllByRole("button")).toHaveLength(1);
  expect(document.querySelector("[onerror]")).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Yes" }));
  rerender(dialog({ cancelButtonLabel: "No", cancelAction: confirm, loaderActive: true }));
  for (const button of screen.getAllByRole("button")) fireEvent.click(button);
  fireEvent.keyDown(screen.getByRole("dialog"), { key: "Escape" });
  expect(confirm).toHaveBeenCalledTimes(1);
});

test("a dialog that fills the window hides the launcher's button until it has closed, and says when it has gone", () => {
  vi.useFakeTimers();
  const button: unknown[] = [];
  const KIV = fakeKiv({ toggleCloseButtonLauncherEmbedded: (shown: boolean) => button.push(shown) });
  const onExited = vi.fn();
  const dialog = (open: boolean) => (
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
  const { rerender } = render(dialog(true));
  expect([screen.getByRole("dialog", { name: "Language" }) !== null, button]).toEqual([true, [false]]);
  rerender(dialog(false));
  expect([onExited.mock.calls.length, button]).toEqual([0, [false, true]]);
  act(() => vi.advanceTimersByTime(300));
  expect(onExited).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});

function BinaryText({ address }: { address: string }) {
  const { data, error, loading } = useBinaryFetch(address);
  return <output>{[data, error ? "failed" : "", loading].join("|")}</output>;
}

test("a fetched file is that of the present address, and never the page of an error", async () => {
  const answers: Record<string, (answer: Response) => void> = {};
  vi.stubGlobal("fetch", (address: string) => new Promise((resolve) => Object.assign(answers, { [address]: resolve })));
  const { rerender } = render(<BinaryText address="a" />);
  rerender(<BinaryText address="b" />);
  await act(async () => answers.b?.(new Response(new Uint8Array([72, 233]))));
  await act(async () => answers.a?.(new Response("old")));
  expect(screen.getByRole("status").textContent).toBe("Hé||false");
  rerender(<BinaryText address="c" />);
  await act(async () => answers.c?.(new Response("Not found", { status: 404 })));
  expect(screen.getByRole("status").textContent).toBe("|failed|false");
});

function PageWithBack({ onBack }: { onBack?: () => void }) {
  useHeaderBack(onBack);
  return null;
}

test("a page's way back stays in the header when the step was not taken, and goes with the page", () => {
  const KIV = fakeKiv({});
  let taken: (() => void) | undefined;
  KIV.on("showBack", (isShown, run) => {
    taken = isShown ? run : undefined;
  });
  // The header forgets a way back as it is taken.
  const goBack = () => {
    const run = taken;
    taken = undefined;
    run?.();
  };
  const steps: string[] = [];
  const page = (name: string) => (
    <KivProvider value={KIV}>
      <PageWithBack onBack={name ? () => steps.push(name) : undefined} />
    </KivProvider>
  );
  const { rerender, unmount } = render(page("first"));
  goBack();
  rerender(page("second"));
  goBack();
  expect(steps).toEqual(["first", "second"]);
  rerender(page(""));
  expect(taken).toBeUndefined();
  rerender(page("third"));
  expect(taken).toBeDefined();
  unmount();
  expect(taken).toBeUndefined();
});
