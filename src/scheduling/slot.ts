import { selectSlotGrouping } from "../core/config/config-search.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id, ResponseEnvelope } from "../core/platform-data.ts";
import type { Availability } from "../records/availability.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { pickKeys } from "../utilities/record-keys.ts";

export type { Availability, Surcharge } from "../records/availability.ts";

/** Exceptions of the platform that mean: somebody else has just booked this slot. */
export const SLOT_TAKEN_EXCEPTIONS: readonly (string | undefined)[] = [
  "VELQUIN_RESERVATION_CONFLICT",
  "MEMBER_RESERVATION_CONFLICT_ERROR",
  "PROVIDER_RESERVATION_CONFLICT_ERROR",
  "VELQUIN_RESERVATION_RED_SEMAPHORE",
];

/** Several slots that are booked together, one for each appointment. */
export interface Solution {
  solutionid: Id;
  availabilities: Availability[];
  /** Seconds from the start of the first slot to the end of the last one. */
  duration: number;
}

/** Returns the slot itself, or all slots of a solution. */
export const getSlotsOfEntry = (entry: Availability | Solution): Availability[] =>
  "solutionid" in entry ? entry.availabilities : [entry];

/** Fields of a response that the next request of the same search has to contain. */
export interface SearchContinuation {
  searchid?: Id;
  nextResults?: unknown;
  providerSessionId?: string;
}

export interface SlotSearchResults extends SearchContinuation {
  results?: { availabilities?: Availability[] } & SearchContinuation;
  solutions?: Solution[];
}

export interface SlotResponse extends ResponseEnvelope<SlotSearchResults>, SearchContinuation {
  /** Id of the location that was searched, or `noAreaRequestKey`. */
  requestId?: string;
  /** 1 if the platform has also searched other locations or doctors than those in the page's URL. */
  fallbacked?: Flag;
}

export const getSlots = (response: SlotResponse | undefined): Availability[] =>
  response?.return?.results?.availabilities ?? [];
export const getSolutions = (response: SlotResponse | undefined): Solution[] => response?.return?.solutions ?? [];
export const getSlotsAndSolutions = (responses: readonly SlotResponse[]): (Availability | Solution)[] =>
  responses.flatMap((response) => [...getSlots(response), ...getSolutions(response)]);

/** Returns a key that is equal for slots or solutions with the same insurances. */
export const getInsuranceKey = (entry: Availability | Solution): string =>
  getSlotsOfEntry(entry)
    .map(({ insuranceid }) => insuranceid)
    .join();

const SECONDS_PER_WEEK = 604_800;

/**
 * Keeps only slots within seven days of the first one. Each location returns its own next free days, so later slots
 * belong to a later page.
 */
export function limitToFirstWeek(slots: Availability[]): Availability[] {
  const firstDay = slots.reduce((earliest, slot) => Math.min(earliest, slot.start_date_timestamp), Infinity);
  return slots.filter(({ start_date_timestamp: day }) => day < firstDay + SECONDS_PER_WEEK);
}

function createSlotId(KIV: Kiv, slot: Availability): string {
  const start = humanDateToDateObj(KIV, slot.start_date, slot.startTime);
  return `${Math.floor(start.getTime() / 1000)}${slot.activityid}${slot.resourceid}${slot.areaid}`;
}

/**
 * Replaces the clinic's ids and titles of a slot by the portal's, which the portal's lists and appointments use. Each
 * clinic of a portal has its own ids, and the same id means something else in another clinic.
 */
export function convertToPortalIds<Slot extends Partial<Availability>>(KIV: Kiv, slot: Slot): Slot {
  if (!KIV.config.isPortalInstance()) return slot;
  const portalTerms = {
    activityid: slot.portal_activityid || slot.activityid,
    activityTitle: slot.portal_activityTitle || slot.activityTitle,
    typologyid: slot.portal_typologyid || slot.typologyid,
    typologyTitle: slot.portal_typologyTitle || slot.typologyTitle,
    insuranceid: slot.portal_insuranceid,
    insurance_title: slot.portal_insurance_title,
  };
  const clinicTerms =
    slot.clinicIdsAndTitles ?? pickKeys(slot, Object.keys(portalTerms) as (keyof typeof portalTerms)[]);
  return { ...slot, ...portalTerms, clinicIdsAndTitles: clinicTerms };
}

/** Restores the ids and titles of the slot's own clinic. */
export const restoreClinicIds = <Slot extends Partial<Availability>>({ clinicIdsAndTitles, ...slot }: Slot) => ({
  ...slot,
  ...clinicIdsAndTitles,
});

/**
 * Creates ids for slots that have none, because some clinics' systems do not know slot ids. The same slot gets the same
 * id in every search. Also converts the slots of a portal to the portal's ids and titles.
 */
export function availabilitiesSpecializedParse<Answer extends SlotResponse>(KIV: Kiv, response: Answer): Answer {
  for (const slot of getSlots(response)) if (realEmpty(slot.id)) slot.id = createSlotId(KIV, slot);
  for (const slot of [...getSlots(response), ...getSolutions(response).flatMap(getSlotsOfEntry)]) {
    Object.assign(slot, convertToPortalIds(KIV, slot));
  }
  return response;
}

/**
 * Whether an appointment and a slot are for the same service. Also true if the service is unknown, because a portal
 * does not know every service of its clinics.
 */
export function isSlotForSameService(
  KIV: Kiv,
  { activityid }: { activityid?: Id | null | undefined },
  slot: Partial<Availability>,
): boolean {
  const slotActivityId = convertToPortalIds(KIV, slot).activityid;
  return empty(activityid) || empty(slotActivityId) || String(activityid) === String(slotActivityId);
}

/**
 * Returns a key that is equal for the same slot with another id or another insurance. The key contains the clinic,
 * because doctors and locations of two clinics in a portal can have the same ids.
 */
export const getSlotKey = (slot: Availability): string =>
  [slot.start_datetime_timestamp, slot.activityid, slot.resourceid, slot.areaid, slot.member_name].join("-");

/** Returns a key that is equal for the same appointments with other ids or another insurance. */
export const getAppointmentsKey = (slots: readonly Availability[]): string => slots.map(getSlotKey).join();

/**
 * Makes slot ids unique. The app creates missing ids by joining several ids, so slots of two doctors can get the same
 * id, and the wrong doctor would be booked.
 *
 * All slots that share an id get a longer one. If one of them kept the short id, another slot would get that id as soon
 * as the first one is taken.
 */
export function makeSlotIdsUnique(slots: readonly Availability[]): void {
  const firstSlotsById = new Map<string, Availability>();
  const slotsWithSharedId = new Set<Availability>();
  for (const slot of slots) {
    const id = String(slot.id);
    const firstSlotWithId = firstSlotsById.get(id);
    if (!firstSlotWithId) firstSlotsById.set(id, slot);
    else if (getSlotKey(firstSlotWithId) !== getSlotKey(slot)) slotsWithSharedId.add(firstSlotWithId).add(slot);
  }
  for (const slot of slotsWithSharedId) slot.id = `${slot.id}-${getSlotKey(slot)}`;
}

/**
 * Whether both are the same slot, or need the same doctor at the same time. Some clinics do not send the doctor's id.
 */
export const areSlotsConflicting = (slot: Availability, otherSlot: Availability): boolean =>
  String(slot.id) === String(otherSlot.id) ||
  (!empty(slot.resourceid) &&
    String(slot.resourceid) === String(otherSlot.resourceid) &&
    slot.start_datetime_timestamp < otherSlot.end_datetime_timestamp &&
    otherSlot.start_datetime_timestamp < slot.end_datetime_timestamp);

/** Whether patients see the location instead of the doctor. */
export const isHiddenResource = (KIV: Kiv, slot: Partial<Availability>): boolean =>
  !empty(slot.insurance_isHiddenResource) ||
  !empty(slot.typologies_isHiddenResource) ||
  !empty(slot.resource_is_machine) ||
  !KIV.config.isSearchWidgetEnabled("resources");

export const isHiddenArea = (KIV: Kiv, slot: Pick<Availability, "isHiddenArea">): boolean =>
  !empty(slot.isHiddenArea) || !KIV.config.isSearchWidgetEnabled("areas");

/**
 * Returns how slots are merged into rows: by doctor, by location or by both. This depends on the clinic's settings and
 * on what patients may see. Returns other settings unchanged, such as the merging of several insurances.
 */
export function getSlotGroupingType(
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
  return selectSlotGrouping(setting, enabled, visible);
}

/**
 * Returns the name of the field by which slots are grouped into rows. If the platform merges the slots of several
 * insurances, the rows follow the default setting.
 */
export function getSlotGroupingField(KIV: Kiv, slot: Partial<Availability>): keyof Availability {
  const type = getSlotGroupingType(KIV, slot);
  const { MERGER_TYPE_INSURANCES, MERGER_TYPE_DEFAULT } = KIV.constants;
  const rowMergerType = type === MERGER_TYPE_INSURANCES ? getSlotGroupingType(KIV, slot, MERGER_TYPE_DEFAULT) : type;
  return KIV.config.getAvailabilitiesGroupByKey(rowMergerType) as keyof Availability;
}

interface NoticeFields {
  operator_notices?: Partial<Record<"activity" | "resource", { description?: string | null }[] | null>> | null;
  description?: string | null;
  notice?: string | null;
}

/** Returns the clinic's notices about the service and the doctor. Staff see their own notices, if there are any. */
export function getServiceAndDoctorNotices(KIV: Kiv, { operator_notices: notices, description, notice }: NoticeFields) {
  const getStaffNotice = (kind: "activity" | "resource") =>
    (KIV.isAdminLoggedIn() && notices?.[kind]?.[0]?.description) || "";
  return { activity: getStaffNotice("activity") || description, resource: getStaffNotice("resource") || notice };
}

/** Fields that are only for display, or that the platform determines itself. */
const UNSENT_SLOT_FIELDS = new Set(
  (
    "id preparation description payment_endpoint payment_with_sincro payment_required payment_method payment_data " +
    "payment_message payment_currency_code user_payment city cp coupon found discount province region mobile landline " +
    "landline2 address areaWeight start_date_day_week start_date_day_abbr_week start_date_month start_date_month_abbr " +
    "start_date_num_week memberid tags summary isHiddenArea"
  ).split(" "),
);

/** Returns the fields that a booking sends. The platform finds the slot by its time, doctor, location and service. */
export const getSlotFieldsToSend = (slot: Availability): Record<string, unknown> =>
  Object.fromEntries(Object.entries(restoreClinicIds(slot)).filter(([name]) => !UNSENT_SLOT_FIELDS.has(name)));
