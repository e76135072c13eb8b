import { useEffect, useMemo, useRef, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { closeWhenOver } from "../../../health-record/access.ts";
import { PASSCODE_LENGTH } from "../../../health-record/constants.ts";
import { aboutDocument, type DossierDocumentFields } from "../../../health-record/document.ts";
import { aboutRecord, tellShared } from "../../../health-record/outcomes.ts";
import { documentSharer } from "../../../health-record/requests.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { UiButton, UiCheckbox, UiFormField, UiNotice, UiTextArea, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { unsentWords } from "../../../shell/unsent.ts";
import { RecordOwner } from "../episode/headers.tsx";
import { refusalText } from "../refusal.ts";
import { useDossier } from "../store.ts";
import { ExpiryField } from "./expiry-field.tsx";
import { SharedLink } from "./shared-link.tsx";

export type ShareWay = "email" | "link";

const empty = { email: "", note: "", passcode: "", expiration: "", once: "" };

/** What stands in an open form that has not been sent: the session may end on the way. */
export const unsentShare = (KIV: Kiv, downloadid: Id) =>
  unsentWords<typeof empty & { way: string }>(KIV, `share-${downloadid}`);

interface ShareFormProps {
  document: DossierDocumentFields;
  /** By e-mail the platform writes to the recipient; a link is the patient's to pass on. */
  way: ShareWay;
  /** The mail is on its way; `msg` is what the platform says of it. */
  onSent(msg: string | undefined): void;
}

export function ShareForm({ document, way, onSent }: ShareFormProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const unsent = useMemo(() => unsentShare(KIV, document.downloadid), [KIV, document.downloadid]);
  const [writer] = useState(() => KIV.getLoggedUserId());
  const [fields, setFields] = useState(() => ({ ...empty, ...unsent.read() }));
  const [hasTried, setHasTried] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [refusal, setRefusal] = useState("");
  const [link, setLink] = useState("");
  const [shareIt] = useState(() => documentSharer(KIV, document.downloadid, userid));
  const byMail = way === "email";
  const { email, note, passcode, expiration, once } = fields;
  const fill = (name: keyof typeof fields) => (value: string) => setFields((before) => ({ ...before, [name]: value }));

  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);

  useEffect(() => {
    const isTyped = Object.entries(fields).some(([name, value]) => name !== "way" && value);
    unsent.keep(writer, isTyped && !link ? { ...fields, way } : undefined);
  }, [unsent, writer, fields, way, link]);

  const emailError = byMail ? KIV.TM._validateEmail(email.trim()).email : undefined;
  const isTooShort = passcode !== "" && passcode.length < PASSCODE_LENGTH;

  const send = async () => {
    setHasTried(true);
    if (emailError || isTooShort || closeWhenOver(KIV)) return;
    setRefusal("");
    setIsLoading(true);
    const details = { id: document.downloadid, passcode, onetime: once ? 1 : 0, expiration };
    const request = byMail ? { ...details, email: email.trim(), note } : { ...details, return_link: 1 as const };
    const outcome = awaitOutcome(KIV, {
      about: aboutRecord(KIV, userid, aboutDocument(document)),
      isShown: () => !isGone.current,
    });
    const words = unsent.read();
    const answer = await shareIt(request, false, outcome).catch((failure) => failure);
    setIsLoading(false);
    if (answer?.result !== "OK") {
      if (followAppWideRefusal(KIV, answer)) return;
      if (outcome.isHere()) setRefusal(refusalText(answer));
      else outcome.tell({ type: "danger", msg: refusalText(answer) });
      return;
    }
    trackDocument(KIV, "Share");
    unsent.taken(words);
    if (!outcome.isHere()) tellShared(KIV, outcome, answer);
    else if (byMail) onSent(answer.msg);
    else setLink(answer.download_sharing_link ?? "");
  };

  if (link) return <SharedLink link={link} />;
  return (
    <div className="qv-health__form">
      <div>
        <strong>{aboutDocument(document)}</strong>
        <RecordOwner />
      </div>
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
      <UiFormField
        title={t("Dossier Share Document Passcode Title")}
        description={t("Dossier Passcode Subtitle: long", [PASSCODE_LENGTH])}
      >
        <UiTextInput
          type="number"
          placeholder={t("Dossier Passcode")}
          autoComplete="off"
          charsLimit={PASSCODE_LENGTH}
          value={passcode}
          error={hasTried && isTooShort ? t("Passcode Too Short: long", [PASSCODE_LENGTH]) : undefined}
          onChange={fill("passcode")}
        />
      </UiFormField>
      <ExpiryField value={expiration} onChange={fill("expiration")} />
      <UiFormField title={t("Dossier One Time Download Title")}>
        <UiCheckbox ticksByText checked={once !== ""} onClick={() => fill("once")(once ? "" : "1")}>
          {t("Shared Document OneTime")}
          <div className="qv-health__text">{t("Shared Document OneTime Desc")}</div>
        </UiCheckbox>
      </UiFormField>
      <UiNotice type="warning">{t("Results Share Privacy")}</UiNotice>
      {refusal && <UiNotice type="danger">{refusal}</UiNotice>}
      <UiButton loading={isLoading} onClick={send}>
        {t(byMail ? "Send" : "Dossier Document Get Link")}
      </UiButton>
    </div>
  );
}
