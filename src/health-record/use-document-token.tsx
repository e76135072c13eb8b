import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Id } from "../core/envelope.ts";
import { isTimestampBeforeNow } from "../core/formats/date-helpers.ts";
import { UiConfirmDialog, useKiv } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import { closeWhenOver } from "./access.ts";
import { DocumentLinks, type DocumentToken } from "./document-links.ts";

interface TokenOptions {
  /** One that another page has fetched; it counts for its own document only. */
  given?: DocumentToken | null;
  onToken?(token: DocumentToken): void;
}

interface DocumentAccess {
  /** None until it has come, or after it has expired. */
  token?: string;
  isLoading: boolean;
  /** The platform gives none. */
  isRefused: boolean;
  /** Runs the action, or offers a new token in place of an expired one. */
  withToken(action: (token: string) => void): void;
  renew(): Promise<void>;
  dialog: ReactNode;
}

/** The token of the document on show, fetched ahead: a new tab opens only at the very tap. */
export function useDocumentToken(downloadid: Id, { given, onToken }: TokenOptions = {}): DocumentAccess {
  const KIV = useKiv();
  const [isAsking, setIsAsking] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [isRefused, setIsRefused] = useState(false);
  const latest = useRef(0);

  const isUsable = (token: DocumentToken | null | undefined): token is DocumentToken =>
    !!token && String(token.downloadid) === String(downloadid) && !isTimestampBeforeNow(token.expiration);
  const [kept, setKept] = useState(isUsable(given) ? given : undefined);

  const fetchToken = async (force: boolean) => {
    latest.current += 1;
    const asked = latest.current;
    setIsAsking(false);
    setIsRefused(false);
    setIsLoading(true);
    const token = await DocumentLinks.getDocumentToken(KIV, downloadid, force).catch(() => undefined);
    if (asked !== latest.current) return;
    setIsLoading(false);
    setKept(token);
    if (token) return onToken?.(token);
    // What stands on the page says it all, and offers another try.
    KIV.execute("KIV:clearAlert");
    setIsRefused(true);
    setIsAsking(true);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each document
  useEffect(() => {
    if (!isUsable(kept)) void fetchToken(false);
    return () => {
      // A late answer belongs to another document.
      latest.current += 1;
    };
  }, [downloadid]);

  return {
    token: kept && String(kept.downloadid) === String(downloadid) ? kept.token : undefined,
    isLoading,
    isRefused,
    withToken(action) {
      if (closeWhenOver(KIV)) return;
      if (isUsable(kept)) action(kept.token);
      else setIsAsking(true);
    },
    renew: () => fetchToken(true),
    dialog: (
      <UiConfirmDialog
        open={isAsking}
        label={t(isRefused ? "Dossier Token Refused" : "Kiv Token Expired Message")}
        confirmLabel={t("Kiv Token Expired Retry")}
        onConfirm={() => {
          KIV.execute("KIV:clearAlert");
          void fetchToken(true);
        }}
        // Where no link can be had, the person must still find the way back.
        onCancel={isRefused ? () => setIsAsking(false) : undefined}
      />
    ),
  };
}
