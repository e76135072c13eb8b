import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { registerUserRecords } from "../../../records/user.ts";
import { conflictOf, fetchPatients } from "./conflicts.ts";
import { DuplicatesDialog } from "./duplicates-dialog.tsx";
import { saveUserByAdmin } from "./save.ts";

afterEach(cleanup);

it("finds what two patients have in common, numbers also without their prefix", () => {
  const user = { phone: "+39320111", email: "", fname: "Anna", lname: "Neri" };
  expect(conflictOf(user, { phone: "320111", email: "", fname: "Anna", lname: "Verdi" }).fields).toEqual([
    "phone",
    "fname",
  ]);
});

it("asks once more for a patient who could not be fetched, and gives up after that", async () => {
  const failures: Record<string, number> = { "users/1": 0, "users/2": 1 };
  const ajaxRest = vi.fn(async ({ searchPath }: { searchPath: string }) => {
    const left = failures[searchPath] ?? 0;
    failures[searchPath] = left - 1;
    return left > 0 ? { result: "ERROR" } : { result: "OK", return: { id: searchPath } };
  });
  const KIV = fakeKiv({ ajaxRest });
  expect(await fetchPatients(KIV, ["1", "2"])).toEqual([{ id: "users/1" }, { id: "users/2" }]);
  expect(ajaxRest).toHaveBeenCalledTimes(3);
  failures["users/3"] = 2;
  expect(await fetchPatients(KIV, ["1", "3"])).toBeUndefined();
});

const matches = [
  { id: "7", description: "Anna", parent: false },
  { id: "8", description: "Bruno", parent: true },
];

it("offers only possible parents for a relative, the first of them chosen", () => {
  const onProceed = vi.fn();
  render(
    <DuplicatesDialog matches={matches} actions={["ignore", "relative"]} onClose={vi.fn()} onProceed={onProceed} />,
  );
  expect(screen.queryByRole("radio")).toBeNull();
  fireEvent.change(screen.getByRole("combobox"), { target: { value: "relative" } });
  expect(screen.getAllByRole("radio")).toHaveLength(1);
  fireEvent.click(screen.getByRole("button", { name: "Proceed" }));
  expect(onProceed).toHaveBeenCalledWith("relative", "8");
});

it("never attaches the patient to a stranger", () => {
  const onProceed = vi.fn();
  const [stranger] = matches;
  render(
    <DuplicatesDialog
      matches={stranger ? [stranger] : []}
      actions={["relative"]}
      onClose={vi.fn()}
      onProceed={onProceed}
    />,
  );
  fireEvent.click(screen.getByRole("button", { name: "Proceed" }));
  expect(onProceed).not.toHaveBeenCalled();
  expect(screen.getByRole("alert").textContent).toBe("Kiv No Possible Parent");
});

it("stores no contact of the holder's for a relative, which would outlive the holder's next change", async () => {
  const holder = { id: "8", phone: "+39 045 555 1001", email: "anna@demo.example" };
  const ajaxRest = vi.fn(async ({ searchPath }: RequestOptions) => ({
    result: "OK",
    return: searchPath ? holder : "9",
  }));
  const KIV = fakeKiv({
    ajaxRest,
    querystring: {},
    isAdminLoggedIn: () => true,
    clearResponseCacheItemsByJsonFn: () => {},
    TM: { blockLoading() {}, unblockLoading() {} },
  });
  registerUserRecords(KIV);
  const form = { showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  // The operator has gone on to the next patient.
  const outcome = { isHere: () => false, isOurs: () => true, tell: vi.fn() };
  const data = { fname: "Leo", privacy: true, parentid: "8", phone: "0455551001", email: "leo@demo.example" };
  await saveUserByAdmin(KIV, { data, form, outcome });
  const sent = ajaxRest.mock.calls.find(([{ fetch_fn }]) => fetch_fn === "register_user")?.[0].ajax?.data;
  expect(sent).toMatchObject({ fname: "Leo", parentid: "8", email: "leo@demo.example" });
  expect(sent).not.toHaveProperty("phone");
});
