/*
 * Collects the options for sharing one document and sends them, either so that the platform emails
 * the document or to get a link. Every change of the fields is passed on to a stored draft, which
 * fills the form when it is mounted again. After a successful request that draft is deleted, and
 * the result goes one of three ways: the parent is told that the email was sent, the link replaces
 * the form, or a notification reports it if the user has left the page.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import type { Id } from "../../../core/platform-data.ts";
import { lockExpiredRecord } from "../../../health-record/access.ts";
import { formatSubjectWithFamilyMember, notifyDocumentShared } from "../../../health-record/alerts.ts";
import { PASSCODE_LENGTH } from "../../../health-record/constants.ts";
import { type DossierDocumentFields, getDocumentName } from "../../../health-record/document.ts";
import { createDocumentSharer } from "../../../health-record/requests.ts";
import { trackDocumentAction } from "../../../health-record/tracking.ts";
import { UiButton, UiCheckbox, UiFormField, UiNotice, UiTextArea, UiTextInput, useKiv } from "../../../kit/index.ts";
import { createFreeTextDraft } from "../../../shell/free-text-draft.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { RecordOwnerName } from "../episode/headers.tsx";
import { getErrorText } from "../response-errors.ts";
import { useDossier } from "../store.ts";
import { ExpiryField } from "./expiry-field.tsx";
import { SharedLink } from "./shared-link.tsx";

export type ShareMethod = "email" | "link";

/**
 * All values are text, so one kind of setter serves every field. `once` is a flag: "1" is on and
 * the empty text is off.
 */
const emptyShareFields = { email: "", note: "", passcode: "", expiration: "", once: "" };

/**
 * Creates the functions that save and load the draft of the share form. The draft survives if the session ends before
 * the form is sent.
 */
export const createShareDraftStorage = (KIV: Kiv, downloadid: Id) =>
  createFreeTextDraft<typeof emptyShareFields & { way: string }>(KIV, `share-${downloadid}`);

interface ShareFormProps {
  document: DossierDocumentFields;
  /** "email": the platform sends the document to the recipient. "link": the patient passes the link on. */
  method: ShareMethod;
  /** Called after the email was sent. `msg` is the platform's confirmation. */
  onSent(msg: string | undefined): void;
}

export function ShareForm({ document, method, onSent }: ShareFormProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  // Kept between renders because the effect that saves the draft depends on it. A new object each
  // time would run that effect after every render.
  const shareDraft = useMemo(() => createShareDraftStorage(KIV, document.downloadid), [KIV, document.downloadid]);
  // The user who was signed in at the first render. Later saves pass this id even if the signed-in
  // user changes while the form is open.
  const [writerId] = useState(() => KIV.getLoggedUserId());
  // The defaults come first, so a field that the draft lacks still gets an empty text.
  const [fields, setFields] = useState(() => ({ ...emptyShareFields, ...shareDraft.load() }));
  const [hasSubmitted, setHasSubmitted] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [errorText, setErrorText] = useState("");
  const [link, setLink] = useState("");
  // Created once, so repeated attempts from the same form go through the same function.
  const [shareDocument] = useState(() => createDocumentSharer(KIV, document.downloadid, userid));
  const isByEmail = method === "email";
  const { email, note, passcode, expiration, once } = fields;
  // Builds on the previous state instead of `fields`, so two changes before the next render do not
  // overwrite each other.
  const createFieldSetter = (name: keyof typeof fields) => (value: string) =>
    setFields((previousFields) => ({ ...previousFields, [name]: value }));

  const isUnmounted = useRef(false);
  useEffect(() => {
    // Needed because React's strict mode runs the cleanup and the effect once more after mounting.
    // Without this line the flag would stay true in a form that is still shown.
    isUnmounted.current = false;
    return () => {
      isUnmounted.current = true;
    };
  }, []);

  useEffect(() => {
    // `way` does not count as input, since every saved draft has it. With `way: "link"` and all
    // other fields empty, `hasInput` is false and undefined is saved instead of a draft. The same
    // happens once there is a link.
    const hasInput = Object.entries(fields).some(([name, value]) => name !== "way" && value);
    shareDraft.save(writerId, hasInput && !link ? { ...fields, way: method } : undefined);
  }, [shareDraft, writerId, fields, method, link]);

  // Undefined for a link, so an invalid address left over from a draft cannot block that method.
  const emailError = isByEmail ? KIV.TM._validateEmail(email.trim()).email : undefined;
  // The passcode is optional: an empty one passes, but one that has been started must reach the
  // full length.
  const isTooShort = passcode !== "" && passcode.length < PASSCODE_LENGTH;

  const send = async () => {
    setHasSubmitted(true);
    // The record is checked last, so that call is only made for valid input. Nothing is sent if it
    // returns true.
    if (emailError || isTooShort || lockExpiredRecord(KIV)) return;
    setErrorText("");
    setIsLoading(true);
    const details = { id: document.downloadid, passcode, onetime: once ? 1 : 0, expiration };
    const request = isByEmail ? { ...details, email: email.trim(), note } : { ...details, return_link: 1 as const };
    const requestContext = createRequestContext(KIV, {
      subjectName: formatSubjectWithFamilyMember(KIV, userid, getDocumentName(document)),
      // Reads the ref when it is called, so it tells whether the form is shown at that moment and
      // not when the request was sent.
      isShown: () => !isUnmounted.current,
    });
    // Read before waiting, so that `deleteSent` receives the draft as it was when sending began,
    // without what the user types in the meantime.
    const sentDraft = shareDraft.load();
    // Turns a rejection into an ordinary value, so network failures and refusals by the platform
    // pass through the same check below. The draft is kept in both cases.
    const response = await shareDocument(request, false, requestContext).catch((error) => error);
    setIsLoading(false);
    if (response?.result !== "OK") {
      if (handleAppWideError(KIV, response)) return;
      if (requestContext.isStillOnPage()) setErrorText(getErrorText(response));
      else requestContext.notify({ type: "danger", msg: getErrorText(response) });
      return;
    }
    trackDocumentAction(KIV, "Share");
    // Comes before the result is reported, because ShareSection takes a missing draft at a
    // "data:changed" event as the sign that the form was sent.
    shareDraft.deleteSent(sentDraft);
    if (!requestContext.isStillOnPage()) notifyDocumentShared(KIV, requestContext, response);
    else if (isByEmail) onSent(response.msg);
    else setLink(response.download_sharing_link ?? "");
  };

  // The link exists only in this component's state, so it is gone once the form is unmounted.
  if (link) return <SharedLink link={link} />;
  return (
    <div className="qv-health__form">
      <div>
        <strong>{getDocumentName(document)}</strong>
        <RecordOwnerName />
      </div>
      {isByEmail && (
        <>
          <UiFormField title={t("Dossier Email Sharing Recipient")} isRequired>
            <UiTextInput
              placeholder={t("Dossier Email")}
              autoComplete="off"
              value={email}
              error={hasSubmitted ? emailError : undefined}
              onChange={createFieldSetter("email")}
            />
          </UiFormField>
          <UiFormField title={t("Dossier Email Sharing Notes")}>
            <UiTextArea placeholder={t("Dossier Email Body")} value={note} onChange={createFieldSetter("note")} />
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
          error={hasSubmitted && isTooShort ? t("Passcode Too Short: long", [PASSCODE_LENGTH]) : undefined}
          onChange={createFieldSetter("passcode")}
        />
      </UiFormField>
      <ExpiryField value={expiration} onChange={createFieldSetter("expiration")} />
      <UiFormField title={t("Dossier One Time Download Title")}>
        <UiCheckbox isTextClickable checked={once !== ""} onClick={() => createFieldSetter("once")(once ? "" : "1")}>
          {t("Shared Document OneTime")}
          <div className="qv-health__text">{t("Shared Document OneTime Desc")}</div>
        </UiCheckbox>
      </UiFormField>
      <UiNotice type="warning">{t("Results Share Privacy")}</UiNotice>
      {errorText && <UiNotice type="danger">{errorText}</UiNotice>}
      <UiButton loading={isLoading} onClick={send}>
        {t(isByEmail ? "Send" : "Dossier Document Get Link")}
      </UiButton>
    </div>
  );
}
