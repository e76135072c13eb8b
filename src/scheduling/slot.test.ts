/*
 * Checks how slots get their ids, which ids and titles a portal shows and which ones a booking
 * sends, when the doctor is hidden, and whose notices staff and patients see. The functions under
 * test change slots in place or derive values from a fake `KIV`, whose settings a test can
 * override. For ids the order matters: `availabilitiesSpecializedParse` first fills in missing
 * ids, and `makeSlotIdsUnique` then lengthens those that clash.
 */
import { expect, it } from "vitest";
import {
  availabilitiesSpecializedParse,
  convertToPortalIds,
  getServiceAndDoctorNotices,
  getSlotFieldsToSend,
  isHiddenResource,
  isSlotForSameService,
  makeSlotIdsUnique,
} from "./slot.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "./testing.ts";

/**
 * The empty id makes `availabilitiesSpecializedParse` create one.
 */
const createSlotWithoutId = (resourceid: string, areaid: string) =>
  createSlot("2024-03-04 09:00", { id: "", resourceid, areaid });

it("creates unique slot ids from time, service, doctor and location", () => {
  const { KIV } = fakeKivWithSlotList();
  // Both calls change the slots in place, so the ids are read from the same objects afterwards.
  const getSlotIds = (...doctorsAndLocations: [resourceid: string, areaid: string][]) => {
    const slots = doctorsAndLocations.map(([resourceid, areaid]) => createSlotWithoutId(resourceid, areaid));
    availabilitiesSpecializedParse(KIV, createSlotResponse(slots));
    makeSlotIdsUnique(slots);
    return slots.map(({ id }) => id);
  };
  // Months count from 0 here, so 2 is March. Ids contain seconds, not milliseconds.
  const startTimestamp = new Date(2024, 2, 4, 9).getTime() / 1000;
  // After the time come service 12, doctor 7 and location 3, joined without separators.
  expect(getSlotIds(["7", "3"])).toEqual([`${startTimestamp}1273`]);

  // Doctor 1 at location 23 and doctor 12 at location 3 both give the digits 12123 after the time,
  // so both ids have to be lengthened.
  const [firstId, secondId] = getSlotIds(["1", "23"], ["12", "3"]);
  expect(firstId).not.toBe(secondId);
  // Neither the order of the slots nor an unrelated slot between them changes the ids. The
  // unrelated slot shares its id with no other, so it keeps the short form.
  expect(getSlotIds(["12", "3"], ["5", "5"], ["1", "23"])).toEqual([secondId, `${startTimestamp}1255`, firstId]);
  // If one of two slots with the same id is taken, the id must not lead to the other slot.
  expect([firstId, secondId]).not.toContain(getSlotIds(["12", "3"])[0]);
  expect(String(firstId)).toMatch(/^[\w-]+$/);
});

it("gives slots of two clinics in a portal different ids, even if their doctors and locations have the same ids", () => {
  const slots = ["clinic_verona", "clinic_padova"].map((member_name) =>
    createSlot("2024-03-04 09:00", { id: "5", member_name }),
  );
  // Only `member_name` tells these slots apart. Without it in the slot key, they would count as
  // one slot found twice, and both would keep id 5.
  makeSlotIdsUnique(slots);
  expect(new Set(slots.map(({ id }) => id)).size).toBe(2);
});

// The columns after the title are the slot's fields, whether doctors can be searched, and whether
// the doctor is hidden. Flags arrive as numbers or as strings, and the string "0" counts as not
// set.
it.each([
  ["shows the doctor by default", {}, true, false],
  ["hides the doctor if the search has no list of doctors", {}, false, true],
  ["hides the doctor if the insurance requires that", { insurance_isHiddenResource: 1 }, true, true],
  ["hides the doctor if the category of services requires that", { typologies_isHiddenResource: "1" }, true, true],
  [
    "shows the doctor if the platform says that the slot is not for a machine",
    { resource_is_machine: "0" },
    true,
    false,
  ],
] as const)("%s", (_, slot, hasDoctorSearch, isHidden) => {
  const { KIV } = fakeKivWithSlotList(hasDoctorSearch ? {} : { resources: null });
  expect(isHiddenResource(KIV, slot)).toBe(isHidden);
});

it("shows slots with the portal's ids, and books them with the clinic's ids", () => {
  const clinicSlot = {
    activityid: "45",
    activityTitle: "VR VIS",
    typologyid: "3",
    typologyTitle: "VR",
    insuranceid: "5",
    insurance_title: "VR INS",
    portal_activityid: "201",
    portal_activityTitle: "Visit",
    // The portal may have no service group for this slot, but it always has the insurance.
    portal_typologyid: "",
    portal_insuranceid: "900",
  };
  const { KIV } = fakeKivWithSlotList({ isPortal: 1 });
  const slot = createSlot("2026-03-02 09:00", clinicSlot);
  availabilitiesSpecializedParse(KIV, createSlotResponse([slot]));
  // The service group falls back to the clinic's, because the portal's id for it is empty.
  const portalFields = {
    activityid: "201",
    activityTitle: "Visit",
    typologyid: "3",
    typologyTitle: "VR",
    insuranceid: "900",
  };
  // The insurance title has no such fallback: without a portal title it becomes undefined, even
  // though the clinic sent one.
  expect(slot).toMatchObject({ ...portalFields, insurance_title: undefined });
  const sentFields = getSlotFieldsToSend(slot);
  expect(sentFields).toMatchObject(clinicSlot);
  expect(sentFields).not.toHaveProperty("clinicIdsAndTitles");
  // Converting twice must change nothing. The clinic's values saved by the first conversion are
  // kept, or else the portal's ids would be saved over them and booked.
  expect(convertToPortalIds(KIV, slot)).toEqual(slot);

  // The sent fields contain the clinic's id 45, but still carry `portal_activityid`, so both
  // variants are compared by 201. A number matches the equal string, and an empty id matches any
  // service.
  for (const variant of [slot, sentFields]) {
    const matches = ["201", 201, "", "45"].map((activityid) => isSlotForSameService(KIV, { activityid }, variant));
    expect(matches).toEqual([true, true, true, false]);
  }
  const clinicKiv = fakeKivWithSlotList().KIV;
  // Outside a portal the very same object comes back, not a copy.
  expect(convertToPortalIds(clinicKiv, clinicSlot)).toBe(clinicSlot);
  expect(isSlotForSameService(clinicKiv, { activityid: "45" }, clinicSlot)).toBe(true);
});

it.each([
  ["staff, who have their own text about the service", true, "For the desk", "Knock first"],
  ["patients", false, "Come fasting", "Knock first"],
])("returns the clinic's notices for %s", (_, isStaff, activity, resource) => {
  const { KIV } = fakeKivWithSlotList({}, { isAdminLoggedIn: () => isStaff });
  // The empty list for the doctor makes staff fall back to the general notice, while their own
  // text about the service wins over the general one.
  const operator_notices = { activity: [{ description: "For the desk" }], resource: [] };
  const notices = getServiceAndDoctorNotices(KIV, {
    operator_notices,
    description: "Come fasting",
    notice: "Knock first",
  });
  expect(notices).toEqual({ activity, resource });
});
