import { useEffect } from "react";
import { launchersWithOwnClose } from "../../../core/secondary-constants.ts";
import { UiButton, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { FadeTransition, StateCard, SvgSpinner } from "../../../shell/components/index.ts";
import { useKeptPlace } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { loadReservationsIfNeeded, waitForReservationsSync } from "../operations.ts";
import { isPortalFamilySelectorVisible } from "../person.ts";
import { useReservations, useReservationsDispatch } from "../store.ts";
import { ReservationCard } from "./reservation-card.tsx";
import { listedReservations } from "./selection.ts";
import { UserSelector } from "./user-selector.tsx";
import "../../../shell/appointment-status.css";
import "./list.css";

interface ReservationsListProps {
  /** Key of the page's title. */
  title: string;
  isCancel: boolean;
}

export function ReservationsList({ title, isCancel }: ReservationsListProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const { requesting, data } = useReservations((state) => state.reservations);
  useKeptPlace(KIV, !requesting);
  const { active, past } = listedReservations(KIV, data, isCancel);

  useEffect(() => {
    dispatch(loadReservationsIfNeeded(KIV));
    const waits = KIV.config.isSettingOn("waitForReservationsSyncd");
    if (waits) dispatch(waitForReservationsSync(KIV));
  }, [KIV, dispatch]);

  return (
    <div className="qv-appointments" data-e2eid="reservations-container">
      <h1>{t(title)}</h1>
      <Notices isCancel={isCancel} />
      {isPortalFamilySelectorVisible(KIV) && <UserSelector />}
      <div className="qv-appointments__lists">
        <FadeTransition in={requesting} className="qv-appointments__spinner">
          <SvgSpinner size="large" />
        </FadeTransition>
        <FadeTransition in={!requesting}>
          {active.length > 0 ? <Cards reservations={active} isCancel={isCancel} /> : <NothingToCome />}
          {/* Whoever has come for one visit may have no menu. */}
          {active.length > 0 && KIV.config.isOtuFirst(KIV) && <SearchButton />}
          {past.length > 0 && (
            <>
              <h2 className="qv-appointments__heading">
                {isCancel ? t("KIV Cancelled Appointments") : t("Past Appointments")}
              </h2>
              <Cards reservations={past} isCancel={isCancel} />
            </>
          )}
        </FadeTransition>
      </div>
    </div>
  );
}

function Notices({ isCancel }: { isCancel: boolean }) {
  const KIV = useKiv();
  const mayView =
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "reservations", "view");
  const banner = KIV.config.getInstanceConfig(isCancel ? "cancelReservationsBanner" : "myReservationsBanner");
  const notices = [mayView ? "" : t("KIV No Certified User Reservation Page Banner"), banner];
  return notices.map(
    (notice) =>
      !empty(notice) && (
        <div key={notice} className="qv-alert qv-customer-alert">
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
          <UiText size="medium" dangerouslySetInnerHTML={notice} />
        </div>
      ),
  );
}

const Cards = ({ reservations, isCancel }: { reservations: ReservationFields[]; isCancel: boolean }) => (
  <div className="qv-appointments__cards">
    {reservations.map((reservation) => (
      <ReservationCard key={reservation.resid} reservation={reservation} isCancel={isCancel} />
    ))}
  </div>
);

function SearchButton() {
  const KIV = useKiv();
  const canSearch =
    KIV.TM.isMenuPageVisibileForUserRole("search") &&
    !KIV.isFromKEZ111() &&
    !launchersWithOwnClose.includes(KIV.config.getKIVLauncherOrigin(KIV) ?? "");
  return (
    canSearch && (
      <div className="qv-customer-hide-reservation">
        <UiButton onClick={() => KIV.changePage("search")}>{t("Make a Reservation")}</UiButton>
      </div>
    )
  );
}

const NothingToCome = () => (
  <StateCard icon="CalendarXmarkLight" title={t("No Future Appts")}>
    <SearchButton />
  </StateCard>
);
