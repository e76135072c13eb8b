import { type ReactNode, useEffect } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { kitView, UiIcon, useKiv } from "../../kit/index.ts";
import { NumericTextField, RadioButton, TextField } from "../../kit/page-inputs/page-inputs.tsx";
import { t } from "../../phrases/translator.ts";
import { ContentDialog, SvgSpinner } from "../../shell/components/index.ts";
import { submitSupportForm } from "./sending.ts";
import { choiceLists } from "./settings.ts";
import { type ContactActionType, type ContactStore, type FieldKey, useContactDispatch, useSupport } from "./store.ts";
import "./contactus.css";

const Labelled = ({ name, children }: { name: FieldKey; children: ReactNode }) => {
  const { placeholder, required, validation } = useSupport(({ fields }) => fields[name]);
  return (
    <div className="qv-support__field" data-field={name}>
      <span className="qv-label" aria-hidden="true">
        {placeholder}
        {(required || name.startsWith("select")) && <span className="qv-star">{"\u00a0*"}</span>}
      </span>
      {children}
      {validation.error && (
        <span className="qv-input-error" role="alert">
          {t("Kiv Field Mandatory")}
        </span>
      )}
    </div>
  );
};

function TextInput({ name, action }: { name: FieldKey; action: ContactActionType }) {
  const dispatch = useContactDispatch();
  const { value, placeholder, required, validation } = useSupport(({ fields }) => fields[name]);
  const Input = name === "textArea" ? TextField : NumericTextField;
  return (
    <Labelled name={name}>
      <Input
        label={placeholder}
        required={required}
        error={validation.error}
        _value={value}
        onChange={(text) => dispatch({ type: action, value: text })}
      />
    </Labelled>
  );
}

interface ChoiceProps {
  name: "selectSupportType" | "selectAdditionalInfo";
  label: string;
  values: string[];
  openerClass: string;
  show: ContactActionType;
  choose: ContactActionType;
}

function Choice({ name, label, values, openerClass, show, choose }: ChoiceProps) {
  const KIV = useKiv();
  const dispatch = useContactDispatch();
  const { value, placeholder, open, enabled } = useSupport(({ fields }) => fields[name]);
  if (!enabled) return null;
  const setOpen = (isOpen: boolean) => dispatch({ type: show, value: isOpen });
  return (
    <Labelled name={name}>
      <button
        type="button"
        className={`qv-input qv-choice ${openerClass}`}
        aria-haspopup="dialog"
        aria-label={`${placeholder}: ${value} ${t("Kiv Support Form Select")}`}
        onClick={() => setOpen(true)}
      >
        {value || t("Kiv Support Form Select")}
      </button>
      <ContentDialog
        KIV={KIV}
        open={open}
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
              checked={t(key) === value}
              onChange={() => {
                setOpen(false);
                dispatch({ type: choose, value: t(key) });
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
  if (isSent) return <Sent />;

  const send = async () => {
    await submitSupportForm(KIV, store);
    // To the first question that still needs an answer.
    requestAnimationFrame(() => {
      const field = document.querySelector(".qv-support .qv-input-error")?.closest(".qv-support__field");
      field?.querySelector<HTMLElement>("input, textarea, button")?.focus();
    });
  };
  return (
    <div className="qv-card qv-support">
      <h1 className="qv-card__title">{t("Send Comments")}</h1>
      <Choice
        name="selectSupportType"
        {...supportType}
        openerClass="qv-js-open-dialog-support-type"
        show="SET_SHOW_SUPPORT_TYPE"
        choose="CHOOSE_SUPPORT_TYPE_OPTION"
      />
      <TextInput name="name" action="FILL_NAME_FIELD" />
      <TextInput name="email" action="FILL_EMAIL_FIELD" />
      <TextInput name="phone" action="FILL_PHONE_FIELD" />
      <TextInput name="textArea" action="FILL_TEXTAREA_FIELD" />
      <Choice
        name="selectAdditionalInfo"
        {...additionalInfo}
        openerClass="qv-js-open-dialog-additional-field"
        show="SET_SHOW_ADDITIONAL_INFO"
        choose="CHOOSE_ADDITIONAL_INFO_OPTION"
      />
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

export const supportView = (KIV: Kiv, store: ContactStore) => kitView(KIV, <Support store={store} />, store);
