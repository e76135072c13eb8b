import { useRef, useState } from "react";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { deleteDraft, deleteSentDraft, loadDraft, saveDraft } from "../../../core/storage/drafts.ts";
import { useKiv } from "../../../kit/index.ts";
import { focusInvalidField } from "../../../shell/focus-invalid-field.ts";
import { t } from "../../../translations/translator.ts";
import { getTextFromHtml } from "../../../utilities/text.ts";
import { useNewPassword } from "../password/index.tsx";
import { getFieldError } from "../validation/index.ts";
import { getCollapsibleFieldNames, isShownAsText } from "./collapsible-fields.ts";
import { type FormContext, isAboutFamilyMember, isRegistration, isStaffForm } from "./field-policy.ts";
import { getFormFields } from "./form-fields.ts";
import { createSubmission, getInitialValues } from "./form-values.ts";
import type { FieldErrors, FormField, FormHandle, FormValues, ProfileFormProps } from "./types.ts";

/**
 * Returns "none" if the form has no password field, "new" if it requires a password, and "change" if the field may stay
 * empty to keep the current password.
 */
function getPasswordKind({ KIV, settings }: FormContext): "none" | "new" | "change" {
  if (settings.part === "details") return "none";
  if (settings.variant === "editing") return settings.part === "password" ? "new" : "change";
  if (settings.variant === "invitation") return "new";
  return settings.variant === "registration" && KIV.config.isPatientValidationConfigEnabled() ? "new" : "none";
}

/** Holds the form's state: the record's values, typed values and errors. */
export function useProfileForm({ settings, user, draft, onSubmit, onRefused }: ProfileFormProps) {
  const KIV = useKiv();
  const fields = getFormFields({ KIV, settings, user });
  const [typedValues, setTypedValues] = useState<FormValues>(() => loadDraft(KIV, draft));
  const [wasRestored] = useState(() => Object.keys(typedValues).length > 0);
  const [savedValues, setSavedValues] = useState<FormValues>({});
  const [errors, setErrors] = useState<FieldErrors>({});
  const [isSending, setIsSending] = useState(false);
  // Prevents a double click from submitting twice, before React has rendered the first click.
  const isSubmitting = useRef(false);
  const setSubmitting = (isSubmittingNow: boolean) => {
    isSubmitting.current = isSubmittingNow;
    setIsSending(isSubmittingNow);
  };
  const formRef = useRef<HTMLFormElement>(null);

  const [collapsibleFieldNames] = useState(() => getCollapsibleFieldNames({ KIV, settings, user }, fields));
  const isCollapsiblePartOpen = collapsibleFieldNames.some((name) => name in errors || Boolean(typedValues[name]));
  const [wasCollapsiblePartShown, setWasCollapsiblePartShown] = useState(false);
  // Leaves out a proposed value if its field is still hidden behind "Add more", because the user has not seen that
  // value.
  const wasFieldShown = ([name]: [string, unknown]) =>
    wasCollapsiblePartShown || isCollapsiblePartOpen || !collapsibleFieldNames.includes(name);
  const proposedValues = Object.fromEntries(Object.entries(settings.proposedValues ?? {}).filter(wasFieldShown));
  const context: FormContext = { KIV, settings: { ...settings, proposedValues }, user };

  const passwordKind = getPasswordKind(context);
  const password = useNewPassword({ isOptional: passwordKind === "change" });

  const initialValues = { ...getInitialValues(context, fields), ...savedValues };
  // Ignores values in the draft whose fields are now locked or no longer in the form.
  const editableFields = fields.filter(({ isLocked }) => !isLocked).map(({ name }) => name);
  const values = {
    ...initialValues,
    ...Object.fromEntries(Object.entries(typedValues).filter(([name]) => editableFields.includes(name))),
  };

  const latestValues = useRef({ values, typed: typedValues });
  latestValues.current = { values, typed: typedValues };

  const clearErrors = (names: string[]) =>
    setErrors((previousErrors) =>
      Object.fromEntries(Object.entries(previousErrors).filter(([name]) => !names.includes(name))),
    );

  const change = (changes: FormValues) => {
    const nextValues = { ...latestValues.current.typed, ...changes };
    latestValues.current.typed = nextValues;
    setTypedValues(nextValues);
    const work = KIV.isLoggedIn() ? ({ kind: "form", route: KIV.getCurrentRoute() ?? "" } as const) : undefined;
    saveDraft(KIV, draft, nextValues, undefined, work);
    clearErrors(Object.keys(changes));
  };

  const changePassword = (text: string) => {
    password.change(text);
    clearErrors(["password"]);
  };

  const showErrors = (newErrors: FieldErrors, fallbackText?: string) => {
    // Removes HTML from the platform's error texts.
    setErrors(
      Object.fromEntries(Object.entries(newErrors).map(([name, text]) => [name, getTextFromHtml(String(text))])),
    );
    const visibleFields = [
      ...fields.filter((field) => !isShownAsText(settings, field)).map(({ name }) => name),
      "password",
    ];
    const errorTexts = Object.values(newErrors);
    // Shows an alert if none of the refused fields is in this form.
    if (errorTexts.length > 0 && !visibleFields.some((name) => name in newErrors)) {
      KIV.execute("KIV:alert", { type: "danger", msg: fallbackText || errorTexts.join(" ") });
    }
    // Waits until the errors are rendered, so that field and error scroll into view together.
    setTimeout(() => scrollToFirstError(formRef.current, fields, newErrors));
  };

  const latestSubmit = useRef<() => Promise<void>>(undefined);
  /**
   * Creates the functions with which `onSubmit` controls the form. They need `sentValues`, because the user may change
   * the form before the response arrives. `allValues` are the same values in the platform's format.
   */
  const createFormHandle = (sentValues: FormValues, allValues: FormValues): FormHandle => ({
    values: allValues,
    showErrors,
    markSaved() {
      const { typed } = latestValues.current;
      const newerValues = Object.fromEntries(
        Object.entries(typed).filter(([name, value]) => value !== sentValues[name]),
      );
      const hasNewerValues = Object.keys(newerValues).length > 0;
      // Deletes the draft only if it still contains these values. If the user has left the form since, the draft may
      // belong to another person.
      if (!hasNewerValues) deleteSentDraft(KIV, draft, typed);
      setSavedValues(sentValues);
      setTypedValues(newerValues);
      return hasNewerValues;
    },
    clearPassword: () => password.change(""),
    sendAgain: () => void latestSubmit.current?.(),
  });

  async function submit(): Promise<void> {
    if (isSubmitting.current) return;
    const country = values.country ?? user.country;
    const checkOptions = {
      isRelative: isAboutFamilyMember(context),
      isByStaff: isStaffForm(context),
      isRegistration: isRegistration(context),
      country,
      idtype: values.idtype,
    };
    const fieldErrors = fields.map((field) => {
      const value = values[field.name];
      return [
        field.name,
        getFieldError(KIV, field, value, {
          ...checkOptions,
          isStored: !checkOptions.isRegistration && value === initialValues[field.name],
        }),
      ];
    });
    const foundErrors: FieldErrors = Object.fromEntries(fieldErrors.filter(([, problem]) => problem));
    setSubmitting(true);
    // Checks after the password check whether the same user is still on the page, so that the password is never set for
    // another user.
    const requestContext = createRequestContext(KIV, { subjectName: "" });
    try {
      const passwordError = passwordKind === "none" ? undefined : await password.getError();
      if (!requestContext.isStillOnPage()) {
        requestContext.notify({ type: "warning", msg: t("Kiv Profile Left Unsaved") });
        return;
      }
      if (passwordError) foundErrors.password = passwordError;
      if (Object.keys(foundErrors).length > 0) {
        onRefused?.(Object.keys(foundErrors));
        showErrors(foundErrors);
        return;
      }
      setErrors({});
      const { values: allValues, changes } = createSubmission(context, fields, values, initialValues);
      const passwordValue: FormValues = password.text.trim() ? { password: password.text } : {};
      await onSubmit(
        { values: { ...allValues, ...passwordValue }, changes: { ...changes, ...passwordValue } },
        createFormHandle(values, allValues),
      );
    } finally {
      setSubmitting(false);
    }
  }

  latestSubmit.current = submit;

  const discard = () => {
    deleteDraft(KIV, draft);
    latestValues.current.typed = {};
    setTypedValues({});
    setErrors({});
  };

  return {
    discard,
    unsavedFields: wasRestored ? fields.filter(({ name }) => values[name] !== initialValues[name]) : [],
    context,
    fields,
    collapsibleFieldNames,
    isCollapsiblePartOpen,
    showCollapsiblePart: () => setWasCollapsiblePartShown(true),
    values,
    errors,
    change,
    submit,
    isSending,
    form: formRef,
    password: { ...password, change: changePassword },
    passwordKind,
    showErrors,
  };
}

function scrollToFirstError(form: HTMLElement | null, fields: readonly FormField[], errors: FieldErrors): void {
  const fieldOrder = [...fields.map(({ name }) => name), "password"];
  const firstName = fieldOrder.find((name) => name in errors);
  const fieldElement = firstName && form?.querySelector(`[data-config-validator="${CSS.escape(firstName)}"]`);
  if (!fieldElement) return;
  fieldElement.scrollIntoView({ block: "center" });
  focusInvalidField(fieldElement.querySelector<HTMLElement>("input:not([disabled]), select, textarea"), {
    preventScroll: true,
  });
}
