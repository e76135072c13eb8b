/*
 * Shows the clinic's message form, with its optional choice lists, and swaps it for a success
 * notice when the state says that the message was sent. Answers live in the contact store: inputs
 * select them with useSupport and dispatch `answer` on each change. Pressing the button passes the
 * store to submitSupportForm, which reads the answers from there instead of from the page. Its
 * outcome comes back through the same state, as missing marks, a spinner or the notice.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { kitView, UiIcon, useKiv } from "../../kit/index.ts";
import { NumericTextField, RadioButton, TextField } from "../../kit/page-inputs/page-inputs.tsx";
import { t } from "../../phrases/translator.ts";
import { ContentDialog, SvgSpinner } from "../../shell/components/index.ts";
import { submitSupportForm } from "./sending.ts";
import { type ChoiceList, choiceLists } from "./settings.ts";
import { answer, type ContactStore, type FieldKey, useContactDispatch, useSupport } from "./store.ts";
import "./contactus.css";

interface LabelledProps {
  name: FieldKey;
  label: string;
  children: ReactNode;
}

/**
 * Wraps one control with its label and, if the field is listed in `missing`, an error. The label
 * is hidden from assistive technology because the controls are given the same text themselves, and
 * it would otherwise be read twice.
 */
function Labelled({ name, label, children }: LabelledProps) {
  const isMissing = useSupport(({ missing }) => missing.includes(name));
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
  const value = useSupport(({ answers }) => answers[name]);
  // Selected here as well as in Labelled: there it shows the error text, here it sets the error
  // state of the input itself.
  const isMissing = useSupport(({ missing }) => missing.includes(name));
  const Input = name === "textArea" ? TextField : NumericTextField;
  return (
    <Labelled name={name} label={label}>
      <Input
        label={label}
        required
        error={isMissing}
        _value={value}
        onChange={(text) => dispatch(answer({ [name]: text }))}
      />
    </Labelled>
  );
}

interface ChoiceProps extends ChoiceList {
  name: "selectSupportType" | "selectAdditionalInfo";
  openerClass: string;
}

/**
 * A choice takes effect as soon as an option is picked, with no separate confirmation. Closing the
 * dialog in another way leaves the stored answer as it was.
 */
function Choice({ name, enabled, label, values, openerClass }: ChoiceProps) {
  const KIV = useKiv();
  const dispatch = useContactDispatch();
  const chosen = useSupport(({ answers }) => answers[name]);
  const [isOpen, setOpen] = useState(false);
  // Returning before the hooks above would change their number between renders if the setting
  // changed, which React does not allow.
  if (!enabled) return null;
  return (
    <Labelled name={name} label={t(label)}>
      <button
        type="button"
        className={`qv-input qv-choice ${openerClass}`}
        aria-haspopup="dialog"
        aria-label={`${t(label)}: ${t(chosen)} ${t("Kiv Support Form Select")}`}
        onClick={() => setOpen(true)}
      >
        {t(chosen) || t("Kiv Support Form Select")}
      </button>
      <ContentDialog
        KIV={KIV}
        open={isOpen}
        fullScreen={KIV.config.isMobile()}
        showCloseButton
        title={t(label)}
        onClose={() => setOpen(false)}
      >
        <div className="qv-support__options">
          {values.map((key) => (
            <RadioButton
              key={key}
              content={t(key)}
              checked={key === chosen}
              onChange={() => {
                setOpen(false);
                // Stores the key and not its translation. The text is translated when it is shown,
                // and again when the message is put together.
                dispatch(answer({ [name]: key }));
              }}
            />
          ))}
        </div>
      </ContentDialog>
    </Labelled>
  );
}

const Sent = () => (
  <div className="qv-card qv-support qv-support__sent" role="status">
    <UiIcon name="ThumbsUpLight" size="xl" color="primary" />
    <h1 className="qv-card__title">{t("Contact Us Success Message")}</h1>
  </div>
);

function Support({ store }: { store: ContactStore }) {
  const KIV = useKiv();
  const [supportType, additionalInfo] = choiceLists(KIV);
  const isSending = useSupport(({ sendButtonLoader }) => sendButtonLoader);
  const isSent = useSupport(({ showThumbsUp }) => showThumbsUp);
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  // Replaces the whole form, so a sent message cannot be sent again from this view.
  if (isSent) return <Sent />;

  // Waits for submitSupportForm, which finishes early if required answers are missing and
  // otherwise after the request. Only then is it known which errors the page will show.
  const send = async () => {
    await submitSupportForm(KIV, store);
    // To the first question that still needs an answer.
    requestAnimationFrame(() => {
      // The delay of one frame gives React time to draw the errors. The search goes from the first
      // error up to its field and then down to the control, so it works for text inputs and for
      // the button of a choice. After a successful sending there is no error, and nothing happens.
      const field = document.querySelector(".qv-support .qv-input-error")?.closest(".qv-support__field");
      field?.querySelector<HTMLElement>("input, textarea, button")?.focus();
    });
  };
  return (
    <div className="qv-card qv-support">
      <h1 className="qv-card__title">{t("Send Comments")}</h1>
      <Choice name="selectSupportType" {...supportType} openerClass="qv-js-open-dialog-support-type" />
      <TextInput name="name" label={t("Kiv Contactus Name")} />
      <TextInput name="email" label={t("Kiv Contactus Email")} />
      <TextInput name="phone" label={t("Kiv Contactus Phone")} />
      <TextInput name="textArea" label={t("Kiv Contactus Message")} />
      <Choice name="selectAdditionalInfo" {...additionalInfo} openerClass="qv-js-open-dialog-additional-field" />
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
 * Hands over the store twice: to the view for the hooks, and to Support for submitSupportForm.
 * Both must be the same object.
 */
export const supportView = (KIV: Kiv, store: ContactStore) => kitView(KIV, <Support store={store} />, store);
