import { type ReactNode, useEffect, useRef, useState } from "react";
import { isTimestampBeforeNow } from "../core/formats/date-helpers.ts";
import type { Id } from "../core/platform-data.ts";
import { UiConfirmDialog, useKiv } from "../kit/index.ts";
import { t } from "../translations/translator.ts";
import { lockExpiredRecord } from "./access.ts";
import { DocumentLinks, type DocumentToken } from "./document-links.ts";

interface DocumentTokenOptions {
  /** A token that another page has already fetched. It is only valid for its own document. */
  initialToken?: DocumentToken | null;
  onToken?(token: DocumentToken): void;
}

interface DocumentTokenResult {
  /**
   * Undefined until a token has arrived, and after a request has failed. The token may have expired, so use
   * `runWithToken` for actions.
   */
  token?: string;
  isLoading: boolean;
  /** The last request for a token has failed. */
  isRefused: boolean;
  /**
   * Runs the action with the token. If the token is missing or has expired, opens a dialog that fetches a new one
   * instead. If the record must be unlocked again, asks for the code or password instead.
   */
  runWithToken(action: (token: string) => void): void;
  renew(): Promise<void>;
  dialog: ReactNode;
}

/** Fetches the token of the shown document in advance, because browsers only open a new tab directly after a click. */
export function useDocumentToken(
  downloadid: Id,
  { initialToken, onToken }: DocumentTokenOptions = {},
): DocumentTokenResult {
  const KIV = useKiv();
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [isRefused, setIsRefused] = useState(false);
  const latestRequest = useRef(0);

  const isUsable = (token: DocumentToken | null | undefined): token is DocumentToken =>
    !!token && String(token.downloadid) === String(downloadid) && !isTimestampBeforeNow(token.expiration);
  const [currentToken, setCurrentToken] = useState(isUsable(initialToken) ? initialToken : undefined);

  const fetchToken = async (force: boolean) => {
    latestRequest.current += 1;
    const requestNumber = latestRequest.current;
    setIsDialogOpen(false);
    setIsRefused(false);
    setIsLoading(true);
    const token = await DocumentLinks.getDocumentToken(KIV, downloadid, force).catch(() => undefined);
    if (requestNumber !== latestRequest.current) return;
    setIsLoading(false);
    setCurrentToken(token);
    if (token) return onToken?.(token);
    // Clears the request's alert, because the dialog shows the error and offers a retry.
    KIV.execute("KIV:clearAlert");
    setIsRefused(true);
    setIsDialogOpen(true);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each document
  useEffect(() => {
    if (!isUsable(currentToken)) void fetchToken(false);
    return () => {
      // Ignores responses that arrive later, because they belong to another document.
      latestRequest.current += 1;
    };
  }, [downloadid]);

  return {
    token: currentToken && String(currentToken.downloadid) === String(downloadid) ? currentToken.token : undefined,
    isLoading,
    isRefused,
    runWithToken(action) {
      if (lockExpiredRecord(KIV)) return;
      if (isUsable(currentToken)) action(currentToken.token);
      else setIsDialogOpen(true);
    },
    renew: () => fetchToken(true),
    dialog: (
      <UiConfirmDialog
        open={isDialogOpen}
        label={t(isRefused ? "Dossier Token Refused" : "Kiv Token Expired Message")}
        confirmLabel={t(isRefused ? "Retry" : "Kiv Token Expired Retry")}
        onConfirm={() => {
          KIV.execute("KIV:clearAlert");
          void fetchToken(true);
        }}
        // After a failed request the dialog can be closed, so that the user can leave the page.
        onCancel={isRefused ? () => setIsDialogOpen(false) : undefined}
      />
    ),
  };
}
