import { expect, it } from "vitest";
import { derivePrescriptionFlow } from "../criteria/wizard.ts";
import { prescriptionSearch } from "./verification.ts";

const flow = derivePrescriptionFlow([], "", true);
const services = [
  { activityid: "1", typologyid: "10" },
  { activityid: "2", typologyid: "20" },
  { activityid: "1", typologyid: "10" },
];
const lists = { nre_activityids: ["1", "2", "1"], nre_typologyids: ["10", "20"] };

it.each([
  ["nothing else", {}, lists],
  [
    "the insurance",
    { prescriptionInsuranceId: "7", prescriptionInsuranceTags: "North" },
    { ...lists, insuranceid: "7", insurance_tags: "North" },
  ],
])("fixes the services of the prescription and %s", (_, chosen, forced) =>
  expect(prescriptionSearch(services, "C", "I", { ...flow, ...chosen })).toEqual({
    query: { prescription_code: "C", user_idnumber: "I" },
    forced,
  }),
);
