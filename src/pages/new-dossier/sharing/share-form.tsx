import { useState } from "react";
import { PASSCODE_LENGTH } from "../../../health-record/constants.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { documentSharer } from "../../../health-record/requests.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { UiButton, UiCheckbox, UiFormField, UiNotice, UiTextArea, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { refusalText } from "../refusal.ts";
import { useDossier } from "../store.ts";
import { ExpiryField } from "./expiry-field.tsx";
import { SharedLink } from "./shared-link.tsx";

interface ShareFormProps {
  document: DossierDocumentFields;
  /** By e-mail the platform writes to the recipient; a link is the patient's to pass on. */
  way: "email" | "link";
  /** The mail is on its way. */
  onSent(): void;
}

export function ShareForm({ document, way, onSent }: ShareFormProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [fields, setFields] = useState({ email: "", note: "", passcode: "", expiration: "" });
  const [isOnce, setIsOnce] = useState(false);
  const [hasTried, setHasTried] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [refusal, setRefusal] = useState("");
  const [link, setLink] = useState("");
  const [shareIt] = useState(() => documentSharer(KIV, document.downloadid, userid));
  const byMail = way === "email";
  const { email, note, passcode, expiration } = fields;
  const fill = (name: keyof typeof fields) => (value: string) => setFields((before) => ({ ...before, [name]: value }));

  const emailError = byMail ? KIV.TM._validateEmail(email.trim()).email : undefined;
  const isTooShort = passcode !== "" && passcode.length < PASSCODE_LENGTH;

  const send = async () => {
    setHasTried(true);
    if (emailError || isTooShort) return;
    setRefusal("");
    setIsLoading(true);
    const details = { id: document.downloadid, passcode, onetime: isOnce ? 1 : 0, expiration };
    const request = byMail ? { ...details, email: email.trim(), note } : { ...details, return_link: 1 as const };
    const answer = await shareIt(request, false).catch((failure) => failure);
    setIsLoading(false);
    if (answer?.result !== "OK") {
      if (!followAppWideRefusal(KIV, answer)) setRefusal(refusalText(answer));
      return;
    }
    trackDocument(KIV, "Share");
    if (byMail) onSent();
    else setLink(answer.download_sharing_link ?? "");
  };

  if (link) return <SharedLink link={link} />;
  return (
    <div className="qv-health__form">
      {byMail && (
        <>
          <UiFormField title={t("Dossier Email Sharing Recipient")} isRequired>
            <UiTextInput
              placeholder={t("Dossier Email")}
              autoComplete="off"
              value={email}
              error={hasTried ? emailError : undefined}
              onChange={fill("email")}
            />
          </UiFormField>
          <UiFormField title={t("Dossier Email Sharing Notes")}>
            <UiTextArea placeholder={t("Dossier Email Body")} value={note} onChange={fill("note")} />
          </UiFormField>
        </>
      )}
      <UiFormField title={t("Dossier Passcode")} description={t("Dossier Long Passcode Subtitle", [PASSCODE_LENGTH])}>
        <UiTextInput
          type="number"
          placeholder=""
          autoComplete="off"
          charsLimit={PASSCODE_LENGTH}
          value={passcode}
          error={hasTried && isTooShort ? t("Dossier Long Passcode Too Short", [PASSCODE_LENGTH]) : undefined}
          onChange={fill("passcode")}
        />
      </UiFormField>
      <ExpiryField value={expiration} onChange={fill("expiration")} />
      <UiCheckbox checked={isOnce} onClick={() => setIsOnce(!isOnce)}>
        {t("Shared Document OneTime")}
        <div className="qv-health__text">{t("Shared Document OneTime Desc")}</div>
      </UiCheckbox>
      <UiNotice type="warning">{t("Results Share Privacy")}</UiNotice>
      {refusal && <UiNotice type="danger">{refusal}</UiNotice>}
      <UiButton loading={isLoading} onClick={send}>
        {t(byMail ? "Send" : "Dossier Document Get Link")}
      </UiButton>
    </div>
  );
}
