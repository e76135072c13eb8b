/*
 * Shows the map card for the place of an on-site appointment and renders nothing for other
 * appointments. Address, phone and map centre come from texts.ts, which already turns whatever
 * must stay hidden into an empty text or null. This block adds the decisions on which parts can be
 * clicked.
 */
import { UiAreaMapCard, UiDivider, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isOnSiteReservation } from "../../../records/reservation-status.ts";
import { openRightMap } from "../../../services/navigation-apps.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { areaName } from "../appointment-texts.ts";
import { areaAddress, areaPhone, mapCentre, siteName } from "./texts.ts";

export function PlaceBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  if (!isOnSiteReservation(reservation)) return null;
  const { areaid } = reservation;
  const address = areaAddress(KIV, reservation);
  // Null without usable coordinates. Spreading null into the card's props adds nothing, and
  // showMap and mapOnClick then go off as well.
  const centre = mapCentre(KIV, reservation);
  // The area id is part of this condition, so a card without one gets null instead of a click
  // handler.
  const leadsToArea =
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
        // The street stands at the head of the page.
        address={siteName(reservation) ? "" : address}
        phone={areaPhone(KIV, reservation)}
        addressOnClick={leadsToArea ? () => KIV.goToLocationDetails(areaid ?? "", "reservations") : null}
        apiKey={KIV.config.getGoogleStaticMapAPIKey(KIV)}
        {...centre}
        showMap={centre !== null}
        mapOnClick={centre && !KIV.isKioskKiv() ? () => void openRightMap(KIV, centre.lat, centre.lng, address) : null}
        disablePointerEvents={KIV.isOneTimeUser()}
      />
    </>
  );
}
