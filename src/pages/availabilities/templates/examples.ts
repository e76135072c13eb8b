/** Realistic example data for each template. The gallery and the tests use it. */

const search = {
  typologyTitle: "Cardiology",
  activityTitle: "Cardiology visit",
  insurance_title: "Cassa Veneta",
};

/**
 * `machid` and `rating_id` share the number 301. Tests look for `data-machid="301"` and for ids
 * that end in `301_demo`, so a change here needs one there.
 */
const person = {
  showResource: true,
  resourceName: "Dr. Elena Marchetti",
  machid: "301",
  resourceid: "301@demo",
  rating_id: "301_demo",
  resources_privacy_review: 1,
  resources_langs: ["it", "en"],
};

const place = {
  showAreas: true,
  areaid: "1",
  areaTitle: "Verona centre",
  address: "Via Cappello 12",
  city: "Verona",
  distance: "1.2 km",
};

/**
 * The fields describe one day, 4 February 2026, and are typed by hand, so they must change
 * together. `Date.UTC` counts months from 0, so 1 is February, and the division turns its
 * milliseconds into seconds: 1770163200. `start_date` puts the day first.
 */
const day = {
  start_date: "04/02/2026",
  start_date_timestamp: Date.UTC(2026, 1, 4) / 1000,
  start_date_day_abbr_week: "Wed",
  start_date_day_week: "Wednesday",
  start_date_month: "February",
  start_date_month_abbr: "Feb",
  startTime: "09:40",
};

/**
 * The base of the slots, summary and rows below. They spread it first, so fields that they set
 * themselves, such as `startTime`, replace these.
 */
const slot = { ...search, ...person, ...place, ...day, activityid: "201", activityPrice: "120" };

const compared = {
  showInsuranceComparison: true,
  showComparisonInsurance: true,
  showCompareInsurancePrice: true,
  firstAvailabilityComparisonInsurance: {
    title: "Aurora Assistance",
    price: "€ 40",
    start_date: "6 February",
    resources: "Dr. Paolo Ferrante",
  },
};

/** Creates slots with the fields that clinics' views set to arrange the slots in lines, such as `new_line`. */
export function createExampleSlots(count: number, slotsPerLine: number) {
  // With 7 slots and 5 per line, slots 0 and 5 start a line, slots 4 and 6 end one, and slots 5
  // and 6 get the class `later`. Three slots share an hour, so index 4 is at 10:10. A count of 0
  // gives an empty list, and `slotsPerLine` must be at least 1 because it is a divisor. Ids are
  // unique only within one call.
  return Array.from({ length: count }, (_, index) => ({
    ...slot,
    viewResourceAgenda: true,
    resCalendarDate: "2-4-2026",
    id: `slot-${index}`,
    day_id: "day1",
    startTime: `${9 + Math.floor(index / 3)}:${index % 3}0`,
    is_risky_slot: index === 1 ? 1 : 0,
    class: index >= slotsPerLine ? "later" : "",
    new_line: index % slotsPerLine === 0,
    end_line: index % slotsPerLine === slotsPerLine - 1 || index === count - 1,
    first_line: index < slotsPerLine,
  }));
}

const patients = {
  1001: { id: "1001", name: "Anna Rinaldi", selected: true },
  1002: { id: "1002", name: "Leo Rinaldi", selected: false },
};

const booking = {
  allowFamilies: true,
  parents: patients,
  reservationUsers: patients,
  recentResUser: { label: "Anna Rinaldi", value: "1001" },
  showContactFieldForm: true,
  communicationPhone: 2,
  communicationEmail: 1,
  phone: "+39 045 123 456",
  email: "patient@demo.example",
  showPortalInstancePrivacy: true,
  summaryAvailabilityAdditionalInfo: "Please come <strong>ten minutes</strong> early.",
};

/**
 * The amounts belong together: 120 less 10% is 108, and the surcharge of 5 gives the online price
 * of 113. Nothing here computes them, so change them as a group.
 */
const summary = {
  ...slot,
  ...booking,
  showPrice: true,
  coupon: 1,
  discountedLabel: "Online discount",
  discountAmount: "-10%",
  showDiscountPayMessage: true,
  additional_surcharges: [{ label: "Evening visit", amount: "+€ 5" }],
  showTotalPriceBox: true,
  online_activityPrice: "113",
  showAdditionalDataDiv: true,
  description: "Bring your last <em>electrocardiogram</em>.",
  kivClientsWaitingList: 1,
  showReserveButton: true,
  showPayButton: true,
  discountMessage: "Pay online and save 10%.",
};

const patient = {
  memberid: "1001",
  fname: "Anna",
  lname: "Rinaldi",
  lname_2: "Conti",
  phone: "045 123 456",
  email: "anna@demo.example",
};

/**
 * Makes `day1` (Wednesday, 4 Feb) to `day7` (Tuesday, 10 Feb). `list` spreads the result, so each
 * day becomes a field of its own.
 */
const weekDays = Object.fromEntries(
  ["Wednesday", "Thursday", "Friday", "Saturday", "Sunday", "Monday", "Tuesday"].map((name, index) => [
    `day${index + 1}`,
    { name, date: `${index + 4} Feb` },
  ]),
);

/**
 * The numbers are the slots per day. Five slots at 4 per line leave one over on `day1`, while
 * `day2` is empty and `day7` has 3. The test of the phone row relies on these three days.
 */
const weekRow = {
  ...slot,
  showPrice: true,
  activityPriceInfo: "With the doctor's report",
  days: [5, 0, 2, 0, 0, 1, 3].map((count, index) => ({
    slots: createExampleSlots(count, 4),
    day_id: `day${index + 1}`,
    start_date_day_week: "Wednesday",
    date: "4 February",
    date_str: "<strong>4 February</strong>",
    showPrevArrow: index > 0,
  })),
};

/**
 * `solutionid` and `activityid` join to the note ids 77200 and 77201 that the tests look for, and
 * `multiple_tmp_id` leads to the ids that start with `visit1`.
 */
const solution = {
  solutionid: "77",
  formattedDuration: "1 h 30 min",
  availabilities: ["09:40", "10:30"].map((startTime, index) => ({
    ...slot,
    startTime,
    activityid: `20${index}`,
    multiple_tmp_id: `visit${index}`,
    correctTypologyTitle: "Cardiology",
    correctActivityTitle: index ? "Electrocardiogram" : "Cardiology visit",
  })),
};

const list = { ...search, ...compared, ...weekDays, hasPrevResults: true, showCalendarInSearchAvailabilities: false };

/**
 * The keys must be names that `loadRightTemplate` takes, because the gallery and the tests look
 * templates up by them. Only the row for operators depends on `isMobile`. The records share the
 * objects above, so copy nested data before changing it.
 */
export const createTemplateExamples = (isMobile: boolean): Record<string, object> => ({
  "availabilities-admin-container": list,
  "availabilities-admin-row": { date: "Wednesday 04 February 2026", datas: [createExampleSlots(12, isMobile ? 4 : 5)] },
  "availabilities-fallback": compared,
  "availabilities-fallback-multiple": {},
  "availabilities-fallback-deferred-banner": {},
  "availabilities-lock-dialog": {},
  "availabilities-neighbour-dialog": { msg: "Two places nearby have <strong>free times</strong> from 5 February." },
  "availabilities-summary-dialog": { kivSummaryAvailabilityBanner: "Please check your details before you book." },
  "availabilities-patient-data-container": patient,
  "availabilities-multiple-container": { hasPrevResults: true },
  "availabilities-multiple-row": solution,
  "availabilities-multiple-summary": { ...booking, ...solution, showAreas: true, showPrice: true },
  "availabilities-summary": summary,
  "availabilities-weekly-container": {
    ...list,
    showAvailabilitiesCommunication: true,
    availabilitiesCommunicationText: "We are closed on 6 February.",
  },
  "find_location-areas-list": { searchedByLocation: true },
  "find_location-area-item": place,
  "find_location-no-item": {},
  "login-forgot-form": { loginAddress: "patient@demo.example" },
  pay_later_container: {},
  "profile-expired-form": { enableOtpForExpiredPassword: true },
  "reservations-header-client-table": { kind: "future" },
  "reservations-my-no-future-reservations": {},
  "availabilities-weekly-row-desktop": weekRow,
  "availabilities-weekly-row-mobile": weekRow,
});
