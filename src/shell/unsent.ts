import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/**
 * What a person has written and not sent. A session may end meanwhile: it waits for that person to sign in again, in
 * memory only, and is gone as soon as somebody else opens the form.
 */
export function unsentWords<Words>(KIV: Kiv) {
  let kept: { owner: Id; words: Words } | undefined;
  return {
    /** `owner` is who was signed in while it was written; nothing is kept of visitors. */
    keep(owner: Id | undefined, words: Words | undefined): void {
      kept = owner && words ? { owner, words } : undefined;
    },
    take(): Words | undefined {
      const { owner, words } = kept ?? {};
      kept = undefined;
      return owner && String(owner) === String(KIV.getLoggedUserId()) ? words : undefined;
    },
  };
}

export type UnsentWords<Words> = ReturnType<typeof unsentWords<Words>>;
