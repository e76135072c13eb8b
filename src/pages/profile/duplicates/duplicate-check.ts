import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../../core/requests/requests.ts";
import { sanitizeToFormatting } from "../../../kit/sanitize-html.ts";
import { t } from "../../../translations/translator.ts";

const { STRONG_MATCHING, WEAK_MATCHING } = constants;

/**
 * Checks whether the clinic knows the person already. Resolves with undefined after an exception that the request layer
 * has handled, such as an expired session.
 */
export const checkDuplicates = (
  KIV: Kiv,
  data: Record<string, unknown>,
  options: RequestOptions = { loading: { enabled: true } },
): Promise<ResponseEnvelope<string | Record<string, string>> | undefined> =>
  KIV.ajaxRest<string | Record<string, string>>({
    fetch_fn: "check_duplicates",
    ajax: { options: { method: "POST" }, data },
    ...ALWAYS_SETTLE_OPTIONS,
    ...options,
  }).catch(() => undefined);

/**
 * The kind of match and its details. For staff, each detail is a similar patient. For visitors, the details are an id
 * or a contact, and a message.
 */
export interface DuplicateCheckResult {
  code: string;
  details: string[];
}

/** Parses "code###detail|detail". Returns undefined if there is no match. */
export function parseDuplicateCheckResult(text: unknown): DuplicateCheckResult | undefined {
  if (typeof text !== "string" || !text) return undefined;
  const [code = "", ...details] = text.split("###");
  return { code, details: details.join("###").split("|") };
}

/** Whether the clinic has a record of the person, but no account. */
export const hasNoAccount = ({ code, details }: DuplicateCheckResult): boolean =>
  code === STRONG_MATCHING && !details[1];

/** Returns the error text for a kind of match that the calling page does not handle. */
export const getDuplicateErrorText = ({ details }: DuplicateCheckResult, msg: string | undefined): string =>
  (details[1] && sanitizeToFormatting(details[1]).__html) || msg || t("Something Went Wrong");

export interface SimilarPatient {
  id: string;
  /** HTML with formatting only. Anything else is removed, because the text contains names that patients have typed. */
  description: string;
  /** Whether the new patient can become a family member of this patient. */
  canBeParent: boolean;
}

/** Returns the matching patients from whom staff can choose. Returns undefined for other kinds of matches. */
export function getSimilarPatients({ code, details }: DuplicateCheckResult): SimilarPatient[] | undefined {
  if (code !== STRONG_MATCHING && code !== WEAK_MATCHING) return undefined;
  return details.filter(Boolean).map((item) => {
    const [id = "", ...description] = item.split("@@@");
    const markup = description.join("@@@");
    return { id, description: sanitizeToFormatting(markup).__html, canBeParent: /addParentEnabled/i.test(markup) };
  });
}
