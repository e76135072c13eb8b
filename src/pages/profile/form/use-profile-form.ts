import { useRef, useState } from "react";
import { forgetDraft, keepDraft, readDraft } from "../../../core/session/drafts.ts";
import { dateLength } from "../../../kit/date-layout.ts";
import { useKiv } from "../../../kit/index.ts";
import { signedInRole } from "../password/index.ts";
import { type DemandedField, fieldProblems } from "../validation/index.ts";
import { formFields } from "./fields.ts";
import type { FormContext } from "./policy.ts";
import type { FieldErrors, FieldKind, FormField, FormHandle, FormValues, ProfileFormProps } from "./types.ts";
import { usePassword } from "./use-password.ts";
import { startValues, submission } from "./values.ts";

const CHECKS: Partial<Record<FieldKind, DemandedField["kind"]>> = {
  email: "email",
  postcode: "postcode",
  birthday: "birthday",
  date: "date",
  consent: "consent",
};

const demand = ({ name, kind, error, dateParts }: FormField, value: unknown): DemandedField => ({
  name,
  kind: CHECKS[kind] ?? "text",
  value,
  message: error,
  length: dateParts && dateLength(dateParts),
});

/** A new account chooses a password, its owner may change it, nobody else has to do with one. */
function passwordKindOf({ KIV, settings }: FormContext): "none" | "new" | "change" {
  if (settings.variant === "editing") return "change";
  return settings.variant === "registration" && KIV.config.isPatientValidationConfigEnabled() ? "new" : "none";
}

/** What may stay empty is looked at only when somebody has typed something there. */
function isChecked({ name, kind, isRequired, isLocked }: FormField, typed: FormValues): boolean {
  if (isLocked || isRequired) return !isLocked;
  return kind !== "consent" && String(typed[name] ?? "").trim() !== "";
}

/** The form's state: what the record says, what has been typed since, and what is wrong with it. */
export function useProfileForm({ settings, user, draft, onSubmit, onRefused }: ProfileFormProps) {
  const KIV = useKiv();
  const context: FormContext = { KIV, settings, user };
  const fields = formFields(context);
  const [typed, setTyped] = useState<FormValues>(() => readDraft(KIV, draft));
  const [saved, setSaved] = useState<FormValues>({});
  const [errors, setErrors] = useState<FieldErrors>({});
  const [isSending, setSending] = useState(false);
  const form = useRef<HTMLDivElement>(null);

  const passwordKind = passwordKindOf(context);
  const password = usePassword(KIV, { role: signedInRole(KIV), mayBeEmpty: passwordKind === "change" });

  const before = { ...startValues(context, fields), ...saved };
  // A draft may hold what this form no longer asks, or what has been locked since.
  const open = fields.filter(({ isLocked }) => !isLocked).map(({ name }) => name);
  const values = { ...before, ...Object.fromEntries(Object.entries(typed).filter(([name]) => open.includes(name))) };

  const latest = useRef({ values, typed });
  latest.current = { values, typed };

  const change = (changes: FormValues) => {
    const next = { ...latest.current.typed, ...changes };
    latest.current.typed = next;
    setTyped(next);
    keepDraft(KIV, draft, next);
    setErrors((shown) => Object.fromEntries(Object.entries(shown).filter(([name]) => !(name in changes))));
  };

  const showErrors = (found: FieldErrors) => {
    setErrors(found);
    // The messages are drawn first, so that the field and its message come into view together.
    setTimeout(() => leadToError(form.current, fields, found));
  };

  const handle: FormHandle = {
    showErrors,
    markSaved() {
      setSaved(latest.current.values);
      setTyped({});
      forgetDraft(KIV, draft);
    },
    clearPassword: password.clear,
  };

  async function submit(): Promise<void> {
    if (isSending) return;
    const demands = fields.filter((field) => isChecked(field, typed)).map((field) => demand(field, values[field.name]));
    const found = fieldProblems(KIV, demands, settings.variant === "relative");
    setSending(true);
    try {
      const problem = passwordKind === "none" ? undefined : await password.problem();
      if (problem) found.password = problem;
      if (Object.keys(found).length > 0) {
        onRefused?.(Object.keys(found));
        showErrors(found);
        return;
      }
      setErrors({});
      const { values: all, changes } = submission(context, fields, values, before);
      const secret = password.text ? { password: password.text } : {};
      await onSubmit({ values: { ...all, ...secret }, changes: { ...changes, ...secret } }, handle);
    } finally {
      setSending(false);
    }
  }

  return { context, fields, values, errors, change, submit, isSending, form, password, passwordKind, showErrors };
}

function leadToError(form: HTMLElement | null, fields: readonly FormField[], errors: FieldErrors): void {
  const order = [...fields.map(({ name }) => name), "password"];
  const first = order.find((name) => name in errors);
  const block = first && form?.querySelector(`[data-config-validator="${CSS.escape(first)}"]`);
  if (!block) return;
  block.scrollIntoView({ block: "center" });
  block.querySelector<HTMLElement>("input:not([disabled]), select, textarea")?.focus({ preventScroll: true });
}
