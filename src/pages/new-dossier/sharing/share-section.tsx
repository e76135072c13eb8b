import { faEnvelope } from "@fortawesome/free-regular-svg-icons";
import { faLink } from "@fortawesome/free-solid-svg-icons";
import { useCallback, useEffect, useRef, useState } from "react";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { fetchShares } from "../../../health-record/requests.ts";
import { type DocumentSharing, isShareActive, sharesByEmail } from "../../../health-record/sharing.ts";
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { useDossier } from "../store.ts";
import { ShareForm, type ShareWay, unsentShare } from "./share-form.tsx";

const ways: ShareWay[] = ["email", "link"];
const icons = { email: faEnvelope, link: faLink };
const titles = phraseKeys({ email: "Dossier Share Document: by email", link: "Dossier Document Get Link" });

/** The shares of a document that somebody was sent; a late answer belongs to another document. */
function useShares(downloadid: DossierDocumentFields["downloadid"]) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [shares, setShares] = useState<DocumentSharing[]>([]);
  const latest = useRef(0);
  const getDocumentShares = useCallback(async () => {
    latest.current += 1;
    const asked = latest.current;
    const found = await fetchShares(KIV, downloadid, userid);
    if (asked === latest.current) setShares(sharesByEmail(found));
  }, [KIV, downloadid, userid]);
  useEffect(() => {
    void getDocumentShares();
  }, [getDocumentShares]);
  return { shares, getDocumentShares };
}

interface ShareSectionProps {
  document: DossierDocumentFields;
  /** Without it only those are listed who have the document already. */
  canShare: boolean;
}

/** Sends a document to somebody else, and says who has it. */
export function ShareSection({ document, canShare }: ShareSectionProps) {
  const KIV = useKiv();
  const unsent = unsentShare(KIV, document.downloadid);
  // A form that a new sign-in came between is still there, or nobody would know that it was not sent.
  const [begun] = useState(() => unsent.read()?.way);
  const [isOpen, setIsOpen] = useState(canShare && begun !== undefined);
  const [way, setWay] = useState<ShareWay>(begun === "link" ? "link" : "email");
  const { shares, getDocumentShares } = useShares(document.downloadid);

  const open = (chosen: ShareWay) => {
    setWay(chosen);
    setIsOpen(true);
  };
  const close = () => {
    unsent.keep(undefined, undefined);
    setIsOpen(false);
  };
  useAppEvent("data:changed", (data) => {
    if (data !== "documents") return;
    void getDocumentShares();
    // The form was opened again while its document was on the way: what has been sent stands there no longer.
    if (!unsent.read()) setIsOpen(false);
  });
  const onSent = (msg: string | undefined) => {
    close();
    KIV.execute("KIV:alert", { type: "success", msg });
    void getDocumentShares();
  };

  if (!canShare && shares.length === 0) return null;
  return (
    <section className="qv-health__section">
      <h2>{t("Dossier Downloadable Document Share Title")}</h2>
      {canShare && (
        <>
          <p className="qv-health__text">{t("Dossier Downloadable Document Share Description")}</p>
          <div className="qv-health__actions">
            {ways.map((each) => (
              <UiButton key={each} type="light" icon={icons[each]} onClick={() => open(each)}>
                {t(titles[each])}
              </UiButton>
            ))}
          </div>
          <UiDialog
            open={isOpen}
            title={t(titles[way])}
            fullScreen={KIV.config.isMobile()}
            maxHeight="44rem"
            outClick={false}
            onClose={close}
          >
            <ShareForm document={document} way={way} onSent={onSent} />
          </UiDialog>
        </>
      )}
      {shares.length > 0 && (
        <>
          <h3>{t("Dossier Document Shared With")}</h3>
          <ul className="qv-health__shares">
            {shares.map((one) => (
              <li key={`${one.email}/${one.created_timestamp}`}>
                <span>
                  {one.email}
                  <small>{formatWrittenMoment(KIV, one.created)}</small>
                </span>
                <span className={isShareActive(one) ? "qv-health-person__active" : "qv-health-person__pending"}>
                  {t(isShareActive(one) ? "Dossier Link Active" : "Dossier Link Expired")}
                </span>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}
