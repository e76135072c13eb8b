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
  ["the person's answer stands", [give(rossi)], "1", "1"],
  ["the page's answer stands in front of it", [give(rossi), fillIn(verdi)], "2", "1"],
  ["and so does the next", [give(rossi), fillIn(verdi), fillIn(neri)], "3", "1"],
  ["until there is a choice again", [give(rossi), fillIn(verdi), open], "1", "1"],
  ["nobody is chosen for whoever has chosen nobody", [fillIn(verdi), open], undefined, undefined],
  ["a new answer replaces both", [give(rossi), fillIn(verdi), give(neri), fillIn(verdi), open], "3", "3"],
  ["an answer can be taken back", [give(rossi), give(), fillIn(verdi), open], undefined, undefined],
  ["the way back knows who gave the answer", [give(rossi), fillIn(verdi), follow({ resourceid: 2 })], "2", "1"],
  ["a link counts as the person's wish", [give(rossi), fillIn(verdi), follow(neri)], "3", "3"],
  [
    "a doctor who is ruled out waits in the same search",
    [...prefilledWithoutDoctor, follow({ activityid: 5 })],
    undefined,
    "1",
  ],
  ["but not in a new one", [...prefilledWithoutDoctor, follow({ start_date: "04/02/2026" })], undefined, undefined],
  ["nor in one for another service", [...prefilledWithoutDoctor, follow({ activityid: 6 })], undefined, undefined],
  ["an address without a doctor wants none", [give(rossi), follow({ activityid: 5 })], undefined, undefined],
])("%s", (_, events, shownDoctor, chosenDoctor) => {
  const { doctor } = events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  expect([doctor?.fields.resourceid, doctor?.userChoice.resourceid]).toEqual([shownDoctor, chosenDoctor]);
});

test.each([
  ["the same service", { activityid: "5", areaid: "2" }, "7"],
  ["the same service for somebody else", { activityid: "5", userid: "8" }, "8"],
  ["another service", { activityid: "6" }, undefined],
  ["nothing yet", {}, undefined],
])("keeps or removes the chosen patient when following a URL for %s", (_, criteria, patient) => {
  const events = [follow({ activityid: "5", userid: "7" }), follow(criteria)];
  expect(events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {}).patient?.fields.userid).toBe(patient);
});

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
  ["counts as nobody's choice", [], true],
  ["also once the page has written it into its questions", [giveInsurance("3")], true],
  ["also for another service", [other, follow({ activityid: "6", insuranceid: "3" })], true],
  ["until another one is chosen", [giveInsurance("2"), giveInsurance("3")], false],
  ["until it is left", [follow({ activityid: "5" }), follow({ activityid: "5", insuranceid: "3" })], false],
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
