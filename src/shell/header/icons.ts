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
import { expectIcons, registerIcons } from "../icons.ts";

/** What the menus draw, and so what a clinic can choose from for its bottom bar. */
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

/** In few menus of phones, or behind a tap: they come with the side menu. */
const RARE = [
  "arrow-circle-down",
  "comments-alt",
  "map",
  "money-bill-wave",
  "phone",
  "trash-alt",
  "user-md-chat",
  "users",
] as const;
export type RareIcon = (typeof RARE)[number];
expectIcons(RARE);
