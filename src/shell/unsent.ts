import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { forgetDraft, forgetSentDraft, keepDraft, readDraft, UNWRITTEN, type Words } from "../core/memory/drafts.ts";

/**
 * What a signed-in person has written and not sent, by the name of the `form`. It waits through a look at another page
 * and a new sign-in, and in their own `words` also while somebody else is here.
 */
export function unsentWords<Text extends Record<string, string>>(KIV: Kiv, form: string, words?: Words) {
  const name = `${UNWRITTEN}${form}`;
  return {
    /** `owner` is who was signed in while it was written; nothing is kept of visitors. */
    keep(owner: Id | undefined, text: Text | undefined): void {
      if (owner && text) keepDraft(KIV, name, text, String(owner), words);
      else forgetDraft(KIV, name);
    },
    /** The platform has them now. Other ones that were written since stay. */
    taken(text: Text | undefined): void {
      forgetSentDraft(KIV, name, text);
    },
    read(): Text | undefined {
      const text = KIV.getLoggedUserId() ? (readDraft(KIV, name) as Partial<Text>) : {};
      if (Object.keys(text).length > 0) return text as Text;
      forgetDraft(KIV, name);
      return undefined;
    },
  };
}

export type UnsentWords<Text extends Record<string, string>> = ReturnType<typeof unsentWords<Text>>;
