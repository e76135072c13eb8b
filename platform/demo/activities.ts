import { servicesPerPaymentMethod } from "./services-per-payment-method.ts";

export interface Typology {
  typologyid: string;
  typologyTitle: string;
  description: string;
}

export interface Activity {
  activityid: string;
  activityTitle: string;
  typologyid: string;
  /** Duration in minutes. */
  duration: number;
  price: number;
  synonyms: string[];
  description: string;
  preparation: string;
  /** Only users with the right `is_allowed_to_see_hidden_entities` find this service. */
  hidden: boolean;
  /** Patients send a request for this service instead of booking it. The clinic then calls them. */
  byRequest: boolean;
  /** 0 at the clinic, 1 by telephone, 2 by video. */
  remote: 0 | 1 | 2;
  /** Online payment: 0 not possible, 1 optional, 2 required. */
  payment: 0 | 1 | 2;
  /** Online payment method, a name in `providers/payment-methods.ts`. */
  method: string;
  /** New appointments wait until the clinic approves them. */
  needsApproval: boolean;
  /** Keys of the service's questions in `customReservationFields`. */
  questions: string[];
  /** Discount for paying online. */
  discount: PriceAdjustment | null;
  surcharges: PriceAdjustment[];
  /** Minimum and maximum age of the patient. */
  ageLimits: [number, number] | null;
  /** The platform refuses the first search and the first booking of each minute, so that the app has to retry. */
  isOverloaded: boolean;
  /** Patients who do not pay online need a stored payment card. */
  requiresStoredCard: boolean;
  /** The clinic's own system has to import each appointment before the patient can pay. */
  needsClinicSync: boolean;
  /** Message that is shown after the booking. */
  warning: string;
  /** Patients write their request in a form on the clinic's website, not in the app. */
  usesClinicForm: boolean;
}

/** Discount or surcharge. `type`: 0 percent, 1 amount in the currency. */
export interface PriceAdjustment {
  label: string;
  type: 0 | 1;
  amount: number;
}

const typology = (typologyid: string, typologyTitle: string, description = ""): Typology => ({
  typologyid,
  typologyTitle,
  description,
});

export const typologies = [
  typology("10", "General medicine"),
  typology("20", "Cardiology"),
  typology("30", "Dermatology"),
  typology("40", "Orthopaedics"),
  typology("50", "Gynaecology"),
  typology("60", "Eye care"),
  typology("70", "Physiotherapy", "<p>Bring the doctor's referral to your first session.</p>"),
  typology("80", "Laboratory"),
  typology("90", "Prevention"),
];

const activity = (
  activityid: string,
  activityTitle: string,
  duration: number,
  price: number,
  otherFields: Partial<Activity> = {},
): Activity => ({
  activityid,
  activityTitle,
  // The group's id has a 0 instead of the last two digits of the service's id: 301 belongs to the group 30.
  typologyid: `${activityid.slice(0, -2)}0`,
  duration,
  price,
  synonyms: [],
  description: "",
  preparation: "",
  hidden: false,
  byRequest: false,
  remote: 0,
  payment: 0,
  method: "paypal",
  needsApproval: false,
  questions: [],
  discount: null,
  surcharges: [],
  ageLimits: null,
  isOverloaded: false,
  requiresStoredCard: false,
  needsClinicSync: false,
  warning: "",
  usesClinicForm: false,
  ...otherFields,
});

const fastingFields = { preparation: "<p>Come fasting: only water for 8 hours.</p>", questions: ["custom_2"] };

export const activities = [
  activity("101", "General check-up", 30, 70, { synonyms: ["Health check"], questions: ["custom_0", "custom_1"] }),
  activity("102", "Follow-up visit", 20, 45),
  activity("103", "Telephone consultation", 15, 30, { remote: 1 }),
  activity("104", "Video consultation", 20, 40, { remote: 2, payment: 2 }),
  activity("105", "Travel vaccination advice", 30, 55, { description: "<p>Bring your vaccination record.</p>" }),
  activity("106", "Staff medical check", 30, 0, { hidden: true }),
  activity("107", "Flu vaccination", 10, 20, { isOverloaded: true }),
  activity("201", "Cardiology visit", 30, 120, {
    synonyms: ["Heart specialist visit"],
    payment: 1,
    discount: { label: "Online booking", type: 0, amount: 10 },
    questions: ["custom_0"],
  }),
  activity("202", "Electrocardiogram", 20, 60, { synonyms: ["ECG"], payment: 1 }),
  activity("203", "Cardiology visit with electrocardiogram", 45, 160, {
    payment: 1,
    questions: ["custom_0", "custom_1"],
  }),
  activity("204", "24-hour heart monitoring", 30, 130, { needsApproval: true }),
  activity("205", "Exercise stress test", 45, 150, {
    preparation: "<p>Wear comfortable clothes and sports shoes. Eat lightly.</p>",
    needsApproval: true,
    requiresStoredCard: true,
  }),
  activity("301", "Dermatology visit", 20, 95, { synonyms: ["Skin specialist visit"], payment: 1 }),
  activity("302", "Mole check", 30, 110, {
    synonyms: ["Mole mapping"],
    payment: 1,
    surcharges: [
      { label: "Photographs", type: 1, amount: 4.5 },
      { label: "Second reading", type: 0, amount: 5 },
    ],
  }),
  activity("303", "Removal of a skin lesion", 40, 220, {
    byRequest: true,
    description: "<p>Our nurse calls you first to prepare this small operation with you.</p>",
    questions: ["custom_0", "custom_1"],
  }),
  activity("304", "Dermatology video consultation", 20, 60, { remote: 2, payment: 2 }),
  activity("305", "Laser treatment", 40, 180, {
    byRequest: true,
    usesClinicForm: true,
    description: "<p>Please tell us on our form which area you want to have treated.</p>",
  }),
  activity("401", "Orthopaedic visit", 30, 110, { questions: ["custom_4"] }),
  activity("402", "Knee injection", 20, 130, {
    needsApproval: true,
    warning: "Please arrange for somebody to drive you home after the injection.",
  }),
  activity("403", "Sports medicine check", 40, 80, { synonyms: ["Fitness certificate"] }),
  activity("404", "Plaster removal", 20, 35),
  activity("501", "Gynaecology visit", 30, 115, { questions: ["custom_0"] }),
  activity("502", "Cervical screening", 20, 60, { synonyms: ["Smear test"] }),
  activity("503", "Pregnancy ultrasound", 40, 140, {
    synonyms: ["Prenatal scan"],
    description: "<p>One person may come with you.</p>",
    ageLimits: [14, 60],
  }),
  activity("504", "Menopause consultation", 30, 100, { ageLimits: [35, 120] }),
  activity("601", "Eye examination", 30, 100, {
    preparation: "<p>You may see blurred for two hours: please don't drive.</p>",
  }),
  activity("602", "Visual field test", 30, 75),
  activity("603", "Glaucoma check", 20, 70, {
    payment: 1,
    discount: { label: "", type: 1, amount: 5 },
  }),
  activity("604", "Contact lens fitting", 45, 90),
  activity("701", "First physiotherapy session", 60, 65, { questions: ["custom_1", "custom_3"] }),
  activity("702", "Physiotherapy session", 45, 50),
  activity("703", "Back school, small group", 60, 25),
  activity("704", "Home physiotherapy", 60, 90, {
    byRequest: true,
    description: "<p>We agree days and times with you by telephone.</p>",
  }),
  activity("801", "Blood test", 10, 25, { ...fastingFields, synonyms: ["Blood sample"] }),
  activity("802", "Blood sugar profile", 10, 18, fastingFields),
  activity("803", "Allergy blood test", 10, 65),
  activity("804", "Urine test", 10, 12, { preparation: "<p>Collect a bottle at the front desk the day before.</p>" }),
  activity("805", "Thyroid profile", 10, 40, { payment: 1, needsClinicSync: true }),
  ...servicesPerPaymentMethod.map(([activityid, title, method, otherFields]) =>
    activity(activityid, title, 20, 35, { payment: 1, method, ...otherFields }),
  ),
];
