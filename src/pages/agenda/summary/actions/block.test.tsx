/*
 * Renders the action block on its own, around a store that already holds appointment 7, and
 * follows one path through it: open the menu, then ask to cancel. The outcome is read from the
 * store, because the dialog that shows the question belongs to the card and is not rendered here.
 */
import { render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { expect, test, vi } from "vitest";
import { KivProvider } from "../../../../kit/kiv-context.ts";
import { shellKiv } from "../../../../shell/testing.ts";
import { OperationsContext } from "../context.ts";
import { summaryOperations } from "../operations.ts";
import { createSummaryStore } from "../store.ts";
import { AgendaSummaryActions } from "./block.tsx";

test("a doctor with a tablet, which is neither a phone nor a desktop, can end an appointment", async () => {
  // With both device checks false, the endings must still appear, as the block leaves them out
  // only when isMobile is true.
  const { KIV } = shellKiv({
    config: { isMobile: () => false, isDesktop: () => false, canAdvancedResourceSeeRelatedActions: () => true },
    members: {
      getLoggedUserDataField: () => 1,
      getLoggedUserId: () => "301",
      loadingRegion: { show() {}, reset() {} },
    },
  });
  const visit = { resid: "7", is_pending: 0 };
  KIV.reqres.setHandlers({
    "reservation:entities:new": (() => ({ fetch: async () => ({ result: "OK" }), toJSON: () => [visit] })) as never,
  });
  KIV.TM.isMenuPageVisibileForUserRole = () => false;
  const store = createSummaryStore("7");
  // The block reads fields of the reservation on its first render, so the store receives it
  // beforehand.
  store.dispatch({ type: "RECEIVE_RESERVATION", reservation: visit });
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <OperationsContext value={summaryOperations(KIV, store)}>
          <AgendaSummaryActions onStart={async () => {}} />
        </OperationsContext>
      </Provider>
    </KivProvider>,
  );
  screen.getByRole("button", { name: "KIV Summary More Actions" }).click();
  const noShow = await screen.findByRole("button", { name: "KIV Resource Patient No Show Up" });
  // A string name must match in full, so this also requires the label without a refund.
  screen.getByRole("button", { name: "Kiv Resource Cancel" }).click();
  await vi.waitFor(() => expect(store.getState().dialogCancelReservationVisibility).toBe(true));
  // Nothing else can be chosen beside the question.
  expect(noShow.isConnected).toBe(false);
});
