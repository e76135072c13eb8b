import {
  faArrowLeft,
  faCalendarDays,
  faCaretDown,
  faCheck,
  faChevronRight,
  faCircleQuestion,
  faCircleUser,
  faEllipsisVertical,
  faEnvelope,
  faFolderOpen,
  faGlobe,
  faHouse,
  faList,
  faLocationDot,
  faLock,
  faRightFromBracket,
  faStethoscope,
  faUser,
} from "@fortawesome/free-solid-svg-icons";
import { addKnownIcons, registerIcons } from "../icon-classes.ts";

/** The icons of the menus. Clinics can choose from them for their bottom bar. */
registerIcons({
  "arrow-left": faArrowLeft,
  calendar: faCalendarDays,
  "caret-down": faCaretDown,
  check: faCheck,
  "chevron-right": faChevronRight,
  "ellipsis-v": faEllipsisVertical,
  envelope: faEnvelope,
  "folder-open": faFolderOpen,
  "globe-light": faGlobe,
  home: faHouse,
  list: faList,
  lock: faLock,
  "map-marker-alt": faLocationDot,
  "question-circle": faCircleQuestion,
  "sign-out": faRightFromBracket,
  stethoscope: faStethoscope,
  user: faUser,
  "user-circle": faCircleUser,
});

/** Names of icons that few clinics use in the phone's bottom bar. They are loaded together with the side menu. */
const LAZY_ICON_NAMES = [
  "arrow-circle-down",
  "comments-alt",
  "map",
  "money-bill-wave",
  "phone",
  "trash-alt",
  "user-md-chat",
  "users",
] as const;
export type LazyIconName = (typeof LAZY_ICON_NAMES)[number];
addKnownIcons(LAZY_ICON_NAMES);
