import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { chunks } from "./build/chunks.ts";
import { compressedFiles } from "./build/compressed-files.ts";
import { earlyPageCode } from "./build/early-page-code.ts";
import { handlebarsTemplates } from "./build/handlebars-templates.ts";
import { leanRecords } from "./build/lean-records.ts";
import { oldestBrowsers, withoutLookbehind } from "./build/oldest-browsers.ts";
import { readWhole } from "./build/read-whole.ts";
import { scriptPolicy } from "./build/script-policy.ts";
import { singleIcons } from "./build/single-icons.ts";

export default defineConfig({
  base: "/kiv/",
  plugins: [
    handlebarsTemplates(),
    leanRecords(),
    singleIcons(),
    withoutLookbehind(),
    react(),
    earlyPageCode(),
    readWhole(),
    compressedFiles(),
    scriptPolicy(),
  ],
  // Its own modules: the ready-made ones also serve older tools, which makes them larger.
  resolve: { alias: { "handlebars/runtime": "handlebars/lib/handlebars.runtime.js" } },
  build: {
    target: Object.entries(oldestBrowsers).map(([name, version]) => `${name}${version}`),
    sourcemap: false,
    manifest: true,
    // The writer of receipts is the largest piece; it comes only when somebody prints one.
    chunkSizeWarningLimit: 1300,
    rolldownOptions: {
      output: { codeSplitting: chunks },
      // The kit is imported by its index: without this, each page would load the controls of all.
      treeshake: {
        moduleSideEffects: [
          { test: /\/src\/(kit|shell\/components)\/[^?]*\.tsx?$/, sideEffects: false },
          { test: /\/underscore\/modules\/index[^/]*\.js$/, sideEffects: false },
        ],
      },
    },
  },
});
