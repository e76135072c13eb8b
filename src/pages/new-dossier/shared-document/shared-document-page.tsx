import { faLinkSlash } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { isRefusedCode } from "../../../health-record/code.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { validateDocument } from "../../../health-record/requests.ts";
import { UiButton, UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { StateCard } from "../../../shell/components/index.ts";
import { Page } from "../frame.tsx";
import { refusalText } from "../refusal.ts";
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
  const [isLoading, setIsLoading] = useState(!hasPasscode);
  const [refusal, setRefusal] = useState("");
  const [isExpired, setIsExpired] = useState(false);
  const isGone = useRef(false);

  /** Resolves with whether the passcode was refused. */
  const validate = async (passcode = ""): Promise<boolean> => {
    setRefusal("");
    setIsLoading(true);
    const answer = await validateDocument(KIV, documentId, sharingId, passcode);
    if (isGone.current) return false;
    setIsLoading(false);
    if (answer.result === "OK" && answer.return) {
      setDocument(answer.return);
      return false;
    }
    setRefusal(refusalText(answer));
    setIsExpired(answer.exception === "VELQUIN_DOWNLOAD_SHARING_EXPIRED");
    return isRefusedCode(answer);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link without a passcode opens by itself, once
  useEffect(() => {
    isGone.current = false;
    KIV.trigger("showBack", false);
    if (!hasPasscode) void validate();
    return () => {
      isGone.current = true;
    };
  }, []);

  if (document) return <SharedDocumentView document={document} />;
  if (hasPasscode) {
    return <SharedDocumentPasscodeForm {...{ isLoading, refusal, isExpired }} onSubmit={validate} />;
  }
  if (isLoading) return <UiSpinner />;
  return (
    <Page>
      <StateCard icon={faLinkSlash} title={t("Dossier Link Closed")} text={refusal}>
        {!isExpired && <UiButton onClick={() => void validate()}>{t("Kiv Request Retry")}</UiButton>}
      </StateCard>
    </Page>
  );
}
