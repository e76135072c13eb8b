import { constants } from "../../../core/constants.ts";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { certain } from "../../../core/requests/requests.ts";
import { formattingMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";

const { STRONG_MATCHING, WEAK_MATCHING } = constants;

/** Asks whether the person is known already. Nothing when the person at the screen has been told what went wrong. */
export const checkDuplicates = (
  KIV: Kiv,
  data: Record<string, unknown>,
  options: RequestOptions = { loading: { enabled: true } },
): Promise<ResponseEnvelope<string | Record<string, string>> | undefined> =>
  KIV.ajaxRest<string | Record<string, string>>({
    fetch_fn: "check_duplicates",
    ajax: { options: { method: "POST" }, data },
    ...certain,
    ...options,
  }).catch(() => undefined);

/** How somebody like the person is known, and what the platform says of it. */
export interface Match {
  code: string;
  details: string[];
}

/** Nothing when nobody is like the person. */
export function readMatch(text: unknown): Match | undefined {
  if (typeof text !== "string" || !text) return undefined;
  const [code = "", ...details] = text.split("###");
  return { code, details: details.join("###").split("|") };
}

/** The clinic has a record of the person, who has never had an account. */
export const isWithoutAccount = ({ code, details }: Match): boolean => code === STRONG_MATCHING && !details[1];

/** The text for a match that the page has no way on for. */
export const matchMessage = ({ details }: Match, msg: string | undefined): string =>
  (details[1] && formattingMarkup(details[1]).__html) || msg || t("Something Went Wrong");

export interface ListedMatch {
  id: string;
  /** Clean markup: visitors have typed the names in it. */
  description: string;
  /** The new patient can become this one's relative. */
  parent: boolean;
}

/** The patients that the front desk chooses from; nothing when the match is none of these kinds. */
export function listedMatches({ code, details }: Match): ListedMatch[] | undefined {
  if (code !== STRONG_MATCHING && code !== WEAK_MATCHING) return undefined;
  return details.filter(Boolean).map((entry) => {
    const [id = "", ...description] = entry.split("@@@");
    const markup = description.join("@@@");
    return { id, description: formattingMarkup(markup).__html, parent: /addParentEnabled/i.test(markup) };
  });
}
