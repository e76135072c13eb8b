/*
 * Checks the profile's routing and channel decisions with tables of cases, where a row pairs an
 * input with its expected result. The access table calls `getProfileAccess` with a plain context,
 * so it needs no Kiv. The route and saving tests build one with `fakeKiv` and hand it just a few
 * members. The last two tables cover opposite directions: deriving `communication` from the
 * `wants_` flags when saving, and deriving the enabled channels from a stored user.
 */
import { describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { formatCommunicationData, getCommunicationChannels } from "./communication-channels.ts";
import { getProfileAccess, type ProfileAccessContext } from "./profile-guard.ts";
import { goBackToAnchorPageWithUserID } from "./return-page.ts";

/**
 * The defaults describe a visitor on the edit page of a clinic that allows registration and
 * families, without staff rights. The spread comes last, so a row names only what differs from
 * that.
 */
const createAccessContext = (fields: Partial<ProfileAccessContext>): ProfileAccessContext => ({
  route: "profile/edit",
  user: "nobody",
  allowsRegistration: true,
  allowsFamilies: true,
  canCreatePatients: false,
  canUpdatePatients: false,
  ...fields,
});

describe("access to profile pages", () => {
  // Several rows depend on the order of the rules. `profile/admin/profile/new` with only
  // `canUpdatePatients` gives "landing", because the "creates" rule matches before the broader
  // "updates" rule. `profile/family/12` stays "open" without families, because the pattern for
  // `profile/family(/new)` ends there and the next one takes over.
  it.each<[Partial<ProfileAccessContext>, string]>([
    [{ user: "one-time", route: "profile/ot_registration" }, "search"],
    [{ user: "one-time", route: "profile/expired" }, "open"],
    [{ user: "one-time", route: "profile/payment_method" }, "search"],
    [{ user: "one-time", route: "profile/payment_method", isBooking: true }, "open"],
    [{ route: "profile/renew-password/12" }, "open"],
    [{ route: "profile/spid/abc" }, "open"],
    [{ route: "profile/register" }, "open"],
    [{ route: "profile/register", allowsRegistration: false }, "sign-in"],
    [{ route: "profile/ot_registration", allowsRegistration: false }, "open"],
    [{ route: "profile/edit" }, "sign-in-and-return"],
    [{ route: "profile/update_privacy" }, "sign-in-and-return"],
    [{ user: "patient", route: "profile/register" }, "editor"],
    [{ user: "patient", route: "profile/update_privacy" }, "open"],
    [{ user: "patient", route: "profile/admin/profile/new", canCreatePatients: true }, "landing"],
    [{ user: "patient", route: "profile/admin/phone" }, "landing"],
    [{ user: "back-office", route: "profile/admin/phone" }, "open"],
    [{ user: "back-office", route: "profile/admin/profile/new", canUpdatePatients: true }, "landing"],
    [{ user: "back-office", route: "profile/admin/profile/new", canCreatePatients: true }, "open"],
    [{ user: "back-office", route: "profile/admin/profile/12", canCreatePatients: true }, "landing"],
    [{ user: "back-office", route: "profile/admin/profile/12", canUpdatePatients: true }, "open"],
    [{ user: "patient", route: "profile/family/new" }, "open"],
    [{ user: "patient", route: "profile/family/new", allowsFamilies: false }, "landing"],
    [{ user: "patient", route: "profile/family", allowsFamilies: false }, "landing"],
    [{ user: "patient", route: "profile/family/12", allowsFamilies: false }, "open"],
    [{ user: "back-office", route: "profile/family/12", canUpdatePatients: true }, "landing"],
  ])("with %o, the guard returns '%s'", (accessContextFields, expectedAccess) => {
    expect(getProfileAccess(createAccessContext(accessContextFields))).toBe(expectedAccess);
  });
});

describe("the return to a page that needs a patient", () => {
  // The result has two forms: an array with page and route if `changePage` was called, otherwise
  // the anchor route as it stands in the storage afterwards.
  function goBack(anchorPageRoute: string, userid: string) {
    const storedValues: Record<string, unknown> = { anchorPageRoute };
    const changePage = vi.fn();
    // Reads and writes share `storedValues`, so a route that the tested function saves can be read
    // back below.
    const localStorage = {
      get: (key: string) => storedValues[key],
      set: (values: Record<string, unknown>) => Object.assign(storedValues, values),
    };
    const KIV = fakeKiv({ localStorage, changePage, goToAnchorPage: vi.fn() });
    goBackToAnchorPageWithUserID(KIV, userid);
    return changePage.mock.calls[0]?.slice(0, 2) ?? storedValues.anchorPageRoute;
  }

  // In the first row the old `userid=7` goes and `userid=42` is appended, while the repeated
  // `areaid[]` and the `a+b` survive and the trailing `/summary/7` stays. An empty patient ID
  // shortens the dossier route to `dossier`.
  it.each<[string, string, unknown]>([
    [
      `availabilities/query/${encodeQuery("areaid[]=1&areaid[]=2&userid=7&q=a+b")}/summary/7`,
      "42",
      ["availabilities", `query/${encodeQuery("areaid[]=1&areaid[]=2&q=a+b&userid=42")}/summary/7`],
    ],
    [`availabilities/query/${encodeQuery("a=1")}`, "42", ["availabilities", `query/${encodeQuery("a=1&userid=42")}`]],
    [`search/query/${encodeQuery("activityid=1")}`, "42", `search/query/${encodeQuery("activityid=1&userid=42")}`],
    ["dossier/user/17", "42", "dossier/user/42"],
    ["dossier/user/17", "", "dossier"],
  ])("changes the route %s for the patient '%s' into %j", (route, userid, expected) => {
    expect(goBack(route, userid)).toEqual(expected);
  });
});

// A voice flag alone counts as "sms", and a missing flag counts like false.
it.each<[Record<string, unknown>, string]>([
  [{ wants_sms: true, wants_email: true }, "all"],
  [{ wants_voice: true, wants_email: false }, "sms"],
  [{ wants_email: true }, "email"],
  [{ wants_sms: false }, "none"],
])(
  "saves the channels %o as '%s', and removes them if the clinic does not ask for them",
  (channels, communicationValue) => {
    // Gives the same number for whichever setting is asked: 1 switches the option on, 0 off.
    const createClinicKiv = (showsOptions: number) => fakeKiv({ config: { getInstanceConfig: () => showsOptions } });
    // Copied, because the function changes its argument in place and `channels` is needed again
    // below.
    const data = { ...channels };
    formatCommunicationData(createClinicKiv(1), data);
    expect(data).toEqual({ ...channels, communication: communicationValue });
    const dataWithoutOption = { ...channels, fname: "Ana" };
    formatCommunicationData(createClinicKiv(0), dataWithoutOption);
    expect(dataWithoutOption).toEqual({ fname: "Ana" });
  },
);

// Without any preference all channels are on. With "all", a flag of 0 still removes its channel,
// so `wants_voice: 0` leaves "sms email".
it.each<[UserFields, string]>([
  [{}, "sms email voice"],
  [{ communication: "sms" }, "sms voice"],
  [{ communication: "all", wants_sms: 1, wants_email: "1", wants_voice: 0 }, "sms email"],
  // Old flags that were not updated when `communication` changed.
  [{ communication: "none", wants_sms: 1, wants_email: 1, wants_voice: 1 }, ""],
  [{ communication: "email", wants_sms: "", wants_email: 1, wants_voice: 1 }, "email"],
])("a user with %o gets messages through the channels '%s'", (user, expectedChannels) => {
  // The names keep the key order of the returned object, so the expected strings depend on sms,
  // email, voice in that order.
  const enabledChannels = Object.entries(getCommunicationChannels(user)).filter(([, isWanted]) => isWanted);
  expect(enabledChannels.map(([name]) => name.replace("wants_", "")).join(" ")).toBe(expectedChannels);
});
