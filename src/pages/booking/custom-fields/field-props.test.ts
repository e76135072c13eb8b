/*
 * Checks how the raw settings of a clinic become props, with numbers given as strings and unset
 * values as empty strings.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import type { CustomFieldProperties } from "../../../shell/booking-form-fields/field-settings.ts";
import { dateFieldProps, inputFieldProps, policyFieldProps, selectFieldProps } from "./field-props.ts";

/**
 * Policy "2" is the value that makes a field required.
 */
const createFieldSetting = (properties: CustomFieldProperties) => ({ enabled: "1", policy: "2", properties });

it("converts the clinic's field definitions into props", () => {
  // There is a link text but no description, so the link is dropped as well.
  const inputProperties = { chars_limit: "", description_link: "Why?", description: "" };
  expect(inputFieldProps(createFieldSetting(inputProperties))).toMatchObject({
    required: true,
    charsLimit: null,
    descriptionLink: null,
  });
  // Labels are trimmed and numbered by position, starting at 0.
  expect(selectFieldProps(createFieldSetting({ options: " Yes , No" })).options).toEqual([
    { value: 0, label: "Yes" },
    { value: 1, label: "No" },
  ]);
  expect(selectFieldProps(createFieldSetting({ options: "" }))).not.toHaveProperty("options");
  expect(dateFieldProps(fakeKiv(), createFieldSetting({ date_type: "1" }))).toMatchObject({
    pattern: ["m", "Y"],
    placeholder: "(mmyyyy)",
  });
  // A type without a known format leaves the pattern undefined instead of failing.
  expect(dateFieldProps(fakeKiv(), createFieldSetting({ date_type: 7 })).pattern).toBeUndefined();
  expect(policyFieldProps(createFieldSetting({ policy_type: "2" })).policy_type).toBe(2);
});
