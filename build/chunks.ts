import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";

/** The modules that files import without waiting, themselves included. No other chunk may take them along. */
function importedBy(files: string[], name: string, priority: number): Rolldown.CodeSplittingGroup {
  const found = new Set<string>();
  const collect = (context: Rolldown.ChunkingContext) => {
    const waiting = files.map((file) => fileURLToPath(new URL(`../src/${file}`, import.meta.url)));
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      if (found.has(next)) continue;
      found.add(next);
      waiting.push(...(context.getModuleInfo(next)?.importedIds ?? []));
    }
  };
  return {
    name: (id, context) => {
      if (found.size === 0) collect(context);
      return found.has(id) ? name : null;
    },
    debugName: name,
    priority,
  };
}

const isOfKit = (importers: readonly string[] = []) => importers.every((importer) => importer.includes("/src/kit/"));

const sources = (...parts: string[]) => new RegExp(`/src/(${parts.join("|")})$`);

export const chunks: Rolldown.CodeSplittingOptions = {
  groups: [
    // Beside the app's own code, so that the line is never idle: what is there first makes room for what follows.
    { ...importedBy(["main.ts"], "base", 7), test: /\/node_modules\/|\.hbs$/ },
    // The rest is small, and wanted by classic and newer pages alike, or on the way to the free times.
    importedBy(
      [
        "main.ts",
        "core/envelope.ts",
        "core/requests/token-service.ts",
        "core/page/focus.ts",
        "services/device-calendar.ts",
        "utilities/copy-text.ts",
      ],
      "app",
      6,
    ),
    // So are the visit that a sign-in goes on with, and the relative who waits for it.
    importedBy(
      [
        "shell/frame.ts",
        "shell/late-screen.ts",
        "shell/show-markup.ts",
        "visit/visit.ts",
        "visit/behind-sign-in.ts",
        "core/memory/waiting-relative.ts",
      ],
      "frame",
      5,
    ),
    importedBy(["visit/early-search.ts"], "early-search", 4),
    // What most of the newer pages share comes in one file: on a slow line each file costs a wait of its own.
    {
      name: "kit",
      test: sources(
        "kit/([^/]+.tsx|(window-form|use-app-event).ts)",
        "kit/(actions|display|page-inputs|theme)/(?!highlight-text)[^/]+.tsx",
        "kit/overlays/(confirm-)?dialog.tsx",
        "kit/inputs/(label|field|form-field|text-input|text-area|toggle|checkbox).tsx",
        "shell/components/(?!reservation-documents|confirm-action|screen-card)[^/]+.tsx",
      ),
      minShareCount: 2,
      priority: 1,
    },
    // What the free times need; what is filled in after a time was chosen comes in the next one.
    {
      name: "booking-parts",
      test: sources(
        "visit/(?!(move|payer-doubt|begin-move|last-search|prepaid|written|deferred/(kept-answers|service|waiting-request)|store/recall-moved).ts).+",
        "kit/clinic/(patient-search|upload-document|entity-picture|doctor-facts).tsx?",
        "records/policies-state.ts",
        "shell/list-place.ts",
        "core/page/store-factory.ts",
      ),
      minShareCount: 2,
    },
    // What only a search and a booking need of the visit.
    {
      name: "visit-parts",
      test: sources(
        "visit/(payer-doubt|begin-move|last-search|prepaid|written|deferred/(kept-answers|service|waiting-request)).ts",
        "core/memory/latest-work.ts",
        "records/open-visits.ts",
        "staff/linked-request.ts",
      ),
      minShareCount: 2,
    },
    // What a booking and a request to the clinic have in common.
    { name: "booking-rules", test: sources("pages/booking/(rules|booking-data|validation).ts"), minShareCount: 2 },
    { name: "services", test: sources("services/(downloads|instance|navigation-apps|sharing).ts"), minShareCount: 2 },
    { name: "clinic-parts", test: sources("kit/clinic/.+"), minShareCount: 3 },
    {
      ...importedBy(
        [
          "pages/search/index.ts",
          "records/reservation-payment.ts",
          "services/payments-under-way.ts",
          "records/about-visit.ts",
          "records/reservation-patient.ts",
          "records/while-sent.ts",
        ],
        "search-parts",
        2,
      ),
      minShareCount: 2,
    },
    // Small, and wanted by its own page or after a reload: the start of the app names each file.
    {
      name: "page-changes",
      test: sources("pages/.+/(note-)?changes.ts", "pages/notifications/swap.ts"),
      minShareCount: 2,
    },
    // Classic pages share it with the newer ones, and have no use for the controls that would take it along.
    { name: "markup", test: /\/src\/kit\/markup\.ts$/, minShareCount: 2, priority: 3 },
    // A search has these forms, the way from its link to the free times has not.
    {
      name: "forms",
      test: sources("shell/custom-fields/.+", "visit/deferred/(.+\\.hbs|until-sent.ts)"),
      minShareCount: 2,
      priority: 3,
    },
    { name: "dialogs", test: /\/src\/shell\/dialogs\//, minShareCount: 2, priority: 3 },
    // Small, and wanted by many: one file for those that classic pages draw too.
    {
      name: (id, context) => (isOfKit(context.getModuleInfo(id)?.importers) ? null : "icons"),
      debugName: "icons",
      test: /^\0icon:(?!.*brands)/,
      minShareCount: 2,
      priority: 4,
    },
  ],
};
