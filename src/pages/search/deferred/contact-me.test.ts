import { expect, test, vi } from "vitest";
import { SearchObject } from "../../../records/search-object.ts";
import type { Item } from "../engine/base.ts";
import { createSearchKiv } from "../testing.ts";
import { contactMe } from "./contact-me.ts";

const search = "search/activity/query/activityid%3D12";
const getSignInCall = (route: string) => ["login", null, { anchor: { page: "search", route } }];
const signedInMembers = { isLoggedIn: () => true, getLoggedUserId: () => "5" };
/** The signed-in user is Jacopo. The prescription belongs to Anna, who is not in his family. */
const memberWithOtherPrescription = {
  ...signedInMembers,
  isOneTimeUser: () => false,
  getLoggedUserDataField: () => "JACOPO",
};
const question = (type: number, policy = 2) => ({ custom_0: { enabled: 1, policy, properties: { type } } });
const form = { app_request_url: "clinic.example/form" };

test.each([
  ["a visitor", {}, {}, {}, getSignInCall("activity/thanks/auto")],
  ["a visitor for whom there is more to say", {}, { show_summary_page: 1 }, {}, getSignInCall("activity/thanks")],
  ["a visitor whom the clinic's own form awaits", {}, form, {}, getSignInCall(search)],
  ["for whom there is more to say", signedInMembers, { show_summary_page: 1 }, {}, ["search", "activity/thanks"]],
  ["with somebody else's prescription", memberWithOtherPrescription, {}, {}, ["search", "activity/thanks"]],
  [
    "whom the clinic asks for a file",
    signedInMembers,
    { show_summary_page: 1 },
    question(4),
    ["availabilities", "deferred/query/activityid%3D12"],
  ],
  ["who may add a file", signedInMembers, { show_summary_page: 1 }, question(4, 1), ["search", "activity/thanks"]],
  [
    "who finds the file's question in the clinic's own form",
    signedInMembers,
    { ...form, show_summary_page: 1 },
    question(4),
    ["search", "activity/thanks"],
  ],
])("opens the right page for a request: %s", async (_, members, activity, questions, expected) => {
  const [changePage, ajaxRest] = [vi.fn(), vi.fn()];
  const { KIV } = createSearchKiv(
    { customsReservationConfigurations: questions },
    { ...members, changePage, ajaxRest },
  );
  Object.assign(KIV.config, { allowFamilies: () => true, isOtuPost: () => false });
  KIV.getCurrentRoute = () => search;
  KIV.SearchApp.entity = "activity";
  KIV.searchObject = new SearchObject({ activityid: "12", prescription_code: "050A1", user_idnumber: "ANNA" });
  const service = new SearchObject({ activityid: "12" });
  service.set({ res_custom_policy: ["custom_0"], ...activity } as object);
  contactMe(KIV, service as unknown as Item);
  await vi.waitFor(() => expect(changePage.mock.calls).toEqual([expected]));
  expect(ajaxRest).not.toHaveBeenCalled();
});
