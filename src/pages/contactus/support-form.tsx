/*
 * Draws the form for a message to the clinic, and a success notice in its place once the message
 * has been sent. The fields keep no copy of what the user enters: they read values and missing
 * marks from the contact store and write each change back with setFormValues. The send button runs
 * submitSupportForm on that store, which either marks the empty required fields or sends the
 * message, and the components redraw from the resulting state. Only whether a choice dialog is
 * open is kept in a component.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { NumericTextField, RadioButton, TextField } from "../../kit/classic-inputs/classic-inputs.tsx";
import { createKitView, UiIcon, useKiv } from "../../kit/index.ts";
import { ContentDialog, SvgSpinner } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import { type ChoiceList, getChoiceLists } from "./settings.ts";
import { type ContactStore, type FieldKey, setFormValues, useContactDispatch, useContactState } from "./store.ts";
import { submitSupportForm } from "./submit-support-form.ts";
import "./contactus.css";

interface LabelledFieldProps {
  name: FieldKey;
  label: string;
  children: ReactNode;
}

/**
 * Screen readers skip the visible label and star, because the control passed as children carries
 * its own label. The error follows `missing` in the store: typing "A" into an empty, marked name
 * field makes setFormValues drop "name" from the list, and the error disappears without another
 * attempt to send.
 */
function LabelledField({ name, label, children }: LabelledFieldProps) {
  const isMissing = useContactState(({ missing }) => missing.includes(name));
  return (
    <div className="qv-support__field" data-field={name}>
      <span className="qv-label" aria-hidden="true">
        {label}
        <span className="qv-star">{"\u00a0*"}</span>
      </span>
      {children}
      {isMissing && (
        <span className="qv-input-error" role="alert">
          {t("Kiv Field Mandatory")}
        </span>
      )}
    </div>
  );
}

function TextInput({ name, label }: { name: FieldKey; label: string }) {
  const dispatch = useContactDispatch();
  const value = useContactState(({ formValues }) => formValues[name]);
  const isMissing = useContactState(({ missing }) => missing.includes(name));
  const Input = name === "textArea" ? TextField : NumericTextField;
  return (
    <LabelledField name={name} label={label}>
      <Input
        label={label}
        required
        error={isMissing}
        _value={value}
        onChange={(text) => dispatch(setFormValues({ [name]: text }))}
      />
    </LabelledField>
  );
}

interface ChoiceFieldProps extends ChoiceList {
  name: "selectSupportType" | "selectAdditionalInfo";
  openerClass: string;
}

function ChoiceField({ name, enabled, label, values, openerClass }: ChoiceFieldProps) {
  const KIV = useKiv();
  const dispatch = useContactDispatch();
  // A translation key from the clinic's list, so the button text can follow the language. It is
  // empty until the user chooses.
  const selectedKey = useContactState(({ formValues }) => formValues[name]);
  const [isDialogOpen, setDialogOpen] = useState(false);
  // Has to stay below the hooks, because React needs the same hooks to run on every render.
  if (!enabled) return null;
  return (
    <LabelledField name={name} label={t(label)}>
      <button
        type="button"
        className={`qv-input qv-choice ${openerClass}`}
        aria-haspopup="dialog"
        aria-label={`${t(label)}: ${t(selectedKey)} ${t("Kiv Support Form Select")}`}
        onClick={() => setDialogOpen(true)}
      >
        {t(selectedKey) || t("Kiv Support Form Select")}
      </button>
      <ContentDialog
        KIV={KIV}
        open={isDialogOpen}
        fullScreen={KIV.config.isMobile()}
        showCloseButton
        title={t(label)}
        onClose={() => setDialogOpen(false)}
      >
        <div className="qv-support__options">
          {values.map((key) => (
            <RadioButton
              key={key}
              content={t(key)}
              checked={key === selectedKey}
              onChange={() => {
                setDialogOpen(false);
                dispatch(setFormValues({ [name]: key }));
              }}
            />
          ))}
        </div>
      </ContentDialog>
    </LabelledField>
  );
}

const MessageSentNotice = () => (
  <div className="qv-card qv-support qv-support__sent" role="status">
    <UiIcon name="ThumbsUpLight" size="xl" color="primary" />
    <h1 className="qv-card__title">{t("Contact Us Success Message")}</h1>
  </div>
);

function Support({ store }: { store: ContactStore }) {
  const KIV = useKiv();
  // submitSupportForm reads the same lists to decide which choices are required, so a list that is
  // hidden here cannot block sending.
  const [supportType, additionalInfo] = getChoiceLists(KIV);
  const isSending = useContactState(({ sendButtonLoader }) => sendButtonLoader);
  const isSent = useContactState(({ showThumbsUp }) => showThumbsUp);
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  if (isSent) return <MessageSentNotice />;

  // The button stays clickable while a message is on its way. A second press sends nothing,
  // because submitSupportForm returns at once while sendButtonLoader is true.
  const send = async () => {
    await submitSupportForm(KIV, store);
    // Moves the focus to the first required field that is empty.
    requestAnimationFrame(() => {
      // Runs in the next frame, so that React can draw the new errors first. With both the name
      // and the message missing, the name gets the focus, as it comes first in the document. For a
      // choice, the first match is the button that opens its dialog. Without errors nothing is
      // found, and the focus stays where it is.
      const field = document.querySelector(".qv-support .qv-input-error")?.closest(".qv-support__field");
      field?.querySelector<HTMLElement>("input, textarea, button")?.focus();
    });
  };
  return (
    <div className="qv-card qv-support">
      <h1 className="qv-card__title">{t("Send Comments")}</h1>
      <ChoiceField name="selectSupportType" {...supportType} openerClass="qv-js-open-dialog-support-type" />
      <TextInput name="name" label={t("Kiv Contactus Name")} />
      <TextInput name="email" label={t("Kiv Contactus Email")} />
      <TextInput name="phone" label={t("Kiv Contactus Phone")} />
      <TextInput name="textArea" label={t("Kiv Contactus Message")} />
      <ChoiceField name="selectAdditionalInfo" {...additionalInfo} openerClass="qv-js-open-dialog-additional-field" />
      <button
        type="button"
        className="qv-button qv-button--primary qv-button--wide"
        aria-busy={isSending}
        onClick={() => void send()}
      >
        {t("Send")} {isSending && <SvgSpinner size="xsmall" classColor="white" />}
      </button>
    </div>
  );
}

/**
 * The view and submitSupportForm must work on one store. Otherwise the marks and the sending state
 * would not reach the fields.
 */
export const createSupportView = (KIV: Kiv, store: ContactStore) =>
  createKitView(KIV, <Support store={store} />, store);
