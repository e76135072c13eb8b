import { expect, test, vi } from "vitest";
import { SearchObject } from "../../../records/search-object.ts";
import type { Item } from "../engine/base.ts";
import { searchKiv } from "../testing.ts";
import { contactMe } from "./contact-me.ts";

const search = "search/activity/query/activityid%3D12";
const signIn = (route: string) => ["login", null, { anchor: { page: "search", route } }];
const signedIn = { isLoggedIn: () => true, getLoggedUserId: () => "5" };
/** Jacopo's; the prescription is Anna's, whom nobody in his family is. */
const jacopo = { ...signedIn, isOneTimeUser: () => false, getLoggedUserDataField: () => "JACOPO" };
const question = (type: number, policy = 2) => ({ custom_0: { enabled: 1, policy, properties: { type } } });
const form = { app_request_url: "clinic.example/form" };

test.each([
  ["a visitor", {}, {}, {}, signIn("activity/thanks/auto")],
  ["a visitor for whom there is more to say", {}, { show_summary_page: 1 }, {}, signIn("activity/thanks")],
  ["a visitor whom the clinic's own form awaits", {}, form, {}, signIn(search)],
  ["for whom there is more to say", signedIn, { show_summary_page: 1 }, {}, ["search", "activity/thanks"]],
  ["with somebody else's prescription", jacopo, {}, {}, ["search", "activity/thanks"]],
  [
    "whom the clinic asks for a file",
    signedIn,
    { show_summary_page: 1 },
    question(4),
    ["availabilities", "deferred/query/activityid%3D12"],
  ],
  ["who may add a file", signedIn, { show_summary_page: 1 }, question(4, 1), ["search", "activity/thanks"]],
  [
    "who finds the file's question in the clinic's own form",
    signedIn,
    { ...form, show_summary_page: 1 },
    question(4),
    ["search", "activity/thanks"],
  ],
])("the way of a request of somebody %s", async (_, members, activity, questions, expected) => {
  const [changePage, ajaxRest] = [vi.fn(), vi.fn()];
  const { KIV } = searchKiv({ customsReservationConfigurations: questions }, { ...members, changePage, ajaxRest });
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
