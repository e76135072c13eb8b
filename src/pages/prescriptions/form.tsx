/*
 * Lets the user type a prescription and looks up its services. Submitting cleans the codes, checks
 * them with mistakeIn, and then takes one of two ways: a paper prescription starts the visit at
 * once, while an electronic one is requested and passed to onFound with its services. Code and
 * identity number are also kept outside the component while they are typed, so a new form starts
 * with them. OtherSearch, at the foot of the form, leads to the clinic's other search.
 */
import { type FormEvent, type ReactNode, useId, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { UiIcon, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import { withServices } from "../../records/prescription-services.ts";
import { typedPrescription } from "../../records/typed-prescription.ts";
import { empty } from "../../utilities/emptiness.ts";
import { plainCode } from "../../utilities/text.ts";
import type { VisitFields } from "../../visit/answers.ts";
import { routeForSamePerson, startVisit } from "../../visit/visit.ts";
import { priorityChoices } from "./priorities.ts";
import { findPrescribed } from "./request.ts";

const ELECTRONIC = "0";
const CLASSIC = "1";
/** A priority of this name stands for none. */
const UNDECIDED = "default";

interface Typed {
  kind: string;
  code: string;
  idnumber: string;
  priority: string;
}

/**
 * Expects codes that plainCode has already cleaned. Only the first mistake is reported, the
 * identity number before the code, and undefined means that the search may go on.
 */
function mistakeIn(KIV: Kiv, { code, idnumber, priority }: Typed): string | undefined {
  const { config } = KIV;
  if (config.isPrescriptionPriorityConvenzionato()) {
    if (empty(idnumber)) return t("Idnumber incorrect form");
    if (empty(code)) return t("Prescription Code Required");
  }
  const isCompulsory = config.isCompulsory(config.getInstanceConfig("prescriptionPolicy")?.kivPriority);
  return isCompulsory && priority === UNDECIDED ? t("Prescription Priority Required") : undefined;
}

/**
 * The children are a function so that the control can take the generated id, which ties the label
 * to it.
 */
const Field = ({ label, children }: { label: string; children: (id: string) => ReactNode }) => {
  const id = useId();
  return (
    <div>
      <label className="qv-label" htmlFor={id}>
        {label}
      </label>
      {children(id)}
    </div>
  );
};

interface RequestFormProps {
  person: VisitFields;
  onFound: (search: PrescriptionSearch) => void;
}

export function RequestForm({ person, onFound }: RequestFormProps) {
  const KIV = useKiv();
  const kept = typedPrescription(KIV, person.userid);
  // The initializer runs on the first render only. What was kept is spread last and so replaces
  // the defaults.
  const [typed, setTyped] = useState<Typed>(() => ({ kind: ELECTRONIC, priority: "", ...kept.read() }));
  const [isSending, setSending] = useState(false);
  // Where this is false, the form shows neither the type nor the priority, and mistakeIn insists
  // on both codes instead.
  const hasPriorities = !KIV.config.isPrescriptionPriorityConvenzionato();
  const change =
    (field: keyof Typed) =>
    ({ target: { value } }: { target: { value: string } }) => {
      setTyped({ ...typed, [field]: value });
      // Type and priority live in the component's state alone and are gone once the form is
      // unmounted.
      if (field === "code" || field === "idnumber") kept.keep({ [field]: value });
    };

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The button is marked with aria-disabled, which does not stop clicks or the Enter key, so a
    // second submission has to be turned away here.
    if (isSending) return;
    KIV.execute("KIV:clearAlert");
    // A cleaned copy: the inputs go on showing what the user typed.
    const entered = { ...typed, code: plainCode(typed.code), idnumber: plainCode(typed.idnumber) };
    const mistake = mistakeIn(KIV, entered);
    if (mistake) {
      KIV.execute("KIV:alert", { type: "danger", msg: mistake });
      return;
    }
    const { kind, code, idnumber, priority } = entered;
    // No request is made for paper. The priority travels with the visit, and nothing typed as a
    // code is passed on.
    if (kind === CLASSIC) {
      startVisit(KIV, { ...person, priority }, { entity: "activity", isPrescribed: true });
      return;
    }
    // Without priorities the key is left out altogether, rather than sent empty.
    const search: PrescriptionSearch = {
      user_idnumber: idnumber,
      prescription_code: code,
      ...(hasPriorities && { prescription_priority: priority }),
    };
    setSending(true);
    const answer = await findPrescribed(KIV, search);
    // Comes before the checks below, so that the button is released even when there is no answer
    // to work with.
    setSending(false);
    // The user may have gone to another page during the request; an alert or a new step would then
    // appear in the wrong place.
    if (KIV.getCurrentPage() !== "prescriptions" || !answer) return;
    if (answer.result !== "OK") {
      KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
      return;
    }
    // Reached only with an OK answer, so a refused prescription leaves what was typed in place for
    // correction.
    kept.settle(code);
    onFound(withServices(search, answer));
  };

  return (
    <form className="qv-card qv-stack" onSubmit={(event) => void submit(event)} noValidate>
      <h1 className="qv-card__title">{t("Rx Title")}</h1>
      {hasPriorities && (
        <Field label={t("Rx Type")}>
          {(id) => (
            <select id={id} className="qv-input" value={typed.kind} onChange={change("kind")}>
              <option value={ELECTRONIC}>{t("Rx Digital")}</option>
              <option value={CLASSIC}>{t("Rx Paper")}</option>
            </select>
          )}
        </Field>
      )}
      {typed.kind === ELECTRONIC && (
        <>
          <Field label={t("Prescription Code")}>
            {(id) => (
              <input
                id={id}
                className="qv-input"
                autoComplete="off"
                autoCapitalize="characters"
                value={typed.code}
                onChange={change("code")}
              />
            )}
          </Field>
          <Field label={t("Idnumber")}>
            {(id) => (
              <input
                id={id}
                className="qv-input"
                autoComplete="off"
                autoCapitalize="characters"
                value={typed.idnumber}
                onChange={change("idnumber")}
              />
            )}
          </Field>
        </>
      )}
      {hasPriorities && (
        <Field label={t("Prescription Priority")}>
          {(id) => (
            <select id={id} className="qv-input" value={typed.priority} onChange={change("priority")}>
              <option value="">{t("No Prescription Priority: answer")}</option>
              {priorityChoices(KIV.config.getInstanceConfig("kivPriorityOptions")).map(({ key, label }) => (
                <option key={`${key}-${label}`} value={key}>
                  {label}
                </option>
              ))}
            </select>
          )}
        </Field>
      )}
      <button type="submit" className="qv-button qv-button--primary" aria-disabled={isSending} aria-busy={isSending}>
        {t("Search")}
        {isSending && <UiIcon name="SpinnerThirdSolid" size="medium" rotate />}
      </button>
      <OtherSearch person={person} />
    </form>
  );
}

/** Whoever has no prescription at hand goes on to the clinic's other search, where it has one. */
function OtherSearch({ person }: { person: VisitFields }) {
  const KIV = useKiv();
  const { config } = KIV;
  // The default search wins if it qualifies, the second one is the fallback. With "activity" and
  // "prescriptions" the link leads to "activity".
  const [other] = [config.getDefaultSearchEntity(), config.getSecondSearchEntity()].filter(
    (entity) => entity && entity !== "prescriptions",
  );
  if (!other) return null;
  return (
    <button
      type="button"
      className="qv-link"
      onClick={() => KIV.changePage("search", routeForSamePerson(other, person))}
    >
      {t("Rx Without")}
    </button>
  );
}
