/*
 * Replays sequences of events through `getDraftCriteriaAfterEvent`, starting from an empty draft,
 * and checks the criteria that remain. Each step receives the draft that the previous one
 * returned, so the order of the events in a row matters. The tables cover the doctor, the patient
 * and the insurance in turn, because each has its own rule for what survives a URL. The last test
 * checks that a change to one group leaves the others alone.
 */
import { expect, test } from "vitest";
import { type BookingDraftCriteria, type CriterionEvent, getDraftCriteriaAfterEvent } from "./criteria.ts";

const [rossi, verdi, neri] = ["1", "2", "3"].map((resourceid) => ({ resourceid, resourceName: `Dr. ${resourceid}` }));
/**
 * Without fields, this event stands for a user who clears the choice, so the user's own choice
 * becomes empty too.
 */
const createChoiceEvent = (fields = {}): CriterionEvent => ({ type: "choose", group: "doctor", fields });
/**
 * Without fields, the app clears a doctor who is not available. Unlike an empty choice, this keeps
 * the user's own choice.
 */
const createPrefillEvent = (fields = {}): CriterionEvent => ({ type: "prefill", group: "doctor", fields });
const severalOptionsEvent: CriterionEvent = { type: "restore", group: "doctor" };
const createUrlEvent = (criteria = {}, isInsuranceFromLink = false): CriterionEvent => ({
  type: "follow",
  criteria,
  isInsuranceFromLink,
});
const createInsuranceEvent = (insuranceid: string): CriterionEvent => ({
  type: "choose",
  group: "insurance",
  fields: { insuranceid },
});
const serviceChoiceEvent: CriterionEvent = { type: "choose", group: "service", fields: { activityid: "6" } };
/**
 * Afterwards no doctor is shown, but doctor 1 is still stored as the user's choice for service 5.
 */
const unavailableDoctorEvents = [createUrlEvent({ activityid: 5 }), createChoiceEvent(rossi), createPrefillEvent()];

// The last two columns are the doctor in use and the user's own choice. Ids are compared as text
// and names are ignored, so a URL with the number 2 matches the prefilled "2" and changes nothing.
// A URL with just a date counts as a new search, which discards the hidden choice of doctor 1.
test.each<[string, CriterionEvent[], unknown, unknown]>([
  ["uses the doctor whom the user has chosen", [createChoiceEvent(rossi)], "1", "1"],
  [
    "uses a prefilled doctor, and keeps the user's choice",
    [createChoiceEvent(rossi), createPrefillEvent(verdi)],
    "2",
    "1",
  ],
  [
    "uses the latest prefilled doctor, and keeps the user's choice",
    [createChoiceEvent(rossi), createPrefillEvent(verdi), createPrefillEvent(neri)],
    "3",
    "1",
  ],
  [
    "returns to the user's choice when there are several options again",
    [createChoiceEvent(rossi), createPrefillEvent(verdi), severalOptionsEvent],
    "1",
    "1",
  ],
  [
    "uses no doctor when there are several options again and the user has chosen none",
    [createPrefillEvent(verdi), severalOptionsEvent],
    undefined,
    undefined,
  ],
  [
    "returns to the user's latest choice",
    [
      createChoiceEvent(rossi),
      createPrefillEvent(verdi),
      createChoiceEvent(neri),
      createPrefillEvent(verdi),
      severalOptionsEvent,
    ],
    "3",
    "3",
  ],
  [
    "uses no doctor after the user has cleared the choice",
    [createChoiceEvent(rossi), createChoiceEvent(), createPrefillEvent(verdi), severalOptionsEvent],
    undefined,
    undefined,
  ],
  [
    "keeps the user's choice if a URL contains the prefilled doctor",
    [createChoiceEvent(rossi), createPrefillEvent(verdi), createUrlEvent({ resourceid: 2 })],
    "2",
    "1",
  ],
  [
    "treats another doctor in a URL as the user's choice",
    [createChoiceEvent(rossi), createPrefillEvent(verdi), createUrlEvent(neri)],
    "3",
    "3",
  ],
  [
    "keeps the choice of an unavailable doctor in the same search",
    [...unavailableDoctorEvents, createUrlEvent({ activityid: 5 })],
    undefined,
    "1",
  ],
  [
    "deletes the choice of an unavailable doctor in a new search",
    [...unavailableDoctorEvents, createUrlEvent({ start_date: "04/02/2026" })],
    undefined,
    undefined,
  ],
  [
    "deletes the choice of an unavailable doctor in a search for another service",
    [...unavailableDoctorEvents, createUrlEvent({ activityid: 6 })],
    undefined,
    undefined,
  ],
  [
    "uses no doctor if a URL for another service contains none",
    [createChoiceEvent(rossi), createUrlEvent({ activityid: 5 })],
    undefined,
    undefined,
  ],
])("%s", (_, events, shownDoctor, chosenDoctor) => {
  const { doctor } = events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  expect([doctor?.fields.resourceid, doctor?.userChoice.resourceid]).toEqual([shownDoctor, chosenDoctor]);
});

// A URL without a patient keeps patient 7 if it names the same service, here 5. The area does not
// matter for that comparison.
test.each([
  ["for the same service keeps the chosen patient", { activityid: "5", areaid: "2" }, "7"],
  ["with another patient replaces the chosen one", { activityid: "5", userid: "8" }, "8"],
  ["for another service removes the chosen patient", { activityid: "6" }, undefined],
  ["without a service removes the chosen patient", {}, undefined],
])("a URL %s", (_, criteria, patient) => {
  const events = [createUrlEvent({ activityid: "5", userid: "7" }), createUrlEvent(criteria)];
  expect(events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {}).patient?.fields.userid).toBe(patient);
});

// With `activity_legacyid`, the comparison of services has to fall back to the clinic's own
// number, because `activityid` is empty.
test.each(["activityid", "activity_legacyid"])(
  "keeps the latest chosen patient when going back to older URLs with %s",
  (name) => {
    const createPatientEvent = (userid: string | null): CriterionEvent => ({
      type: "choose",
      group: "patient",
      fields: { userid },
    });
    const createSearchUrlEvent = (userid?: string) => createUrlEvent({ [name]: "5", userid });
    const getPatientAfter = (...events: CriterionEvent[]) =>
      events.reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {}).patient?.fields.userid;
    // Patient 7 stays in the list of replaced patients even though the choice was cleared in
    // between, so the last URL counts as old and 8 remains.
    expect(
      getPatientAfter(
        createSearchUrlEvent("7"),
        createPatientEvent(null),
        createPatientEvent("8"),
        createSearchUrlEvent("8"),
        createSearchUrlEvent("7"),
      ),
    ).toBe("8");
    // Choosing 7 again takes 7 off the list and puts 8 on it, so now the URL with 8 is the old
    // one.
    expect(
      getPatientAfter(
        createSearchUrlEvent("7"),
        createPatientEvent("8"),
        createPatientEvent("7"),
        createSearchUrlEvent("8"),
      ),
    ).toBe("7");
    // A cleared patient is also a choice: the older URL must not bring 7 back.
    expect(
      getPatientAfter(createSearchUrlEvent("7"), createPatientEvent(null), createSearchUrlEvent("7")),
    ).toBeUndefined();
    // Patient 9 was never replaced, so this URL is new and wins over the chosen 8.
    expect(getPatientAfter(createSearchUrlEvent("7"), createPatientEvent("8"), createSearchUrlEvent("9"))).toBe("9");
    // The list has to survive a patient who comes from a URL. Otherwise 7 would be forgotten when
    // 9 arrives, and the last URL would replace 9.
    expect(
      getPatientAfter(
        createSearchUrlEvent("7"),
        createPatientEvent(null),
        createSearchUrlEvent("9"),
        createSearchUrlEvent("7"),
      ),
    ).toBe("9");
  },
);

// The mark survives as long as the insurance id stays the same from one event to the next.
// Choosing 2 drops it, and returning to 3 does not restore it. In the row for another service, the
// service is chosen first so that the URL with service 6 does not count as a new search, which
// would drop the mark.
test.each<[string, CriterionEvent[], boolean]>([
  ["is marked as the link's", [], true],
  ["stays marked as the link's after the search form has saved it", [createInsuranceEvent("3")], true],
  [
    "stays marked as the link's for another service",
    [serviceChoiceEvent, createUrlEvent({ activityid: "6", insuranceid: "3" })],
    true,
  ],
  [
    "is no longer marked as the link's after the user has chosen another insurance and then this one again",
    [createInsuranceEvent("2"), createInsuranceEvent("3")],
    false,
  ],
  [
    "is no longer marked as the link's after the user has opened a URL without insurance",
    [createUrlEvent({ activityid: "5" }), createUrlEvent({ activityid: "5", insuranceid: "3" })],
    false,
  ],
])("the insurance of a link %s", (_, events, expected) => {
  const link = createUrlEvent({ activityid: "5", insuranceid: "3" }, true);
  const { insurance } = [link, ...events].reduce<BookingDraftCriteria>(getDraftCriteriaAfterEvent, {});
  // The mark is left out instead of being set to false, hence the conversion.
  expect(Boolean(insurance?.isFromLink)).toBe(expected);
});

test("keeps criteria independent of each other", () => {
  const criteria = { userid: "7", activityid: "5", areaid: ["3"], minTime: "" };
  const draftCriteria = [createUrlEvent(criteria), createPrefillEvent(verdi)].reduce<BookingDraftCriteria>(
    getDraftCriteriaAfterEvent,
    {},
  );
  // Merging the fields of all groups reveals any value that was lost or added. The empty `minTime`
  // must be gone, while the list of areas stays a list.
  expect(Object.assign({}, ...Object.values(draftCriteria).map(({ fields }) => fields))).toEqual({
    userid: "7",
    activityid: "5",
    areaid: ["3"],
    ...verdi,
  });
});
