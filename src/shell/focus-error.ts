const SAID_MS = 5000;

/**
 * Leads to a faulty field, whose message is heard as it takes the focus. Where it has the focus already, as when Enter was
 * pressed in it, the message is said by itself.
 */
export function focusError(field: HTMLElement | null | undefined, options?: FocusOptions): void {
  if (field !== document.activeElement) {
    field?.focus(options);
    return;
  }
  const ids = field?.closest("[aria-describedby]")?.getAttribute("aria-describedby")?.split(" ") ?? [];
  const said = Object.assign(document.createElement("span"), { className: "qv-visually-hidden" });
  said.setAttribute("role", "alert");
  // Beside an open window nothing is heard.
  (field?.closest("form") ?? document.body).append(said);
  said.textContent = ids.map((id) => document.getElementById(id)?.textContent ?? "").join(" ");
  setTimeout(() => said.remove(), SAID_MS);
}
