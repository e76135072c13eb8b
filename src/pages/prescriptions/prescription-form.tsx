/*
 * Renders the form that looks up a prescription, and carries out the lookup. Typed values live in
 * the component's state; the code and the idnumber also go into a draft, which is read when the
 * form mounts. On submit the values are normalized and checked. A paper prescription then leads
 * straight to the service search, while an electronic one is fetched and handed to `onFound`. The
 * clinic's configuration decides which fields are shown and which checks apply.
 */
import { type FormEvent, type ReactNode, useId, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { UiIcon, useKiv } from "../../kit/index.ts";
import { createPrescriptionDraftStorage } from "../../records/prescription-draft.ts";
import { addServicesToPrescriptionSearch } from "../../records/prescription-requests.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import { addPatientToRoute, openSearchForNewBooking } from "../../scheduling/booking-draft.ts";
import type { CriteriaFields } from "../../scheduling/criteria.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { normalizeCode } from "../../utilities/text.ts";
import { tryFetchPrescribedServices } from "./fetch-prescribed-services.ts";
import { parsePriorities } from "./priorities.ts";

const ELECTRONIC_KIND = "0";
const PAPER_KIND = "1";
/** A clinic's priority with this key means "no priority". */
const NO_PRIORITY_KEY = "default";

interface FormValues {
  kind: string;
  code: string;
  idnumber: string;
  priority: string;
}

/**
 * Returns the translated message for the first problem, or undefined if the form may be sent. The
 * idnumber is checked before the code, so if both are empty, only the idnumber is reported.
 * Without the first setting, neither of them is required here. Expects normalized values.
 */
function getFormError(KIV: Kiv, { code, idnumber, priority }: FormValues): string | undefined {
  const { config } = KIV;
  if (config.isPrescriptionPriorityConvenzionato()) {
    if (empty(idnumber)) return t("Idnumber incorrect form");
    if (empty(code)) return t("Prescription Code Required");
  }
  const isCompulsory = config.isCompulsory(config.getInstanceConfig("prescriptionPolicy")?.kivPriority);
  return isCompulsory && priority === NO_PRIORITY_KEY ? t("Prescription Priority Required") : undefined;
}

/**
 * Passes the generated id to `children` as a function argument, so that the label's `htmlFor` and
 * the control inside share the same id, however often the field is used on a page.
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

interface PrescriptionFormProps {
  person: CriteriaFields;
  onFound: (search: PrescriptionSearch) => void;
}

export function PrescriptionForm({ person, onFound }: PrescriptionFormProps) {
  const KIV = useKiv();
  const draft = createPrescriptionDraftStorage(KIV, person.userid);
  // The initializer runs only on mount, so later renders do not overwrite typed text with the
  // draft. The draft is spread last and therefore wins over the defaults before it.
  const [values, setValues] = useState<FormValues>(() => ({ kind: ELECTRONIC_KIND, priority: "", ...draft.load() }));
  const [isSending, setSending] = useState(false);
  // Controls the selectors for kind and priority together, and also whether the priority is part
  // of the search.
  const hasPriorities = !KIV.config.isPrescriptionPriorityConvenzionato();
  // Returns the change handler for one field, usable for inputs and selects alike. Only the code
  // and the idnumber are written to the draft, on each change and exactly as typed; normalizing
  // waits until submit.
  const createChangeHandler =
    (field: keyof FormValues) =>
    ({ target: { value } }: { target: { value: string } }) => {
      setValues({ ...values, [field]: value });
      if (field === "code" || field === "idnumber") draft.save({ [field]: value });
    };

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The button is only marked with `aria-disabled` and can still submit, so this check is what
    // prevents a second request while one is running.
    if (isSending) return;
    KIV.execute("KIV:clearAlert");
    // Works on a copy, so the inputs keep showing what the user typed. The checks below see the
    // normalized text, which means that input normalized to an empty string counts as missing.
    const normalizedValues = { ...values, code: normalizeCode(values.code), idnumber: normalizeCode(values.idnumber) };
    const formError = getFormError(KIV, normalizedValues);
    if (formError) {
      KIV.execute("KIV:alert", { type: "danger", msg: formError });
      return;
    }
    const { kind, code, idnumber, priority } = normalizedValues;
    // A paper prescription has nothing to fetch: the code and the idnumber are dropped, and only
    // the priority joins the person's data in the new search.
    if (kind === PAPER_KIND) {
      openSearchForNewBooking(KIV, { ...person, priority }, { entity: "activity", isPrescribed: true });
      return;
    }
    const search: PrescriptionSearch = {
      user_idnumber: idnumber,
      prescription_code: code,
      ...(hasPriorities && { prescription_priority: priority }),
    };
    setSending(true);
    const response = await tryFetchPrescribedServices(KIV, search);
    setSending(false);
    // The user may have left the page during the request. A late response must then neither show
    // an alert nor open a prescription.
    if (KIV.getCurrentPage() !== "prescriptions" || !response) return;
    if (response.result !== "OK") {
      KIV.execute("KIV:alert", { type: "danger", msg: response.msg });
      return;
    }
    // Reached only after an OK response, so a failed search leaves the draft as it was and the
    // user can correct the input.
    draft.complete(code);
    onFound(addServicesToPrescriptionSearch(search, response));
  };

  return (
    <form className="qv-card qv-stack" onSubmit={(event) => void submit(event)} noValidate>
      <h1 className="qv-card__title">{t("Rx Title")}</h1>
      {hasPriorities && (
        <Field label={t("Rx Type")}>
          {(id) => (
            <select id={id} className="qv-input" value={values.kind} onChange={createChangeHandler("kind")}>
              <option value={ELECTRONIC_KIND}>{t("Rx Digital")}</option>
              <option value={PAPER_KIND}>{t("Rx Paper")}</option>
            </select>
          )}
        </Field>
      )}
      {values.kind === ELECTRONIC_KIND && (
        <>
          <Field label={t("Prescription Code")}>
            {(id) => (
              <input
                id={id}
                className="qv-input"
                autoComplete="off"
                autoCapitalize="characters"
                value={values.code}
                onChange={createChangeHandler("code")}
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
                value={values.idnumber}
                onChange={createChangeHandler("idnumber")}
              />
            )}
          </Field>
        </>
      )}
      {hasPriorities && (
        <Field label={t("Prescription Priority")}>
          {(id) => (
            <select id={id} className="qv-input" value={values.priority} onChange={createChangeHandler("priority")}>
              <option value="">{t("No Prescription Priority: answer")}</option>
              {parsePriorities(KIV.config.getInstanceConfig("kivPriorityOptions")).map(({ key, label }) => (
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
      <SearchWithoutPrescriptionLink person={person} />
    </form>
  );
}

/**
 * Link to the clinic's other search, for patients without a prescription. Renders nothing if the clinic has no other
 * search.
 */
function SearchWithoutPrescriptionLink({ person }: { person: CriteriaFields }) {
  const KIV = useKiv();
  const { config } = KIV;
  // Takes the first configured search that is not this page, with the default before the second.
  // For example, "prescriptions" and "activity" give "activity". If neither qualifies, the
  // destructured value is undefined.
  const [searchEntity] = [config.getDefaultSearchEntity(), config.getSecondSearchEntity()].filter(
    (entity) => entity && entity !== "prescriptions",
  );
  if (!searchEntity) return null;
  return (
    <button
      type="button"
      className="qv-link"
      onClick={() => KIV.changePage("search", addPatientToRoute(searchEntity, person))}
    >
      {t("Rx Without")}
    </button>
  );
}
