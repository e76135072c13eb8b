/*
 * Renders the row with a saved card and checks both halves of the note: its text around the
 * button, and the dialog that the button opens.
 */
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { StoredCardRow } from "./stored-card-row.tsx";

afterEach(cleanup);

test("the clinic's text about the saved card contains a button that opens the terms", async () => {
  // The phrase has markup and a placeholder, so it passes through the sanitizing as well as the
  // split.
  extendPhrases({ "Profile Payment Method Desc1": "We <b>may</b> charge it: %{0}." });
  const user = {
    user_payment: { user_paymentid: "3", last_four: "4417" },
    user_payment_info: { textPaymentTerm: "Ours" },
  };
  const { container } = render(
    <KivProvider value={fakeKiv({})}>
      <StoredCardRow user={user} />
    </KivProvider>,
  );
  // `textContent` leaves out the tags, and the button's label stands where `%{0}` was.
  expect(container.textContent).toContain("We may charge it: Terms And Conditions Generic.");
  screen.getByRole("button", { name: "Terms And Conditions Generic" }).click();
  expect((await screen.findByRole("dialog")).textContent).toContain("Ours");
});
