import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { fakeKiv } from "../../core/testing.ts";
import { t } from "../../phrases/translator.ts";
import { KivProvider } from "../kiv-context.ts";
import { getPatient, getPatients, searchPatientReducer, setSelectedUser } from "./patient-search.ts";
import { PatientSearchField } from "./patient-search-field.tsx";

const found = (...names: string[]): ResponseEnvelope => ({
  result: "OK",
  return: { results: names.map((fname) => ({ fname, lname: "Rossi", memberid: fname })) },
});

function clinic({ legacy = 0, querystring = {}, isDoctor = false } = {}) {
  const ajaxRest = vi.fn<(request: { searchPath: string; querystring?: object }) => Promise<ResponseEnvelope>>();
  const alert = vi.fn();
  const KIV = fakeKiv({
    querystring,
    ajaxRest,
    constants: { EXTERNAL_USER: 0 },
    isAdminLoggedIn: () => true,
    isResourceLoggedIn: () => isDoctor,
    getLoggedUserId: () => "201",
    config: { getInstanceConfig: () => legacy },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  const store = StoreFactory(undefined, { searchPatient: searchPatientReducer });
  return { KIV, ajaxRest, alert, store, state: () => store.getState().searchPatient };
}

test("an answer to an earlier search never replaces the latest one's, nor does an old error hide it", async () => {
  const { KIV, ajaxRest, store, state } = clinic();
  const answers: ((answer: ResponseEnvelope) => void)[] = [];
  ajaxRest.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const first = store.dispatch(getPatients(KIV, { query: "ann" }));
  const second = store.dispatch(getPatients(KIV, { query: "anna" }));
  answers[1]?.(found("Anna"));
  await second;
  answers[0]?.({ result: "ERROR", msg: "Too many" });
  await first;
  expect(state().patients).toMatchObject({
    status: ApiStatus.fulfilled,
    error: null,
    data: [{ firstRow: "Anna Rossi" }],
  });

  const refused = store.dispatch(getPatients(KIV, { query: "xxx" }));
  answers[2]?.({ result: "ERROR", msg: "" });
  await refused;
  expect(state().patients).toMatchObject({ status: ApiStatus.rejected, error: expect.stringMatching(/./) });
  await store.dispatch(getPatients(KIV, { query: null }));
  expect(state().patients).toMatchObject({ error: null, data: [] });
  expect(ajaxRest).toHaveBeenCalledTimes(3);
});

test.each([
  [false, "1/2/1990 · +39320 · anna@x.example"],
  [true, "1/2/1990"],
])("where the clinic keeps contacts from doctors (%s), the search shows: %s", async (isDoctor, secondRow) => {
  const { KIV, ajaxRest, store, state } = clinic({ isDoctor });
  const anna = { fname: "Anna", memberid: 7, birthday: "1/2/1990", phone: "+39320", email: "anna@x.example" };
  ajaxRest.mockResolvedValue({ result: "OK", return: [anna] });
  await store.dispatch(getPatients(KIV, { query: "anna" }));
  expect(state().patients.data[0]?.secondRow).toBe(secondRow);
});

test("a search that fails without a word says what to do", async () => {
  const { KIV, ajaxRest, store, state } = clinic();
  ajaxRest.mockRejectedValue(undefined);
  await store.dispatch(getPatients(KIV, { query: "anna" }));
  expect(state().patients.error).toBe(t("KIV Patient Search Failed"));
});

test("an id is the platform's, also where patients are searched in the clinic's own system", async () => {
  const { KIV, ajaxRest, store, state } = clinic({ legacy: 1 });
  ajaxRest.mockResolvedValue({ result: "OK", return: { fname: "Ida", memberid: 7 } });
  await store.dispatch(getPatient(KIV, 7));
  expect(ajaxRest.mock.calls[0]?.[0].searchPath).toBe("users/7");
  expect(state().selectedUser?.memberid).toBe(7);
});

test("an unknown patient is reported with the id as text, and the chosen one stays", async () => {
  const { KIV, ajaxRest, alert, store, state } = clinic();
  ajaxRest.mockResolvedValueOnce({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await store.dispatch(getPatient(KIV, 1));
  ajaxRest.mockResolvedValueOnce({ result: "ERROR" });
  await store.dispatch(getPatient(KIV, "<img src=x>"));
  expect(ajaxRest.mock.calls[1]?.[0].searchPath).toBe("users/%3Cimg%20src%3Dx%3E");
  expect(alert).toHaveBeenCalledWith({ type: "danger", msg: expect.not.stringContaining("<img") });
  const patient = { status: ApiStatus.rejected, error: expect.stringMatching(/./) };
  expect(state()).toMatchObject({ patient, selectedUser: { memberid: 1 } });
});

test("staff, whom the platform shows their own record, are no patients", async () => {
  const { KIV, ajaxRest, store, state } = clinic();
  ajaxRest.mockResolvedValue({ result: "OK", return: { fname: "Olga", memberid: 201 } });
  await store.dispatch(getPatient(KIV, 201));
  expect(state()).toMatchObject({ patient: { status: ApiStatus.rejected }, selectedUser: null });
});

test.each<[string, () => Promise<ResponseEnvelope>, string[]]>([
  ["lost", async () => ({ result: "ERROR", exception: NO_ANSWER }), ["KIV Searched Patient Not Loaded"]],
  ["stopped by an exception, which was told,", () => Promise.reject(), []],
])("a patient whose record is %s is not said to be unknown", async (_, answer, told) => {
  const { KIV, ajaxRest, alert, store, state } = clinic();
  ajaxRest.mockImplementation(answer);
  await store.dispatch(getPatient(KIV, 7));
  expect(alert.mock.calls.map(([{ msg }]) => msg)).toEqual(told);
  expect(state().patient.status).toBe(ApiStatus.rejected);
});

test("a patient who arrives late does not take the place of the one chosen meanwhile", async () => {
  const { KIV, ajaxRest, store, state } = clinic();
  const answers: ((answer: ResponseEnvelope) => void)[] = [];
  ajaxRest.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const fetching = store.dispatch(getPatient(KIV, 1));
  store.dispatch(setSelectedUser({ firstRow: "Ida", secondRow: "", memberid: 2, raw: {} }));
  answers[0]?.({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await fetching;
  expect(state().selectedUser?.memberid).toBe(2);
});

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function drawField(KIV: Kiv, store: ReturnType<typeof clinic>["store"]): HTMLInputElement {
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <PatientSearchField />
      </Provider>
    </KivProvider>,
  );
  return screen.getByRole<HTMLInputElement>("textbox");
}

const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test("the field searches from three letters on, once the typing rests, and holds the chosen patient", async () => {
  const { KIV, ajaxRest, store, state } = clinic();
  ajaxRest.mockImplementation(async () => found("Anna", "Hannah"));
  const field = drawField(KIV, store);
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  type("an");
  await wait(1000);
  expect([ajaxRest.mock.calls.length, screen.queryAllByRole("button").length]).toEqual([0, 0]);
  type("ann");
  await wait(399);
  type("anna");
  await wait(399);
  expect(ajaxRest).not.toHaveBeenCalled();
  await wait(1);
  expect(ajaxRest).toHaveBeenCalledTimes(1);

  // Nobody who was found for fewer letters can be chosen.
  type("annah");
  expect(screen.queryAllByRole("button").length).toBe(0);
  await wait(400);
  fireEvent.click(screen.getAllByRole("button")[0] as HTMLElement);
  expect([field.value, screen.queryAllByRole("button").length]).toEqual(["Anna Rossi", 0]);
  type("Anna Rossix");
  await wait(400);
  expect([state().selectedUser, field.value, ajaxRest.mock.calls.length]).toEqual([null, "Anna Rossix", 3]);

  // The next caller has the same name, which is pasted.
  fireEvent.click(screen.getAllByRole("button")[0] as HTMLElement);
  type("Anna Rossix");
  await wait(400);
  expect(screen.getAllByRole("button").length).toBe(2);

  // Or the very name that stands there.
  fireEvent.click(screen.getAllByRole("button")[0] as HTMLElement);
  expect(field.value).toBe("Anna Rossi");
  fireEvent.input(field);
  await wait(400);
  expect(state().selectedUser).toBeNull();
  expect(screen.getAllByRole("button").length).toBe(2);
});

test.each([
  ["the only patient found", ["Anna"], "Anna Rossi"],
  ["none of several", ["Anna", "Hannah"], "anna"],
])("Enter chooses %s, whether the answer has come or not", async (_, names, chosen) => {
  for (const isEarly of [true, false]) {
    const { KIV, ajaxRest, store } = clinic();
    ajaxRest.mockResolvedValue(found(...names));
    const field = drawField(KIV, store);
    fireEvent.change(field, { target: { value: "anna" } });
    if (isEarly) fireEvent.keyDown(field, { key: "Enter" });
    await wait(400);
    if (!isEarly) fireEvent.keyDown(field, { key: "Enter" });
    expect(field.value).toBe(chosen);
    cleanup();
  }
});

test("Enter tries once more what has failed", async () => {
  const { KIV, ajaxRest, store } = clinic();
  ajaxRest.mockRejectedValueOnce(undefined);
  const field = drawField(KIV, store);
  fireEvent.change(field, { target: { value: "anna" } });
  await wait(400);
  screen.getByText(t("KIV Patient Search Failed"));
  ajaxRest.mockResolvedValue(found("Anna"));
  fireEvent.keyDown(field, { key: "Enter" });
  await wait(0);
  expect(field.value).toBe("Anna Rossi");
});

test("a patient who arrives late does not take the place of what is being typed", async () => {
  const { KIV, ajaxRest, store } = clinic();
  let answer = (_: ResponseEnvelope) => {};
  ajaxRest.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  render(
    <KivProvider value={KIV}>
      <Provider store={store}>
        <PatientSearchField />
      </Provider>
    </KivProvider>,
  );
  const fetching = store.dispatch(getPatient(KIV, 1));
  const field = screen.getByRole<HTMLInputElement>("textbox");
  fireEvent.change(field, { target: { value: "Id" } });
  answer({ result: "OK", return: { fname: "Eva", memberid: 1 } });
  await act(() => fetching);
  expect(field.value).toBe("Id");
});

test("a patient that the page's address names cannot be changed", () => {
  const { KIV, store } = clinic({ querystring: { userid: "5" } });
  expect(drawField(KIV, store).disabled).toBe(true);
});
