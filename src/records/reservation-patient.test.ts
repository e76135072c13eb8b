/*
 * Checks that a social name replaces the first name, and that a missing second surname leaves a
 * trailing space.
 */
import { expect, it } from "vitest";
import { getPatientCompleteName } from "./reservation-patient.ts";

it("uses the patient's social name if there is one", () => {
  expect(getPatientCompleteName({ fname: "Ana", social_name: "", lname: "Ruiz" })).toBe("Ana Ruiz ");
  expect(getPatientCompleteName({ fname: "Ana", social_name: "Leo", lname: "Ruiz", lname_2: "Gil" })).toBe(
    "Leo Ruiz Gil",
  );
});
