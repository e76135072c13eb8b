/*
 * Renders a select with the logged-in user and the family members, and switches the list to
 * whoever is chosen. A choice first rewrites the URL, then sets the person in the store, then asks
 * for that person's reservations.
 */
import { UiFormField, useKiv } from "../../../kit/index.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { useRerenderOnFamilyChange } from "../../../kit/use-rerender.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { setListUser, useReservationsDispatch, useReservationsState } from "../store.ts";
import { loadReservationsIfNeeded } from "../thunks.ts";

/** Loads the selector only when it is needed, because only portals show it on this page. */
const lazyUserSelect = createLazyComponentLoader(
  async () => (await import("../../../kit/inputs/async-select.tsx")).UiAsyncSelect,
);

/** Lets the user switch to a family member's appointments. */
export function UserSelector() {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const userid = useReservationsState((state) => state.userid);
  useRerenderOnFamilyChange();
  // The hooks stand above the early return because React needs them to run in the same order on
  // every render. Until the select has loaded, this value is empty and the current person's name
  // is shown as plain text.
  const UiAsyncSelect = useLazyComponent(lazyUserSelect, true);
  const user = KIV.getLoggedUserData();
  if (!user) return null;

  // `parents` maps ids to names, so `{ "2": "Leo" }` becomes `{ value: "2", label: "Leo" }`. The
  // user's own entry is put in front of these.
  const familyMembers = Object.entries(user.parents ?? {}).map(([value, label]) => ({ value, label }));
  const userOptions = [{ value: user.id ?? "", label: getFullName(user) }, ...familyMembers];
  return (
    <div className="qv-appointments__person">
      <UiFormField title={t("Appointments Of")}>
        {UiAsyncSelect ? (
          <UiAsyncSelect
            options={userOptions}
            defaultValue={userOptions.find(({ value }) => value === userid)}
            onChange={({ value }) => {
              // Keeps only the list part of the route, so a choice does not pile up on an earlier
              // one: from `reservations/cancel/userid/2`, choosing "3" gives
              // `reservations/cancel/userid/3`, and choosing oneself gives `reservations/cancel`.
              // Any other route falls back to `reservations`.
              const [listRoute = "reservations"] = /^reservations(\/cancel)?/.exec(KIV.getCurrentRoute() ?? "") ?? [];
              const route = value === user.id ? listRoute : `${listRoute}/userid/${encodePathSegment(value)}`;
              // Saves the selected person in the URL, so that a reload or the back button shows the same person.
              KIV.navigate(route, { replace: true }, true);
              // The person must be set before the load is dispatched, so that the load finds the
              // new one in the store.
              dispatch(setListUser(value));
              dispatch(loadReservationsIfNeeded(KIV));
            }}
          />
        ) : (
          <div className="qv-choice" style={{ minHeight: "var(--ui-height-normal)" }}>
            {userOptions.find(({ value }) => value === userid)?.label}
          </div>
        )}
      </UiFormField>
    </div>
  );
}
