/*
 * Renders the summary actions with a fake KIV and a real store, and follows a cancellation from
 * the menu button to the open dialog. The device is neither mobile nor desktop, which guards
 * against tying the menu to the desktop check.
 */
import { render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { expect, test, vi } from "vitest";
import { KivProvider } from "../../../../kit/kiv-context.ts";
import { fakeKivWithPageHelpers } from "../../../../shell/testing.ts";
import { SummaryOperationsContext } from "../context.ts";
import { createSummaryStore } from "../store.ts";
import { createSummaryOperations } from "../summary-operations.ts";
import { AgendaSummaryActions } from "./agenda-summary-actions.tsx";

test("lets a doctor cancel an appointment on a tablet, which is neither a phone nor a desktop", async () => {
  const { KIV } = fakeKivWithPageHelpers({
    config: { isMobile: () => false, isDesktop: () => false, canAdvancedResourceSeeRelatedActions: () => true },
    members: {
      getLoggedUserDataField: () => 1,
      getLoggedUserId: () => "301",
      loadingRegion: { show() {}, reset() {} },
    },
  });
  const reservation = { resid: "7", is_pending: 0 };
  // Answers requests for reservations with the same record that the store receives below, so both
  // sources agree.
  KIV.reqres.setHandlers({
    "reservation:entities:new": (() => ({
      fetch: async () => ({ result: "OK" }),
      toJSON: () => [reservation],
    })) as never,
  });
  // Hides the button for a new appointment, which this test does not need.
  KIV.TM.isMenuPageVisibileForUserRole = () => false;
  const store = createSummaryStore("7");
  // Filled before rendering, so the component finds its reservation at once.
  store.dispatch({ type: "RECEIVE_RESERVATION", reservation });
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <SummaryOperationsContext value={createSummaryOperations(KIV, store)}>
          <AgendaSummaryActions onStart={async () => {}} />
        </SummaryOperationsContext>
      </Provider>
    </KivProvider>,
  );
  screen.getByRole("button", { name: "KIV Summary More Actions" }).click();
  // Waits for the opened menu and keeps the element, so that its removal from the page can be
  // checked at the end.
  const noShowButton = await screen.findByRole("button", { name: "KIV Resource Patient No Show Up" });
  screen.getByRole("button", { name: "Kiv Resource Cancel" }).click();
  await vi.waitFor(() => expect(store.getState().dialogCancelReservationVisibility).toBe(true));
  // The menu closes when the dialog opens.
  expect(noShowButton.isConnected).toBe(false);
});
