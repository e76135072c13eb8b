/*
 * Renders the map card with address and phone for appointments on site. What the card shows and
 * which parts react to a click depends on the user, the device and the clinic's settings.
 */
import { UiAreaMapCard, UiDivider, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isOnSiteReservation } from "../../../records/reservation-status.ts";
import { openRightMap } from "../../../services/navigation-apps.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { areaName } from "../appointment-texts.ts";
import { areaAddress, getLocationName, getLocationPhone, getMapCoordinates } from "./appointment-detail-texts.ts";

export function LocationBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  // Stays below useKiv, because React hooks must run in the same order on every render.
  if (!isOnSiteReservation(reservation)) return null;
  const { areaid } = reservation;
  const address = areaAddress(KIV, reservation);
  // Null if the map is hidden or a coordinate is missing. Spreading null below adds no props, and
  // showMap then turns the map off.
  const coordinates = getMapCoordinates(KIV, reservation);
  // The location page opens only if all of these hold. Otherwise the card gets null instead of a
  // click handler.
  const canOpenLocationPage =
    !KIV.isOneTimeUser() &&
    !KIV.isFromKEZ111() &&
    !KIV.config.isDesktop() &&
    KIV.TM.isMenuPageVisibileForUserRole("findLocation") &&
    !empty(areaid);
  return (
    <>
      <UiDivider />
      <UiAreaMapCard
        areaName={areaName(reservation)}
        // Omits the address if the top of the page already shows it.
        address={getLocationName(reservation) ? "" : address}
        phone={getLocationPhone(KIV, reservation)}
        addressOnClick={canOpenLocationPage ? () => KIV.goToLocationDetails(areaid ?? "", "reservations") : null}
        apiKey={KIV.config.getGoogleStaticMapAPIKey(KIV)}
        {...coordinates}
        showMap={coordinates !== null}
        mapOnClick={
          coordinates && !KIV.isKioskKiv()
            ? () => void openRightMap(KIV, coordinates.lat, coordinates.lng, address)
            : null
        }
        disablePointerEvents={KIV.isOneTimeUser()}
      />
    </>
  );
}
