/*
 * Shows the patient step in one of three forms: a loading line, the details of the chosen patient,
 * or a field to find or register one. The userid comes from the search object, the loaded record
 * from the store. If only the userid is known, an effect requests the record. Once the record is
 * there, a layout effect hands it to the search, either as an address alone or as a restart with
 * the patient's preselected fields.
 */
import { type ReactNode, useEffect, useLayoutEffect } from "react";
import { translateIDType } from "../../../core/formats/identity-documents.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiActionRow, UiBadge, UiButton, UiIcon, UiTooltip } from "../../../kit/index.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { startNewPatientDraft } from "../../../staff/new-patient-drafts.ts";
import { canOperatorCreatePatient } from "../../../staff/staff-permissions.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { applyPatientAddress, resetSelectedUser, updatePatientData } from "./apply-patient.ts";
import type { ClinicPatient } from "./patient-preselection.ts";
import "./patient.css";

/** Lets an operator choose the patient before everything else, because every list depends on the patient. */
export function PatientCriterion() {
  // Both effects must stay above the early returns below, because hooks have to run in the same
  // order on each render.
  const search = useSearch();
  const { KIV, store, searchObject } = search;
  const { selectedUser, patient } = useSearchState((state) => state.searchPatient);
  const hasQuerystringUserid = useSearchState(({ originalQuery }) => !empty(originalQuery.querystring.userid));
  // This is a plain read and not a subscription, so a change of the userid alone does not render
  // the component again.
  const userid = searchObject.get("userid");

  useEffect(() => {
    // Reads the store here instead of using `selectedUser`, which would then be a dependency.
    // resetSelectedUser sets the user to null before it empties the userid, and a rerun in between
    // could load the old patient again.
    if (empty(userid) || store.getState().searchPatient.selectedUser) return;
    void store.dispatch(getPatient(KIV, userid));
  }, [KIV, store, userid]);

  // Uses a layout effect, which runs before the location criterion reads the patient's address.
  useLayoutEffect(() => {
    if (!selectedUser) return;
    // Needs both a userid in the original query and a fulfilled patient request. In that case only
    // the address is passed on, because updatePatientData would load the preselection over the
    // fields of the route and navigate again. The status is read from the store so that its change
    // alone does not rerun the effect and restart the search.
    const isFromRoute = hasQuerystringUserid && store.getState().searchPatient.patient.status === ApiStatus.fulfilled;
    if (isFromRoute) applyPatientAddress(search, selectedUser.raw);
    else updatePatientData(search, selectedUser.raw);
  }, [search, store, selectedUser, hasQuerystringUserid]);

  // The initial status counts as fetching, because the effect that sends the request runs only
  // after the first render. Without it, the search field would appear for a moment and take the
  // focus.
  const isFetching = patient.status === ApiStatus.initial || patient.status === ApiStatus.pending;
  // If the request ends without a user, `isFetching` is false and the code falls through to the
  // search field, so the operator can still choose a patient.
  if (!selectedUser && !empty(userid) && isFetching) {
    return (
      <section className="patient-criterion patient-criterion--loading" role="status">
        <UiIcon name="UserGroupLight" color="primary" size="large" />
        <span>{t("Kiv Search Criterion Loading", [t("Client: within a sentence")])}</span>
        <UiIcon name="SpinnerThirdSolid" color="primary" rotate />
      </section>
    );
  }
  // Checks the userid too, because `selectedUser` can be set before updatePatientData has written
  // the userid to the search object. Until then the search field stays.
  if (selectedUser && !empty(userid)) return <SelectedPatient patient={selectedUser.raw} />;
  const openNewPatientPage = () => {
    startNewPatientDraft(KIV);
    // Takes the route before changePage, while it is still the route of the search.
    const anchor = { page: "search", route: KIV.getCurrentRoute() };
    KIV.changePage("profile", "admin/profile/new", { anchor });
  };
  return (
    <section className="patient-criterion">
      <h2 className="patient-criterion__title">{t("Kiv Patient Criterion Title")}</h2>
      <p className="patient-criterion__text">{t("Kiv Patient Criterion Description")}</p>
      <PatientSearchField autoFocus />
      {canOperatorCreatePatient(KIV) && KIV.config.canChangePatient(KIV) && (
        <UiActionRow icon="UserPlusSolid" onClick={openNewPatientPage}>
          {t("Register User")}
        </UiActionRow>
      )}
    </section>
  );
}

/**
 * Leaves out the name as well if the value is undefined, null, false or an empty string. The
 * gender relies on this, since its expression gives false for an empty gender.
 */
const PatientDetail = ({ name, children }: { name: string; children: ReactNode }) =>
  children ? (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  ) : null;

function SelectedPatient({ patient }: { patient: ClinicPatient }) {
  const search = useSearch();
  const { KIV } = search;
  const { memberid, segments_info, idnumber, idtype, gender } = patient;
  // A patient without segments gets an empty list, so the length check below hides the whole
  // block.
  const segments = segments_info ?? [];
  const name = getFullName(patient).trim();
  return (
    <section className="patient-criterion" data-e2eid="patient-criterion">
      <div className="patient-criterion__head">
        <div>
          {KIV.isBaseResourceLoggedIn() ? (
            <strong className="patient-criterion__name">{name}</strong>
          ) : (
            <button
              type="button"
              className="patient-criterion__name"
              onClick={() => KIV.changePage("patients", `user/${encodePathSegment(memberid)}`)}
            >
              {name}
            </button>
          )}
          <div className="patient-criterion__id">{memberid}</div>
        </div>
        {KIV.config.canChangePatient(KIV) && (
          <UiButton type="text" size="small" onClick={() => resetSelectedUser(search)}>
            {t("Change Client")}
          </UiButton>
        )}
      </div>
      {segments.length > 0 && (
        <div className="patient-criterion__segments">
          {segments.map(({ title, label }) => (
            <UiTooltip key={title} text={title} maxWidth="500px">
              <UiBadge color={`#${label}`}>{title}</UiBadge>
            </UiTooltip>
          ))}
        </div>
      )}
      <dl className="patient-criterion__details">
        <PatientDetail name={translateIDType(KIV, idtype)}>{idnumber}</PatientDetail>
        <PatientDetail name={t("Birthday")}>{patient.birthday_formatted ?? patient.birthday}</PatientDetail>
        <PatientDetail name={t("Birthplace")}>{patient.birthplace}</PatientDetail>
        <PatientDetail name={t("Gender")}>
          {!empty(gender) && t(gender === "M" ? "KIV Gender Male" : "KIV Gender Female")}
        </PatientDetail>
      </dl>
    </section>
  );
}
