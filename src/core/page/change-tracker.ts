import { t } from "../../translations/translator.ts";
import { sleep, waitAfterLostResponse } from "../../utilities/promises.ts";
import { escapeHtml } from "../../utilities/text.ts";
import { notifyIfOffline } from "../device/offline-dialog.ts";
import type { Kiv } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../requests/requests.ts";
import { isSessionLost } from "../requests/response-check.ts";
import { checkResponseOrUndefined } from "../requests/unchecked-response.ts";
import type { AlertOptions } from "./commands.ts";
import { getPendingChanges, isPending, savePendingChange } from "./pending-change-storage.ts";
import { type ChangeState, isOwnChange, type PendingChange } from "./pending-changes.ts";
import { createRequestContext, invalidateData, type RequestContext, type SharedDataKind } from "./request-context.ts";

/**
 * Tracks changes that are sent to the platform. When no response comes, the tracker checks whether the platform has
 * made the change and notifies the user, also after a reload. The checks usually go on until the outcome is known.
 */

/**
 * What a check has found on the platform: whether the change was made, and the current record. Without `isMade` the
 * outcome can never be known.
 */
export interface ChangeCheckResult<Found> {
  isMade?: boolean;
  currentRecord?: Found;
}

export interface ChangeResult<Found = unknown> {
  state: ChangeState;
  response?: ResponseEnvelope;
  currentRecord?: Found;
  /** The message about the result, as the user sees it. */
  msg?: string;
}

/** `name` replaces the subject's name in the alert when the change has renamed the record. */
type NamedAlert = AlertOptions & { name?: string };

/**
 * Describes one kind of change to the tracker. Its functions may only use the stored data, because they also run after
 * a reload.
 */
export interface ChangeKind<Data extends object, Found = unknown> {
  name: string;
  /** The shared data that pages must fetch again after this change. */
  invalidates?: SharedDataKind;
  /** Checks whether the platform has made the change. Returns undefined if the platform cannot be asked now. */
  check(KIV: Kiv, data: Data): Promise<ChangeCheckResult<Found> | undefined>;
  /** Returns alert options that replace those of the default alert, for example its message. */
  getAlert?(KIV: Kiv, data: Data, result: ChangeResult<Found>, isStillOnPage: boolean): NamedAlert;
  /** Runs after the platform has made the change, to update the rest of the app. */
  onMade?(KIV: Kiv, data: Data): void;
  /** The change creates a new record, so sending it twice could create two. */
  createsRecord?: boolean;
  /** Whether the previous change to the same subject was identical. By default all data are compared. */
  isSameChange?(previous: Data, current: Data): boolean;
  /** Whether a check could mistake one new record for the other, for example two documents of the same appointment. */
  isEasilyConfused?(previous: Data, current: Data): boolean;
}

interface ChangeOptions<Data extends object, Found>
  extends Pick<PendingChange<Data>, "subject" | "subjectName" | "patientName" | "data"> {
  /**
   * Sends the request. `createdRecord` is the record that an earlier attempt has created, although its response was
   * lost.
   */
  send(requestContext: RequestContext, createdRecord?: Found): Promise<ResponseEnvelope | undefined>;
  /** Whether the page still shows this record, for pages that show several records in turn. */
  isShown?(): boolean;
  /** Replaces the alert for a user who is still on the page: redirects or shows the result there. */
  show?(result: ChangeResult<Found>, alert: AlertOptions, requestContext: RequestContext): void;
  /**
   * Runs when the outcome is known, which may be much later and on another page. It may save and show the platform's
   * data, but must not overwrite what the user has entered or chosen since.
   */
  onOutcomeKnown?(result: ChangeResult<Found>): void;
  /**
   * Continues with the result, also after the user has left the page. If this returns true, the tracker shows no alert
   * and refreshes no data.
   */
  continueWithResult?(result: ChangeResult<Found>): boolean;
}

export type ChangeCallbacks<Found> = Pick<
  ChangeOptions<object, Found>,
  "isShown" | "show" | "onOutcomeKnown" | "continueWithResult"
>;

/**
 * Shows an alert only if the change has failed. Pages pass this function as `show` if the user can see a successful
 * change on the page itself.
 */
export function notifyIfFailed(
  { state }: Pick<ChangeResult, "state">,
  alert: AlertOptions,
  requestContext: RequestContext,
): void {
  if (state !== "made") requestContext.notify(alert);
}

interface TrackedChange<Data extends object = object, Found = unknown> extends ChangeCallbacks<Found> {
  KIV: Kiv;
  kind: ChangeKind<Data, Found>;
  entry: PendingChange<Data>;
  requestContext: RequestContext;
  /** The owner of the browser storage at the time of the change. */
  ownerKey: string;
  /** The user has been told that the outcome is unknown, and no longer waits for it. */
  isNoLongerAwaited?: boolean;
  /** Subjects of other changes that were not sent because this one was pending. */
  blockedSubjects: Set<string>;
  /** The same change was sent before and got no response. */
  isResubmission?: boolean;
  /** Resolves after a response has arrived or a check has finished. */
  responseOrCheck?: Promise<unknown>;
}

/**
 * The latest change by subject. The check of an earlier change must not report "not made" because a later one has
 * changed the record again.
 */
// biome-ignore lint/suspicious/noExplicitAny: contains changes of all kinds
const latestChanges = new Map<string, TrackedChange<any, any>>();
const isLatestChange = ({ entry }: { entry: PendingChange }) => latestChanges.get(entry.subject)?.entry === entry;

/** Longest wait for one check, because a dead connection may report no error. */
const CHECK_TIMEOUT_MS = 20_000;
/**
 * Longest time for which a change with an unknown outcome blocks others. Some outcomes can never be known, such as a
 * document sent to an appointment that has gone.
 */
const MAX_BLOCKING_AGE_MS = 10 * 60_000;
/** Delays between the checks; the last one repeats. */
const CHECK_DELAYS_MS = [3000, 5000, 10_000, 20_000, 40_000, 60_000];

const defaultAlerts: Record<ChangeState, () => AlertOptions> = {
  sent: () => ({}),
  made: () => ({ type: "success", msg: t("Kiv Change Arrived") }),
  refused: () => ({ type: "danger", msg: t("Something Went Wrong") }),
  notMade: () => ({ type: "warning", msg: t("Kiv Change Not Made") }),
  unknown: () => ({ type: "warning", msg: t("Kiv Change Unknown") }),
};

function createTrackedChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  entry: PendingChange<Data>,
  page: ChangeCallbacks<Found>,
): TrackedChange<Data, Found> {
  const { subject, subjectName } = entry;
  const isShown = () => !change.isNoLongerAwaited && (page.isShown?.() ?? true);
  const requestContext = createRequestContext(KIV, { subjectName, subject, isShown });
  const { ownerKey } = KIV.localStorage;
  const change: TrackedChange<Data, Found> = {
    ...page,
    KIV,
    kind,
    entry,
    ownerKey,
    requestContext,
    blockedSubjects: new Set(),
  };
  return change;
}

function registerAndSaveChange<Data extends object, Found>(
  change: TrackedChange<Data, Found>,
): TrackedChange<Data, Found> {
  latestChanges.set(change.entry.subject, change);
  savePendingChange(change.KIV, change.entry);
  return change;
}

/**
 * Whether the tracker must still check the change. Also true after the clinic has ended the session, because the same
 * user may sign in again. False for the next visitor of a kiosk, who is always another person.
 */
const shouldKeepChecking = ({
  KIV,
  entry,
  ownerKey,
}: Pick<TrackedChange<object, never>, "KIV" | "entry" | "ownerKey">) =>
  isLatestChange({ entry }) &&
  isPending(entry) &&
  (entry.ownerid
    ? KIV.localStorage.findUserSection(entry.ownerid) !== undefined
    : KIV.localStorage.ownerKey === ownerKey);

async function checkChange<Data extends object, Found>({
  KIV,
  kind,
  entry,
}: TrackedChange<Data, Found>): Promise<ChangeCheckResult<Found> | undefined> {
  // Returns undefined, because the session of another user cannot see this change.
  if (!isOwnChange(KIV, entry)) return undefined;
  const check = kind.check(KIV, entry.data).catch(() => undefined);
  return (await Promise.race([check, sleep(CHECK_TIMEOUT_MS)])) ?? undefined;
}

function getOutcomeAlert<Data extends object, Found>(
  { KIV, kind, entry, blockedSubjects }: TrackedChange<Data, Found>,
  result: ChangeResult<Found>,
  isStillOnPage = false,
): NamedAlert {
  const { state, response } = result;
  const { msg, ...alertOptions }: NamedAlert = {
    ...defaultAlerts[state](),
    ...(response?.msg && { msg: response.msg }),
    ...kind.getAlert?.(KIV, entry.data, result, isStillOnPage),
  };
  return {
    ...alertOptions,
    msg: blockedSubjects.size > 0 && state !== "unknown" ? `${msg} ${t("Kiv Change Held Back")}` : msg,
  };
}

/**
 * Shows the outcome through the page's own `show` if the user is still on that page. Otherwise, or if the page has no
 * `show`, shows an alert.
 */
function notifyOutcome<Data extends object, Found>(
  { KIV, entry, requestContext, show }: TrackedChange<Data, Found>,
  result: ChangeResult<Found>,
  { name, ...alert }: NamedAlert,
): void {
  const isStillOnPage = requestContext.isStillOnPage();
  if (isStillOnPage && entry.patientName) alert.msg = `${escapeHtml(entry.patientName)}: ${alert.msg}`;
  result.msg = alert.msg;
  if (isStillOnPage && show) {
    // Removes the earlier alert which said that the outcome was unknown.
    KIV.trigger("change:begins", entry.subject);
    show(result, alert, requestContext);
  } else requestContext.notify(alert, name);
}

/**
 * Saves a new state, and informs the user and the pages. The platform's response always counts; the result of a check
 * counts only while the change is pending.
 */
function saveAndNotifyOutcome<Data extends object, Found>(
  change: TrackedChange<Data, Found>,
  newState: ChangeState,
  { response, currentRecord }: Pick<ChangeResult<Found>, "response" | "currentRecord">,
  isAlreadyNotified = false,
): ChangeResult<Found> {
  const { KIV, kind, entry, requestContext, onOutcomeKnown } = change;
  const wasUnknown = entry.state === "unknown";
  const state = response || isPending(entry) ? newState : entry.state;
  entry.state = state;
  // Keeps the change in storage if the platform may still create the record later, so that the user does not create it
  // twice. A refusal by the platform is final, unless the change was sent twice and the first request may still arrive.
  const mayStillArrive = state === "refused" ? !response || change.isResubmission : state === "notMade" || wasUnknown;
  if (isLatestChange(change)) savePendingChange(KIV, entry, kind.createsRecord && mayStillArrive);
  const result: ChangeResult<Found> = { state, response, currentRecord };
  // Informs the page only if no other user has signed in, because the next user must not get this user's data.
  const isOutcomeKnown = state !== "unknown" && requestContext.isSameUser();
  if (isOutcomeKnown && state === "made") kind.onMade?.(KIV, entry.data);
  if (isOutcomeKnown) onOutcomeKnown?.(result);
  if (change.continueWithResult?.(result)) return result;
  // Also refreshes after an unknown outcome, because the change may still arrive.
  if (state !== "refused" && kind.invalidates) invalidateData(KIV, kind.invalidates);
  // Shows no alert for an outdated change, because a later change to the same subject shows its own.
  if (isAlreadyNotified || (!response && !isLatestChange(change))) return result;
  // Keeps the alert until the user closes it if the outcome was unknown before, because the user no longer waits for
  // it.
  notifyOutcome(change, result, {
    ...getOutcomeAlert(change, result, requestContext.isStillOnPage()),
    ...(wasUnknown && { ignoreTimeout: true }),
  });
  change.isNoLongerAwaited = state === "unknown";
  return result;
}

/** Waits for the delay, or until the connection or the session may be back. Resolves to true in the second case. */
function waitForNextCheck(KIV: Kiv, delay: number): Promise<boolean> {
  return new Promise((resolve) => {
    const listeners = new AbortController();
    const { signal } = listeners;
    const finish = (hasConnectionSign: boolean) => {
      listeners.abort();
      clearTimeout(timer);
      KIV.off("platform:back", finishEarly);
      KIV.vent.off("session:set", finishEarly);
      resolve(hasConnectionSign);
    };
    const finishEarly = () => finish(true);
    const timer = setTimeout(finish, delay, false);
    KIV.on("platform:back", finishEarly);
    KIV.vent.on("session:set", finishEarly);
    window.addEventListener("online", finishEarly, { signal });
    document.addEventListener("visibilitychange", () => document.visibilityState === "visible" && finishEarly(), {
      signal,
    });
  });
}

/**
 * Saves the result of a check. An outcome that can never be known is reported once. If a page reload has cancelled the
 * check, the change stays saved and is reported after the reload.
 */
function saveAndNotifyCheckResult<Data extends object, Found>(
  change: TrackedChange<Data, Found>,
  check: ChangeCheckResult<Found> | undefined,
): ChangeResult<Found> {
  if (check?.isMade !== undefined) return saveAndNotifyOutcome(change, check.isMade ? "made" : "notMade", check);
  const result = saveAndNotifyOutcome(change, "unknown", { currentRecord: check?.currentRecord });
  if (check)
    void waitAfterLostResponse().then(() => isLatestChange(change) && untrackChange(change.KIV, change.entry.subject));
  return result;
}

async function checkUntilKnown<Data extends object, Found>(change: TrackedChange<Data, Found>): Promise<void> {
  let attempts = 0;
  while (shouldKeepChecking(change)) {
    const hasConnectionSign = await waitForNextCheck(
      change.KIV,
      CHECK_DELAYS_MS[Math.min(attempts, CHECK_DELAYS_MS.length - 1)] ?? 0,
    );
    attempts = hasConnectionSign ? 0 : attempts + 1;
    const check = shouldKeepChecking(change) ? await checkChange(change) : undefined;
    if (!check || !shouldKeepChecking(change) || !isOwnChange(change.KIV, change.entry)) continue;
    saveAndNotifyCheckResult(change, check);
    return;
  }
}

/**
 * Checks a change whose response is missing. A negative result is checked a second time, because the request may still
 * arrive.
 */
async function checkMissingResponse<Data extends object, Found>(
  change: TrackedChange<Data, Found>,
): Promise<ChangeResult<Found>> {
  let check = await checkChange(change);
  if (check?.isMade === false) {
    await waitAfterLostResponse();
    check = await checkChange(change);
  }
  const result = saveAndNotifyCheckResult(change, check);
  if (!check) void checkUntilKnown(change);
  return result;
}

let changeKindLoaders: ChangeKindLoaders = {};

/**
 * Returns the tracked change of this window, or starts to track one that was saved before a reload. Returns undefined
 * if the code for this kind of change is missing.
 */
async function getOrRestoreTrackedChange(
  KIV: Kiv,
  entry: PendingChange,
  submittedKind: ChangeKind<never>,
): Promise<TrackedChange | undefined> {
  const running = latestChanges.get(entry.subject) as TrackedChange | undefined;
  if (running && isOwnChange(KIV, running.entry)) return running;
  const kind = entry.kind === submittedKind.name ? submittedKind : await changeKindLoaders[entry.kind]?.();
  const change = kind && createTrackedChange(KIV, kind as ChangeKind<object>, entry, { isShown: () => false });
  // Resumes the checks, because the start of the app may not have resumed them yet, or has failed to load the code.
  if (change && isPending(entry)) void checkUntilKnown(registerAndSaveChange(change));
  return change;
}

interface EarlierChangesResult<Found> {
  /** The result of checking an identical change whose response was lost. */
  previousCheck?: ChangeCheckResult<Found> | undefined;
  /** Why the new change cannot be sent now. */
  refusal?: Pick<ChangeResult, "state" | "msg">;
}

/**
 * Checks earlier changes before a new one is sent. While the outcome of an earlier change is unknown, no other change
 * to the same subject is sent, for ten minutes at most. A change to another subject also waits if a check could confuse
 * the two changes.
 */
async function resolveEarlierChanges<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { subject, data }: Pick<PendingChange<Data>, "subject" | "data">,
  conflictingChanges: PendingChange[],
): Promise<EarlierChangesResult<Found>> {
  const earlier: EarlierChangesResult<Found> = {};
  for (const conflictingChange of conflictingChanges) {
    const change = await getOrRestoreTrackedChange(KIV, conflictingChange, kind);
    if (!change) continue;
    const { entry, blockedSubjects } = change;
    // Removes this subject from the blocked ones, because its change is about to be sent.
    blockedSubjects.delete(subject);
    if (entry.state === "sent") await Promise.race([change.responseOrCheck, sleep(CHECK_TIMEOUT_MS)]);
    const hasSameSubject = entry.subject === subject;
    const hasSameKind = entry.kind === kind.name;
    const isSameChange =
      hasSameSubject &&
      hasSameKind &&
      (kind.isSameChange?.(entry.data as Data, data) ?? JSON.stringify(entry.data) === JSON.stringify(data));
    const check = await checkChange(change);
    // Sends the change again if its check has failed. This is safe, because the change creates no new record.
    if (isSameChange && !check && !kind.createsRecord) continue;
    if (isPending(entry) && !check) {
      if (Date.now() - entry.sentAt > MAX_BLOCKING_AGE_MS) continue;
      if (!isSameChange) blockedSubjects.add(subject);
      return { refusal: isSameChange ? { state: "unknown" } : { state: "notMade", msg: t("Kiv Change Waits") } };
    }
    if (isSameChange) earlier.previousCheck = check as ChangeCheckResult<Found> | undefined;
    else if (!isPending(entry)) continue;
    else if (!hasSameSubject) saveAndNotifyCheckResult(change, check);
    else if (check?.isMade && !hasSameKind) {
      // Does not send the new change, because the earlier one has succeeded unnoticed. A user who has cancelled an
      // appointment and now confirms it must first see that it is cancelled.
      blockedSubjects.add(subject);
      const { state, currentRecord } = saveAndNotifyOutcome(change, "made", check, true);
      return { refusal: { state: "notMade", msg: getOutcomeAlert(change, { state, currentRecord }).msg } };
    } else
      saveAndNotifyOutcome(change, check?.isMade ? "made" : "notMade", { currentRecord: check?.currentRecord }, true);
  }
  return earlier;
}

const getConflictingChanges = <Data extends object>(
  KIV: Kiv,
  { name, isEasilyConfused }: ChangeKind<Data>,
  { subject, data }: Pick<PendingChange<Data>, "subject" | "data">,
): PendingChange[] =>
  getPendingChanges(KIV).filter(
    (entry) =>
      entry.subject === subject ||
      (entry.kind === name && entry.state === "unknown" && isEasilyConfused?.(entry.data as Data, data)),
  );

/**
 * Sends a change and resolves as soon as there is a result to show. If the outcome is unknown, the checks go on in the
 * background.
 */
export async function submitChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { subject, subjectName, patientName, data, send, ...page }: ChangeOptions<Data, Found>,
): Promise<ChangeResult<Found>> {
  if (notifyIfOffline(KIV, undefined, subject)) return { state: "refused" };
  const entry: PendingChange<Data> = {
    kind: kind.name,
    subject,
    subjectName,
    patientName,
    ownerid: KIV.getLoggedUserId(),
    data,
    state: "sent",
    sentAt: Date.now(),
  };
  const change = createTrackedChange(KIV, kind, entry, page);
  const conflictingChanges = getConflictingChanges(KIV, kind as ChangeKind<Data>, entry);
  const { refusal, previousCheck } =
    conflictingChanges.length > 0 ? await resolveEarlierChanges(KIV, kind, entry, conflictingChanges) : {};
  if (refusal) {
    const result: ChangeResult<Found> = { state: refusal.state };
    const alertOptions = getOutcomeAlert(change, result, change.requestContext.isStillOnPage());
    notifyOutcome(change, result, { ...alertOptions, ...(refusal.msg && { msg: refusal.msg }) });
    return result;
  }
  // Sends nothing if another user has signed in meanwhile.
  if (!change.requestContext.isSameUser()) return { state: "notMade" };
  change.isResubmission = previousCheck !== undefined;
  const sending = sendAndNotifyOutcome(registerAndSaveChange(change), send, previousCheck);
  change.responseOrCheck = sending.catch(() => {});
  return sending;
}

async function sendAndNotifyOutcome<Data extends object, Found>(
  change: TrackedChange<Data, Found>,
  send: ChangeOptions<Data, Found>["send"],
  previousCheck: ChangeCheckResult<Found> | undefined,
): Promise<ChangeResult<Found>> {
  const { kind } = change;
  if (previousCheck?.isMade && !kind.createsRecord) return saveAndNotifyOutcome(change, "made", previousCheck);
  const createdRecord = previousCheck?.isMade ? previousCheck.currentRecord : undefined;
  const rawResponse = await send(change.requestContext, createdRecord).catch(() => undefined);
  // Handles an expired session here, because callers that check the response themselves would not send the user to the
  // sign-in.
  const response =
    rawResponse && isSessionLost(rawResponse) ? checkResponseOrUndefined(change.KIV, rawResponse) : rawResponse;
  if (response?.result === "OK") return saveAndNotifyOutcome(change, "made", { response });
  if (response?.exception === NO_RESPONSE_EXCEPTION) return checkMissingResponse(change);
  // Checks after a refusal whether the change was already made, by an earlier attempt or in another window.
  const check = kind.createsRecord ? undefined : await checkChange(change);
  if (check?.isMade) return saveAndNotifyOutcome(change, "made", check);
  // Reports that the change was not made if the session has ended, because the user has only been told about the end of
  // the session. Other failures without a response were already reported.
  if (!response && !isOwnChange(change.KIV, change.entry)) return saveAndNotifyOutcome(change, "notMade", {});
  return saveAndNotifyOutcome(change, "refused", { response, currentRecord: check?.currentRecord }, !response);
}

/**
 * Returns whether the same change was already made, or whether an earlier change prevents it. Call this before a search
 * for duplicates, because the search would find the record that the earlier attempt has created.
 */
export async function checkEarlierSubmission<Data extends object>(
  KIV: Kiv,
  kind: ChangeKind<Data, unknown>,
  { subject, data }: Pick<PendingChange<Data>, "subject" | "data">,
): Promise<boolean> {
  const { refusal, previousCheck } = await resolveEarlierChanges(
    KIV,
    kind,
    { subject, data },
    getConflictingChanges(KIV, kind, { subject, data }),
  );
  return Boolean(refusal || previousCheck?.isMade);
}

/** Starts to check a change that the page has sent itself and whose outcome is unknown. */
export function trackSentChange<Data extends object, Found>(
  KIV: Kiv,
  kind: ChangeKind<Data, Found>,
  { subject, subjectName, patientName, data, ...page }: Omit<ChangeOptions<Data, Found>, "send">,
): void {
  const entry = {
    subject,
    subjectName,
    patientName,
    data,
    kind: kind.name,
    ownerid: KIV.getLoggedUserId(),
    sentAt: Date.now(),
  };
  void checkUntilKnown(registerAndSaveChange(createTrackedChange(KIV, kind, { ...entry, state: "unknown" }, page)));
}

/**
 * Stops the checks of a change and deletes it from storage. Call this when a page has learned the outcome, or when the
 * outcome can never be known.
 */
export function untrackChange(KIV: Kiv, subject: string): void {
  latestChanges.delete(subject);
  const entry = getPendingChanges(KIV).find((change) => change.subject === subject);
  if (entry) savePendingChange(KIV, { ...entry, state: "made" });
}

export type ChangeKindLoaders = Record<string, () => Promise<ChangeKind<never>>>;

/** Checks the changes that are still pending after a reload or a new sign-in. */
export async function resumePendingChanges(KIV: Kiv, kindLoaders: ChangeKindLoaders): Promise<void> {
  changeKindLoaders = kindLoaders;
  for (const entry of getPendingChanges(KIV)) {
    const kind = (await kindLoaders[entry.kind]?.()) as ChangeKind<object> | undefined;
    // Skips changes that a page has already started to check.
    if (kind && isPending(entry) && !latestChanges.has(entry.subject))
      void checkMissingResponse(registerAndSaveChange(createTrackedChange(KIV, kind, entry, { isShown: () => false })));
  }
}
