const ANNOUNCEMENT_MS = 5000;

/**
 * Focuses an invalid field, so that screen readers read its error. If the field already has the focus, a temporary
 * alert announces the error.
 */
export function focusInvalidField(field: HTMLElement | null | undefined, options?: FocusOptions): void {
  if (field !== document.activeElement) {
    field?.focus(options);
    return;
  }
  const messageIds = field?.closest("[aria-describedby]")?.getAttribute("aria-describedby")?.split(" ") ?? [];
  const announcement = Object.assign(document.createElement("span"), { className: "qv-visually-hidden" });
  announcement.setAttribute("role", "alert");
  // Adds the alert to the form, because screen readers ignore elements outside of an open dialog.
  (field?.closest("form") ?? document.body).append(announcement);
  announcement.textContent = messageIds.map((id) => document.getElementById(id)?.textContent ?? "").join(" ");
  setTimeout(() => announcement.remove(), ANNOUNCEMENT_MS);
}
