import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../../core/platform-data.ts";
import { getLatestBookingsQuery } from "../../records/latest-bookings.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getReservationEndDate, getReservationStartDate } from "../../records/reservation-status.ts";
import { awaitCheckedResponse } from "../../shell/form-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { fetchIssues, type TalkIssue } from "./requests.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Number of days after an appointment in which the patient may write to the doctor. */
    talkToDoctorResourceMaxDaysNumOfAvailability: number | string;
  }
}

/** A doctor whom the patient may write to, or has written to before. */
export interface DoctorContact {
  machid: Id;
  resourceName: string;
  typologyTitle: string;
  face_img_link: string;
  adminEmail: string;
  last_reservation: ReservationFields;
  issues: TalkIssue[];
  /** True if a conversation with this doctor is open. */
  status: boolean;
  updated?: number;
  /** True if a conversation is open and the other person has written the latest message. */
  new_msg?: boolean;
}

export const isIssueOpen = ({ status }: Pick<TalkIssue, "status">): boolean => Number(status) === 1;
export const isIssueClosed = ({ status }: TalkIssue): boolean => Number(status) === 0;

export function isLatestMessageFromOther(KIV: Kiv, { additional_info }: TalkIssue): boolean {
  const lastWriterId = additional_info?.last_modifierid;
  return !empty(lastWriterId) && String(lastWriterId) !== String(KIV.getLoggedUserId());
}

export const getContactPeriodDays = (KIV: Kiv): number =>
  Number.parseInt(String(KIV.config.getInstanceConfig("talkToDoctorResourceMaxDaysNumOfAvailability")), 10);

/**
 * Checks whether the patient may still write after an appointment that ended at this date and time (clinic's local
 * time).
 */
export function checkContactDateToTalk(KIV: Kiv, date?: string | null, time?: string | null): boolean {
  const end = getReservationStartDate(KIV, { start_date: date, startTime: time }).getTime();
  const earliest = new Date();
  earliest.setDate(earliest.getDate() - getContactPeriodDays(KIV));
  return end >= earliest.getTime() && end <= Date.now();
}

export const canWriteAfterAppointment = (KIV: Kiv, { end_date, endTime }: ReservationFields): boolean =>
  checkContactDateToTalk(KIV, end_date, endTime);

/** Returns the latest appointment that has ended. If none has ended yet, returns the latest of all. */
function getLatestEndedAppointment(KIV: Kiv, reservations: ReservationFields[]): ReservationFields {
  const latestFirst = reservations
    .map((reservation) => ({ reservation, end: getReservationEndDate(KIV, reservation).getTime() }))
    .sort((a, b) => b.end - a.end);
  return (latestFirst.find(({ end }) => end <= Date.now()) ?? latestFirst[0])?.reservation ?? {};
}

const getIssueUpdateTime = ({ updated_timestamp }: TalkIssue) => Number(updated_timestamp);

export function makeDoctorContact(KIV: Kiv, lastAppointment: ReservationFields, issues: TalkIssue[]): DoctorContact {
  const [latest] = [...issues].sort((a, b) => getIssueUpdateTime(b) - getIssueUpdateTime(a));
  const status = issues.some(isIssueOpen);
  return {
    machid: lastAppointment.machid ?? "",
    resourceName: lastAppointment.resourceName ?? "",
    typologyTitle: lastAppointment.typologyTitle ?? "",
    face_img_link: lastAppointment.resource_face_img_link ?? "",
    adminEmail: lastAppointment.resources_adminEmail ?? "",
    last_reservation: lastAppointment,
    issues,
    status,
    ...(latest && { updated: getIssueUpdateTime(latest) }),
    ...(latest && status && { new_msg: isLatestMessageFromOther(KIV, latest) }),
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

/**
 * Returns the doctors in the order of the list: first open conversations, then doctors without any conversation, then
 * closed conversations.
 */
export function getDoctorContacts(KIV: Kiv, issues: TalkIssue[], reservations: ReservationFields[]): DoctorContact[] {
  const issuesByDoctor = groupBy(issues, ({ resourceid }) => resourceid);
  const contacts = Object.entries(groupBy(reservations, ({ machid }) => machid)).flatMap(
    ([machid, doctorReservations]) => {
      const doctorIssues = issuesByDoctor[machid] ?? [];
      const canStartConversation =
        !empty(doctorReservations[0]?.talk_to_doctor_enabled) &&
        doctorReservations.some((reservation) => canWriteAfterAppointment(KIV, reservation));
      return doctorIssues.length > 0 || canStartConversation
        ? [makeDoctorContact(KIV, getLatestEndedAppointment(KIV, doctorReservations), doctorIssues)]
        : [];
    },
  );
  const getContactUpdateTime = ({ updated = 0 }: DoctorContact) => updated;
  return [
    ...contacts.filter(({ status }) => status).sort((a, b) => getContactUpdateTime(a) - getContactUpdateTime(b)),
    ...contacts.filter(({ issues }) => issues.length === 0),
    ...contacts
      .filter(({ status, issues }) => !status && issues.length > 0)
      .sort((a, b) => getContactUpdateTime(b) - getContactUpdateTime(a)),
  ];
}

/**
 * The loaded value, or the response that contains none. `refusal` is undefined if the user has seen an error message
 * already.
 */
export type LoadResult<Value> = { value: Value } | { refusal?: ResponseEnvelope };

const getOkResponseItems = <Item>(response?: ResponseEnvelope<ResponseList<Item>>): Item[] | undefined =>
  response?.result === "OK" ? getResponseItems(response.return) : undefined;

export async function loadDoctorContacts(
  KIV: Kiv,
  requestContext?: RequestContext,
): Promise<LoadResult<DoctorContact[]>> {
  if (!KIV.isLoggedIn()) return { value: [] };
  const issuesResponse = await fetchIssues(KIV, requestContext);
  const issues = getOkResponseItems(issuesResponse);
  if (!issues) return { refusal: issuesResponse };
  const list = KIV.request("reservation:entities:new");
  const reservationsResponse = await awaitCheckedResponse(
    KIV,
    list.fetch(KIV, { querystring: getLatestBookingsQuery(KIV), background: true, requestContext }),
    requestContext,
  );
  return reservationsResponse?.result === "OK"
    ? { value: getDoctorContacts(KIV, issues, list.toJSON()) }
    : { refusal: reservationsResponse };
}

export async function fetchDoctorIssues(
  KIV: Kiv,
  resourceid: Id,
  requestContext?: RequestContext,
): Promise<LoadResult<TalkIssue[]>> {
  const response = await fetchIssues(KIV, requestContext);
  const issues = getOkResponseItems(response);
  if (!issues) return { refusal: response };
  return { value: issues.filter((issue) => String(issue.resourceid) === String(resourceid)) };
}
