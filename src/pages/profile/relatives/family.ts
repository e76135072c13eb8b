import type { Id, ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { forgetSentRelative, sentRelative } from "../../../core/session/sent-relative.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, type UserFields } from "../../../records/user-fields.ts";
import { findUser, lookUpUser } from "../../../records/user-requests.ts";
import { lateRequestsArrive, untilAnswered } from "../../../utilities/pending.ts";

type Family = Record<string, string>;

const familyOf = (KIV: Kiv): Family => KIV.getLoggedUserData()?.parents ?? {};

/** Nothing when the platform cannot be asked, or somebody else has signed in meanwhile. */
async function readFamily(KIV: Kiv, read: typeof findUser): Promise<Family | undefined> {
  const userid = KIV.getLoggedUserId();
  const own = await read(KIV, userid ?? "").catch(() => undefined);
  if (!own || userid !== KIV.getLoggedUserId()) return undefined;
  if (own.parents) KIV.updateLoggedUserData({ parents_info: own.parents_info, parents: own.parents });
  return familyOf(KIV);
}

/** The family as the platform has it: an answer that was lost, or another window, may have changed it. */
export const refreshFamily = async (KIV: Kiv): Promise<Family> => (await readFamily(KIV, findUser)) ?? familyOf(KIV);

const asWritten = (user: UserFields) => fullName(user).trim().replace(/\s+/g, " ").toUpperCase();

/** The relative who was sent last, when the platform has added them; null when not, nothing when nobody can tell. */
async function findAdded(KIV: Kiv): Promise<Id | null | undefined> {
  const sent = sentRelative(KIV);
  const family = sent && (await readFamily(KIV, lookUpUser));
  if (!family) return undefined;
  const name = asWritten(sent.named);
  const isAdded = (id: string) => !sent.known.includes(id) && asWritten({ fname: family[id] }) === name;
  return Object.keys(family).find(isAdded) ?? null;
}

/** The very person when an earlier try to add them, whose answer was lost, has worked. */
export async function findEarlier(KIV: Kiv, relative: UserFields): Promise<{ id: Id } | undefined | "unknown"> {
  const sent = sentRelative(KIV);
  if (!sent || asWritten(sent.named) !== asWritten(relative)) return undefined;
  const id = await untilAnswered(() => findAdded(KIV));
  return id === undefined ? "unknown" : id ? { id } : undefined;
}

/** Only in front of the form there is something to save again. */
export const unknownText = (outcome: Outcome): string =>
  t(outcome.isHere() ? "Kiv Relative Unknown" : "Kiv Relative Unseen");

/** What has become of somebody new, who may be in the family although no answer has come. */
export async function settledAddition(
  KIV: Kiv,
  answer: ResponseEnvelope | undefined,
  outcome: Outcome,
): Promise<ResponseEnvelope | undefined> {
  const isLost = answer?.exception === NO_ANSWER;
  const isDoubtful = isLost || answer?.exception === "VELQUIN_USER_DUPLICATE";
  let added = isDoubtful ? await untilAnswered(() => findAdded(KIV)) : null;
  if (isLost && added === null) {
    await lateRequestsArrive();
    added = await findAdded(KIV);
  }
  if (added) return { result: "OK", return: added, msg: t("Successfull Relative Registration") };
  if (isLost) return { ...answer, msg: added === null ? t("Kiv Change Not Made") : unknownText(outcome) };
  forgetSentRelative(KIV);
  return answer;
}
