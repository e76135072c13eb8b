import { readdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";

const sourceFolder = fileURLToPath(new URL("../src/", import.meta.url));
const sourceFiles = readdirSync(sourceFolder, { recursive: true }).map((file) => String(file).replaceAll("\\", "/"));

/** Stops the build if no file matches, because a renamed file would silently change what each page loads. */
function requireSourceFile(pattern: string): void {
  const matcher = new RegExp(`^${pattern}$`);
  if (!sourceFiles.some((file) => matcher.test(file))) {
    throw new Error(`build/chunks.ts names "${pattern}", but src/ has no such file.`);
  }
}

/** The modules that files import without waiting, themselves included. No other chunk may take them along. */
function importedBy(files: string[], name: string, priority: number): Rolldown.CodeSplittingGroup {
  files.forEach(requireSourceFile);
  const found = new Set<string>();
  const collect = (context: Rolldown.ChunkingContext) => {
    const waiting = files.map((file) => join(sourceFolder, file));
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

/** Matches the files of `src/` that fit one of the patterns (regular expressions) and none of the exceptions. */
function sources(patterns: string[], exceptions: string[] = []): RegExp {
  [...patterns, ...exceptions].forEach(requireSourceFile);
  return new RegExp(`/src/(?!(${exceptions.join("|") || "/"})$)(${patterns.join("|")})$`);
}

const ofSearchAndBooking = [
  "visit/payer-doubt.ts",
  "visit/begin-move.ts",
  "visit/last-search.ts",
  "visit/prepaid.ts",
  "visit/written.ts",
  "visit/deferred/kept-answers.ts",
  "visit/deferred/service.ts",
  "visit/deferred/waiting-request.ts",
];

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
        [
          "kit/[^/]+.tsx",
          "kit/window-form.ts",
          "kit/use-app-event.ts",
          "kit/(actions|display|page-inputs|theme)/[^/]+.tsx",
          "kit/overlays/dialog.tsx",
          "kit/overlays/confirm-dialog.tsx",
          "kit/inputs/field.tsx",
          "kit/inputs/form-field.tsx",
          "kit/inputs/text-input.tsx",
          "kit/inputs/text-area.tsx",
          "kit/inputs/toggle.tsx",
          "kit/inputs/checkbox.tsx",
          "shell/components/[^/]+.tsx",
        ],
        [
          "kit/display/highlight-text.tsx",
          "shell/components/reservation-documents.tsx",
          "shell/components/confirm-action-dialog.tsx",
          "shell/components/screen-card.tsx",
        ],
      ),
      minShareCount: 2,
      priority: 1,
    },
    // What the free times need; what is filled in after a time was chosen comes in the next one.
    {
      name: "booking-parts",
      test: sources(
        [
          "visit/.+",
          "kit/clinic/patient-search.ts",
          "kit/clinic/upload-document.ts",
          "kit/clinic/entity-picture.tsx",
          "kit/clinic/doctor-facts.tsx",
          "records/policies-state.ts",
          "shell/list-place.ts",
          "core/page/store-factory.ts",
        ],
        [...ofSearchAndBooking, "visit/move.ts", "visit/store/recall-moved.ts"],
      ),
      minShareCount: 2,
    },
    // What only a search and a booking need of the visit.
    {
      name: "visit-parts",
      test: sources([
        ...ofSearchAndBooking,
        "core/memory/latest-work.ts",
        "records/open-visits.ts",
        "staff/linked-request.ts",
      ]),
      minShareCount: 2,
    },
    // What a booking and a request to the clinic have in common.
    {
      name: "booking-rules",
      test: sources(["pages/booking/rules.ts", "pages/booking/booking-data.ts", "pages/booking/validation.ts"]),
      minShareCount: 2,
    },
    {
      name: "services",
      test: sources([
        "services/downloads.ts",
        "services/instance.ts",
        "services/navigation-apps.ts",
        "services/sharing.ts",
      ]),
      minShareCount: 2,
    },
    { name: "clinic-parts", test: sources(["kit/clinic/.+"]), minShareCount: 3 },
    {
      ...importedBy(
        [
          "pages/search/index.ts",
          "records/reservation-payment.ts",
          "services/payments-under-way.ts",
          "records/about-visit.ts",
          "records/reservation-patient.ts",
        ],
        "search-parts",
        2,
      ),
      minShareCount: 2,
    },
    // Small, and wanted by its own page or after a reload: the start of the app names each file.
    {
      name: "page-changes",
      test: sources(["pages/.+/changes.ts", "pages/agenda/summary/note-changes.ts", "pages/notifications/swap.ts"]),
      minShareCount: 2,
    },
    // Classic pages share it with the newer ones, and have no use for the controls that would take it along.
    { name: "markup", test: /\/src\/kit\/markup\.ts$/, minShareCount: 2, priority: 3 },
    // A search has these forms, the way from its link to the free times has not.
    {
      name: "forms",
      test: sources(["shell/custom-fields/.+", "visit/deferred/.+\\.hbs", "visit/deferred/until-sent.ts"]),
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
