import { UiFormField, useKiv } from "../../../kit/index.ts";
import { latePart } from "../../../kit/late-part.ts";
import { useOwnDetails } from "../../../kit/use-changes.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName } from "../../../records/user-fields.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { loadReservationsIfNeeded } from "../operations.ts";
import { setUser, useReservations, useReservationsDispatch } from "../store.ts";

/** Only portals have it on this page, and whoever comes from a booking must not wait for it. */
const select = latePart(async () => (await import("../../../kit/inputs/async-select.tsx")).UiAsyncSelect);

/** Lets a patient look at a relative's appointments. */
export function UserSelector() {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const userid = useReservations((state) => state.userid);
  useOwnDetails();
  const UiAsyncSelect = useLatePart(select, true);
  const user = KIV.getLoggedUserData();
  if (!user) return null;

  const relatives = Object.entries(user.parents ?? {}).map(([value, label]) => ({ value, label }));
  const people = [{ value: user.id ?? "", label: fullName(user) }, ...relatives];
  return (
    <div className="qv-appointments__person">
      <UiFormField title={t("Appointments Of")}>
        {UiAsyncSelect ? (
          <UiAsyncSelect
            options={people}
            defaultValue={people.find(({ value }) => value === userid)}
            onChange={({ value }) => {
              const [list = "reservations"] = /^reservations(\/cancel)?/.exec(KIV.getCurrentRoute() ?? "") ?? [];
              const route = value === user.id ? list : `${list}/userid/${pathSegment(value)}`;
              // A reload, or the way back from an appointment, shows the same person.
              KIV.navigate(route, { replace: true }, true);
              dispatch(setUser(value));
              dispatch(loadReservationsIfNeeded(KIV));
            }}
          />
        ) : (
          <div className="qv-choice" style={{ minHeight: "var(--ui-height-normal)" }}>
            {people.find(({ value }) => value === userid)?.label}
          </div>
        )}
      </UiFormField>
    </div>
  );
}
