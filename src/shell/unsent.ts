import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { forgetDraft, forgetSentDraft, keepDraft, readDraft, UNWRITTEN } from "../core/memory/drafts.ts";

/**
 * What a signed-in person has written and not sent, by the name of the `form`. It waits through a look at another page
 * and a new sign-in, and is gone as soon as somebody else opens the form.
 */
export function unsentWords<Words extends Record<string, string>>(KIV: Kiv, form: string) {
  const name = `${UNWRITTEN}${form}`;
  return {
    /** `owner` is who was signed in while it was written; nothing is kept of visitors. */
    keep(owner: Id | undefined, words: Words | undefined): void {
      if (owner && words) keepDraft(KIV, name, words, String(owner));
      else forgetDraft(KIV, name);
    },
    /** The platform has them now. Other ones that were written since stay. */
    taken(words: Words | undefined): void {
      forgetSentDraft(KIV, name, words);
    },
    read(): Words | undefined {
      const words = KIV.getLoggedUserId() ? (readDraft(KIV, name) as Partial<Words>) : {};
      if (Object.keys(words).length > 0) return words as Words;
      forgetDraft(KIV, name);
      return undefined;
    },
  };
}

export type UnsentWords<Words extends Record<string, string>> = ReturnType<typeof unsentWords<Words>>;
