import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type ChangeKind, makeChange } from "../core/page/ledger.ts";
import { openChanges } from "../core/page/open-changes.ts";
import { sessionKiv } from "../core/session/session-testing.ts";
import { kinds } from "./changes.ts";

vi.mock("../phrases/translator.ts", async (load) => ({ ...(await load<object>()), loadPagePhrases: async () => {} }));

it("finds every kind of change under the name that a reload leaves of it", async () => {
  const named = await Promise.all(Object.entries(kinds).map(async ([name, load]) => [name, (await load()).name]));
  expect(named.filter(([name, own]) => name !== own)).toEqual([]);

  const sources = import.meta.glob<string>(["../**/*.ts", "!../**/*.test.ts", "!../core/page/ledger.ts"], {
    query: "?raw",
    import: "default",
    eager: true,
  });
  const homes = Object.keys(sources).filter((file) => /ChangeKind<[\s\S]*\blook[(:]/.test(sources[file] ?? ""));
  const exported = await Promise.all(homes.map((file) => import(/* @vite-ignore */ file) as Promise<object>));
  const isKind = (value: unknown): value is ChangeKind<never> =>
    typeof (value as ChangeKind<never>)?.look === "function";
  const found = exported.flatMap((code) => Object.values(code).filter(isKind)).map(({ name }) => name);
  expect(found.filter((name) => !(name in kinds))).toEqual([]);
  expect(found.length).toBeGreaterThanOrEqual(Object.keys(kinds).length);
});

const card = { policy_subscriptionid: 4, insuranceid: 5, number: "12" };
const cards = (...results: object[]) => ({ results });

const visit = { start_date: "09/02/2026", startTime: "09:00", activityid: 12, resourceid: 301 };
const visits = (startTime: string) => ({ results: [{ ...visit, startTime, memberid: 7, is_pending: 0 }] });

/** Of two conversations with a doctor, the first with this status and the second closed. */
const conversations = (status: string) => ({
  results: [
    { id: 4, resourceid: 301, status },
    { id: 5, resourceid: 301, status: "0" },
  ],
});

/** Of each: what is sent, and what the platform tells before and afterwards. */
const cases: [string, object, object | string, object | string][] = [
  [
    "ownData",
    { userid: 7, fields: { city: "Roma", privacy_review: true } },
    { city: "" },
    { city: "Roma", privacy_review: 1 },
  ],
  ["ownData", { userid: 7, fields: { privacy_promotions: "0", email: "" } }, { privacy_promotions: "1" }, {}],
  ["relativeData", { userid: 8, fields: { lname: "Neri" } }, { lname: "Verdi" }, { lname: "Neri" }],
  ["patientData", { userid: 9, fields: { cp: "null", city: "Pisa" } }, { cp: "1", city: "" }, { cp: "", city: "Pisa" }],
  ["duePassword", {}, { pwd_expired: 1 }, { pwd_expired: "0" }],
  ["acceptedInvitation", {}, { pwd_expired: 0, privacy: 0 }, { privacy: "1", validated: 5 }],
  [
    "acceptedPolicy",
    { before: "3" },
    { privacy_history: '{"privacy":{"modified":3}}' },
    { privacy_history: '{"privacy":{"modified":4}}' },
  ],
  ["newAccount", { person: { fname: "Ana" } }, "s###4", "s###4|Known"],
  ["removalRequest", { removal: "partial" }, { hide_history: 0 }, { hide_history: "1" }],
  ["favourite", { resourceid: "301", isWanted: true }, { favorite_resources: ["302"] }, { favorite_resources: [301] }],
  ["favourite", { resourceid: "301", isWanted: false }, { favorite_resources: ["301"] }, {}],
  ["newCard", { id: "3" }, { user_payment: { user_paymentid: 3 } }, { user_payment: { user_paymentid: 4 } }],
  ["removedCard", { id: "3" }, { user_payment: { user_paymentid: "3" } }, { user_payment: [] }],
  ["newInsuranceCard", { userid: 7, insuranceid: "5", number: "12" }, cards({ ...card, number: "13" }), cards(card)],
  [
    "insuranceCardPhotos",
    { userid: 7, id: "4" },
    cards(card),
    cards({ ...card, front_img_filename: "f", rear_img_filename: "r" }),
  ],
  ["sentBooking", { id: "s1", requests: { 1: { ...visit, userid: 7 } } }, visits("10:00"), visits("09:00")],
  ["removedInsuranceCard", { userid: 7, id: "4" }, cards(card), cards()],
  ["confirmation", { resid: 5 }, { is_pending: 0 }, { is_pending: "2" }],
  ["replacement", { resid: 5 }, { is_pending: 0, replaceable_resid: "6" }, { is_pending: 0, replaceable_resid: null }],
  ["replacement", { resid: 5 }, { is_pending: "4" }, { is_pending: "1" }],
  ["refusal", { resid: 5 }, { is_pending: 0, replaceable_resid: "6" }, { is_pending: "3", replaceable_resid: "6" }],
  ["visitEnd", { resid: 5, is_pending: 6 }, { is_pending: 5 }, { is_pending: "6" }],
  ["visitEnd", { resid: 5, is_pending: 5 }, { is_pending: "2" }, { is_pending: 5 }],
  ["removedRelative", { id: "8" }, { parents: { 8: "Leo Neri", 9: "Ida Neri" } }, { parents: { 9: "Ida Neri" } }],
  ["closedIssue", { resourceid: "301", id: "4" }, conversations("1"), conversations("0")],
];

describe("a change of a person whose answer was lost", () => {
  /** The platform's record; nothing while it is out of reach. */
  let record: object | string | undefined;
  let told: (string | undefined)[];

  beforeEach(() => {
    vi.useFakeTimers();
    openChanges.clear();
    told = [];
  });
  afterEach(() => void vi.useRealTimers());

  async function change(name: string, data: object) {
    // An invitation shows in the record where contacts are confirmed.
    const { KIV, signIn } = sessionKiv({ settings: { validation_required: name === "acceptedInvitation" ? 0 : -1 } });
    signIn({ parents: { 8: "Leo Neri" } });
    const lost = { result: "ERROR", exception: "NO_ANSWER" };
    KIV.ajaxRest = (async () => (record ? { result: "OK", return: record } : lost)) as typeof KIV.ajaxRest;
    KIV.commands.setHandlers({ "KIV:alert": (alert) => void told.push(alert?.type) });
    const kind = (await kinds[name]?.()) as unknown as ChangeKind<object>;
    const send = async () => lost as never;
    const sending = makeChange(KIV, kind, { matter: "it", about: "It", data: structuredClone(data), send });
    await vi.advanceTimersByTimeAsync(3000);
    return (await sending).state;
  }

  it.each(cases)("%s is found, or missed, or unknown until it is known: %o", async (name, data, before, after) => {
    record = after;
    expect(await change(name, data)).toBe("made");
    record = before;
    expect(await change(name, data)).toBe("notMade");
    record = undefined;
    expect(await change(name, data)).toBe("unknown");
    record = after;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(told).toEqual(["success", "warning", "warning", "success"]);
  });

  it.each([
    ["newPassword", {}],
    ["ownData", { userid: 7, fields: { regSurvey: "2" } }],
  ])("of %s %o nobody will ever be able to tell, which is said once", async (name, data) => {
    record = {};
    expect(await change(name, data)).toBe("unknown");
    await vi.advanceTimersByTimeAsync(60_000);
    expect([told, openChanges.size]).toEqual([["warning"], 0]);
  });

  it("is not called missing by a record that cannot tell, once it can be had again", async () => {
    record = undefined;
    await change("ownData", { userid: 7, fields: { regSurvey: "2" } });
    record = {};
    await vi.advanceTimersByTimeAsync(60_000);
    expect([told, openChanges.size]).toEqual([["warning", "warning"], 0]);
  });
});
