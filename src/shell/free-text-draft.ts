import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import {
  deleteDraft,
  deleteSentDraft,
  type FreeTextInfo,
  loadDraft,
  MEMORY_ONLY_DRAFT_PREFIX,
  saveDraft,
} from "../core/storage/drafts.ts";

/**
 * Creates the functions for the draft of a text that a signed-in user has typed and not sent. The draft survives a new
 * sign-in of the same user. With `freeTextInfo`, it also survives while another user is signed in.
 */
export function createFreeTextDraft<Text extends Record<string, string>>(
  KIV: Kiv,
  form: string,
  freeTextInfo?: FreeTextInfo,
) {
  const name = `${MEMORY_ONLY_DRAFT_PREFIX}${form}`;
  return {
    /**
     * Saves the text for `owner`, who was signed in while typing. Deletes the draft if there is no text or no owner,
     * because visitors' texts are not saved.
     */
    save(owner: Id | undefined, text: Text | undefined): void {
      if (owner && text) saveDraft(KIV, name, text, String(owner), freeTextInfo);
      else deleteDraft(KIV, name);
    },
    /** Deletes the draft after its text has been sent, unless the draft contains a newer text. */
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
