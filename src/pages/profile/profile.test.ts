import { describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { goBackToAnchorPageWithUserID } from "./anchor-page.ts";
import { channelsOf, formatCommunicationData } from "./communication.ts";
import { type ProfileVisit, ruleOnProfile } from "./guard.ts";

const visit = (more: Partial<ProfileVisit>): ProfileVisit => ({
  route: "profile/edit",
  user: "nobody",
  allowsRegistration: true,
  allowsFamilies: true,
  mayCreatePatients: false,
  mayUpdatePatients: false,
  ...more,
});

describe("who may open which page", () => {
  it.each<[Partial<ProfileVisit>, string]>([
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
    [{ user: "patient", route: "profile/admin/profile/new", mayCreatePatients: true }, "landing"],
    [{ user: "patient", route: "profile/admin/phone" }, "landing"],
    [{ user: "back-office", route: "profile/admin/phone" }, "open"],
    [{ user: "back-office", route: "profile/admin/profile/new", mayUpdatePatients: true }, "landing"],
    [{ user: "back-office", route: "profile/admin/profile/new", mayCreatePatients: true }, "open"],
    [{ user: "back-office", route: "profile/admin/profile/12", mayCreatePatients: true }, "landing"],
    [{ user: "back-office", route: "profile/admin/profile/12", mayUpdatePatients: true }, "open"],
    [{ user: "patient", route: "profile/family/new" }, "open"],
    [{ user: "patient", route: "profile/family/new", allowsFamilies: false }, "landing"],
    [{ user: "patient", route: "profile/family", allowsFamilies: false }, "landing"],
    [{ user: "patient", route: "profile/family/12", allowsFamilies: false }, "open"],
    [{ user: "back-office", route: "profile/family/12", mayUpdatePatients: true }, "landing"],
  ])("%o: %s", (given, ruling) => {
    expect(ruleOnProfile(visit(given))).toBe(ruling);
  });
});

describe("back to the page that wanted a person", () => {
  function goBack(anchorPageRoute: string, userid: string) {
    const stored: Record<string, unknown> = { anchorPageRoute };
    const changePage = vi.fn();
    const localStorage = {
      get: (key: string) => stored[key],
      set: (values: Record<string, unknown>) => Object.assign(stored, values),
    };
    const KIV = fakeKiv({ localStorage, changePage, goToAnchorPage: vi.fn() });
    goBackToAnchorPageWithUserID(KIV, userid);
    return changePage.mock.calls[0]?.slice(0, 2) ?? stored.anchorPageRoute;
  }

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
  ])("%s for %s", (route, userid, expected) => {
    expect(goBack(route, userid)).toEqual(expected);
  });
});

it.each<[Record<string, unknown>, string]>([
  [{ wants_sms: true, wants_email: true }, "all"],
  [{ wants_voice: true, wants_email: false }, "sms"],
  [{ wants_email: true }, "email"],
  [{ wants_sms: false }, "none"],
])("the channels %o are stored as %s, and not at all where the clinic does not ask", (channels, communication) => {
  const clinic = (asks: number) => fakeKiv({ config: { getInstanceConfig: () => asks } });
  const data = { ...channels };
  formatCommunicationData(clinic(1), data);
  expect(data).toEqual({ ...channels, communication });
  const unasked = { ...channels, fname: "Ana" };
  formatCommunicationData(clinic(0), unasked);
  expect(unasked).toEqual({ fname: "Ana" });
});

it.each<[UserFields, string]>([
  [{}, "sms email voice"],
  [{ communication: "sms" }, "sms voice"],
  [{ communication: "all", wants_sms: 1, wants_email: "1", wants_voice: 0 }, "sms email"],
  // Flags that nobody has touched since.
  [{ communication: "none", wants_sms: 1, wants_email: 1, wants_voice: 1 }, ""],
  [{ communication: "email", wants_sms: "", wants_email: 1, wants_voice: 1 }, "email"],
])("whoever has %o is reached by %s", (user, wanted) => {
  const channels = Object.entries(channelsOf(user)).filter(([, isWanted]) => isWanted);
  expect(channels.map(([name]) => name.replace("wants_", "")).join(" ")).toBe(wanted);
});
