/** Registers the templates and icons of the request page. */
import { faUserPlus } from "@fortawesome/free-solid-svg-icons";
import "../../../shell/custom-fields/index.ts";
import { registerIcons } from "../../../shell/icons.ts";
import "../../../scheduling/deferred/contact-fields.hbs";
import "../../../scheduling/deferred/people-choice.css";
import "../../../scheduling/deferred/people-choice.hbs";
import "../../../shell/common/way-back.hbs";
import "./request-head.hbs";
import "./requested-service.hbs";
import "./summary_deferred.hbs";
import "./summary_deferred-mobile.hbs";
import "./thanks_page.hbs";
import "./summary.css";

registerIcons({ "user-plus": faUserPlus });
