/*
 * Shows buttons that open the share form in a dialog, and a list of the people who received the
 * document by email. The stored draft connects the section with the form: it decides whether the
 * dialog is open from the start and with which method, and its absence after a change of the
 * documents closes the dialog. The list is fetched when the section appears, after an email was
 * sent from here, and at each "data:changed" event about documents.
 */
import { faEnvelope } from "@fortawesome/free-regular-svg-icons";
import { faLink } from "@fortawesome/free-solid-svg-icons";
import { useCallback, useEffect, useRef, useState } from "react";
import { formatDateTimeFromPlatform } from "../../../core/formats/platform-date-time.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { type DocumentSharing, filterEmailShares, isShareActive } from "../../../health-record/document-shares.ts";
import { fetchShares } from "../../../health-record/requests.ts";
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { useDossier } from "../store.ts";
import { createShareDraftStorage, ShareForm, type ShareMethod } from "./share-form.tsx";

/**
 * Also sets the order of the buttons.
 */
const shareMethods: ShareMethod[] = ["email", "link"];
const icons = { email: faEnvelope, link: faLink };
const titleKeys = declareTranslationKeys({
  email: "Dossier Share Document: by email",
  link: "Dossier Document Get Link",
});

/** Fetches who received the document by email. Ignores the response of a previous request. */
function useShares(downloadid: DossierDocumentFields["downloadid"]) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [shares, setShares] = useState<DocumentSharing[]>([]);
  // A ref, because the number has to be current after the wait and a change of it should not cause
  // a render.
  const latestRequest = useRef(0);
  // Keeps its identity until the document or person changes, which is when the effect below
  // fetches again. A new function per render would make that effect fetch without end, since each
  // response causes another render.
  const getDocumentShares = useCallback(async () => {
    latestRequest.current += 1;
    const requestNumber = latestRequest.current;
    const newShares = await fetchShares(KIV, downloadid, userid);
    // If requests 1 and 2 are both open and 2 is answered first, its list is shown. The answer to
    // 1 is then dropped, because 1 is no longer the latest number.
    if (requestNumber === latestRequest.current) setShares(filterEmailShares(newShares));
  }, [KIV, downloadid, userid]);
  useEffect(() => {
    void getDocumentShares();
  }, [getDocumentShares]);
  return { shares, getDocumentShares };
}

interface ShareSectionProps {
  document: DossierDocumentFields;
  /** If false, the section only lists who has received the document. */
  canShare: boolean;
}

/** Lets the patient share a document, and lists its recipients. */
export function ShareSection({ document, canShare }: ShareSectionProps) {
  const KIV = useKiv();
  const shareDraft = createShareDraftStorage(KIV, document.downloadid);
  // Opens the form again if it has a draft. Otherwise a user who had to sign in again would not notice that it was not
  // sent.
  const [draftMethod] = useState(() => shareDraft.load()?.way);
  // A draft alone is not enough: without `canShare` the dialog is not rendered.
  const [isOpen, setIsOpen] = useState(canShare && draftMethod !== undefined);
  // Starts with email if there is no draft or its `way` is anything other than "link".
  const [selectedMethod, setSelectedMethod] = useState<ShareMethod>(draftMethod === "link" ? "link" : "email");
  const { shares, getDocumentShares } = useShares(document.downloadid);

  const open = (method: ShareMethod) => {
    setSelectedMethod(method);
    setIsOpen(true);
  };
  // Also replaces the draft with undefined. If only the dialog were closed, the draft would open
  // the form again the next time the section is mounted.
  const close = () => {
    shareDraft.save(undefined, undefined);
    setIsOpen(false);
  };
  useAppEvent("data:changed", (data) => {
    // Other kinds of data do not affect the shares, so they neither fetch the list nor touch the
    // dialog.
    if (data !== "documents") return;
    void getDocumentShares();
    // Closes the form if its draft has been deleted, because its values were then sent while the user was on another
    // page. Otherwise the user might send them twice.
    if (!shareDraft.load()) setIsOpen(false);
  });
  // Runs only for the email method and only if the form was still shown when the response came.
  // Fetching again brings the new recipient into the list.
  const onSent = (msg: string | undefined) => {
    close();
    KIV.execute("KIV:alert", { type: "success", msg });
    void getDocumentShares();
  };

  // Without permission to share, the section stays hidden until the first response contains a
  // recipient, so no empty heading appears while it loads.
  if (!canShare && shares.length === 0) return null;
  return (
    <section className="qv-health__section">
      <h2>{t("Dossier Downloadable Document Share Title")}</h2>
      {canShare && (
        <>
          <p className="qv-health__text">{t("Dossier Downloadable Document Share Description")}</p>
          <div className="qv-health__actions">
            {shareMethods.map((method) => (
              <UiButton key={method} type="light" icon={icons[method]} onClick={() => open(method)}>
                {t(titleKeys[method])}
              </UiButton>
            ))}
          </div>
          <UiDialog
            open={isOpen}
            title={t(titleKeys[selectedMethod])}
            fullScreen={KIV.config.isMobile()}
            maxHeight="44rem"
            outClick={false}
            onClose={close}
          >
            <ShareForm document={document} method={selectedMethod} onSent={onSent} />
          </UiDialog>
        </>
      )}
      {shares.length > 0 && (
        <>
          <h3>{t("Dossier Document Shared With")}</h3>
          <ul className="qv-health__shares">
            {shares.map((share) => (
              <li key={`${share.email}/${share.created_timestamp}`}>
                <span>
                  {share.email}
                  <small>{formatDateTimeFromPlatform(KIV, share.created)}</small>
                </span>
                <span className={isShareActive(share) ? "qv-health-person__active" : "qv-health-person__pending"}>
                  {t(isShareActive(share) ? "Dossier Link Active" : "Dossier Link Expired")}
                </span>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}
