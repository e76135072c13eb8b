/*
 * Runs the patient search state and its search field against a fake platform whose responses each
 * test scripts. The first tests dispatch the thunks straight to a store and read the resulting
 * state; the later ones render the field, type into it and move a fake clock. A test has to script
 * `ajaxRest` before anything sends a request. Several tests hold responses back and release them
 * in a chosen order, to prove that a late one cannot overwrite newer state.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { fakeKiv } from "../../core/testing.ts";
import { t } from "../../translations/translator.ts";
import { KivProvider } from "../kiv-context.ts";
import { getPatient, getPatients, searchPatientReducer, setSelectedUser } from "./patient-search.ts";
import { PatientSearchField } from "./patient-search-field.tsx";

/**
 * Uses each name as the member id too, because `getPatients` merges rows that have the same id.
 * "Anna" becomes the row "Anna Rossi" with the id "Anna".
 */
const createSearchResponse = (...names: string[]): ResponseEnvelope => ({
  result: "OK",
  return: { results: names.map((fname) => ({ fname, lname: "Rossi", memberid: fname })) },
});

type Request = { searchPath: string; querystring?: { textToSearch?: string } };

/** Responds to a search with these patients, and to a request for one of them with the record. */
const createPatientEndpoints =
  (...names: string[]) =>
  async ({ searchPath }: Request): Promise<ResponseEnvelope> => {
    // "users/Anna" yields the id "Anna" and gets a record; plain "users" yields undefined and gets
    // the list.
    const [, memberid] = searchPath.split("/");
    // Search results lack the email, so a test that finds it in the state knows that the full
    // record was fetched.
    const record = { fname: memberid, lname: "Rossi", memberid, email: "anna@x.example" };
    return memberid ? { result: "OK", return: record } : createSearchResponse(...names);
  };

/**
 * Builds a new platform, store and alert spy for each call, so no state leaks between tests.
 * Settings that a test does not pass read as undefined.
 */
function createClinic({ settings = {} as Record<string, unknown>, querystring = {}, isDoctor = false } = {}) {
  // Has no default response: a test must set one before a request is sent.
  const ajaxRest = vi.fn<(request: Request) => Promise<ResponseEnvelope>>();
  const alert = vi.fn();
  const KIV = fakeKiv({
    querystring,
    ajaxRest,
    constants: { EXTERNAL_USER: 0 },
    isAdminLoggedIn: () => true,
    isResourceLoggedIn: () => isDoctor,
    // The user is staff with the id "201", a string, while responses may carry numeric ids.
    getLoggedUserId: () => "201",
    config: { getInstanceConfig: (name: string) => settings[name] },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  // The reducer must be under the key `searchPatient`, which `getState` reads below.
  const store = StoreFactory(undefined, { searchPatient: searchPatientReducer });
  return { KIV, ajaxRest, alert, store, getState: () => store.getState().searchPatient };
}

test("neither results nor errors of an earlier search replace the latest results", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  // Collects the `resolve` function of each request in the order of sending, so index 0 belongs to
  // "ann" and index 1 to "anna".
  const resolvers: ((response: ResponseEnvelope) => void)[] = [];
  ajaxRest.mockImplementation(() => new Promise((resolve) => resolvers.push(resolve)));
  const firstSearch = store.dispatch(getPatients(KIV, { query: "ann" }));
  const secondSearch = store.dispatch(getPatients(KIV, { query: "anna" }));
  // Answers the second search first. The optional call would silently do nothing if the request
  // had not been sent during the dispatch, and the next `await` would then never finish.
  resolvers[1]?.(createSearchResponse("Anna"));
  await secondSearch;
  // The error of the older search arrives last. Its request id no longer equals `latestRequestId`,
  // so the reducer drops it.
  resolvers[0]?.({ result: "ERROR", msg: "Too many" });
  await firstSearch;
  expect(getState().patients).toMatchObject({
    status: ApiStatus.fulfilled,
    error: null,
    data: [{ firstRow: "Anna Rossi" }],
  });

  const failedSearch = store.dispatch(getPatients(KIV, { query: "xxx" }));
  resolvers[2]?.({ result: "ERROR", msg: "" });
  await failedSearch;
  // The pattern needs at least one character, so a failure without a message must still produce a
  // visible text.
  expect(getState().patients).toMatchObject({ status: ApiStatus.rejected, error: expect.stringMatching(/./) });
  // A null query resolves to an empty list, which clears both the error and Anna's row that the
  // failed search had left in place.
  await store.dispatch(getPatients(KIV, { query: null }));
  expect(getState().patients).toMatchObject({ error: null, data: [] });
  // Only "ann", "anna" and "xxx" reached the platform; the null query sent nothing.
  expect(ajaxRest).toHaveBeenCalledTimes(3);
});

// In the last case, fname and lname are dropped because the first row covers them, and the second
// birthday collapses into the leading one, which leaves birthday, city and phone. The setting
// mixes separators with and without a space on purpose of the test data.
test.each([
  ["the front desk each patient's birthday and contacts", {}, "1/2/1990 · +39320 · anna@x.example"],
  ["a doctor only each patient's birthday, if the clinic hides contacts from doctors", { isDoctor: true }, "1/2/1990"],
  [
    "the fields of the clinic's setting after the birthday",
    { settings: { usersDynamicSearchFields: "fname, lname, city,birthday,phone" } },
    "1/2/1990 · Verona · +39320",
  ],
])("the search results show %s", async (_, options, secondRow) => {
  const { KIV, ajaxRest, store, getState } = createClinic(options);
  const contacts = { phone: "+39320", email: "anna@x.example", city: "Verona" };
  const annaFields = { fname: "Anna", memberid: 7, birthday: "1/2/1990", ...contacts };
  // Returns a bare array, whereas `createSearchResponse` wraps the list in `results`. The search
  // has to accept both shapes.
  ajaxRest.mockResolvedValue({ result: "OK", return: [annaFields] });
  await store.dispatch(getPatients(KIV, { query: "anna" }));
  expect(getState().patients.data[0]?.secondRow).toBe(secondRow);
});

test("a search that fails without a message shows a default error text", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  // Rejects without any reason, so there is no message to show and the reducer has to supply its
  // own.
  ajaxRest.mockRejectedValue(undefined);
  await store.dispatch(getPatients(KIV, { query: "anna" }));
  expect(getState().patients.error).toBe(t("KIV Patient Search Failed"));
});

test("patients who were found with one spelling are listed even if another spelling fails", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  // Runs one search whose response depends on the spelling, and returns the number of listed
  // patients and the error.
  const search = async (respond: (text?: string) => ResponseEnvelope) => {
    ajaxRest.mockImplementation(async ({ querystring }) => respond(querystring?.textToSearch));
    // One request is sent for each entry of `searchTexts`; `query` itself is then not sent.
    await store.dispatch(getPatients(KIV, { query: "d'amico", searchTexts: ["D'Amico", "D’Amico"] }));
    // A rejected search leaves the old rows in the state. After the second search below, the count
    // is therefore still 1 from the first one, which is why that expectation looks only for the
    // error.
    return [getState().patients.data.length, getState().patients.error];
  };
  const refusal = { result: "ERROR", msg: "Nobody found" } as const;
  expect(await search((text) => (text === "D'Amico" ? refusal : createSearchResponse("Ida")))).toEqual([1, null]);
  // Expects the error instead of an empty list, because the failed spelling could have found the patient.
  expect(await search((text) => (text === "D'Amico" ? refusal : createSearchResponse()))).toContain("Nobody found");
});

test("fetches a patient by the platform's id even if the clinic searches in its own system", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic({ settings: { forceKivPatientSearchOnLegacy: 1 } });
  ajaxRest.mockResolvedValue({ result: "OK", return: { fname: "Ida", memberid: 7 } });
  await store.dispatch(getPatient(KIV, 7));
  // The setting may redirect searches, but a fetch by id must still go to the platform's own path.
  expect(ajaxRest.mock.calls[0]?.[0].searchPath).toBe("users/7");
  expect(getState().selectedUser?.memberid).toBe(7);
});

test("an unknown patient shows an alert with the escaped id, and the selected patient stays", async () => {
  const { KIV, ajaxRest, alert, store, getState } = createClinic();
  // Selects Eva first, so that the failing request has a selection it could wrongly remove.
  ajaxRest.mockResolvedValueOnce({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await store.dispatch(getPatient(KIV, 1));
  ajaxRest.mockResolvedValueOnce({ result: "ERROR" });
  await store.dispatch(getPatient(KIV, "<img src=x>"));
  // The id is encoded twice for different targets: percent-encoded in the request path and
  // HTML-escaped in the alert's message.
  expect(ajaxRest.mock.calls[1]?.[0].searchPath).toBe("users/%3Cimg%20src%3Dx%3E");
  expect(alert).toHaveBeenCalledWith({ type: "danger", msg: expect.not.stringContaining("<img") });
  const patient = { status: ApiStatus.rejected, error: expect.stringMatching(/./) };
  // The rejected case changes only `patient`, so Eva remains in `selectedUser`.
  expect(getState()).toMatchObject({ patient, selectedUser: { memberid: 1 } });
});

test("staff cannot select their own record as the patient", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  // The platform does return a record, so the rejection can come only from the comparison with the
  // logged-in user. The number 201 must match the string "201".
  ajaxRest.mockResolvedValue({ result: "OK", return: { fname: "Olga", memberid: 201 } });
  await store.dispatch(getPatient(KIV, 201));
  expect(getState()).toMatchObject({ patient: { status: ApiStatus.rejected }, selectedUser: null });
});

// The second case rejects with undefined, which `getPatient` takes as a sign that an alert was
// already shown, so it adds none. Both cases must still end as rejected.
test.each<[string, () => Promise<ResponseEnvelope>, string[]]>([
  [
    "a lost response",
    async () => ({ result: "ERROR", exception: NO_RESPONSE_EXCEPTION }),
    ["KIV Searched Patient Not Loaded"],
  ],
  ["an exception that was already reported", () => Promise.reject(), []],
])("after %s, the patient is not reported as unknown", async (_, respond, expectedAlerts) => {
  const { KIV, ajaxRest, alert, store, getState } = createClinic();
  ajaxRest.mockImplementation(respond);
  await store.dispatch(getPatient(KIV, 7));
  expect(alert.mock.calls.map(([{ msg }]) => msg)).toEqual(expectedAlerts);
  expect(getState().patient.status).toBe(ApiStatus.rejected);
});

test("a late response does not replace a patient who was selected in the meantime", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  const resolvers: ((response: ResponseEnvelope) => void)[] = [];
  ajaxRest.mockImplementation(() => new Promise((resolve) => resolvers.push(resolve)));
  const patientRequest = store.dispatch(getPatient(KIV, 1));
  // Selecting a patient clears `latestRequestId`, so the response for Eva below no longer matches
  // and Ida stays selected.
  store.dispatch(setSelectedUser({ firstRow: "Ida", secondRow: "", memberid: 2, raw: {} }));
  resolvers[0]?.({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await patientRequest;
  expect(getState().selectedUser?.memberid).toBe(2);
});

// Applies to the tests above as well, because the hooks are registered before any test runs. Those
// tests wait only for promises, which the fake clock does not hold up.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  // Unmounts before the real clock returns, so that clean-up of timers still reaches the clock
  // that created them.
  cleanup();
  vi.useRealTimers();
});

/**
 * Renders the field with the same store that the test inspects. `getByRole` throws unless exactly
 * one text box exists, so only one field may be mounted at a time.
 */
function renderField(KIV: Kiv, store: ReturnType<typeof createClinic>["store"]): HTMLInputElement {
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <PatientSearchField />
      </Provider>
    </KivProvider>,
  );
  return screen.getByRole<HTMLInputElement>("textbox");
}

/**
 * Advances the fake clock, lets promise callbacks run and applies React's updates. `wait(0)`
 * therefore delivers mocked responses without letting the typing pause elapse.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test("the field searches after a pause and from three letters on, and then shows the selected patient", async () => {
  const { KIV, ajaxRest, store, getState } = createClinic();
  ajaxRest.mockImplementation(createPatientEndpoints("Anna", "Hannah"));
  // Counts only searches, because selecting a result also sends a request, such as "users/Anna".
  const countSearches = () => ajaxRest.mock.calls.filter(([{ searchPath }]) => searchPath === "users").length;
  const selectFirstResult = async () => {
    fireEvent.click(screen.getAllByRole("button")[0] as HTMLElement);
    await wait(0);
  };
  const field = renderField(KIV, store);
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  type("an");
  await wait(1000);
  // Two letters are too short: even after 1000 ms there is neither a request nor a result.
  expect([ajaxRest.mock.calls.length, screen.queryAllByRole("button").length]).toEqual([0, 0]);
  type("ann");
  // Stops 1 ms before the pause of 400 ms ends. Typing "anna" restarts the pause, so after 798 ms
  // in total nothing has been sent.
  await wait(399);
  type("anna");
  await wait(399);
  expect(ajaxRest).not.toHaveBeenCalled();
  await wait(1);
  // The single request is for "anna"; the search for "ann" was dropped.
  expect(ajaxRest).toHaveBeenCalledTimes(1);

  // Patients who were found for a shorter text cannot be selected.
  type("annah");
  // The old results must vanish at once, before the new search starts.
  expect(screen.queryAllByRole("button").length).toBe(0);
  await wait(400);
  await selectFirstResult();
  expect([field.value, screen.queryAllByRole("button").length]).toEqual(["Anna Rossi", 0]);
  expect(getState().selectedUser?.raw.email).toBe("anna@x.example");
  type("Anna Rossix");
  await wait(400);
  // The three searches are "anna", "annah" and "Anna Rossix". Editing the name also deselects the
  // patient.
  expect([getState().selectedUser, field.value, countSearches()]).toEqual([null, "Anna Rossix", 3]);

  // Staff paste the text of the previous search again, because the next caller has the same name.
  await selectFirstResult();
  type("Anna Rossix");
  await wait(400);
  expect(screen.getAllByRole("button").length).toBe(2);

  // Staff enter the selected patient's name again, because the next caller has the same name.
  await selectFirstResult();
  expect(field.value).toBe("Anna Rossi");
  // Sends a bare input event, because React does not report a change if the value equals the one
  // it last saw.
  fireEvent.input(field);
  await wait(400);
  expect(getState().selectedUser).toBeNull();
  expect(screen.getAllByRole("button").length).toBe(2);
});

test.each([
  ["the only patient found", ["Anna"], "Anna Rossi"],
  ["none of several patients found", ["Anna", "Hannah"], "anna"],
])("Enter selects %s, before and after the response", async (_, names, expectedValue) => {
  // Presses Enter once before the search has been answered and once after, since the outcome must
  // be the same.
  for (const isBeforeResponse of [true, false]) {
    const { KIV, ajaxRest, store } = createClinic();
    ajaxRest.mockImplementation(createPatientEndpoints(...names));
    const field = renderField(KIV, store);
    fireEvent.change(field, { target: { value: "anna" } });
    if (isBeforeResponse) fireEvent.keyDown(field, { key: "Enter" });
    await wait(400);
    if (!isBeforeResponse) fireEvent.keyDown(field, { key: "Enter" });
    await wait(0);
    expect(field.value).toBe(expectedValue);
    // Without this, the second round would find two text boxes and `getByRole` would throw.
    cleanup();
  }
});

test("Enter repeats a failed search", async () => {
  const { KIV, ajaxRest, store } = createClinic();
  ajaxRest.mockRejectedValueOnce(undefined);
  const field = renderField(KIV, store);
  fireEvent.change(field, { target: { value: "anna" } });
  await wait(400);
  // Works as an assertion, because `getByText` throws if the error is not on the page.
  screen.getByText(t("KIV Patient Search Failed"));
  ajaxRest.mockImplementation(createPatientEndpoints("Anna"));
  fireEvent.keyDown(field, { key: "Enter" });
  // No time passes, so Enter has to search without the typing pause. Finding only Anna, it then
  // selects her.
  await wait(0);
  expect(field.value).toBe("Anna Rossi");
});

test("if the selected patient's record cannot be fetched, the results stay and can be selected again", async () => {
  const { KIV, ajaxRest, alert, store } = createClinic();
  ajaxRest.mockImplementation(createPatientEndpoints("Anna", "Hannah"));
  const field = renderField(KIV, store);
  fireEvent.change(field, { target: { value: "anna" } });
  await wait(400);
  // Applies to the next request only, which is the record for the first click. The second click
  // gets the normal endpoints again.
  ajaxRest.mockResolvedValueOnce({ result: "ERROR", exception: NO_RESPONSE_EXCEPTION });
  // The first click fails and leaves the typed text; the second click on the same row succeeds.
  for (const expectedText of ["anna", "Hannah Rossi"]) {
    fireEvent.click(screen.getAllByRole("button")[1] as HTMLElement);
    await wait(0);
    expect(field.value).toBe(expectedText);
  }
  expect(alert).toHaveBeenCalledOnce();
});

test("a late response does not replace the text that is being typed", async () => {
  const { KIV, ajaxRest, store } = createClinic();
  // Replaced by the `resolve` function of the latest request once one is sent.
  let respond = (_: ResponseEnvelope) => {};
  ajaxRest.mockImplementation(() => new Promise((resolve) => (respond = resolve)));
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <PatientSearchField />
      </Provider>
    </KivProvider>,
  );
  const patientRequest = store.dispatch(getPatient(KIV, 1));
  const field = screen.getByRole<HTMLInputElement>("textbox");
  // Two letters start no search, so `respond` still belongs to the request for Eva.
  fireEvent.change(field, { target: { value: "Id" } });
  respond({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await act(() => patientRequest);
  expect(field.value).toBe("Id");
});

test("the field is disabled if the page's URL contains a patient id", () => {
  const { KIV, store } = createClinic({ querystring: { userid: "5" } });
  expect(renderField(KIV, store).disabled).toBe(true);
});
