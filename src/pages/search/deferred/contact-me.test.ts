/*
 * Checks which page a click on "contact me" leads to, depending on who is signed in, on the fields
 * of the service and on the clinic's custom fields. Each row of the table supplies these three
 * inputs and the arguments expected in the one call of changePage. The test puts them into a fake
 * KIV and a service, calls contactMe and waits for the navigation. None of these clicks may send a
 * request by itself.
 */
import { expect, test, vi } from "vitest";
import { SearchObject } from "../../../records/search-object.ts";
import type { Item } from "../engine/base.ts";
import { createSearchKiv } from "../testing.ts";
import { contactMe } from "./contact-me.ts";

const searchRoute = "search/activity/query/activityid%3D12";
const getSignInCall = (route: string) => ["login", null, { anchor: { page: "search", route } }];
const signedInMembers = { isLoggedIn: () => true, getLoggedUserId: () => "5" };
/** The signed-in user is Jacopo. The prescription belongs to Anna, who is not in his family. */
const otherPrescriptionMembers = {
  ...signedInMembers,
  isOneTimeUser: () => false,
  getLoggedUserDataField: () => "JACOPO",
};
/**
 * The test cases use type 4 for a file upload. Policy 2 makes the field required and policy 1
 * makes it optional.
 */
const createCustomField = (type: number, policy = 2) => ({ custom_0: { enabled: 1, policy, properties: { type } } });
const clinicFormFields = { app_request_url: "clinic.example/form" };

test.each([
  [
    "by a visitor opens the sign-in, after which the request is sent",
    {},
    {},
    {},
    getSignInCall("activity/thanks/auto"),
  ],
  [
    "by a visitor opens the sign-in and then the summary, if the service has one",
    {},
    { show_summary_page: 1 },
    {},
    getSignInCall("activity/thanks"),
  ],
  [
    "by a visitor opens the sign-in and then the search, if the clinic has its own form",
    {},
    clinicFormFields,
    {},
    getSignInCall(searchRoute),
  ],
  [
    "by a user opens the summary if the service has one",
    signedInMembers,
    { show_summary_page: 1 },
    {},
    ["search", "activity/thanks"],
  ],
  [
    "with another person's prescription opens the summary",
    otherPrescriptionMembers,
    {},
    {},
    ["search", "activity/thanks"],
  ],
  [
    "with a required file opens the form for deferred requests",
    signedInMembers,
    { show_summary_page: 1 },
    createCustomField(4),
    ["availabilities", "deferred/query/activityid%3D12"],
  ],
  [
    "with an optional file opens the summary",
    signedInMembers,
    { show_summary_page: 1 },
    createCustomField(4, 1),
    ["search", "activity/thanks"],
  ],
  [
    "with a required file opens the summary if the clinic has its own form",
    signedInMembers,
    { ...clinicFormFields, show_summary_page: 1 },
    createCustomField(4),
    ["search", "activity/thanks"],
  ],
])("a request %s", async (_, members, activity, customFields, expectedPage) => {
  // Both are spies: the first records the navigation, the second must stay unused.
  const [changePage, ajaxRest] = [vi.fn(), vi.fn()];
  const { KIV } = createSearchKiv(
    { customsReservationConfigurations: customFields },
    { ...members, changePage, ajaxRest },
  );
  Object.assign(KIV.config, { allowFamilies: () => true, isOtuPost: () => false });
  KIV.getCurrentRoute = () => searchRoute;
  KIV.SearchApp.entity = "activity";
  // The prescription names ANNA, while the user in otherPrescriptionMembers is JACOPO. That
  // mismatch is what leads to the summary even though the service has no summary page of its own.
  KIV.searchObject = new SearchObject({ activityid: "12", prescription_code: "050A1", user_idnumber: "ANNA" });
  const service = new SearchObject({ activityid: "12" });
  service.set({ res_custom_policy: ["custom_0"], ...activity } as object);
  contactMe(KIV, service as unknown as Item);
  // contactMe returns before the request has been started, so the navigation has to be awaited.
  // Comparing the whole list of calls also fails if there is a second navigation.
  await vi.waitFor(() => expect(changePage.mock.calls).toEqual([expectedPage]));
  expect(ajaxRest).not.toHaveBeenCalled();
});
