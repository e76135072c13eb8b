import type { Kiv } from "../core/kiv.ts";
import {
  deleteDraft,
  deleteSentDraft,
  type FreeTextInfo,
  loadDraft,
  MEMORY_ONLY_DRAFT_PREFIX,
  saveDraft,
} from "../core/memory/drafts.ts";
import type { Id } from "../core/platform-data.ts";

/**
 * The draft of a form's text that a signed-in user has not sent. It stays after a new sign-in, and with `freeTextInfo`
 * even while somebody else is signed in.
 */
export function createFreeTextDraft<Text extends Record<string, string>>(
  KIV: Kiv,
  form: string,
  freeTextInfo?: FreeTextInfo,
) {
  const name = `${MEMORY_ONLY_DRAFT_PREFIX}${form}`;
  return {
    /** Saves the text for `owner`, who was signed in while typing. Visitors' texts are not saved. */
    keep(owner: Id | undefined, text: Text | undefined): void {
      if (owner && text) saveDraft(KIV, name, text, String(owner), freeTextInfo);
      else deleteDraft(KIV, name);
    },
    /** Deletes the draft after its text has been sent. A newer text stays. */
    deleteSent(text: Text | undefined): void {
      deleteSentDraft(KIV, name, text);
    },
    load(): Text | undefined {
      const text = KIV.getLoggedUserId() ? (loadDraft(KIV, name) as Partial<Text>) : {};
      if (Object.keys(text).length > 0) return text as Text;
      deleteDraft(KIV, name);
      return undefined;
    },
  };
}

export type FreeTextDraft<Text extends Record<string, string>> = ReturnType<typeof createFreeTextDraft<Text>>;
