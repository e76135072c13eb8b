/*
 * Checks what happens to a free time between the platform's answer and its booking: the ids made
 * up for slots without one, the terms of a portal against those of its clinics, and what patients
 * or staff are shown. The functions under test change slots in place, so the cases inspect the
 * very objects that they passed in.
 */
import { expect, it } from "vitest";
import {
  announcementsOf,
  availabilitiesSpecializedParse,
  bookingFieldsOf,
  inPortalsTerms,
  isForService,
  isHiddenResource,
  separateSharedIds,
} from "./slot.ts";
import { found, slotAt, slotKiv } from "./testing.ts";

/**
 * The empty id is what makes the parser make one up.
 */
const nameless = (resourceid: string, areaid: string) => slotAt("2024-03-04 09:00", { id: "", resourceid, areaid });

it("makes up an id from the time and what is booked, and never one that another doctor's slot could take over", () => {
  const { KIV } = slotKiv();
  // Goes through the same two steps as a real search, in their order: ids are made up first, and
  // only then can shared ones be told apart.
  const idsOf = (...doctors: [resourceid: string, areaid: string][]) => {
    const slots = doctors.map(([resourceid, areaid]) => nameless(resourceid, areaid));
    availabilitiesSpecializedParse(KIV, found(slots));
    separateSharedIds(slots);
    return slots.map(({ id }) => id);
  };
  // Months count from 0, so 2 is March. The id begins with whole seconds, not milliseconds.
  const start = new Date(2024, 2, 4, 9).getTime() / 1000;
  // After the start come service 12, doctor 7 and place 3, run together as 1273.
  expect(idsOf(["7", "3"])).toEqual([`${start}1273`]);

  // Doctor 1 at place 23 and doctor 12 at place 3 both run together as 123, so their made-up ids
  // are equal at first.
  const [one, other] = idsOf(["1", "23"], ["12", "3"]);
  expect(one).not.toBe(other);
  // The longer ids do not depend on the order of the slots, and a slot that shares its id with no
  // other keeps the short one.
  expect(idsOf(["12", "3"], ["5", "5"], ["1", "23"])).toEqual([other, `${start}1255`, one]);
  // With one of the two taken, its id must not lead to the other.
  expect([one, other]).not.toContain(idsOf(["12", "3"])[0]);
  expect(String(one)).toMatch(/^[\w-]+$/);
});

// In each row: the slot, whether doctors can be searched for, and whether the doctor is hidden.
// Without that search even a slot with no flags hides the doctor.
it.each([
  [{}, true, false],
  [{}, false, true],
  [{ insurance_isHiddenResource: 1 }, true, true],
  [{ typologies_isHiddenResource: "1" }, true, true],
  [{ resource_is_machine: "0" }, true, false],
] as const)("hides who treats %j, with a search for doctors %s: %s", (slot, hasDoctorSearch, isHidden) => {
  const { KIV } = slotKiv(hasDoctorSearch ? {} : { resources: null });
  expect(isHiddenResource(KIV, slot)).toBe(isHidden);
});

it("shows and compares a portal's free times in its own terms, and books them in their clinic's", () => {
  const listed = {
    activityid: "45",
    activityTitle: "VR VIS",
    typologyid: "3",
    typologyTitle: "VR",
    insuranceid: "5",
    insurance_title: "VR INS",
    portal_activityid: "201",
    portal_activityTitle: "Visit",
    // The portal may know no name for it, and says who pays all the same.
    portal_typologyid: "",
    portal_insuranceid: "900",
  };
  const { KIV } = slotKiv({ isPortal: 1 });
  const slot = slotAt("2026-03-02 09:00", listed);
  availabilitiesSpecializedParse(KIV, found([slot]));
  // An empty portal typology falls back to the clinic's "3". The insurance has no such fallback,
  // so its title becomes undefined rather than keep the clinic's.
  const here = { activityid: "201", activityTitle: "Visit", typologyid: "3", typologyTitle: "VR", insuranceid: "900" };
  expect(slot).toMatchObject({ ...here, insurance_title: undefined });
  const sent = bookingFieldsOf(slot);
  expect(sent).toMatchObject(listed);
  expect(sent).not.toHaveProperty("atClinic");
  // Converting a second time changes nothing, because the clinic's own terms are kept in atClinic
  // and not read again from the converted slot.
  expect(inPortalsTerms(KIV, slot)).toEqual(slot);

  // Holds for the converted slot and for the fields sent. An empty activityid matches any service,
  // while 45, the clinic's own number, does not match in the portal.
  for (const one of [slot, sent]) {
    const visits = ["201", 201, "", "45"].map((activityid) => isForService(KIV, { activityid }, one));
    expect(visits).toEqual([true, true, true, false]);
  }
  const elsewhere = slotKiv().KIV;
  expect(inPortalsTerms(elsewhere, listed)).toBe(listed);
  expect(isForService(elsewhere, { activityid: "45" }, listed)).toBe(true);
});

it.each([
  [true, "For the desk", "Knock first"],
  [false, "Come fasting", "Knock first"],
])("tells what the clinic announces; to staff (%s) in words of their own", (isStaff, activity, resource) => {
  const { KIV } = slotKiv({}, { isAdminLoggedIn: () => isStaff });
  // Staff have a note for the service but an empty list for the doctor, so the doctor's text falls
  // back to the general notice.
  const operator_notices = { activity: [{ description: "For the desk" }], resource: [] };
  const told = announcementsOf(KIV, { operator_notices, description: "Come fasting", notice: "Knock first" });
  expect(told).toEqual({ activity, resource });
});
