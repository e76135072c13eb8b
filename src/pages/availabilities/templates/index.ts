/**
 * Templates of slot lists, booking summaries and parts of other pages that the app itself does not use. Views of single
 * clinics call `KIV.loadTemplatePages()` and then `loadRightTemplate` with the template's name. The component gallery
 * shows all of them.
 */
import {
  faAngleDown,
  faAngleLeft,
  faAngleRight,
  faAngleUp,
  faArrowLeft,
  faCalendarDays,
  faCalendarXmark,
  faChevronRight,
  faClock,
  faCopy,
  faHospital,
  faLocationDot,
  faPen,
  faUser,
  faUserDoctor,
  faUserPlus,
} from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../../core/kiv.ts";
import { templateEngine } from "../../../framework/templates.ts";
import "../../../shell/booking-form-fields/index.ts";
import "../../../shell/dialogs/index.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import "../../../scheduling/deferred/contact-fields.hbs";
import "../../../scheduling/deferred/patient-options.css";
import "../../../scheduling/deferred/patient-options.hbs";
import "./availabilities-admin-container-mobile.hbs";
import "./availabilities-admin-container.hbs";
import "./availabilities-admin-row-mobile.hbs";
import "./availabilities-admin-row.hbs";
import "./availabilities-fallback-deferred-banner.hbs";
import "./availabilities-fallback-multiple.hbs";
import "./availabilities-fallback.hbs";
import "./availabilities-lock-dialog.hbs";
import "./availabilities-multiple-container-mobile.hbs";
import "./availabilities-multiple-container.hbs";
import "./availabilities-multiple-row.hbs";
import "./availabilities-multiple-summary-mobile.hbs";
import "./availabilities-multiple-summary.hbs";
import "./availabilities-neighbour-dialog.hbs";
import "./availabilities-patient-data-container-mobile.hbs";
import "./availabilities-patient-data-container.hbs";
import "./availabilities-summary-dialog.hbs";
import "./availabilities-summary-mobile.hbs";
import "./availabilities-summary.hbs";
import "./availabilities-weekly-container-mobile.hbs";
import "./availabilities-weekly-container.hbs";
import "./availabilities-weekly-row-desktop.hbs";
import "./availabilities-weekly-row-mobile-mobile.hbs";
import "./find_location-area-item-mobile.hbs";
import "./find_location-areas-list-mobile.hbs";
import "./find_location-no-item-mobile.hbs";
import "./login-forgot-form-mobile.hbs";
import "./login-forgot-form.hbs";
import "./pay_later_container.hbs";
import { constantsForClinicViews } from "./constants-for-clinic-views.ts";
import "./pieces/slots-add-relative.hbs";
import "./pieces/slots-additional-information.hbs";
import "./pieces/slots-compared-insurance.hbs";
import "./pieces/slots-contacts-mobile.hbs";
import "./pieces/slots-contacts.hbs";
import "./pieces/slots-custom-fields.hbs";
import "./pieces/slots-date.hbs";
import "./pieces/slots-day-lines.hbs";
import "./pieces/slots-languages.hbs";
import "./pieces/slots-more.hbs";
import "./pieces/slots-neighbour-back.hbs";
import "./pieces/slots-no-result.hbs";
import "./pieces/slots-operator-patient-mobile.hbs";
import "./pieces/slots-operator-patient.hbs";
import "./pieces/slots-operator-time.hbs";
import "./pieces/slots-own-insurance.hbs";
import "./pieces/slots-paging.hbs";
import "./pieces/slots-patient-name.hbs";
import "./pieces/slots-patient-offers.hbs";
import "./pieces/slots-patient-search.hbs";
import "./pieces/slots-people-mobile.hbs";
import "./pieces/slots-people.hbs";
import "./pieces/slots-picture.hbs";
import "./pieces/slots-place.hbs";
import "./pieces/slots-price-box.hbs";
import "./pieces/slots-price-details.hbs";
import "./pieces/slots-price-note.hbs";
import "./pieces/slots-privacy.hbs";
import "./pieces/slots-rating.hbs";
import "./pieces/slots-risk-key.hbs";
import "./pieces/slots-row-price.hbs";
import "./pieces/slots-tip.hbs";
import "./pieces/slots-total.hbs";
import "./pieces/slots-waiting-list.hbs";
import "./profile-expired-form.hbs";
import "./reservations-header-client-table.hbs";
import "./reservations-my-no-future-reservations.hbs";
import "./templates.css";

// Runs on import, before `start`. The keys are the names that the markup uses, and they can differ
// from the names of the imported icons: `hospital-alt` stands for `faHospital`, and `calendar` for
// `faCalendarDays`. The tests find such an icon by the class `qv-icon-hospital-alt`, so renaming a
// key also affects markup and tests.
registerIcons({
  "angle-down": faAngleDown,
  "angle-left": faAngleLeft,
  "angle-right": faAngleRight,
  "angle-up": faAngleUp,
  "arrow-left": faArrowLeft,
  calendar: faCalendarDays,
  "calendar-times": faCalendarXmark,
  "chevron-right": faChevronRight,
  clock: faClock,
  copy: faCopy,
  "hospital-alt": faHospital,
  "map-marker-alt": faLocationDot,
  pen: faPen,
  user: faUser,
  "user-md": faUserDoctor,
  "user-plus": faUserPlus,
});

// Encodes one part of a URL, such as an id, so that its characters cannot act as separators: `1/2`
// becomes `1%2F2`, and `3&x=1#` becomes `3%26x%3D1%23`. Do not pass a whole URL, because its
// slashes and colons would be encoded too. Null and undefined give an empty string rather than the
// words "null" or "undefined", while 0 is kept as `0`.
templateEngine.registerHelper("uriPart", (value: unknown) => encodeURIComponent(String(value ?? "")));

/**
 * Adds the constants to the existing `KIV.constants` object instead of replacing it, so code that
 * already holds a reference to that object sees them too. A constant of the same name is
 * overwritten. The values are plain strings and numbers, so a second call changes nothing further.
 * Unlike the templates, the icons and the `uriPart` helper, which are registered as soon as the
 * module is imported, the constants exist only after this call.
 */
export function start(KIV: Kiv): undefined {
  Object.assign(KIV.constants, constantsForClinicViews);
}
