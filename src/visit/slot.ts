import { mergerType } from "../core/config/config-search.ts";
import type { Flag, Id, ResponseEnvelope } from "../core/envelope.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Availability } from "../records/availability.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { pickKeys } from "../utilities/record-keys.ts";

export type { Availability, Surcharge } from "../records/availability.ts";

/** Refusals that mean that somebody else was faster. */
export const SLOT_IS_GONE: readonly (string | undefined)[] = [
  "VELQUIN_RESERVATION_CONFLICT",
  "MEMBER_RESERVATION_CONFLICT_ERROR",
  "PROVIDER_RESERVATION_CONFLICT_ERROR",
  "VELQUIN_RESERVATION_RED_SEMAPHORE",
];

/** Several appointments that fit together. */
export interface Solution {
  solutionid: Id;
  availabilities: Availability[];
  /** Seconds from the first start to the last end. */
  duration: number;
}

/** The slot itself, or every slot of a solution. */
export const slotsIn = (entry: Availability | Solution): Availability[] =>
  "solutionid" in entry ? entry.availabilities : [entry];

export interface SlotReturn {
  results?: { availabilities?: Availability[] };
  solutions?: Solution[];
  searchid?: Id;
  providerSessionId?: string;
  nextResults?: unknown;
}

export interface SlotAnswer extends ResponseEnvelope<SlotReturn> {
  /** The place that was searched, or `noAreaRequestKey`. */
  requestId?: string;
  /** 1 when the platform searched further than the place or doctor that the page's address asks for. */
  fallbacked?: Flag;
}

export const slotsOf = (answer: SlotAnswer | undefined): Availability[] =>
  answer?.return?.results?.availabilities ?? [];
export const solutionsOf = (answer: SlotAnswer | undefined): Solution[] => answer?.return?.solutions ?? [];

function madeUpId(KIV: Kiv, slot: Availability): string {
  const start = humanDateToDateObj(KIV, slot.start_date, slot.startTime);
  return `${Math.floor(start.getTime() / 1000)}${slot.activityid}${slot.resourceid}${slot.areaid}`;
}

/**
 * A free time, or what was sent of one, in the portal's numbers and titles, as its lists and appointments have them. Each of
 * a portal's clinics has its own, and one's number is another's for something else.
 */
export function inPortalsTerms<Slot extends Partial<Availability>>(KIV: Kiv, slot: Slot): Slot {
  if (!KIV.config.isPortalInstance()) return slot;
  const terms = {
    activityid: slot.portal_activityid || slot.activityid,
    activityTitle: slot.portal_activityTitle || slot.activityTitle,
    typologyid: slot.portal_typologyid || slot.typologyid,
    typologyTitle: slot.portal_typologyTitle || slot.typologyTitle,
    insuranceid: slot.portal_insuranceid,
    insurance_title: slot.portal_insurance_title,
  };
  const own = slot.atClinic ?? pickKeys(slot, Object.keys(terms) as (keyof typeof terms)[]);
  return { ...slot, ...terms, atClinic: own };
}

/** As its clinic has listed it. */
export const asListed = <Slot extends Partial<Availability>>({ atClinic, ...slot }: Slot) => ({ ...slot, ...atClinic });

/**
 * Gives the slots of clinics whose systems know no slot ids one that stays the same from search to search. Those of a
 * portal's clinics speak its language from here on.
 */
export function availabilitiesSpecializedParse<Answer extends SlotAnswer>(KIV: Kiv, answer: Answer): Answer {
  for (const slot of slotsOf(answer)) if (realEmpty(slot.id)) slot.id = madeUpId(KIV, slot);
  for (const slot of [...slotsOf(answer), ...solutionsOf(answer).flatMap(slotsIn)]) {
    Object.assign(slot, inPortalsTerms(KIV, slot));
  }
  return answer;
}

/** Whether an appointment is for the service of this time; a portal does not know every service of its clinics. */
export function isForService(
  KIV: Kiv,
  { activityid }: { activityid?: Id | null | undefined },
  slot: Partial<Availability>,
): boolean {
  const wanted = inPortalsTerms(KIV, slot).activityid;
  return empty(activityid) || empty(wanted) || String(activityid) === String(wanted);
}

/**
 * Made-up ids run several ids together, so that two doctors' slots can share one, and the wrong doctor would be booked.
 * All who share an id get a longer one: were one of them to keep it, the id would name another slot once that one is
 * taken.
 */
export function separateSharedIds(slots: readonly Availability[]): void {
  const identity = ({ start_datetime_timestamp: start, activityid, resourceid, areaid }: Availability) =>
    [start, activityid, resourceid, areaid].join("-");
  const firstWith = new Map<string, Availability>();
  const shared = new Set<Availability>();
  for (const slot of slots) {
    const id = String(slot.id);
    const first = firstWith.get(id);
    if (!first) firstWith.set(id, slot);
    else if (identity(first) !== identity(slot)) shared.add(first).add(slot);
  }
  for (const slot of shared) slot.id = `${slot.id}-${identity(slot)}`;
}

/** Whether patients see the place instead of who treats them. */
export const isHiddenResource = (KIV: Kiv, slot: Partial<Availability>): boolean =>
  !empty(slot.insurance_isHiddenResource) ||
  !empty(slot.typologies_isHiddenResource) ||
  !empty(slot.resource_is_machine) ||
  !KIV.config.isSearchWidgetEnabled("resources");

/** Whether patients are told where to go. */
export const isHiddenArea = (KIV: Kiv, slot: Pick<Availability, "isHiddenArea">): boolean =>
  !empty(slot.isHiddenArea) || !KIV.config.isSearchWidgetEnabled("areas");

/**
 * How the rows of a list are put together: by doctor, by place or by both, as far as its slots let patients see them.
 * The slots tell that by themselves, so that no earlier search has a say in it.
 */
export function mergerTypeFor(
  KIV: Kiv,
  slot: Partial<Availability> = {},
  setting = KIV.config.getInstanceConfig("availabilitiesMergerType"),
): string {
  const { config } = KIV;
  const enabled = {
    areas: config.isSearchWidgetEnabled("areas"),
    resources: config.isSearchWidgetEnabled("resources"),
  };
  const visible = { areas: !isHiddenArea(KIV, slot), resources: !isHiddenResource(KIV, slot) };
  return mergerType(setting, enabled, visible);
}

/** A platform that merges the times of several insurances leaves the rows as they are: each names one place. */
export function rowKeyFor(KIV: Kiv, slot: Partial<Availability>): keyof Availability {
  const type = mergerTypeFor(KIV, slot);
  const { MERGER_TYPE_INSURANCES, MERGER_TYPE_DEFAULT } = KIV.constants;
  const rows = type === MERGER_TYPE_INSURANCES ? mergerTypeFor(KIV, slot, MERGER_TYPE_DEFAULT) : type;
  return KIV.config.getAvailabilitiesGroupByKey(rows) as keyof Availability;
}

interface Announced {
  operator_notices?: Partial<Record<"activity" | "resource", { description?: string | null }[] | null>> | null;
  description?: string | null;
  notice?: string | null;
}

/** What the clinic tells about the service and the doctor; staff read notes of their own where there are any. */
export function announcementsOf(KIV: Kiv, { operator_notices: notices, description, notice }: Announced) {
  const forStaff = (kind: "activity" | "resource") =>
    (KIV.isAdminLoggedIn() && notices?.[kind]?.[0]?.description) || "";
  return { activity: forStaff("activity") || description, resource: forStaff("resource") || notice };
}

/** Made for reading, or decided by the platform anew. */
const notBooked = new Set(
  (
    "id preparation description payment_endpoint payment_with_sincro payment_required payment_method payment_data " +
    "payment_message payment_currency_code user_payment city cp coupon found discount province region mobile landline " +
    "landline2 address areaWeight start_date_day_week start_date_day_abbr_week start_date_month start_date_month_abbr " +
    "start_date_num_week memberid tags summary"
  ).split(" "),
);

/** What a booking says of its slot: the platform finds it again by time, doctor, place and service. */
export const bookingFieldsOf = (slot: Availability): Record<string, unknown> =>
  Object.fromEntries(Object.entries(asListed(slot)).filter(([name]) => !notBooked.has(name)));
