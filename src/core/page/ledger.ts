import { t } from "../../phrases/translator.ts";
import { lateRequestsArrive, pause } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { isOffline } from "../device/offline-dialog.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { type ChangeEvent, isOpen, keepEntry, nextState, openEntries } from "./change-states.ts";
import type { AlertOptions } from "./commands.ts";
import { type ChangeState, type Entry, isOwn } from "./open-changes.ts";
import { announceChange, awaitOutcome, type Outcome, type SharedData } from "./outcome.ts";

/**
 * The one ledger of changes. It sends a change, finds out what has become of it when no answer comes, and tells the
 * person, also after a reload. As long as nobody can tell, it keeps looking.
 */

/** What the platform has: the change or not, and the record as it is now. Without `isMade` nobody will ever be able to tell. */
export interface Look<Found> {
  isMade?: boolean;
  now?: Found;
}

export interface Result<Found = unknown> {
  state: ChangeState;
  /** The platform's own, where one has come. */
  answer?: ResponseEnvelope;
  now?: Found;
  /** What the person has been told. */
  msg?: string;
}

/** `name` is for a change that has made another one of its matter. */
type Words = AlertOptions & { name?: string };

/** What the ledger has to know of a kind of change. It rests on the entry's data only, which outlive a reload. */
export interface ChangeKind<Data extends object, Found = unknown> {
  name: string;
  /** What shows it, and is fetched anew. */
  touches?: SharedData;
  /** Nothing when nobody can tell now. */
  look(KIV: Kiv, data: Data): Promise<Look<Found> | undefined>;
  /** Where the platform's words, or the usual ones, are not enough. */
  words?(KIV: Kiv, data: Data, result: Result<Found>, isHere: boolean): Words;
  /** What else the app has to know once it is made. */
  onMade?(KIV: Kiv, data: Data): void;
  /** It makes something new: sent twice, there would be two. */
  isNew?: boolean;
}

interface Wanted<Data extends object, Found> extends Pick<Entry<Data>, "matter" | "about" | "whom" | "data"> {
  /** `before` is what an earlier try of something new, whose answer was lost, has made. */
  send(outcome: Outcome, before?: Found): Promise<ResponseEnvelope | undefined>;
  /** For a page that shows one record after another in place. */
  isShown?(): boolean;
  /** To whoever has stayed: leads on, or shows it in the page, in place of the message. */
  show?(result: Result<Found>, alert: AlertOptions, outcome: Outcome): void;
  /** Wherever the person is, once it is known whether the change was made. */
  onKnown?(result: Result<Found>): void;
  /** Whoever has stayed sees on the page what was made. */
  isSeen?: boolean;
  /** Goes on by itself with what is known, wherever the person is. Answers whether it does, so that nothing is told. */
  takeOver?(result: Result<Found>): boolean;
}

export type ChangePage<Found> = Pick<Wanted<object, Found>, "isShown" | "show" | "onKnown" | "isSeen" | "takeOver">;

interface Change<Data extends object, Found> extends ChangePage<Found> {
  KIV: Kiv;
  kind: ChangeKind<Data, Found>;
  entry: Entry<Data>;
  outcome: Outcome;
  /** Whose turn it was. */
  whose: string;
}

/** Whatever still looks for the outcome of an earlier change would call "not made" what a later one has changed. */
const latest = new Map<string, Entry>();
const isLatest = ({ entry }: { entry: Entry }) => latest.get(entry.matter) === entry;

/** Longest wait for one look, in milliseconds: a line may be dead without a word. */
const PATIENCE = 20_000;
/** Between the looks, in milliseconds; the last one stays. */
const WAITS = [3000, 5000, 10_000, 20_000, 40_000, 60_000];

const usual: Record<ChangeState, () => AlertOptions> = {
  sent: () => ({}),
  made: () => ({ type: "success", msg: t("Kiv Change Arrived") }),
  refused: () => ({ type: "danger", msg: t("Something Went Wrong") }),
  notMade: () => ({ type: "warning", msg: t("Kiv Change Not Made") }),
  unknown: () => ({ type: "warning", msg: t("Kiv Change Unknown") }),
};

function begin<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  entry: Entry<Data>,
  page: ChangePage<Found>,
): Change<Data, Found> {
  const { matter, about } = entry;
  latest.set(matter, entry);
  keepEntry(KIV, entry);
  const { whose } = KIV.localStorage;
  return { ...page, KIV, kind, entry, whose, outcome: awaitOutcome(KIV, { about, matter, isShown: page.isShown }) };
}

/** Also while its person is signed out by the clinic, and may come back. At a kiosk each visitor is somebody else. */
const isAwaited = ({ KIV, entry, whose }: Pick<Change<object, never>, "KIV" | "entry" | "whose">) =>
  isLatest({ entry }) &&
  (entry.ownerid ? KIV.localStorage.of(entry.ownerid) !== undefined : KIV.localStorage.whose === whose);

async function look<Data extends object, Found>(
  { KIV, kind, entry }: Change<Data, Found>,
  data = entry.data,
): Promise<Look<Found> | undefined> {
  // Nobody else's session can tell, nor may it be asked for this.
  if (!isOwn(KIV, entry)) return undefined;
  const found = kind.look(KIV, data).catch(() => undefined);
  return (await Promise.race([found, pause(PATIENCE)])) ?? undefined;
}

/** Writes down what is known now, and tells the person and the pages. */
function note<Data extends object, Found>(
  change: Change<Data, Found>,
  event: ChangeEvent,
  { answer, now }: Pick<Result<Found>, "answer" | "now">,
  isTold = false,
): Result<Found> {
  const { KIV, kind, entry, outcome, show, onKnown, isSeen } = change;
  const wasUnknown = entry.state === "unknown";
  const state = nextState(entry.state, event) ?? entry.state;
  entry.state = state;
  // Something new may arrive later still, or stand behind an error: it must not be made twice.
  if (isLatest(change)) keepEntry(KIV, entry, state !== "made" && kind.isNew);
  const result: Result<Found> = { state, answer, now };
  // Whoever has signed in since must not get what belongs to the person before.
  const isKnown = state !== "unknown" && outcome.isOurs();
  if (isKnown && state === "made") kind.onMade?.(KIV, entry.data);
  if (isKnown) onKnown?.(result);
  if (change.takeOver?.(result)) return result;
  // What is unknown may yet arrive.
  if (state !== "refused" && kind.touches) announceChange(KIV, kind.touches);
  // A later change to the same matter speaks for itself.
  if (isTold || (!answer && !isLatest(change))) return result;
  const isHere = outcome.isHere();
  if (isHere && isSeen && state === "made" && !wasUnknown) return result;
  const { name, ...own } = kind.words?.(KIV, entry.data, result, isHere) ?? {};
  const alert: AlertOptions = {
    ...usual[state](),
    ...(answer?.msg && { msg: answer.msg }),
    // Nobody sits and waits for it any more.
    ...(wasUnknown && { ignoreTimeout: true }),
    ...own,
  };
  if (isHere && entry.whom) alert.msg = `${escapeMarkup(entry.whom)}: ${alert.msg}`;
  result.msg = alert.msg;
  if (isHere && show) {
    // What was said as long as nobody knew is over.
    KIV.trigger("change:begins", entry.matter);
    show(result, alert, outcome);
  } else outcome.tell(alert, name);
  return result;
}

/** Waits a while, or until the platform may be within reach again. Answers whether there is such a sign. */
function nextOccasion(KIV: Kiv, wait: number): Promise<boolean> {
  return new Promise((resolve) => {
    const isOver = new AbortController();
    const { signal } = isOver;
    const end = (hasSign: boolean) => {
      isOver.abort();
      clearTimeout(timer);
      KIV.off("platform:back", wake);
      KIV.vent.off("session:set", wake);
      resolve(hasSign);
    };
    const wake = () => end(true);
    const timer = setTimeout(end, wait, false);
    KIV.on("platform:back", wake);
    KIV.vent.on("session:set", wake);
    window.addEventListener("online", wake, { signal });
    document.addEventListener("visibilitychange", () => document.visibilityState === "visible" && wake(), { signal });
  });
}

/**
 * What a look has told, if it could. What nobody will ever be able to tell is said once. A page that is being loaded anew
 * loses its requests a moment before, and this word with them: then it is said again.
 */
function conclude<Data extends object, Found>(
  change: Change<Data, Found>,
  found: Look<Found> | undefined,
): Result<Found> {
  if (found?.isMade !== undefined) return note(change, found.isMade ? "found" : "missing", found);
  const result = note(change, "silence", { now: found?.now });
  if (found) void lateRequestsArrive().then(() => isLatest(change) && forgetChange(change.KIV, change.entry.matter));
  return result;
}

async function follow<Data extends object, Found>(change: Change<Data, Found>): Promise<void> {
  let turn = 0;
  while (isAwaited(change)) {
    const hasSign = await nextOccasion(change.KIV, WAITS[Math.min(turn, WAITS.length - 1)] ?? 0);
    turn = hasSign ? 0 : turn + 1;
    const found = isAwaited(change) ? await look(change) : undefined;
    if (!found || !isAwaited(change) || !isOwn(change.KIV, change.entry)) continue;
    conclude(change, found);
    return;
  }
}

/** What has become of a change without an answer. */
async function findOut<Data extends object, Found>(change: Change<Data, Found>): Promise<Result<Found>> {
  let found = await look(change);
  if (found?.isMade === false) {
    await lateRequestsArrive();
    found = await look(change);
  }
  const result = conclude(change, found);
  if (!found) void follow(change);
  return result;
}

/** Before the same is sent again. Of something new there would be two: as long as nobody can tell, it is not sent. */
async function lookAtEarlier<Data extends object, Found>(
  change: Change<Data, Found>,
  earlier: Entry<Data>,
): Promise<Look<Found> | "unknown" | undefined> {
  const { kind, entry } = change;
  if (!kind.isNew) return look(change);
  const found = await look(change, earlier.data);
  if (found || !isOpen(earlier)) return found;
  entry.data = earlier.data;
  return "unknown";
}

/** Sends a change. Resolves as soon as there is something to tell, and goes on looking where the outcome is unknown. */
export async function makeChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { matter, about, whom, data, send, ...page }: Wanted<Data, Found>,
): Promise<Result<Found>> {
  if (isOffline(KIV)) return { state: "refused" };
  const earlier = openEntries(KIV).find((one) => one.matter === matter);
  const entry: Entry<Data> = {
    kind: kind.name,
    matter,
    about,
    whom,
    ownerid: KIV.getLoggedUserId(),
    data,
    state: "sent",
    at: Date.now(),
  };
  const change = begin(KIV, kind, entry, page);
  const found = earlier?.kind === kind.name ? await lookAtEarlier(change, earlier as Entry<Data>) : undefined;
  if (found === "unknown") return findOut(change);
  if (found?.isMade && !kind.isNew) return note(change, "found", found);
  const before = found?.isMade ? found.now : undefined;
  const answer = await send(change.outcome, before).catch(() => undefined);
  if (answer?.result === "OK") return note(change, "accepted", { answer });
  if (answer?.exception === NO_ANSWER) return findOut(change);
  // An earlier try, or another window, may have made what is refused now.
  const made = kind.isNew ? undefined : await look(change);
  if (made?.isMade) return note(change, "found", made);
  // Of an exception, which leaves no answer, the person has heard.
  return note(change, "refused", { answer, now: made?.now }, !answer);
}

/**
 * What an earlier try of something new, whose answer was lost, has made; for a flow that has a question to ask before it
 * sends. "unknown" as long as nobody can tell.
 */
export async function findEarlier<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  matter: string,
): Promise<Look<Found> | "unknown" | undefined> {
  const earlier = openEntries(KIV).find((one) => one.matter === matter);
  if (earlier?.kind !== kind.name) return undefined;
  const found = await kind.look(KIV, earlier.data as Data).catch(() => undefined);
  if (found) return found.isMade ? found : undefined;
  return isOpen(earlier) ? "unknown" : undefined;
}

/** Looks for a change of which its own page says that nobody can tell yet. */
export function watchChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { matter, about, whom, data, ...page }: Omit<Wanted<Data, Found>, "send">,
): void {
  const entry = { matter, about, whom, data, kind: kind.name, ownerid: KIV.getLoggedUserId(), at: Date.now() };
  void follow(begin(KIV, kind, { ...entry, state: "unknown" }, page));
}

/** The page that has sent it knows more by now. */
export function forgetChange(KIV: Kiv, matter: string): void {
  latest.delete(matter);
  const entry = openEntries(KIV).find((one) => one.matter === matter);
  if (entry) keepEntry(KIV, { ...entry, state: "made" });
}

export type KindTable = Record<string, () => Promise<ChangeKind<never>>>;

/** Finds out about the changes that were under way, or unknown, when the page was loaded anew. */
export async function resumeChanges(KIV: Kiv, kinds: KindTable): Promise<void> {
  for (const entry of openEntries(KIV)) {
    const kind = (await kinds[entry.kind]?.()) as ChangeKind<object> | undefined;
    // A page may have asked already.
    if (kind && isOpen(entry) && !latest.has(entry.matter))
      void findOut(begin(KIV, kind, entry, { isShown: () => false }));
  }
}
