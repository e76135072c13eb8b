import { expect, test } from "vitest";
import { type BookingDraftCriteria, type CriterionEvent, getDraftCriteriaAfterEvent } from "./criteria.ts";

const [rossi, verdi, neri] = ["1", "2", "3"].map((resourceid) => ({ resourceid, resourceName: `Dr. ${resourceid}` }));
const give = (fields = {}): CriterionEvent => ({ type: "give", group: "doctor", fields });
const fillIn = (fields = {}): CriterionEvent => ({ type: "fillIn", group: "doctor", fields });
const open: CriterionEvent = { type: "open", group: "doctor" };
const follow = (criteria = {}, isPayerLinked = false): CriterionEvent => ({
  type: "follow",
  criteria,
  isInsuranceFromLink: isPayerLinked,
});
const giveInsurance = (insuranceid: string): CriterionEvent => ({
  type: "give",
  group: "insurance",
  fields: { insuranceid },
});
const other: CriterionEvent = { type: "give", group: "service", fields: { activityid: "6" } };
const prefilledWithoutDoctor = [follow({ activityid: 5 }), give(rossi), fillIn()];

test.each<[string, CriterionEvent[], unknown, unknown]>([
  ["uses the doctor whom the user has chosen", [give(rossi)], "1", "1"],
  ["uses a prefilled doctor, and keeps the user's choice", [give(rossi), fillIn(verdi)], "2", "1"],
  [
    "uses the latest prefilled doctor, and keeps the user's choice",
    [give(rossi), fillIn(verdi), fillIn(neri)],
    "3",
    "1",
  ],
  ["returns to the user's choice when there are several options again", [give(rossi), fillIn(verdi), open], "1", "1"],
  [
    "uses no doctor when there are several options again and the user has chosen none",
    [fillIn(verdi), open],
    undefined,
    undefined,
  ],
  ["returns to the user's latest choice", [give(rossi), fillIn(verdi), give(neri), fillIn(verdi), open], "3", "3"],
  [
    "uses no doctor after the user has cleared the choice",
    [give(rossi), give(), fillIn(verdi), open],
    undefined,
    undefined,
  ],
  [
    "keeps the user's choice if a URL contains the prefilled doctor",
    [give(rossi), fillIn(verdi), follow({ resourceid: 2 })],
    "2",
    "1",
  ],
  ["treats another doctor in a URL as the user's choice", [give(rossi), fillIn(verdi), follow(neri)], "3", "3"],
  [
    "keeps the choice of an unavailable doctor in the same search",
    [...prefilledWithoutDoctor, follow({ activityid: 5 })],
    undefined,
    "1",
  ],
  [
    "deletes the choice of an unavailable doctor in a new search",
    [...prefilledWithoutDoctor, follow({ start_date: "04/02/2026" })],
    undefined,
    undefined,
  ],
  [
    "deletes the choice of an unavailable doctor in a search for another service",
    [...prefilledWithoutDoctor, follow({ activityid: 6 })],
    undefined,
    undefined,
  ],
  [
    "uses no doctor if a URL for another service contains none",
    [give(rossi), follow({ activityid: 5 })],
    undefined,
    undefined,
  ],
])("%s", (_, events, shownDoctor, chosenDoctor) => {
  const { doctor } = events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  expect([doctor?.fields.resourceid, doctor?.userChoice.resourceid]).toEqual([shownDoctor, chosenDoctor]);
});

test.each([
  ["the same service", { activityid: "5", areaid: "2" }, "7"],
  ["the same service and another patient", { activityid: "5", userid: "8" }, "8"],
  ["another service", { activityid: "6" }, undefined],
  ["no service", {}, undefined],
])(
  "keeps the chosen patient only if a URL has the same service and no other patient: a URL for %s",
  (_, criteria, patient) => {
    const events = [follow({ activityid: "5", userid: "7" }), follow(criteria)];
    expect(events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {}).patient?.fields.userid).toBe(patient);
  },
);

test.each(["activityid", "activity_legacyid"])(
  "keeps the latest chosen patient when going back to older URLs with %s",
  (name) => {
    const choose = (userid: string | null): CriterionEvent => ({
      type: "give",
      group: "patient",
      fields: { userid },
    });
    const search = (userid?: string) => follow({ [name]: "5", userid });
    const getPatientAfter = (...events: CriterionEvent[]) =>
      events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {}).patient?.fields.userid;
    expect(getPatientAfter(search("7"), choose(null), choose("8"), search("8"), search("7"))).toBe("8");
    expect(getPatientAfter(search("7"), choose("8"), choose("7"), search("8"))).toBe("7");
    expect(getPatientAfter(search("7"), choose(null), search("7"))).toBeUndefined();
    expect(getPatientAfter(search("7"), choose("8"), search("9"))).toBe("9");
    expect(getPatientAfter(search("7"), choose(null), search("9"), search("7"))).toBe("9");
  },
);

test.each<[string, CriterionEvent[], boolean]>([
  ["is marked as the link's", [], true],
  ["stays marked as the link's after the search form has saved it", [giveInsurance("3")], true],
  ["stays marked as the link's for another service", [other, follow({ activityid: "6", insuranceid: "3" })], true],
  [
    "is the user's own after the user has chosen another one in between",
    [giveInsurance("2"), giveInsurance("3")],
    false,
  ],
  [
    "is the user's own after the user has opened a URL without insurance",
    [follow({ activityid: "5" }), follow({ activityid: "5", insuranceid: "3" })],
    false,
  ],
])("the insurance of a link %s", (_, events, expected) => {
  const link = follow({ activityid: "5", insuranceid: "3" }, true);
  const { insurance } = [link, ...events].reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  expect(Boolean(insurance?.isFromLink)).toBe(expected);
});

test("keeps criteria independent of each other", () => {
  const criteria = { userid: "7", activityid: "5", areaid: ["3"], minTime: "" };
  const answers = [follow(criteria), fillIn(verdi)].reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  expect(Object.assign({}, ...Object.values(answers).map(({ fields }) => fields))).toEqual({
    userid: "7",
    activityid: "5",
    areaid: ["3"],
    ...verdi,
  });
});
