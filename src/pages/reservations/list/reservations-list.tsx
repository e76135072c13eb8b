/*
 * Shows reservations as two groups of cards, with notices and, where it applies, a person selector
 * above them. On mount an effect dispatches the load. After that the component just follows the
 * store: `requesting` swaps the spinner for the cards, and `data` is split into the `active` and
 * `past` groups on every render. `isCancelList` is passed on to the notices, the grouping and the
 * cards, so one component serves both the normal and the cancel page.
 */
import { useEffect } from "react";
import { LAUNCHERS_WITH_OWN_CLOSE_BUTTON } from "../../../core/app-constants.ts";
import { UiButton, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { EmptyStateCard, FadeTransition, SvgSpinner } from "../../../shell/components/index.ts";
import { useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isPortalFamilySelectorVisible } from "../list-user.ts";
import { useReservationsDispatch, useReservationsState } from "../store.ts";
import { loadReservationsIfNeeded, waitForReservationsSync } from "../thunks.ts";
import { getListedReservations } from "./listed-reservations.ts";
import { ReservationCard } from "./reservation-card.tsx";
import { UserSelector } from "./user-selector.tsx";
import "../../../shell/appointment-status.css";
import "./list.css";

interface ReservationsListProps {
  /** Translation key of the page's title. */
  title: string;
  /**
   * Shows cancelled appointments instead of past ones in the second group, and picks the matching
   * heading and banner.
   */
  isCancelList: boolean;
}

export function ReservationsList({ title, isCancelList }: ReservationsListProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const { requesting, data } = useReservationsState((state) => state.reservations);
  // The second argument turns true only when no request is running, because until then the cards
  // are faded out and there is no list to scroll back to.
  useRestoredListPosition(KIV, !requesting);
  const { active, past } = getListedReservations(KIV, data, isCancelList);

  // Runs on mount and again only if `KIV` or `dispatch` changes. The wait for the sync is
  // dispatched second and only if the setting is on; it does not hold up the first load.
  useEffect(() => {
    dispatch(loadReservationsIfNeeded(KIV));
    const mustWaitForSync = KIV.config.isSettingOn("waitForReservationsSyncd");
    if (mustWaitForSync) dispatch(waitForReservationsSync(KIV));
  }, [KIV, dispatch]);

  return (
    <div className="qv-appointments" data-e2eid="reservations-container">
      <h1>{t(title)}</h1>
      <ListNotices isCancelList={isCancelList} />
      {isPortalFamilySelectorVisible(KIV) && <UserSelector />}
      <div className="qv-appointments__lists">
        <FadeTransition in={requesting} className="qv-appointments__spinner">
          <SvgSpinner size="large" />
        </FadeTransition>
        <FadeTransition in={!requesting}>
          {active.length > 0 ? (
            <ReservationCards reservations={active} isCancelList={isCancelList} />
          ) : (
            <NoUpcomingAppointments />
          )}
          {/* Shows the search button to one-time users, who may have no menu. */}
          {active.length > 0 && KIV.config.isOtuFirst(KIV) && <SearchButton />}
          {past.length > 0 && (
            <>
              <h2 className="qv-appointments__heading">
                {isCancelList ? t("KIV Cancelled Appointments") : t("Past Appointments")}
              </h2>
              <ReservationCards reservations={past} isCancelList={isCancelList} />
            </>
          )}
        </FadeTransition>
      </div>
    </div>
  );
}

function ListNotices({ isCancelList }: { isCancelList: boolean }) {
  const KIV = useKiv();
  // Either condition is enough: a certified user, or an external user whom the configuration
  // allows to view reservations. Only when both fail does the explanatory notice appear.
  const canView =
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "reservations", "view");
  const banner = KIV.config.getInstanceConfig(isCancelList ? "cancelReservationsBanner" : "myReservationsBanner");
  // An empty entry stands for "no notice" and is skipped below, so the result is zero, one or two
  // boxes. The text itself is the React key.
  const notices = [canView ? "" : t("KIV No Certified User Reservation Page Banner"), banner];
  return notices.map(
    (notice) =>
      !empty(notice) && (
        <div key={notice} className="qv-alert qv-customer-alert">
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
          <UiText size="medium" isClinicText dangerouslySetInnerHTML={notice} />
        </div>
      ),
  );
}

const ReservationCards = ({
  reservations,
  isCancelList,
}: {
  reservations: ReservationFields[];
  isCancelList: boolean;
}) => (
  <div className="qv-appointments__cards">
    {reservations.map((reservation) => (
      <ReservationCard key={reservation.resid} reservation={reservation} isCancelList={isCancelList} />
    ))}
  </div>
);

/**
 * Used in two places that exclude each other: inside the empty state when `active` has no entries,
 * and below the cards for one-time users when it has some. It therefore never appears twice.
 */
function SearchButton() {
  const KIV = useKiv();
  // All three conditions must hold, otherwise the component renders nothing, also inside the empty
  // state card.
  const canSearch =
    KIV.TM.isMenuPageVisibileForUserRole("search") &&
    !KIV.isFromKEZ111() &&
    !LAUNCHERS_WITH_OWN_CLOSE_BUTTON.includes(KIV.config.getKIVLauncherOrigin(KIV) ?? "");
  return (
    canSearch && (
      <div className="qv-customer-hide-reservation">
        <UiButton onClick={() => KIV.changePage("search")}>{t("Make a Reservation")}</UiButton>
      </div>
    )
  );
}

const NoUpcomingAppointments = () => (
  <EmptyStateCard icon="CalendarXmarkLight" title={t("No Future Appts")}>
    <SearchButton />
  </EmptyStateCard>
);
