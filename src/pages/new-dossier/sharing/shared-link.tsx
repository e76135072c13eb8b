/*
 * Displays a newly created link in a read-only field that selects its whole text on focus, with a
 * button that copies it and a message that confirms this for a short time.
 */
import { faCopy } from "@fortawesome/free-regular-svg-icons";
import { useEffect, useState } from "react";
import { copyLink } from "../../../health-record/copy-link.ts";
import { UiButton, UiNotice } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";

const COPIED_MESSAGE_MS = 2000;

/** Shows the new link with a button that copies it. */
export function SharedLink({ link }: { link: string }) {
  const [isCopied, setIsCopied] = useState(false);
  // A second copy within the 2000 ms does not extend the message, because the state is already
  // true and the effect does not run again. The cleanup stops the timer if the component is
  // unmounted first.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MESSAGE_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = async () => setIsCopied(await copyLink(link));
  return (
    <div className="qv-health__form">
      <input
        className="qv-health__link"
        readOnly
        value={link}
        aria-label={t("Dossier Document Copy Link Title")}
        onFocus={({ currentTarget }) => currentTarget.select()}
      />
      <UiButton icon={faCopy} onClick={copy}>
        {t("Dossier Document Copy Link")}
      </UiButton>
      <div role="status">{isCopied && <UiNotice type="success">{t("Link Copied To Clipboard")}</UiNotice>}</div>
    </div>
  );
}
