import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { conflictOf, fetchPatients } from "./conflicts.ts";
import { DuplicatesDialog } from "./duplicates-dialog.tsx";

afterEach(cleanup);

it("finds what two patients have in common, numbers also without their prefix", () => {
  const user = { phone: "+39320111", email: "", fname: "Anna", lname: "Neri" };
  expect(conflictOf(user, { phone: "320111", email: "", fname: "Anna", lname: "Verdi" }).fields).toEqual([
    "phone",
    "fname",
  ]);
  // The platform has nothing where nobody has given a number.
  const unreachable = { phone: null, fname: "Anna" } as unknown as typeof user;
  expect(conflictOf(unreachable, { phone: "320111", fname: "Anna" }).fields).toEqual(["fname"]);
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

it("names who is there already, and offers only possible parents for a relative, the first of them chosen", () => {
  const onProceed = vi.fn();
  render(
    <DuplicatesDialog matches={matches} actions={["ignore", "relative"]} onClose={vi.fn()} onProceed={onProceed} />,
  );
  expect(screen.queryByRole("radio")).toBeNull();
  expect(screen.getAllByRole("listitem").map((item) => item.textContent)).toEqual(["Anna", "Bruno"]);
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
