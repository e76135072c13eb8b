import {
  faCheckCircle,
  faCircleInfo,
  faExclamationTriangle,
  faStar,
  faXmark,
  type IconDefinition,
} from "@fortawesome/free-solid-svg-icons";

const known = new Set<string>();

/** Whether the classes name an icon that the app does not have. A clinic may draw classes of its own. */
export function isIconMissing(classes: string): boolean {
  const names = classes.split(" ").filter((name) => name.startsWith("qv-icon-"));
  return names.length > 0 && !names.some((name) => known.has(name));
}

/** For icons that come later. */
export function expectIcons(names: readonly string[]): void {
  for (const name of names) known.add(`qv-icon-${name}`);
}

/**
 * Makes icons available to templates as the classes `qv-icon-<name>`, in the colour and size of the text around them.
 * Clinics name icons by these classes in their settings, so that a page adds the ones that its settings may name.
 */
export function registerIcons(icons: Record<string, IconDefinition>): void {
  expectIcons(Object.keys(icons));
  const rules = Object.entries(icons).map(([name, { icon }]) => {
    const [width, height, , , path] = icon;
    // Some glyphs reach beyond their box, by as much as the sheet's margin.
    const shape = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-32 -32 ${width + 64} ${height + 64}"><path d="${[path].flat().join(" ")}"/></svg>`;
    return `.qv-icon-${name} { --qv-icon: url("data:image/svg+xml,${encodeURIComponent(shape)}"); }`;
  });
  const style = document.createElement("style");
  style.textContent = rules.join("\n");
  document.head.append(style);
}

registerIcons({
  "check-circle": faCheckCircle,
  "exclamation-triangle": faExclamationTriangle,
  "info-circle": faCircleInfo,
  star: faStar,
  times: faXmark,
});
