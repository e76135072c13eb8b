/*
 * Checks where `complete` sends the user if no required field is missing. Each row stores another
 * trace of an earlier visit, then the test calls the redirect that `complete` resolves with.
 */
import { expect, test, vi } from "vitest";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { complete } from "./index.tsx";

const slotRoute = "query/a/summary/9";

test.each([
  [
    "the booking that was interrupted",
    { complete_profile_flow_params_to_add_reservation: { page_route: { page: "availabilities", route: slotRoute } } },
    slotRoute,
  ],
  ["the selected slot after a sign-in", { anchorPage: "availabilities", anchorPageRoute: slotRoute }, slotRoute],
  ["the first page", {}, ""],
])("if the profile is already complete, opens %s", async (_, storedValues, expectedRoute) => {
  const { KIV, signIn, changePage } = fakeKivWithSession();
  signIn();
  // With no missing fields, `complete` resolves with a function instead of a view with the form.
  Object.assign(KIV, { getProfileFieldToUpdate: vi.fn(() => []) });
  KIV.localStorage.set(storedValues);
  const redirect = (await complete(KIV, {})) as () => void;
  redirect();
  const page = expectedRoute === slotRoute ? "availabilities" : "search";
  // Drops further arguments, such as the alert option that `goBack` passes.
  expect(changePage.mock.calls.map((call) => call.slice(0, 2))).toEqual([[page, expectedRoute]]);
});
