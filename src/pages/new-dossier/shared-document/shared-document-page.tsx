/*
 * Opens a shared document and shows the view that fits the state of the request. With a passcode,
 * the form calls validate on submission; without one, the effect calls it once after mounting. A
 * successful response stores the document, which replaces the form or the spinner for good. A
 * failed one fills the error text and the expired flag, which the form and the closed-link card
 * both read.
 */
import { faLinkSlash } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/platform-data.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { validateDocument } from "../../../health-record/requests.ts";
import { isWrongCodeError } from "../../../health-record/verification.ts";
import { UiButton, UiSpinner, useKiv } from "../../../kit/index.ts";
import { EmptyStateCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { Page } from "../page-components.tsx";
import { getErrorText } from "../response-errors.ts";
import { SharedDocumentPasscodeForm } from "./passcode-form.tsx";
import { SharedDocumentView } from "./shared-document-view.tsx";

interface SharedDocumentPageProps {
  documentId: Id;
  sharingId: Id;
  hasPasscode: boolean;
}

export function SharedDocumentPage({ documentId, sharingId, hasPasscode }: SharedDocumentPageProps) {
  const KIV = useKiv();
  const [document, setDocument] = useState<DossierDocumentFields>();
  // Starts as true without a passcode, because the request only begins in the effect after the
  // first render. Otherwise the closed-link card would appear for a moment before the spinner.
  const [isLoading, setIsLoading] = useState(!hasPasscode);
  const [errorText, setErrorText] = useState("");
  const [isExpired, setIsExpired] = useState(false);
  const isUnmounted = useRef(false);

  /** Opens the document with this passcode. Resolves with true if the passcode was wrong. */
  const validate = async (passcode = ""): Promise<boolean> => {
    setErrorText("");
    setIsLoading(true);
    const response = await validateDocument(KIV, documentId, sharingId, passcode);
    // The page may be gone when the response arrives. Returning false also keeps the form from
    // clearing and focusing its field.
    if (isUnmounted.current) return false;
    setIsLoading(false);
    // An OK result without a document is treated as an error too.
    if (response.result === "OK" && response.return) {
      setDocument(response.return);
      return false;
    }
    setErrorText(getErrorText(response));
    // Any other error sets this to false, which keeps the form enabled or leaves the retry button
    // in place.
    setIsExpired(response.exception === "VELQUIN_DOWNLOAD_SHARING_EXPIRED");
    return isWrongCodeError(response);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: opens a document without a passcode only once
  useEffect(() => {
    // React's strict mode runs the cleanup and then the effect again in development. Without this
    // reset the flag would stay true and each response would be dropped.
    isUnmounted.current = false;
    KIV.trigger("showBack", false);
    if (!hasPasscode) void validate();
    return () => {
      isUnmounted.current = true;
    };
  }, []);

  if (document) return <SharedDocumentView document={document} />;
  // Comes before the loading check so that the form stays mounted during the request. A spinner in
  // its place would discard the typed passcode and the field that receives focus afterwards.
  if (hasPasscode) {
    return <SharedDocumentPasscodeForm {...{ isLoading, errorText, isExpired }} onSubmit={validate} />;
  }
  if (isLoading) return <UiSpinner />;
  return (
    <Page>
      <EmptyStateCard icon={faLinkSlash} title={t("Dossier Link Closed")} text={errorText}>
        {!isExpired && <UiButton onClick={() => void validate()}>{t("Kiv Request Retry")}</UiButton>}
      </EmptyStateCard>
    </Page>
  );
}
