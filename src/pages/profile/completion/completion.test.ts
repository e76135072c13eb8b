import { expect, test, vi } from "vitest";
import { sessionKiv } from "../../../core/session/session-testing.ts";
import { complete } from "./index.tsx";

const route = "query/a/summary/9";

test.each([
  [
    "the booking that was interrupted",
    { complete_profile_flow_params_to_add_reservation: { page_route: { page: "availabilities", route } } },
    route,
  ],
  [
    "the chosen time, once its owner has signed in anew",
    { anchorPage: "availabilities", anchorPageRoute: route },
    route,
  ],
  ["the first page", {}, ""],
])("whoever has nothing left to fill in goes on to %s", async (_, stored, expected) => {
  const { KIV, signIn, changePage } = sessionKiv();
  signIn();
  Object.assign(KIV, { getProfileFieldToUpdate: vi.fn(() => []) });
  KIV.localStorage.set(stored);
  const goOn = (await complete(KIV, {})) as () => void;
  goOn();
  const page = expected === route ? "availabilities" : "search";
  expect(changePage.mock.calls.map((call) => call.slice(0, 2))).toEqual([[page, expected]]);
});
