/*
 * Tests the insurance-card actions and their reducer together, on a store with a fake platform
 * behind it and without rendering components. A test calls openCards, dispatches what the
 * interface would dispatch, and then checks the state or the requests sent. The fake platform
 * looks up its answer in the shared responses at the moment of each request, so a test can change
 * an answer between two steps. Both shared variables are reset before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { StoreFactory } from "../../../core/page/store-factory.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { saveDraft } from "../../../core/storage/drafts.ts";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { hasWrongCardNumberLength, mustAddPhotos, type PolicySubscription } from "../../../records/insurance-card.ts";
import {
  getInitialPoliciesState,
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_LIST,
  POLICY_VIEW_STREAM,
  policiesReducer,
  type StateWithInsuranceCards,
  setAvailabilitySelected,
  setPolicyUserId,
  setSelected,
  setShowDeletePolicyConfirm,
  setUserInsuranceCards,
} from "../../../records/insurance-cards-state.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { fetchUserPolicySubscription, fillField, setPolicyViewType, setPrevPolicyView } from "./actions.ts";
import { addPolicy, deletePolicy, updateUserPolicy } from "./card-actions.ts";
import { fillFromCardDraft } from "./card-draft.ts";

/**
 * The default card fits the slot below: same insurer, eight digits as required, optional photos
 * and no expiry mark. Tests override only the field they are about.
 */
const createCard = (id: string, fields: Partial<PolicySubscription> = {}): PolicySubscription => ({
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
/**
 * A booked slot carries the insurer's card rules itself, so the form can be built from it without
 * requesting the insurers.
 */
const slot: Partial<Availability> = {
  id: "s1",
  insuranceid: "50",
  insurance_title: "Salus",
  insurance_card_auth_digit_number: "8",
  insurance_card_auth_image_upload: 1,
};
/**
 * The insurers cover the three photo settings: 1 for optional, 0 for none and 2 for required. Both
 * "" and 0 as the digit number mean that the length is not limited.
 */
const insurers = [
  { insuranceid: "50", insurance_title: "Salus", card_auth_digit_number: "8", card_auth_image_upload: 1 },
  { insuranceid: "51", insurance_title: "Adige", card_auth_digit_number: "", card_auth_image_upload: 0 },
  { insuranceid: "52", insurance_title: "Aurora", card_auth_digit_number: 0, card_auth_image_upload: 2 },
];

/**
 * An answer may be a promise, which lets a test hold it back and change the state while the
 * request is still running.
 */
type FakeResponse = ResponseEnvelope | Promise<ResponseEnvelope>;
let responses: Record<string, FakeResponse>;
let sentRequests: { requestName: string; data: unknown }[];

const createListResponse = (results: unknown[]): ResponseEnvelope => ({ result: "OK", return: { results } });

beforeEach(() => {
  sentRequests = [];
  responses = {
    "GET users_policy_subscriptions": createListResponse([]),
    "GET insurances": createListResponse(insurers),
  };
});

/**
 * Without arguments this is a patient's card dialog outside a booking: the empty slot names no
 * insurer and the link has no parameters.
 */
function openCards({ bookedSlot = {}, querystring = {}, dateFormat = "eu", isMobile = false } = {}) {
  const KIV = fakeKiv({
    // The signed-in user is 7 while the cards belong to patient 5, so a request with userid "5"
    // cannot have taken the id from the sign-in.
    getLoggedUserId: () => 7,
    localStorage: createTestWindowStore({}, "7"),
    isKioskKiv: () => false,
    querystring,
    config: { isMobile: () => isMobile, getInstanceConfig: () => dateFormat },
    ajaxRest: async ({ searchPath, ajax }: RequestOptions) => {
      const requestName = `${ajax?.options?.method} ${searchPath}`;
      sentRequests.push({ requestName, data: ajax?.data });
      // A request without a prepared answer succeeds with an empty result. Tests rely on this for
      // updates and deletions that should simply work.
      return responses[requestName] ?? { result: "OK", return: {} };
    },
  });
  // Alerts are ignored by default; the test about late responses replaces this handler to inspect
  // them.
  KIV.commands.setHandler("KIV:alert", () => {});
  const store = StoreFactory<StateWithInsuranceCards>(getInitialPoliciesState(true, "5", bookedSlot), {
    policies: policiesReducer,
  });
  // The state is read anew on each call, because an object taken before a dispatch would not show
  // the change.
  const getCardsState = () => store.getState().policies;
  const getFields = () => getCardsState().addPolicyFields;
  const loadCards = () => store.dispatch(fetchUserPolicySubscription(KIV, "5"));
  // The options are there only after the cards have loaded or if a slot names the insurer. An id
  // that is not among them clears the field.
  const chooseInsurer = (id: string) => {
    const option = getFields().name.options.options?.find(({ value }) => value === id);
    store.dispatch(fillField("name", option ?? null));
  };
  return { KIV, store, getCardsState, getFields, loadCards, chooseInsurer };
}

it("lists the cards by insurer, ignoring case, and opens the form if there are none", async () => {
  const { getCardsState, loadCards } = openCards();
  await loadCards();
  // An empty list has nothing to choose from, so loading ends in the form for a new card.
  expect(getCardsState()).toMatchObject({ innerLoader: false, policyView: { type: POLICY_VIEW_INFO_ADD } });

  const titles = ["adige", "Zeta", "Salus", "Salus"];
  responses["GET users_policy_subscriptions"] = createListResponse(
    titles.map((title, index) => createCard(`${index}`, { insurance_title: title })),
  );
  const { getCardsState: getFilledState, loadCards: loadFilled } = openCards();
  await loadFilled();
  expect(getFilledState().userPolicies.map((policy) => policy.policy_subscriptionid)).toEqual(["2", "3", "1", "0"]);
  expect(getFilledState().policyView.type).toBe(POLICY_VIEW_LIST);
});

it.each([
  [
    "with eight-digit numbers and optional photos limits the number, and requires no photos",
    "50",
    { charsLimit: 8 },
    { disabled: false, required: false },
  ],
  ["that wants no photos disables their field", "51", { charsLimit: null }, { disabled: true, required: false }],
  [
    "that requires photos has a required field for them",
    "52",
    { charsLimit: null },
    { disabled: false, required: true },
  ],
])("the form for a card of an insurer %s", async (_, id, number, photo) => {
  const { store, getFields, loadCards, chooseInsurer } = openCards();
  await loadCards();
  // The number is typed before the insurer is chosen, so the empty value expected below proves
  // that choosing an insurer clears it. For insurer 50 the limit "8" arrives as the number 8.
  store.dispatch(fillField("number", "1"));
  chooseInsurer(id);
  expect(getFields()).toMatchObject({ number: { ...number, value: "", disabled: false }, photo });
});

it.each([
  ["is filled with the draft if the booking requires the same insurer", "50", { bookedSlot: slot }, "1234"],
  ["is filled with the draft if the booking accepts any insurer", "50", {}, "1234"],
  ["is not filled with the draft if the booking requires another insurer", "51", { bookedSlot: slot }, ""],
])("after a reload, the form for a new card %s", async (_, insuranceid, setting, number) => {
  const { KIV, store, getFields, loadCards } = openCards(setting);
  // The key ends in the patient's id, so the draft belongs to patient 5. Its number has only four
  // of the eight digits and is still restored as typed.
  saveDraft(KIV, "insurance-card-5", { insuranceid, holder: "Ana", number: "1234", expiration: "" });
  await loadCards();
  // With insurer 51 in the draft and 50 in the slot, the draft is left out and the number stays
  // empty.
  store.dispatch(fillFromCardDraft(KIV));
  expect(getFields().number.value).toBe(number);
  // The draft does not replace newer values.
  store.dispatch(fillField("number", "99"));
  store.dispatch(fillFromCardDraft(KIV));
  expect(getFields().number.value).toBe("99");
});

it.each([
  ["preselects the insurer of a booking", { bookedSlot: slot }, "50", 1],
  ["preselects the insurer of a link", { querystring: { insuranceid: "51" } }, "51", 1],
  ["ignores an unknown insurer of a link", { querystring: { insuranceid: "7" } }, undefined, 3],
])("%s", async (_, setting, value, optionCount) => {
  const { KIV, store, getCardsState, getFields, loadCards } = openCards(setting);
  // The saved card belongs to insurer 52, which none of the cases preselects, so values left over
  // from it would be noticed.
  responses["GET users_policy_subscriptions"] = createListResponse([
    createCard("1", { insuranceid: "52", insurance_title: "Aurora" }),
  ]);
  await loadCards();
  // This runs twice, after loading and after a saved card was open. A preselected insurer is the
  // only option and its field is locked; without one all three insurers are offered and the field
  // is open.
  const expectInsurer = () => {
    expect(getFields().name.value?.value).toBe(value);
    expect(getFields().name.disabled).toBe(value !== undefined);
    expect(getFields().name.options.options).toHaveLength(optionCount);
  };
  expectInsurer();
  // Values of a saved card that was opened before do not appear in the form for a new card.
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_UPDATE, "1"));
  expect(getFields()).toMatchObject({ name: { value: { value: "52" } }, number: { value: "12345678" } });
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
  expectInsurer();
  // Insurer 52 requires photos, so a required photo field here would be a leftover from the saved
  // card.
  expect(getFields()).toMatchObject({ number: { value: "" }, photo: { required: false } });
  // The insurers are requested unless the booking supplies one. The check compares identity, which
  // works because the state holds the very slot object that was passed in.
  expect(sentRequests.some(({ requestName }) => requestName === "GET insurances")).toBe(
    getCardsState().availabilitySelected !== slot,
  );
});

it("adds a card only if the card number has the right length, and sends the expiry date in the platform's format", async () => {
  const { KIV, store, getCardsState, getFields, loadCards, chooseInsurer } = openCards({ dateFormat: "us" });
  await loadCards();
  chooseInsurer("50");
  store.dispatch(fillField("holder", "Ana"));
  // Seven digits where insurer 50 demands eight: the field is marked and no POST leaves.
  store.dispatch(fillField("number", "1234567"));
  store.dispatch(fillField("expiration", "03/31/2030"));
  await store.dispatch(addPolicy(KIV));
  expect(getFields().number.validation.error).toBe(true);
  expect(sentRequests.some(({ requestName }) => requestName.startsWith("POST"))).toBe(false);

  // Filling the field again removes its error at once, before the next attempt to add the card.
  store.dispatch(fillField("number", "12345678"));
  expect(getFields().number.validation.error).toBe(false);
  const refusal = { result: "ERROR" as const, exception: "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE" };
  responses["POST users_policy_subscriptions"] = refusal;
  await store.dispatch(addPolicy(KIV));
  expect(getCardsState()).toMatchObject({ error: { text: "KIV Duplicated User Policy" }, innerLoader: false });
  // After a refusal the form keeps its values, so the user can correct them.
  expect(getFields().number.value).toBe("12345678");

  // The list already contains a card with this number. The app must not treat it as the result of the previous attempt.
  responses["GET users_policy_subscriptions"] = createListResponse([createCard("1")]);
  await store.dispatch(addPolicy(KIV));
  expect(getCardsState()).toMatchObject({
    error: { text: "KIV Duplicated User Policy" },
    userPolicies: [{ number: "12345678" }],
  });

  responses["GET users_policy_subscriptions"] = createListResponse([]);
  // The stored list and the one in the state are both emptied, so the card found at the end can
  // only come from the successful request.
  store.dispatch(setUserInsuranceCards([]));
  responses["POST users_policy_subscriptions"] = { result: "OK", return: "9" };
  await store.dispatch(addPolicy(KIV));
  // The date was typed as 03/31/2030 and is sent with the day first. That the POST is the last
  // request also shows that success does not reload the list.
  expect(sentRequests.at(-1)?.data).toMatchObject({ userid: "5", insuranceid: "50", expiration: "31/03/2030" });
  // Outside a booking the new card is not selected, and the dialog stays open on the list.
  expect(getCardsState()).toMatchObject({ selected: null, showDialog: true, policyView: { type: POLICY_VIEW_LIST } });
  // The id "9" comes from the answer and the number from the form.
  expect(getCardsState().userPolicies).toMatchObject([{ policy_subscriptionid: "9", number: "12345678" }]);
});

it("selects a card that was added or completed for the booking", async () => {
  const { KIV, store, getCardsState, loadCards } = openCards({
    bookedSlot: { ...slot, insurance_card_auth_image_upload: 2 },
  });
  responses["GET users_policy_subscriptions"] = createListResponse([createCard("1", { card_auth_image_upload: 2 })]);
  await loadCards();
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_UPDATE, "1"));
  // Going to the camera and back must keep the id of the card, otherwise the update below would
  // not reach users_policy_subscriptions/1.
  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_STREAM, "1", POLICY_VIEW_INFO_UPDATE));
  store.dispatch(setPrevPolicyView());
  store.dispatch(fillField("photo", ["data:front", "data:rear"]));
  await store.dispatch(updateUserPolicy(KIV));
  // The order of the photos matters: the first is sent as the front and the second as the rear.
  // For a saved card nothing else is sent.
  const images = { front_img_content: "data:front", rear_img_content: "data:rear" };
  expect(sentRequests.at(-1)).toEqual({ requestName: "PUT users_policy_subscriptions/1", data: images });
  // In a booking the completed card is selected and the dialog closes, as the user has what they
  // came for.
  expect(getCardsState()).toMatchObject({ selected: { policy_subscriptionid: "1" }, showDialog: false });

  store.dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
  store.dispatch(fillField("number", "87654321"));
  responses["POST users_policy_subscriptions"] = { result: "OK", return: "9" };
  await store.dispatch(addPolicy(KIV));
  expect(getCardsState()).toMatchObject({ selected: { policy_subscriptionid: "9", number: "87654321" } });
});

it("deletes a card and clears its selection", async () => {
  const { KIV, store, getCardsState } = openCards();
  store.dispatch(setUserInsuranceCards([createCard("1"), createCard("2")]));
  store.dispatch(setSelected(createCard("1")));
  const deleteCard = async (id: string) => {
    // deletePolicy takes no id. It deletes the card named in the confirmation state, so that must
    // be set first.
    store.dispatch(setShowDeletePolicyConfirm(true, id));
    await store.dispatch(deletePolicy(KIV));
  };
  // The first attempt is refused: the confirmation closes, an error appears and both cards remain.
  responses["DELETE users_policy_subscriptions/1"] = { result: "ERROR" };
  responses["GET users_policy_subscriptions"] = createListResponse([createCard("1"), createCard("2")]);
  await deleteCard("1");
  expect(getCardsState()).toMatchObject({
    error: { text: "Something Went Wrong" },
    showDeletePolicyConfirm: { show: false },
  });
  expect(getCardsState().userPolicies).toHaveLength(2);
  // Without prepared answers the deletion now succeeds.
  responses = {};
  await deleteCard("1");
  expect(getCardsState()).toMatchObject({ selected: null, policyView: { type: POLICY_VIEW_LIST } });
  // With the last card gone, the form for a new card opens instead of an empty list.
  await deleteCard("2");
  expect(getCardsState().policyView.type).toBe(POLICY_VIEW_INFO_ADD);
});

describe("a change without a response", () => {
  // Unlike a refusal, this leaves open whether the platform made the change, so the outcome has to
  // be found in the list of cards.
  const noResponse = { result: "ERROR", exception: "NO_ANSWER" } as const;
  // Only setTimeout is faked, so promises settle as usual while the test controls the waiting
  // time.
  beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout"] }));
  afterEach(() => void vi.useRealTimers());

  it.each([
    [
      "selects the new card for the booking if the platform has stored it",
      [createCard("9")],
      { selected: { number: "12345678" }, showDialog: false },
    ],
    [
      "keeps the form if the platform has not stored the card",
      [],
      { selected: null, error: { text: "Kiv Change Not Made" }, innerLoader: false },
    ],
  ])("%s", async (_, storedCards, expected) => {
    const { KIV, store, getCardsState, getFields, loadCards } = openCards({ bookedSlot: slot });
    await loadCards();
    store.dispatch(fillField("number", "12345678"));
    responses["POST users_policy_subscriptions"] = noResponse;
    // The promise is not awaited yet, because the action waits on timers that move only when the
    // test advances them.
    const addingPromise = store.dispatch(addPolicy(KIV));
    // The platform stores the card only after the request has lost its response.
    await vi.advanceTimersByTimeAsync(0);
    responses["GET users_policy_subscriptions"] = createListResponse(storedCards);
    // The answer changed above is found once the waiting time has passed.
    await vi.advanceTimersByTimeAsync(5000);
    await addingPromise;
    expect(getCardsState()).toMatchObject(expected);
    // If the card was not stored, the typed number must survive so that the user can try again.
    if (storedCards.length === 0) expect(getFields().number.value).toBe("12345678");
  });

  it("counts as successful if the deleted card is gone", async () => {
    const { KIV, store, getCardsState } = openCards();
    store.dispatch(setUserInsuranceCards([createCard("1"), createCard("2")]));
    store.dispatch(setShowDeletePolicyConfirm(true, "1"));
    responses["DELETE users_policy_subscriptions/1"] = noResponse;
    responses["GET users_policy_subscriptions"] = createListResponse([createCard("2")]);
    // Here no timer is advanced: the first look at the list already lacks card 1, so the deletion
    // finishes without waiting.
    await store.dispatch(deletePolicy(KIV));
    expect(getCardsState()).toMatchObject({ error: null, userPolicies: [{ policy_subscriptionid: "2" }] });
  });
});

it("never shows one patient's cards for another patient, even if a response arrives late", async () => {
  const { KIV, store, getCardsState, loadCards } = openCards({ bookedSlot: slot });
  store.dispatch(setUserInsuranceCards([createCard("1")]));
  store.dispatch(setSelected(createCard("1")));
  // Neither setting the same patient again nor moving to another slot of the same insurer may drop
  // the selection.
  store.dispatch(setPolicyUserId("5"));
  store.dispatch(setAvailabilitySelected({ ...slot, id: "s2" }));
  expect(getCardsState().selected).not.toBeNull();

  const cardsOfPreviousPatient = createListResponse([createCard("1")]);
  // Each pending response replaces this function, so it answers the latest one. It is set as soon
  // as the promise is created, because a promise runs its callback immediately.
  let respond = (_: ResponseEnvelope) => {};
  const createPendingResponse = () =>
    new Promise<ResponseEnvelope>((resolve) => {
      respond = resolve;
    });
  responses["GET users_policy_subscriptions"] = createPendingResponse();
  const loadingPromise = loadCards();
  // The patient changes while the cards of patient 5 are still loading. When they arrive, the
  // state belongs to patient 6 and must not take them.
  store.dispatch(setPolicyUserId("6"));
  respond(cardsOfPreviousPatient);
  await loadingPromise;
  expect(getCardsState()).toMatchObject({ userid: "6", selected: null, userPolicies: [] });

  store.dispatch(setPolicyUserId("5"));
  store.dispatch(fillField("name", { value: "50", label: "Salus" }));
  store.dispatch(fillField("number", "12345678"));
  responses["POST users_policy_subscriptions"] = createPendingResponse();
  const onAlert = vi.fn();
  KIV.commands.setHandler("KIV:alert", onAlert);
  const addingPromise = store.dispatch(addPolicy(KIV));
  // The same switch during an addition: the card is stored for patient 5, so patient 6 must see
  // neither the card nor a selection.
  store.dispatch(setPolicyUserId("6"));
  respond({ result: "OK", return: "9" });
  await addingPromise;
  expect(getCardsState()).toMatchObject({ selected: null, userPolicies: [] });
  // The success is still reported, as an alert that starts with the insurer's name because the
  // form it belongs to is no longer shown.
  expect(onAlert.mock.calls).toMatchObject([[{ type: "success", msg: expect.stringMatching(/^Salus: /) }]]);

  store.dispatch(setSelected(createCard("3", { userid: "6" })));
  // The selected card is of insurer 50, so a slot of insurer 52 clears it, unlike the change of
  // slot at the start.
  store.dispatch(setAvailabilitySelected({ ...slot, insuranceid: "52" }));
  expect(getCardsState().selected).toBeNull();
});

// The last two values of each case say whether photos are missing and whether the length is wrong.
// Both photos are needed, either stored by file name or just taken as content.
it.each([
  ["needs no photos if the insurer wants none", { card_auth_image_upload: 0 }, false, false],
  ["needs no photos if they are optional", { card_auth_image_upload: 1 }, false, false],
  ["needs photos if the insurer requires them", { card_auth_image_upload: 2 }, true, false],
  ["still needs photos if only one is stored", { card_auth_image_upload: 2, front_img_filename: "f.png" }, true, false],
  [
    "needs no more photos if both are stored",
    { card_auth_image_upload: 2, front_img_filename: "f", rear_img_filename: "r" },
    false,
    false,
  ],
  [
    "needs no more photos if both were just taken",
    { card_auth_image_upload: 2, front_img_content: "f", rear_img_content: "r" },
    false,
    false,
  ],
  ["has a wrong number if a digit is missing", { number: "1234567" }, false, true],
  [
    "may have a number of any length if the insurer sets none",
    { number: "1", card_auth_digit_number: "" },
    false,
    false,
  ],
] as const)("a card %s", (_, fields, areMissing, isLengthWrong) => {
  const policy = createCard("1", fields);
  expect([mustAddPhotos(policy), hasWrongCardNumberLength(policy)]).toEqual([areMissing, isLengthWrong]);
});
