import type { Kiv } from "../core/kiv.ts";
import { isOver, ownWords, type UnsavedForm, type Words } from "../core/memory/drafts.ts";
import { isUnproven } from "../core/session/owed-proof.ts";
import { t } from "../phrases/translator.ts";
import { askQuestion } from "./question.ts";

/** What a sign-out would delete, and the route on which the user goes on with it. */
export type UnfinishedWork = Words | UnsavedForm | Visit;

interface Visit {
  kind: "booking" | "request";
  route: string;
  /** The phone call for which staff have begun it. */
  call?: string | undefined;
}

/** Forms that the user has begun to fill in and not saved. */
const ownForms = ({ localStorage }: Kiv): UnsavedForm[] =>
  Object.values(localStorage.get("drafts") ?? {}).flatMap((draft) =>
    draft.formRoute && !isOver(draft, localStorage.owner) && Object.values(draft.values).some(Boolean)
      ? { kind: "form", route: draft.formRoute }
      : [],
  );

/** Bookings and requests to the clinic in which the user has written something. Staff have some for each phone call. */
function keptWork({ localStorage }: Kiv): UnfinishedWork[] {
  const calls = [localStorage.attributes, ...Object.values(localStorage.get("calls") ?? {})];
  const written: { work?: UnfinishedWork | undefined }[] = Object.values(localStorage.get("written") ?? {});
  const forms = calls.flatMap(({ summaryBookingData, deferredAnswers }) => [summaryBookingData, deferredAnswers]);
  return [...forms, ...written].flatMap((form) => form?.work ?? []);
}

/** Finds all texts, forms, bookings and requests that a sign-out would delete. */
export function unfinishedWork(KIV: Kiv): UnfinishedWork[] {
  // At a kiosk a question would keep the session open for the next person.
  if (isUnproven(KIV) || KIV.isKioskKiv()) return [];
  KIV.vent.trigger("signout:asked");
  const work = [...ownWords(KIV), ...ownForms(KIV), ...keptWork(KIV)];
  const route = KIV.getCurrentRoute() ?? "";
  // Staff have chosen a time for their caller, even if they have not written anything yet.
  const isBooking = KIV.isAdminLoggedIn() && /^availabilities\/.*\/summary\//.test(route);
  if (isBooking && work.every((one) => one.route !== route)) work.push({ kind: "booking", route });
  // The user sees the current page, and may not think of the others.
  return [...work.filter((one) => one.route !== route), ...work.filter((one) => one.route === route)];
}

const isText = ({ kind }: UnfinishedWork) => ["note", "answer", "message"].includes(kind);

/**
 * Names the work that a sign-out would delete, if there is any, and asks whether to sign out. The other button leads to the
 * first of it.
 */
export async function mayLoseWork(KIV: Kiv): Promise<boolean> {
  const work = unfinishedWork(KIV);
  const texts: Record<UnfinishedWork["kind"], [what: string, open: string]> = {
    note: [t("Note Unsaved"), t("Note Open")],
    answer: [t("Answer Unsent"), t("Answer Open")],
    message: [t("Message Unsent"), t("Message Open")],
    form: [t("Form Unsaved"), t("Form Open")],
    booking: [t("Booking Unfinished"), t("Booking Open")],
    request: [t("Request Unsent"), t("Request Open")],
  };
  const [first] = work;
  if (!first) return true;
  const unfinished = [...new Set(work.map(({ kind }) => `<strong>${texts[kind][0]}</strong>`))];
  const isOneText = unfinished.length === 1 && isText(first);
  const loss = t(isOneText ? "Note Lost" : "Work Lost");
  // The session may end while the question is shown. The user has to sign in first then, and loses nothing.
  const close = () => KIV.execute("KIV:dialog:destroy");
  KIV.vent.on("session:reset", close);
  const answer = await askQuestion(KIV, [...unfinished, loss].join("<br>"), [
    { action: "lose", label: t("Log Out") },
    { action: "open", label: texts[first.kind][1] },
  ]);
  KIV.vent.off("session:reset", close);
  if (answer === "open") openWork(KIV, first);
  return answer === "lose";
}

function openWork(KIV: Kiv, work: UnfinishedWork): void {
  const { kind, route } = work;
  const isNote = kind === "note";
  // What staff have typed for an earlier caller is found only in that phone call.
  const onOpening = "call" in work && work.call ? KIV.beginVisit?.({ call: work.call }) : undefined;
  // The note stands in a dialog of its page, which opens it when it is drawn.
  if (isNote) KIV.localStorage.memory.set("noteToOpen", route);
  KIV.changePage(route.split("/")[0] ?? "", route, { force: isNote, onOpening });
}
