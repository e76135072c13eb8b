/*
 * Tests how the front desk handles patients who share data with existing ones: comparing the
 * fields of two patients, fetching patients by id with one retry, and the dialog that offers the
 * matches. Requests go to a fake that fails a set number of times, and the dialog is driven
 * through its accessible roles.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { NewPatientDuplicatesDialog } from "./new-patient-duplicates-dialog.tsx";
import { comparePatientData, fetchPatientsByIds } from "./patients-with-same-data.ts";

// Removes the rendered dialog after each test. Otherwise the last test would find two "Proceed"
// buttons, and `getByRole` would throw.
afterEach(cleanup);

// The emails are equal but both empty, so they must not count as shared.
it("finds the fields that two patients share, ignoring the prefix of phone numbers", () => {
  const user = { phone: "+39320111", email: "", fname: "Anna", lname: "Neri" };
  expect(comparePatientData(user, { phone: "320111", email: "", fname: "Anna", lname: "Verdi" }).equalFields).toEqual([
    "phone",
    "fname",
  ]);
  // The platform sends null if there is no phone number.
  const userWithoutPhone = { phone: null, fname: "Anna" } as unknown as typeof user;
  expect(comparePatientData(userWithoutPhone, { phone: "320111", fname: "Anna" }).equalFields).toEqual(["fname"]);
});

it("fetches a patient a second time after an error, and gives up after that", async () => {
  // Number of errors that each path still returns before it succeeds. The fake lowers it on each
  // call.
  const failuresLeft: Record<string, number> = { "users/1": 0, "users/2": 1 };
  const ajaxRest = vi.fn(async ({ searchPath }: { searchPath: string }) => {
    const remainingFailures = failuresLeft[searchPath] ?? 0;
    failuresLeft[searchPath] = remainingFailures - 1;
    return remainingFailures > 0 ? { result: "ERROR" } : { result: "OK", return: { id: searchPath } };
  });
  const KIV = fakeKiv({ ajaxRest });
  expect(await fetchPatientsByIds(KIV, ["1", "2"])).toEqual([{ id: "users/1" }, { id: "users/2" }]);
  // One call for patient 1 and two for patient 2, whose first attempt fails.
  expect(ajaxRest).toHaveBeenCalledTimes(3);
  // Two failures use up both attempts. The result is undefined although patient 1 was found, so
  // callers never get a partial list.
  failuresLeft["users/3"] = 2;
  expect(await fetchPatientsByIds(KIV, ["1", "3"])).toBeUndefined();
});

const matches = [
  { id: "7", description: "Anna", canBeParent: false },
  { id: "8", description: "Bruno", canBeParent: true },
];

it("lists existing patients, and offers only possible parents for a family member", () => {
  const onProceed = vi.fn();
  render(
    <NewPatientDuplicatesDialog
      matches={matches}
      actions={["ignore", "relative"]}
      onClose={vi.fn()}
      onProceed={onProceed}
    />,
  );
  // "ignore" comes first in `actions` and is therefore preselected: the matches are listed for
  // information, with nothing to choose.
  expect(screen.queryByRole("radio")).toBeNull();
  expect(screen.getAllByRole("listitem").map((item) => item.textContent)).toEqual(["Anna", "Bruno"]);
  fireEvent.change(screen.getByRole("combobox"), { target: { value: "relative" } });
  // Only Bruno can be a parent. He is selected without a click, which is why "8" is passed on
  // below.
  expect(screen.getAllByRole("radio")).toHaveLength(1);
  fireEvent.click(screen.getByRole("button", { name: "Proceed" }));
  expect(onProceed).toHaveBeenCalledWith("relative", "8");
});

it("never saves a patient as family member of somebody who cannot be a parent", () => {
  const onProceed = vi.fn();
  // Anna cannot be a parent, so no candidate is left for the only action offered.
  const [unrelatedMatch] = matches;
  render(
    <NewPatientDuplicatesDialog
      matches={unrelatedMatch ? [unrelatedMatch] : []}
      actions={["relative"]}
      onClose={vi.fn()}
      onProceed={onProceed}
    />,
  );
  fireEvent.click(screen.getByRole("button", { name: "Proceed" }));
  expect(onProceed).not.toHaveBeenCalled();
  expect(screen.getByRole("alert").textContent).toBe("Kiv No Possible Parent");
});
