/*
 * Registers the drawings of the rarer menu icons as soon as the module is imported.
 */
import {
  faCircleArrowDown,
  faComments,
  faMap,
  faMoneyBillWave,
  faPhone,
  faTrashCan,
  faUserDoctor,
  faUsers,
  type IconDefinition,
} from "@fortawesome/free-solid-svg-icons";
import { registerIcons } from "../icon-classes.ts";
import type { LazyIconName } from "./menu-icons.ts";

// `satisfies` makes the type check fail if a lazy name has no icon here.
registerIcons({
  "arrow-circle-down": faCircleArrowDown,
  "comments-alt": faComments,
  map: faMap,
  "money-bill-wave": faMoneyBillWave,
  phone: faPhone,
  "trash-alt": faTrashCan,
  "user-md-chat": faUserDoctor,
  users: faUsers,
} satisfies Record<LazyIconName, IconDefinition>);
