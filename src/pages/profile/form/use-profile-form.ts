import { useRef, useState } from "react";
import { forgetDraft, forgetSentDraft, keepDraft, readDraft } from "../../../core/memory/drafts.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { focusError } from "../../../shell/focus-error.ts";
import { textOfMarkup } from "../../../utilities/text.ts";
import { useNewPassword } from "../password/index.tsx";
import { fieldError } from "../validation/index.ts";
import { formFields } from "./fields.ts";
import { askedLater, isOnlyRead } from "./later.ts";
import { type FormContext, isBackOfficeForm, isRegistration } from "./policy.ts";
import type { FieldErrors, FormField, FormHandle, FormValues, ProfileFormProps } from "./types.ts";
import { startValues, submission } from "./values.ts";

/** A new account chooses a password, its owner may change it, nobody else has to do with one. */
function passwordKindOf({ KIV, settings }: FormContext): "none" | "new" | "change" {
  if (settings.part === "details") return "none";
  if (settings.variant === "editing") return settings.part === "password" ? "new" : "change";
  if (settings.variant === "invitation") return "new";
  return settings.variant === "registration" && KIV.config.isPatientValidationConfigEnabled() ? "new" : "none";
}

/** The form's state: what the record says, what has been typed since, and what is wrong with it. */
export function useProfileForm({ settings, user, draft, onSubmit, onRefused }: ProfileFormProps) {
  const KIV = useKiv();
  const fields = formFields({ KIV, settings, user });
  const [typed, setTyped] = useState<FormValues>(() => readDraft(KIV, draft));
  const [isRestored] = useState(() => Object.keys(typed).length > 0);
  const [saved, setSaved] = useState<FormValues>({});
  const [errors, setErrors] = useState<FieldErrors>({});
  const [isSending, showSending] = useState(false);
  // A second click may come before the first one is drawn.
  const isBusy = useRef(false);
  const setSending = (isOnItsWay: boolean) => {
    isBusy.current = isOnItsWay;
    showSending(isOnItsWay);
  };
  const form = useRef<HTMLFormElement>(null);

  const [later] = useState(() => askedLater({ KIV, settings, user }, fields));
  const isLaterOpen = later.some((name) => name in errors || Boolean(typed[name]));
  const [isLaterSeen, setLaterSeen] = useState(false);
  // What nobody has seen is not sent.
  const isSeen = ([name]: [string, unknown]) => isLaterSeen || isLaterOpen || !later.includes(name);
  const proposed = Object.fromEntries(Object.entries(settings.proposed ?? {}).filter(isSeen));
  const context: FormContext = { KIV, settings: { ...settings, proposed }, user };

  const passwordKind = passwordKindOf(context);
  const password = useNewPassword({ isOptional: passwordKind === "change" });

  const before = { ...startValues(context, fields), ...saved };
  // A draft may hold what this form no longer asks, or what has been locked since.
  const open = fields.filter(({ isLocked }) => !isLocked).map(({ name }) => name);
  const values = { ...before, ...Object.fromEntries(Object.entries(typed).filter(([name]) => open.includes(name))) };

  const latest = useRef({ values, typed });
  latest.current = { values, typed };

  const clearErrors = (names: string[]) =>
    setErrors((shown) => Object.fromEntries(Object.entries(shown).filter(([name]) => !names.includes(name))));

  const change = (changes: FormValues) => {
    const next = { ...latest.current.typed, ...changes };
    latest.current.typed = next;
    setTyped(next);
    const work = KIV.isLoggedIn() ? ({ kind: "form", route: KIV.getCurrentRoute() ?? "" } as const) : undefined;
    keepDraft(KIV, draft, next, undefined, work);
    clearErrors(Object.keys(changes));
  };

  const changePassword = (text: string) => {
    password.change(text);
    clearErrors(["password"]);
  };

  const showErrors = (found: FieldErrors, reason?: string) => {
    // The platform writes its own as markup.
    setErrors(Object.fromEntries(Object.entries(found).map(([name, text]) => [name, textOfMarkup(String(text))])));
    const asked = [...fields.filter((field) => !isOnlyRead(settings, field)).map(({ name }) => name), "password"];
    const texts = Object.values(found);
    // The platform may refuse what this form does not ask; "This field is required." alone would say nothing then.
    if (texts.length > 0 && !asked.some((name) => name in found)) {
      KIV.execute("KIV:alert", { type: "danger", msg: reason || texts.join(" ") });
    }
    // The messages are drawn first, so that the field and its message come into view together.
    setTimeout(() => leadToError(form.current, fields, found));
  };

  const latestSubmit = useRef<() => Promise<void>>(undefined);
  /** For what has been sent just now: its answer may come when something else was entered, or sent. */
  const handleOf = (sent: FormValues): FormHandle => ({
    showErrors,
    markSaved() {
      const { typed } = latest.current;
      const since = Object.fromEntries(Object.entries(typed).filter(([name, value]) => value !== sent[name]));
      const hasMore = Object.keys(since).length > 0;
      // The form may have been left, and the next person's data stand under the same name.
      if (!hasMore) forgetSentDraft(KIV, draft, typed);
      setSaved(sent);
      setTyped(since);
      return hasMore;
    },
    clearPassword: () => password.change(""),
    sendAgain: () => void latestSubmit.current?.(),
  });

  async function submit(): Promise<void> {
    if (isBusy.current) return;
    const isRelative = settings.variant === "relative" || settings.isAboutRelative === true;
    const country = values.country ?? user.country;
    const checks = {
      isRelative,
      isByStaff: isBackOfficeForm(context),
      isRegistration: isRegistration(context),
      country,
      idtype: values.idtype,
    };
    const problems = fields.map((field) => {
      const value = values[field.name];
      return [
        field.name,
        fieldError(KIV, field, value, { ...checks, isStored: !checks.isRegistration && value === before[field.name] }),
      ];
    });
    const found: FieldErrors = Object.fromEntries(problems.filter(([, problem]) => problem));
    setSending(true);
    // Whoever is signed in by then may be somebody else, whose password this must not become.
    const outcome = awaitOutcome(KIV, { about: "" });
    try {
      const problem = passwordKind === "none" ? undefined : await password.problem();
      if (!outcome.isHere()) {
        outcome.tell({ type: "warning", msg: t("Kiv Profile Left Unsaved") });
        return;
      }
      if (problem) found.password = problem;
      if (Object.keys(found).length > 0) {
        onRefused?.(Object.keys(found));
        showErrors(found);
        return;
      }
      setErrors({});
      const { values: all, changes } = submission(context, fields, values, before);
      const secret: FormValues = password.text.trim() ? { password: password.text } : {};
      await onSubmit({ values: { ...all, ...secret }, changes: { ...changes, ...secret } }, handleOf(values));
    } finally {
      setSending(false);
    }
  }

  latestSubmit.current = submit;

  const discard = () => {
    forgetDraft(KIV, draft);
    latest.current.typed = {};
    setTyped({});
    setErrors({});
  };

  return {
    discard,
    unsaved: isRestored ? fields.filter(({ name }) => values[name] !== before[name]) : [],
    context,
    fields,
    later,
    isLaterOpen,
    showLater: () => setLaterSeen(true),
    values,
    errors,
    change,
    submit,
    isSending,
    form,
    password: { ...password, change: changePassword },
    passwordKind,
    showErrors,
  };
}

function leadToError(form: HTMLElement | null, fields: readonly FormField[], errors: FieldErrors): void {
  const order = [...fields.map(({ name }) => name), "password"];
  const first = order.find((name) => name in errors);
  const block = first && form?.querySelector(`[data-config-validator="${CSS.escape(first)}"]`);
  if (!block) return;
  block.scrollIntoView({ block: "center" });
  focusError(block.querySelector<HTMLElement>("input:not([disabled]), select, textarea"), { preventScroll: true });
}
