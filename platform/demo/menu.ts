/**
 * Defines which pages the demo's menus offer and who sees them. Each menu entry turns a list of
 * roles into separate 0 or 1 visibility flags, and can add a sign-in requirement, a URL or custom
 * settings. The bottom bar is a separate ordered list that refers to menu entries by their keys.
 */
interface MenuItemSettings {
  visible: 0 | 1;
  visibleForOperator: 0 | 1;
  visibleForBaseResource: 0 | 1;
  login_required: 0 | 1;
  title: string;
  url: string;
  custom?: Record<string, unknown>;
}

type Role = "patient" | "operator" | "doctor";

/**
 * `otherFields` is spread last, so it overrides the defaults and even the flags derived from
 * `roles`. An empty `roles` hides the entry from all three roles.
 */
const entry = (roles: Role[], otherFields: Partial<MenuItemSettings> = {}): MenuItemSettings => ({
  visible: roles.includes("patient") ? 1 : 0,
  visibleForOperator: roles.includes("operator") ? 1 : 0,
  visibleForBaseResource: roles.includes("doctor") ? 1 : 0,
  login_required: 0,
  title: "",
  url: "",
  ...otherFields,
});

/**
 * `as const` keeps the type at the literal 1; a plain `number` would not fit `0 | 1`.
 */
const signInRequiredFields = { login_required: 1 } as const;

const menu: Record<string, MenuItemSettings> = {
  search: entry(["patient", "operator", "doctor"]),
  myReservations: entry(["patient", "operator", "doctor"], signInRequiredFields),
  cancelReservations: entry([], signInRequiredFields),
  patients: entry(["operator"], signInRequiredFields),
  dossier: entry(["patient"], signInRequiredFields),
  downloads: entry(["patient"]),
  findDoctor: entry(["patient"]),
  talkToDoctor: entry(["patient", "doctor"], signInRequiredFields),
  findLocation: entry(["patient"]),
  home: entry(["patient"]),
  price: entry(["patient"], { url: "/demo/prices" }),
  blog: entry(["patient"], { url: "/demo/blog", custom: { blogOpenExternal: 1 } }),
  community: entry(["patient"], { url: "/demo/community", login_required: 1 }),
  profile: entry(["patient", "operator", "doctor"], signInRequiredFields),
  support: entry(["patient"]),
  info: entry(["patient", "operator", "doctor"]),
  logout: entry(["patient", "operator", "doctor"]),
};

/**
 * Both exports are the same object, so changing an entry through one changes the other too.
 */
export const desktopMenu = menu;

export const mobileMenu = menu;

/**
 * The last item has only an icon, so code that reads `page` or `enabled` must allow for their
 * absence.
 */
export const bottomBar = [
  { page: "home", enabled: 1, icon: "qv-icon-home" },
  { page: "search", enabled: 1, icon: "qv-icon-stethoscope" },
  { page: "myReservations", enabled: 1, icon: "qv-icon-calendar" },
  { page: "dossier", enabled: 1, icon: "qv-icon-folder-open" },
  { page: "profile", enabled: 0, icon: "qv-icon-user" },
  { icon: "qv-icon-ellipsis-v" },
];
