import {
  faCheckCircle,
  faCircleInfo,
  faExclamationTriangle,
  faStar,
  faXmark,
  type IconDefinition,
} from "@fortawesome/free-solid-svg-icons";

const knownIconClasses = new Set<string>();

/** Whether the classes name an icon that the app does not have. Returns false for a clinic's own classes. */
export function isIconMissing(classes: string): boolean {
  const names = classes.split(" ").filter((name) => name.startsWith("qv-icon-"));
  return names.length > 0 && !names.some((name) => knownIconClasses.has(name));
}

/** Marks icons as known before they are loaded. */
export function addKnownIcons(names: readonly string[]): void {
  for (const name of names) knownIconClasses.add(`qv-icon-${name}`);
}

/**
 * Adds icons as CSS classes `qv-icon-<name>`, in the colour and size of the surrounding text. Clinics use these class
 * names in their settings, so each page registers the icons that its settings may contain.
 */
export function registerIcons(icons: Record<string, IconDefinition>): void {
  addKnownIcons(Object.keys(icons));
  const cssRules = Object.entries(icons).map(([name, { icon }]) => {
    const [width, height, , , path] = icon;
    // Adds a margin, because some icons extend beyond their view box.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-32 -32 ${width + 64} ${height + 64}"><path d="${[path].flat().join(" ")}"/></svg>`;
    return `.qv-icon-${name} { --qv-icon: url("data:image/svg+xml,${encodeURIComponent(svg)}"); }`;
  });
  const style = document.createElement("style");
  style.textContent = cssRules.join("\n");
  document.head.append(style);
}

registerIcons({
  "check-circle": faCheckCircle,
  "exclamation-triangle": faExclamationTriangle,
  "info-circle": faCircleInfo,
  star: faStar,
  times: faXmark,
});
