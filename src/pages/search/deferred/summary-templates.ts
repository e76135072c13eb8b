/** Registers the templates and icons of the request page. */
import { faUserPlus } from "@fortawesome/free-solid-svg-icons";
import "../../../shell/booking-form-fields/index.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import "../../../scheduling/deferred/contact-fields.hbs";
import "../../../scheduling/deferred/patient-options.css";
import "../../../scheduling/deferred/patient-options.hbs";
import "../../../shell/common/back-button.hbs";
import "./deferred-request-header.hbs";
import "./requested-service.hbs";
import "./summary_deferred.hbs";
import "./summary_deferred-mobile.hbs";
import "./thanks_page.hbs";
import "./summary.css";

// Runs when this module is first imported, after the template imports above. The view and its test
// import the module only for these effects, so the icon is registered before either of them
// renders.
registerIcons({ "user-plus": faUserPlus });
