import { readdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";

const sourceFolder = fileURLToPath(new URL("../src/", import.meta.url));
const sourceFiles = readdirSync(sourceFolder, { recursive: true }).map((file) => String(file).replaceAll("\\", "/"));

/** Stops the build if no file matches. Otherwise a renamed file would silently change what each page loads. */
function requireSourceFile(pattern: string): void {
  const matcher = new RegExp(`^${pattern}$`);
  if (!sourceFiles.some((file) => matcher.test(file))) {
    throw new Error(`build/chunks.ts names "${pattern}", but src/ has no such file.`);
  }
}

/**
 * Creates a chunk from the given files and everything that they import statically, apart from modules that belong to a
 * chunk with a higher priority.
 */
function createChunkWithImports(files: string[], name: string, priority: number): Rolldown.CodeSplittingGroup {
  files.forEach(requireSourceFile);
  const moduleIds = new Set<string>();
  const collectModules = (context: Rolldown.ChunkingContext) => {
    const pendingFiles = files.map((file) => join(sourceFolder, file));
    for (let currentFile = pendingFiles.pop(); currentFile !== undefined; currentFile = pendingFiles.pop()) {
      if (moduleIds.has(currentFile)) continue;
      moduleIds.add(currentFile);
      pendingFiles.push(...(context.getModuleInfo(currentFile)?.importedIds ?? []));
    }
  };
  return {
    name: (id, context) => {
      if (moduleIds.size === 0) collectModules(context);
      return moduleIds.has(id) ? name : null;
    },
    debugName: name,
    priority,
  };
}

/** Returns true if an icon does not need the shared icon chunk, because only one file or only the kit uses the icon. */
const isUsedByOneFileOrKit = (importers: readonly string[] = []) =>
  importers.length === 1 || importers.every((importer) => importer.includes("/src/kit/"));

/**
 * Returns a pattern for the files of `src/` that fit one of the patterns (regular expressions) and none of the
 * exceptions.
 */
function createSourcePattern(patterns: string[], exceptions: string[] = []): RegExp {
  [...patterns, ...exceptions].forEach(requireSourceFile);
  return new RegExp(`/src/(?!(${exceptions.join("|") || "/"})$)(${patterns.join("|")})$`);
}

const searchAndBookingFiles = [
  "scheduling/insurance-warning.ts",
  "scheduling/start-rescheduling.ts",
  "scheduling/previous-search.ts",
  "scheduling/booking-payment-status.ts",
  "scheduling/unsent-forms.ts",
  "scheduling/deferred/request-draft.ts",
  "scheduling/deferred/catalogue-names.ts",
  "scheduling/deferred/send-saved-request.ts",
];

export const chunks: Rolldown.CodeSplittingOptions = {
  groups: [
    // Puts the libraries and templates that the app needs to start into their own chunk, so that the browser loads them
    // in parallel with the app's own code.
    { ...createChunkWithImports(["main.ts"], "base", 7), test: /\/node_modules\/|\.hbs$/ },
    // Besides `main.ts`, contains small files that both classic and newer pages need.
    createChunkWithImports(
      [
        "main.ts",
        "core/platform-data.ts",
        "core/requests/token-service.ts",
        "core/page/focus.ts",
        "services/device-calendar.ts",
        "utilities/copy-text.ts",
      ],
      "app",
      6,
    ),
    // Besides the frame, contains the code for the booking draft and the pending family member, because the app
    // continues with this data after a sign-in.
    createChunkWithImports(
      [
        "shell/start-shell.ts",
        "shell/lazy-screen.ts",
        "shell/show-sanitized-markup.ts",
        "scheduling/booking-draft.ts",
        "scheduling/booking-return-route.ts",
        "core/storage/pending-family-member.ts",
      ],
      "frame",
      5,
    ),
    createChunkWithImports(["scheduling/slot-prefetch.ts"], "early-search", 4),
    // Combines what most newer pages share into one file, because on a slow connection each file costs an additional
    // wait.
    {
      name: "kit",
      test: createSourcePattern(
        [
          "kit/[^/]+.tsx",
          "kit/use-is-mobile-page.ts",
          "kit/use-app-event.ts",
          "kit/(actions|display|classic-inputs|theme)/[^/]+.tsx",
          "kit/overlays/dialog.tsx",
          "kit/overlays/confirm-dialog.tsx",
          "kit/inputs/use-field.tsx",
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
          "shell/components/sign-in-step-card.tsx",
        ],
      ),
      minShareCount: 2,
      priority: 1,
    },
    // Code for choosing a slot, without the files that only the search and the booking need.
    {
      name: "booking-parts",
      test: createSourcePattern(
        [
          "scheduling/.+",
          "kit/clinic/patient-search.ts",
          "kit/clinic/documents-slice.ts",
          "kit/clinic/doctor-or-area-picture.tsx",
          "kit/clinic/doctor-rating-and-languages.tsx",
          "records/insurance-cards-state.ts",
          "shell/list-position.ts",
          "core/page/store-factory.ts",
        ],
        [...searchAndBookingFiles, "scheduling/reschedule-change.ts", "scheduling/store/fetch-rescheduled.ts"],
      ),
      minShareCount: 2,
    },
    // Code that only the search and the booking need.
    {
      name: "scheduling-parts",
      test: createSourcePattern([
        ...searchAndBookingFiles,
        "core/storage/latest-entries.ts",
        "records/one-time-user-reminder.ts",
        "staff/website-request.ts",
      ]),
      minShareCount: 2,
    },
    // Code that bookings and deferred requests share.
    {
      name: "booking-rules",
      test: createSourcePattern([
        "pages/booking/rules.ts",
        "pages/booking/booking-data.ts",
        "pages/booking/validation.ts",
      ]),
      minShareCount: 2,
    },
    {
      name: "services",
      test: createSourcePattern([
        "services/download-urls.ts",
        "services/instance.ts",
        "services/navigation-apps.ts",
        "services/sharing.ts",
      ]),
      minShareCount: 2,
    },
    { name: "clinic-parts", test: createSourcePattern(["kit/clinic/.+"]), minShareCount: 3 },
    {
      ...createChunkWithImports(
        [
          "pages/search/index.ts",
          "records/reservation-payment.ts",
          "services/pending-payments.ts",
          "records/appointment-name.ts",
          "records/reservation-patient.ts",
        ],
        "search-parts",
        2,
      ),
      minShareCount: 2,
    },
    // Code that checks pending changes. The files are small, and are needed both by their pages and after a reload.
    {
      name: "page-changes",
      test: createSourcePattern([
        "pages/.+/changes.ts",
        "pages/agenda/summary/note-changes.ts",
        "pages/booking/policies/card-changes.ts",
        "pages/notifications/swap-appointments.ts",
        "pages/profile/admin/new-patient-change.ts",
        "pages/profile/profile-changes.ts",
        "pages/profile/registration/registration-changes.ts",
        "pages/profile/relatives/family-changes.ts",
      ]),
      minShareCount: 2,
    },
    // Separates this file from the kit, because classic pages use the file but should not load the kit's components.
    { name: "markup", test: /\/src\/kit\/sanitize-html\.ts$/, minShareCount: 2, priority: 3 },
    // Separates these forms, because the search needs them, but a link to free slots does not.
    {
      name: "forms",
      test: createSourcePattern([
        "shell/booking-form-fields/.+",
        "scheduling/deferred/.+\\.hbs",
        "scheduling/deferred/save-draft-if-closed.ts",
      ]),
      minShareCount: 2,
      priority: 3,
    },
    { name: "dialogs", test: /\/src\/shell\/dialogs\//, minShareCount: 2, priority: 3 },
    // Combines the icons that several files use into one chunk, because the icons are small.
    {
      name: (id, context) => (isUsedByOneFileOrKit(context.getModuleInfo(id)?.importers) ? null : "icons"),
      debugName: "icons",
      test: /^\0icon:(?!.*brands)/,
      minShareCount: 2,
      priority: 4,
    },
  ],
};
