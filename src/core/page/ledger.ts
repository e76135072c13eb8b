import { t } from "../../phrases/translator.ts";
import { lateRequestsArrive, pause } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { isOffline } from "../device/offline-dialog.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { isSessionLost } from "../requests/answer-check.ts";
import { checked } from "../requests/certain-answer.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { isOpen, keepEntry, openEntries } from "./change-states.ts";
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
  /** Whether what was sent before under the same matter was this very thing. All data are the same unless given. */
  isSame?(before: Data, now: Data): boolean;
  /** Whether two of its matters stand in one place, where the next one may be taken for the one before. */
  isBeside?(before: Data, now: Data): boolean;
}

interface Wanted<Data extends object, Found> extends Pick<Entry<Data>, "matter" | "about" | "whom" | "data"> {
  /** `before` is what an earlier try of the same new thing, whose answer was lost, has made. */
  send(outcome: Outcome, before?: Found): Promise<ResponseEnvelope | undefined>;
  /** For a page that shows one record after another in place. */
  isShown?(): boolean;
  /** To whoever still waits: leads on, or shows it in the page, in place of the message. */
  show?(result: Result<Found>, alert: AlertOptions, outcome: Outcome): void;
  /**
   * Wherever the person is, once it is known whether the change was made, which may be much later: notes and draws what
   * the platform has, and touches nothing that was entered or chosen since.
   */
  onKnown?(result: Result<Found>): void;
  /** Goes on by itself with what is known, wherever the person is. Answers whether it does, so that nothing is told. */
  takeOver?(result: Result<Found>): boolean;
}

export type ChangePage<Found> = Pick<Wanted<object, Found>, "isShown" | "show" | "onKnown" | "takeOver">;

/** The `show` of a page on which whoever has stayed sees what was made. */
export function tellFailure({ state }: Pick<Result, "state">, alert: AlertOptions, outcome: Outcome): void {
  if (state !== "made") outcome.tell(alert);
}

interface Change<Data extends object = object, Found = unknown> extends ChangePage<Found> {
  KIV: Kiv;
  kind: ChangeKind<Data, Found>;
  entry: Entry<Data>;
  outcome: Outcome;
  /** Whose turn it was. */
  whose: string;
  /** Nobody waits for it any more: the person knows that nobody can tell yet. */
  isLetGo?: boolean;
  /** The matters of what was to be sent meanwhile, and was not. */
  heldBack: Set<string>;
  /** The same was sent before, without an answer. */
  isAgain?: boolean;
  /** Resolves once an answer has come, or was looked for. */
  isAnswered?: Promise<unknown>;
}

/** Whatever still looks for the outcome of an earlier change would call "not made" what a later one has changed. */
// biome-ignore lint/suspicious/noExplicitAny: of every kind
const latest = new Map<string, Change<any, any>>();
const isLatest = ({ entry }: { entry: Entry }) => latest.get(entry.matter)?.entry === entry;

/** Longest wait for one look, in milliseconds: a line may be dead without a word. */
const PATIENCE = 20_000;
/**
 * Longest that an unknown change holds back others, in milliseconds. Of some nobody can ever tell: the appointment that
 * a document was sent to may be gone.
 */
const HOLDS_BACK = 10 * 60_000;
/** Between the looks, in milliseconds; the last one stays. */
const WAITS = [3000, 5000, 10_000, 20_000, 40_000, 60_000];

const usual: Record<ChangeState, () => AlertOptions> = {
  sent: () => ({}),
  made: () => ({ type: "success", msg: t("Kiv Change Arrived") }),
  refused: () => ({ type: "danger", msg: t("Something Went Wrong") }),
  notMade: () => ({ type: "warning", msg: t("Kiv Change Not Made") }),
  unknown: () => ({ type: "warning", msg: t("Kiv Change Unknown") }),
};

function prepare<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  entry: Entry<Data>,
  page: ChangePage<Found>,
): Change<Data, Found> {
  const { matter, about } = entry;
  const isShown = () => !change.isLetGo && (page.isShown?.() ?? true);
  const outcome = awaitOutcome(KIV, { about, matter, isShown });
  const { whose } = KIV.localStorage;
  const change: Change<Data, Found> = { ...page, KIV, kind, entry, whose, outcome, heldBack: new Set() };
  return change;
}

function begin<Data extends object, Found>(change: Change<Data, Found>): Change<Data, Found> {
  latest.set(change.entry.matter, change);
  keepEntry(change.KIV, change.entry);
  return change;
}

/** Also while its person is signed out by the clinic, and may come back. At a kiosk each visitor is somebody else. */
const isAwaited = ({ KIV, entry, whose }: Pick<Change<object, never>, "KIV" | "entry" | "whose">) =>
  isLatest({ entry }) &&
  isOpen(entry) &&
  (entry.ownerid ? KIV.localStorage.of(entry.ownerid) !== undefined : KIV.localStorage.whose === whose);

async function look<Data extends object, Found>({
  KIV,
  kind,
  entry,
}: Change<Data, Found>): Promise<Look<Found> | undefined> {
  // Nobody else's session can tell, nor may it be asked for this.
  if (!isOwn(KIV, entry)) return undefined;
  const found = kind.look(KIV, entry.data).catch(() => undefined);
  return (await Promise.race([found, pause(PATIENCE)])) ?? undefined;
}

/** What there is to say of it. */
function wordsOf<Data extends object, Found>(
  { KIV, kind, entry, heldBack }: Change<Data, Found>,
  result: Result<Found>,
  isHere = false,
): Words {
  const { state, answer } = result;
  const { msg, ...words }: Words = {
    ...usual[state](),
    ...(answer?.msg && { msg: answer.msg }),
    ...kind.words?.(KIV, entry.data, result, isHere),
  };
  return { ...words, msg: heldBack.size > 0 && state !== "unknown" ? `${msg} ${t("Kiv Change Held Back")}` : msg };
}

/** To whoever still waits, in the page where it has an answer of its own; by its name to a person who has gone on. */
function tell<Data extends object, Found>(
  { KIV, entry, outcome, show }: Change<Data, Found>,
  result: Result<Found>,
  { name, ...alert }: Words,
): void {
  const isHere = outcome.isHere();
  if (isHere && entry.whom) alert.msg = `${escapeMarkup(entry.whom)}: ${alert.msg}`;
  result.msg = alert.msg;
  if (isHere && show) {
    // What was said as long as nobody knew is over.
    KIV.trigger("change:begins", entry.matter);
    show(result, alert, outcome);
  } else outcome.tell(alert, name);
}

/**
 * Writes down what is known now, and tells the person and the pages. The platform's own answer always counts; what was
 * only looked up counts as long as nothing is known.
 */
function note<Data extends object, Found>(
  change: Change<Data, Found>,
  found: ChangeState,
  { answer, now }: Pick<Result<Found>, "answer" | "now">,
  isTold = false,
): Result<Found> {
  const { KIV, kind, entry, outcome, onKnown } = change;
  const wasUnknown = entry.state === "unknown";
  const state = answer || isOpen(entry) ? found : entry.state;
  entry.state = state;
  // Something new may arrive later still, or stand behind an error, or in a form that nobody waits in front of any more:
  // it must not be made twice. What the platform has refused is over.
  const mayComeAgain = state === "refused" ? !answer || change.isAgain : state === "notMade" || wasUnknown;
  if (isLatest(change)) keepEntry(KIV, entry, kind.isNew && mayComeAgain);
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
  // Nobody sits and waits any more for what was unknown.
  tell(change, result, { ...wordsOf(change, result, outcome.isHere()), ...(wasUnknown && { ignoreTimeout: true }) });
  change.isLetGo = state === "unknown";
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
  if (found?.isMade !== undefined) return note(change, found.isMade ? "made" : "notMade", found);
  const result = note(change, "unknown", { now: found?.now });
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

let kindTable: KindTable = {};

/** As it runs in this window, or as it was left when the page was loaded anew. */
async function runningChange(KIV: Kiv, entry: Entry, like: ChangeKind<never>): Promise<Change | undefined> {
  const running = latest.get(entry.matter) as Change | undefined;
  if (running && isOwn(KIV, running.entry)) return running;
  const kind = entry.kind === like.name ? like : await kindTable[entry.kind]?.();
  const change = kind && prepare(KIV, kind as ChangeKind<object>, entry, { isShown: () => false });
  // The start may not have come to it yet, or not have had the code for it.
  if (change && isOpen(entry)) void follow(begin(change));
  return change;
}

interface Earlier<Found> {
  /** What the platform has of the very same, whose answer was lost. */
  found?: Look<Found> | undefined;
  /** Why nothing can be sent now. */
  held?: Pick<Result, "state" | "msg">;
}

/**
 * What has to be known before a change is sent. As long as nobody can tell what has become of an open one, no other of its
 * matter begins, and none that stands beside it: it would not get through either, and the two might be taken for one.
 */
async function settleEarlier<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { matter, data }: Pick<Entry<Data>, "matter" | "data">,
  rivals: Entry[],
): Promise<Earlier<Found>> {
  const earlier: Earlier<Found> = {};
  for (const rival of rivals) {
    const change = await runningChange(KIV, rival, kind);
    if (!change) continue;
    const { entry, heldBack } = change;
    // Now it is sent.
    heldBack.delete(matter);
    if (entry.state === "sent") await Promise.race([change.isAnswered, pause(PATIENCE)]);
    const isOfMatter = entry.matter === matter;
    const isOfKind = entry.kind === kind.name;
    const isSame =
      isOfMatter &&
      isOfKind &&
      (kind.isSame?.(entry.data as Data, data) ?? JSON.stringify(entry.data) === JSON.stringify(data));
    const found = await look(change);
    // What makes nothing new can be sent as often as it takes.
    if (isSame && !found && !kind.isNew) continue;
    if (isOpen(entry) && !found) {
      if (Date.now() - entry.at > HOLDS_BACK) continue;
      if (!isSame) heldBack.add(matter);
      return { held: isSame ? { state: "unknown" } : { state: "notMade", msg: t("Kiv Change Waits") } };
    }
    if (isSame) earlier.found = found as Look<Found> | undefined;
    else if (!isOpen(entry)) continue;
    else if (!isOfMatter) conclude(change, found);
    else if (found?.isMade && !isOfKind) {
      // Whoever has cancelled an appointment and then confirms it has not seen that it was cancelled.
      heldBack.add(matter);
      const { state, now } = note(change, "made", found, true);
      return { held: { state: "notMade", msg: wordsOf(change, { state, now }).msg } };
    } else note(change, found?.isMade ? "made" : "notMade", { now: found?.now }, true);
  }
  return earlier;
}

const rivalsOf = <Data extends object>(
  KIV: Kiv,
  { name, isBeside }: ChangeKind<Data>,
  { matter, data }: Pick<Entry<Data>, "matter" | "data">,
): Entry[] =>
  openEntries(KIV).filter(
    (entry) =>
      entry.matter === matter ||
      (entry.kind === name && entry.state === "unknown" && isBeside?.(entry.data as Data, data)),
  );

/** Sends a change. Resolves as soon as there is something to tell, and goes on looking where the outcome is unknown. */
export async function makeChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { matter, about, whom, data, send, ...page }: Wanted<Data, Found>,
): Promise<Result<Found>> {
  if (isOffline(KIV, undefined, matter)) return { state: "refused" };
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
  const change = prepare(KIV, kind, entry, page);
  const rivals = rivalsOf(KIV, kind as ChangeKind<Data>, entry);
  const { held, found } = rivals.length > 0 ? await settleEarlier(KIV, kind, entry, rivals) : {};
  if (held) {
    const result: Result<Found> = { state: held.state };
    const words = wordsOf(change, result, change.outcome.isHere());
    tell(change, result, { ...words, ...(held.msg && { msg: held.msg }) });
    return result;
  }
  // Nothing is sent in the name of whoever has signed in meanwhile.
  if (!change.outcome.isOurs()) return { state: "notMade" };
  change.isAgain = found !== undefined;
  const sending = sendChange(begin(change), send, found);
  change.isAnswered = sending.catch(() => {});
  return sending;
}

async function sendChange<Data extends object, Found>(
  change: Change<Data, Found>,
  send: Wanted<Data, Found>["send"],
  found: Look<Found> | undefined,
): Promise<Result<Found>> {
  const { kind } = change;
  if (found?.isMade && !kind.isNew) return note(change, "made", found);
  const before = found?.isMade ? found.now : undefined;
  const heard = await send(change.outcome, before).catch(() => undefined);
  // Whoever examines the answer by itself knows no way to the sign-in.
  const answer = heard && isSessionLost(heard) ? checked(change.KIV, heard) : heard;
  if (answer?.result === "OK") return note(change, "made", { answer });
  if (answer?.exception === NO_ANSWER) return findOut(change);
  // An earlier try, or another window, may have made what is refused now.
  const made = kind.isNew ? undefined : await look(change);
  if (made?.isMade) return note(change, "made", made);
  // Of an exception, which leaves no answer, the person has heard; where it has ended their session, of that alone.
  if (!answer && !isOwn(change.KIV, change.entry)) return note(change, "notMade", {});
  return note(change, "refused", { answer, now: made?.now }, !answer);
}

/** For a flow that has a question to ask before it sends: whether an earlier try, whose answer was lost, comes first. */
export async function findEarlier<Data extends object>(
  KIV: Kiv,
  kind: ChangeKind<Data, unknown>,
  { matter, data }: Pick<Entry<Data>, "matter" | "data">,
): Promise<boolean> {
  const { held, found } = await settleEarlier(KIV, kind, { matter, data }, rivalsOf(KIV, kind, { matter, data }));
  return Boolean(held || found?.isMade);
}

/** Looks for a change of which its own page says that nobody can tell yet. */
export function watchChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { matter, about, whom, data, ...page }: Omit<Wanted<Data, Found>, "send">,
): void {
  const entry = { matter, about, whom, data, kind: kind.name, ownerid: KIV.getLoggedUserId(), at: Date.now() };
  void follow(begin(prepare(KIV, kind, { ...entry, state: "unknown" }, page)));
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
  kindTable = kinds;
  for (const entry of openEntries(KIV)) {
    const kind = (await kinds[entry.kind]?.()) as ChangeKind<object> | undefined;
    // A page may have asked already.
    if (kind && isOpen(entry) && !latest.has(entry.matter))
      void findOut(begin(prepare(KIV, kind, entry, { isShown: () => false })));
  }
}
