import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { latestVisits } from "../../records/latest-visits.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getReservationEndDate, getReservationStartDate } from "../../records/reservation-status.ts";
import { heard } from "../../shell/form-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { fetchIssues, type TalkIssue } from "./requests.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Days after an appointment in which the patient may write to its doctor. */
    talkToDoctorResourceMaxDaysNumOfAvailability: number | string;
  }
}

/** A doctor whom the patient may write to, or has written to. */
export interface DoctorContact {
  machid: Id;
  resourceName: string;
  typologyTitle: string;
  face_img_link: string;
  adminEmail: string;
  last_reservation: ReservationFields;
  issues: TalkIssue[];
  /** Whether a conversation is open. */
  status: boolean;
  updated?: number;
  /** Whether somebody else has written last. */
  new_msg?: boolean;
}

export const isOpen = ({ status }: Pick<TalkIssue, "status">): boolean => Number(status) === 1;
export const isClosed = ({ status }: TalkIssue): boolean => Number(status) === 0;

export function hasNewMessage(KIV: Kiv, { additional_info }: TalkIssue): boolean {
  const writer = additional_info?.last_modifierid;
  return !empty(writer) && String(writer) !== String(KIV.getLoggedUserId());
}

export const contactDays = (KIV: Kiv): number =>
  Number.parseInt(String(KIV.config.getInstanceConfig("talkToDoctorResourceMaxDaysNumOfAvailability")), 10);

/** Whether an appointment that ended at this moment of the clinic's clock still lets the patient write. */
export function checkContactDateToTalk(KIV: Kiv, date?: string | null, time?: string | null): boolean {
  const end = getReservationStartDate(KIV, { start_date: date, startTime: time }).getTime();
  const earliest = new Date();
  earliest.setDate(earliest.getDate() - contactDays(KIV));
  return end >= earliest.getTime() && end <= Date.now();
}

export const mayWriteAfter = (KIV: Kiv, { end_date, endTime }: ReservationFields): boolean =>
  checkContactDateToTalk(KIV, end_date, endTime);

/** The latest that has ended, and only without one the latest of all. */
function lastVisit(KIV: Kiv, reservations: ReservationFields[]): ReservationFields {
  const byEnd = reservations
    .map((reservation) => ({ reservation, end: getReservationEndDate(KIV, reservation).getTime() }))
    .sort((a, b) => b.end - a.end);
  return (byEnd.find(({ end }) => end <= Date.now()) ?? byEnd[0])?.reservation ?? {};
}

const changed = ({ updated_timestamp }: TalkIssue) => Number(updated_timestamp);

export function makeDoctorContact(KIV: Kiv, last: ReservationFields, issues: TalkIssue[]): DoctorContact {
  const [latest] = [...issues].sort((a, b) => changed(b) - changed(a));
  const status = issues.some(isOpen);
  return {
    machid: last.machid ?? "",
    resourceName: last.resourceName ?? "",
    typologyTitle: last.typologyTitle ?? "",
    face_img_link: last.resource_face_img_link ?? "",
    adminEmail: last.resources_adminEmail ?? "",
    last_reservation: last,
    issues,
    status,
    ...(latest && { updated: changed(latest) }),
    ...(latest && status && { new_msg: hasNewMessage(KIV, latest) }),
  };
}

function groupBy<Item>(items: readonly Item[], key: (item: Item) => unknown): Record<string, Item[]> {
  const groups: Record<string, Item[]> = {};
  for (const item of items) {
    const name = String(key(item));
    groups[name] = [...(groups[name] ?? []), item];
  }
  return groups;
}

/** Open conversations, then doctors who can be written to for the first time, then closed conversations. */
export function doctorContacts(KIV: Kiv, issues: TalkIssue[], reservations: ReservationFields[]): DoctorContact[] {
  const issuesOf = groupBy(issues, ({ resourceid }) => resourceid);
  const contacts = Object.entries(groupBy(reservations, ({ machid }) => machid)).flatMap(([machid, visits]) => {
    const own = issuesOf[machid] ?? [];
    const mayBegin = !empty(visits[0]?.talk_to_doctor_enabled) && visits.some((visit) => mayWriteAfter(KIV, visit));
    return own.length > 0 || mayBegin ? [makeDoctorContact(KIV, lastVisit(KIV, visits), own)] : [];
  });
  const time = ({ updated = 0 }: DoctorContact) => updated;
  return [
    ...contacts.filter(({ status }) => status).sort((a, b) => time(a) - time(b)),
    ...contacts.filter(({ issues }) => issues.length === 0),
    ...contacts.filter(({ status, issues }) => !status && issues.length > 0).sort((a, b) => time(b) - time(a)),
  ];
}

/** The value, or the answer that does not hold it; nothing when the person has been told. */
export type Read<Value> = { value: Value } | { refusal?: ResponseEnvelope };

const listOf = <Item>(answer?: ResponseEnvelope<ListReturn<Item>>): Item[] | undefined =>
  answer?.result === "OK" ? itemsOf(answer.return) : undefined;

/** Doctors in the order of the list, or the answer that holds no list. */
export async function loadDoctorContacts(KIV: Kiv, outcome?: Outcome): Promise<Read<DoctorContact[]>> {
  if (!KIV.isLoggedIn()) return { value: [] };
  const answer = await fetchIssues(KIV, outcome);
  const issues = listOf(answer);
  if (!issues) return { refusal: answer };
  const list = KIV.request("reservation:entities:new");
  const visits = await heard(
    KIV,
    list.fetch(KIV, { querystring: latestVisits(KIV), background: true, outcome }),
    outcome,
  );
  return visits?.result === "OK" ? { value: doctorContacts(KIV, issues, list.toJSON()) } : { refusal: visits };
}

/** The conversations that patients have with a doctor, for that doctor. */
export async function loadOwnIssues(KIV: Kiv, resourceid: Id, outcome?: Outcome): Promise<Read<TalkIssue[]>> {
  const answer = await fetchIssues(KIV, outcome);
  const issues = listOf(answer);
  if (!issues) return { refusal: answer };
  return { value: issues.filter((issue) => String(issue.resourceid) === String(resourceid)) };
}
