/*
 * Maps five icon names to Font Awesome icons as soon as the module is imported.
 */
import { faCalendarDays, faChevronDown, faLocationDot, faPlus, faTrashCan } from "@fortawesome/free-solid-svg-icons";
import { registerIcons } from "../../shell/icon-classes.ts";

registerIcons({
  calendar: faCalendarDays,
  "chevron-down": faChevronDown,
  "map-marker": faLocationDot,
  plus: faPlus,
  trash: faTrashCan,
});
