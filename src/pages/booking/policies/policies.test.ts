import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { keepDraft } from "../../../core/memory/drafts.ts";
import { StoreFactory } from "../../../core/page/store-factory.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import {
  getInitialPoliciesState,
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_LIST,
  POLICY_VIEW_STREAM,
  type PoliciesRoot,
  policiesReducer,
  setAvailabilitySelected,
  setPolicyUserId,
  setSelected,
  setShowDeletePolicyConfirm,
  setUserPolicies,
} from "../../../records/policies-state.ts";
import { hasWrongLength, needsPhotos, type PolicySubscription } from "../../../records/policy.ts";
import type { Availability } from "../../../visit/slot.ts";
import { fetchUserPolicySubscription, fillField, setPolicyViewType, setPrevPolicyView } from "./actions.ts";
import { addPolicy, deletePolicy, updateUserPolicy } from "./changes.ts";
import { fillFromCardDraft } from "./draft.ts";

const card = (id: string, fields: Partial<PolicySubscription> = {}): PolicySubscription => ({
  policy_subscriptionid: id,
  userid: "5",
  insuranceid: "50",
  insurance_title: "Salus",
  holder: "Ana Rossi",
  number: "12345678",
  expiration: "31/03/2030",
  card_auth_digit_number: "8",
  card_auth_image_upload: 1,
  ...fields,
});
const slot: Partial<Availability> = {
  id: "s1",
  insuranceid: "50",
  insurance_title: "Salus",
  insurance_card_auth_digit_number: "8",
  insurance_card_auth_image_upload: 1,
};
const insurers = [
  { insuranceid: "50", insurance_title: "Salus", card_auth_digit_number: "8", card_auth_image_upload: 1 },
  { insuranceid: "51", insurance_title: "Adige", card_auth_digit_number: "", card_auth_image_upload: 0 },
  { insuranceid: "52", insurance_title: "Aurora", card_auth_digit_number: 0, card_auth_image_upload: 2 },
];

type Reply = ResponseEnvelope | Promise<ResponseEnvelope>;
let replies: Record<string, Reply>;
let sent: { call: string; data: unknown }[];

const list = (results: unknown[]): ResponseEnvelope => ({ result: "OK", return: { results } });

beforeEach(() => {
  sent = [];
  replies = { "GET users_policy_subscriptions": list([]), "GET insurances": list(insurers) };
});

function open({ booked = {}, query = {}, dateFormat = "eu", isMobile = false } = {}) {
  const KIV = fakeKiv({
    getLoggedUserId: () => 7,
    localStorage: windowStore({}, "7"),
    isKioskKiv: () => false,
    querystring: query,
    config: { isMobile: () => isMobile, getInstanceConfig: () => dateFormat },
    ajaxRest: async ({ searchPath, ajax }: RequestOptions) => {
      const call = `${ajax?.options?.method} ${searchPath}`;
      sent.push({ call, data: ajax?.data });
      return replies[call] ?? { result: "OK", return: {} };
    },
  });
  KIV.commands.setHandler("KIV:alert", () => {});
  const store = StoreFactory<PoliciesRoot>(getInitialPoliciesState(true, "5", booked), { policies: policiesReducer });
  const state = () => store.getState().policies;
  const fields = () => state().addPolicyFields;
  const load = () => store.dispatch(fetchUserPolicySubscription(KIV, "5"));
  const choose = (id: string) => {
    const option = fields().name.options.options?.find(({ value }) => value === id);
    store.dispatch(fillField("name", option ?? null));
  };
  return { KIV, store, state, fields, load, choose };
}

it("lists the cards by insurer, capitals first, and opens the form for who has none", async () => {
  const { state, load } = open();
  await load();
  expect(state()).toMatchObject({ innerLoader: false, policyView: { type: POLICY_VIEW_INFO_ADD } });

  const titles = ["adige", "Zeta", "Salus", "Salus"];
  replies["GET users_policy_subscriptions"] = list(
    titles.map((title, at) => card(`${at}`, { insurance_title: title })),
  );
  const { state: filled, load: loadFilled } = open();
  await loadFilled();
  expect(filled().userPolicies.map((one) => one.policy_subscriptionid)).toEqual(["2", "3", "1", "0"]);
  expect(filled().policyView.type).toBe(POLICY_VIEW_LIST);
});

it.each([
  ["50", { charsLimit: 8 }, { disabled: false, required: false }],
  ["51", { charsLimit: null }, { disabled: true, required: false }],
  ["52", { charsLimit: null }, { disabled: false, required: true }],
])("asks for what insurer %s wants to know", async (id, number, photo) => {
  const { store, fields, load, choose } = open();
  await load();
  store.dispatch(fillField("number", "1"));
  choose(id);
  expect(fields()).toMatchObject({ number: { ...number, value: "", disabled: false }, photo });
});

it.each([
  ["the same insurer", "50", { booked: slot }, "1234"],
  ["a choice of insurers", "50", {}, "1234"],
  ["another insurer", "51", { booked: slot }, ""],
])("fills a new card with what was typed before a reload, for %s", async (_, insuranceid, setting, number) => {
  const { KIV, store, fields, load } = open(setting);
  keepDraft(KIV, "insurance-card-5", { insuranceid, holder: "Ana", number: "1234", expiration: "" });
  await load();
  store.dispatch(fillFromCardDraft(KIV));
  expect(fields().number.value).toBe(number);
  // What has been typed since is not replaced.
  store.dispatch(fillField("number", "99"));
  store.dispatch(fillFromCardDraft(KIV));
  expect(fields().number.value).toBe("99");
});

it.each([
  ["a booking gives its insurer", { booked: slot }, "50", 1],
  ["a link gives a listed insurer", { query: { insuranceid: "51" } }, "51", 1],
  ["a link cannot give another one", { query: { insuranceid: "7" } }, undefined, 3],
])("%s", async (_, setting, value, offered) => {
  const { KIV, store, state, fields, load } = open(setting);
  replies["GET users_policy_subscriptions"] = list([card("1", { insuranceid: "52", insurance_title: "Aurora" })]);
  await load();
  const expected = () => {
    expect(fields().name.value?.value).toBe(value);
    expect(fields().name.disabled).toBe(value !== undefined);
    expect(fields().name.options.options).toHaveLength(offered);
  };
  expected();
  // A stored card that was looked at leaves nothing behind in the form for a new one.
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_UPDATE, "1"));
  expect(fields()).toMatchObject({ name: { value: { value: "52" } }, number: { value: "12345678" } });
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
  expected();
  expect(fields()).toMatchObject({ number: { value: "" }, photo: { required: false } });
  expect(sent.some(({ call }) => call === "GET insurances")).toBe(state().availabilitySelected !== slot);
});

it("adds a card of the right length only, with its date as the platform reads it", async () => {
  const { KIV, store, state, fields, load, choose } = open({ dateFormat: "us" });
  await load();
  choose("50");
  store.dispatch(fillField("holder", "Ana"));
  store.dispatch(fillField("number", "1234567"));
  store.dispatch(fillField("expiration", "03/31/2030"));
  await store.dispatch(addPolicy(KIV));
  expect(fields().number.validation.error).toBe(true);
  expect(sent.some(({ call }) => call.startsWith("POST"))).toBe(false);

  store.dispatch(fillField("number", "12345678"));
  expect(fields().number.validation.error).toBe(false);
  const refused = { result: "ERROR" as const, exception: "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE" };
  replies["POST users_policy_subscriptions"] = refused;
  await store.dispatch(addPolicy(KIV));
  expect(state()).toMatchObject({ error: { text: "KIV Duplicated User Policy" }, innerLoader: false });
  expect(fields().number.value).toBe("12345678");

  // The card that was in its way is no earlier try of this one.
  replies["GET users_policy_subscriptions"] = list([card("1")]);
  await store.dispatch(addPolicy(KIV));
  expect(state()).toMatchObject({
    error: { text: "KIV Duplicated User Policy" },
    userPolicies: [{ number: "12345678" }],
  });

  replies["GET users_policy_subscriptions"] = list([]);
  store.dispatch(setUserPolicies([]));
  replies["POST users_policy_subscriptions"] = { result: "OK", return: "9" };
  await store.dispatch(addPolicy(KIV));
  expect(sent.at(-1)?.data).toMatchObject({ userid: "5", insuranceid: "50", expiration: "31/03/2030" });
  expect(state()).toMatchObject({ selected: null, showDialog: true, policyView: { type: POLICY_VIEW_LIST } });
  expect(state().userPolicies).toMatchObject([{ policy_subscriptionid: "9", number: "12345678" }]);
});

it("books with the card that was added or completed for the booking", async () => {
  const { KIV, store, state, load } = open({ booked: { ...slot, insurance_card_auth_image_upload: 2 } });
  replies["GET users_policy_subscriptions"] = list([card("1", { card_auth_image_upload: 2 })]);
  await load();
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_UPDATE, "1"));
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_STREAM, "1", POLICY_VIEW_INFO_UPDATE));
  store.dispatch(setPrevPolicyView());
  store.dispatch(fillField("photo", ["data:front", "data:rear"]));
  await store.dispatch(updateUserPolicy(KIV));
  const images = { front_img_content: "data:front", rear_img_content: "data:rear" };
  expect(sent.at(-1)).toEqual({ call: "PUT users_policy_subscriptions/1", data: images });
  expect(state()).toMatchObject({ selected: { policy_subscriptionid: "1" }, showDialog: false });

  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
  store.dispatch(fillField("number", "87654321"));
  replies["POST users_policy_subscriptions"] = { result: "OK", return: "9" };
  await store.dispatch(addPolicy(KIV));
  expect(state()).toMatchObject({ selected: { policy_subscriptionid: "9", number: "87654321" } });
});

it("deletes a card, and with it the choice of it", async () => {
  const { KIV, store, state } = open();
  store.dispatch(setUserPolicies([card("1"), card("2")]));
  store.dispatch(setSelected(card("1")));
  const remove = async (id: string) => {
    store.dispatch(setShowDeletePolicyConfirm(true, id));
    await store.dispatch(deletePolicy(KIV));
  };
  replies["DELETE users_policy_subscriptions/1"] = { result: "ERROR" };
  replies["GET users_policy_subscriptions"] = list([card("1"), card("2")]);
  await remove("1");
  expect(state()).toMatchObject({ error: { text: "Something Went Wrong" }, showDeletePolicyConfirm: { show: false } });
  expect(state().userPolicies).toHaveLength(2);
  replies = {};
  await remove("1");
  expect(state()).toMatchObject({ selected: null, policyView: { type: POLICY_VIEW_LIST } });
  await remove("2");
  expect(state().policyView.type).toBe(POLICY_VIEW_INFO_ADD);
});

describe("a change without an answer", () => {
  const silence = { result: "ERROR", exception: "NO_ANSWER" } as const;
  beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout"] }));
  afterEach(() => void vi.useRealTimers());

  it.each([
    [
      "serves the booking when the card is stored",
      [card("9")],
      { selected: { number: "12345678" }, showDialog: false },
    ],
    [
      "keeps the form when it is not",
      [],
      { selected: null, error: { text: "Kiv Change Not Made" }, innerLoader: false },
    ],
  ])("%s", async (_, stored, expected) => {
    const { KIV, store, state, fields, load } = open({ booked: slot });
    await load();
    store.dispatch(fillField("number", "12345678"));
    replies["POST users_policy_subscriptions"] = silence;
    const adding = store.dispatch(addPolicy(KIV));
    // The request is carried out only after it has lost its sender.
    await vi.advanceTimersByTimeAsync(0);
    replies["GET users_policy_subscriptions"] = list(stored);
    await vi.advanceTimersByTimeAsync(5000);
    await adding;
    expect(state()).toMatchObject(expected);
    if (stored.length === 0) expect(fields().number.value).toBe("12345678");
  });

  it("has deleted the card when it is gone", async () => {
    const { KIV, store, state } = open();
    store.dispatch(setUserPolicies([card("1"), card("2")]));
    store.dispatch(setShowDeletePolicyConfirm(true, "1"));
    replies["DELETE users_policy_subscriptions/1"] = silence;
    replies["GET users_policy_subscriptions"] = list([card("2")]);
    await store.dispatch(deletePolicy(KIV));
    expect(state()).toMatchObject({ error: null, userPolicies: [{ policy_subscriptionid: "2" }] });
  });
});

it("keeps a person's cards from everybody else, also those that are still on their way", async () => {
  const { KIV, store, state, load } = open({ booked: slot });
  store.dispatch(setUserPolicies([card("1")]));
  store.dispatch(setSelected(card("1")));
  store.dispatch(setPolicyUserId("5"));
  store.dispatch(setAvailabilitySelected({ ...slot, id: "s2" }));
  expect(state().selected).not.toBeNull();

  const late = list([card("1")]);
  let answer = (_: ResponseEnvelope) => {};
  const pending = () =>
    new Promise<ResponseEnvelope>((resolve) => {
      answer = resolve;
    });
  replies["GET users_policy_subscriptions"] = pending();
  const loading = load();
  store.dispatch(setPolicyUserId("6"));
  answer(late);
  await loading;
  expect(state()).toMatchObject({ userid: "6", selected: null, userPolicies: [] });

  store.dispatch(setPolicyUserId("5"));
  store.dispatch(fillField("name", { value: "50", label: "Salus" }));
  store.dispatch(fillField("number", "12345678"));
  replies["POST users_policy_subscriptions"] = pending();
  const told = vi.fn();
  KIV.commands.setHandler("KIV:alert", told);
  const adding = store.dispatch(addPolicy(KIV));
  store.dispatch(setPolicyUserId("6"));
  answer({ result: "OK", return: "9" });
  await adding;
  expect(state()).toMatchObject({ selected: null, userPolicies: [] });
  expect(told.mock.calls).toMatchObject([[{ type: "success", msg: expect.stringMatching(/^Salus: /) }]]);

  store.dispatch(setSelected(card("3", { userid: "6" })));
  store.dispatch(setAvailabilitySelected({ ...slot, insuranceid: "52" }));
  expect(state().selected).toBeNull();
});

it.each([
  ["photos are not asked for", { card_auth_image_upload: 0 }, false, false],
  ["photos are welcome", { card_auth_image_upload: 1 }, false, false],
  ["photos are missing", { card_auth_image_upload: 2 }, true, false],
  ["one photo is missing", { card_auth_image_upload: 2, front_img_filename: "f.png" }, true, false],
  ["photos are stored", { card_auth_image_upload: 2, front_img_filename: "f", rear_img_filename: "r" }, false, false],
  [
    "photos were just taken",
    { card_auth_image_upload: 2, front_img_content: "f", rear_img_content: "r" },
    false,
    false,
  ],
  ["a digit is missing", { number: "1234567" }, false, true],
  ["any length will do", { number: "1", card_auth_digit_number: "" }, false, false],
] as const)("knows when %s", (_, fields, lacks, isWrong) => {
  const policy = card("1", fields);
  expect([needsPhotos(policy), hasWrongLength(policy)]).toEqual([lacks, isWrong]);
});
