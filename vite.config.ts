import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { chunks } from "./build/chunks.ts";
import { writeCompressedFiles } from "./build/compressed-files.ts";
import { writeCspHash } from "./build/csp-hash.ts";
import { addEagerCompilationHint } from "./build/eager-compilation.ts";
import { compileHandlebarsTemplates } from "./build/handlebars-templates.ts";
import { oldestBrowsers, replaceLookbehind } from "./build/oldest-browsers.ts";
import { preloadPageCode } from "./build/preload-page-code.ts";
import { splitIcons } from "./build/split-icons.ts";
import { trimBackbone } from "./build/trim-backbone.ts";

export default defineConfig({
  base: "/kiv/",
  plugins: [
    compileHandlebarsTemplates(),
    trimBackbone(),
    splitIcons(),
    replaceLookbehind(),
    react(),
    preloadPageCode(),
    addEagerCompilationHint(),
    writeCompressedFiles(),
    writeCspHash(),
  ],
  // Uses the source modules of Handlebars, because its prebuilt files are larger.
  resolve: { alias: { "handlebars/runtime": "handlebars/lib/handlebars.runtime.js" } },
  build: {
    target: Object.entries(oldestBrowsers).map(([name, version]) => `${name}${version}`),
    sourcemap: false,
    manifest: true,
    // Lists the licences of all libraries, because most of them must be passed on with the code.
    license: { fileName: "licenses.md" },
    // Allows the library that creates receipts, which is loaded only when somebody prints one.
    chunkSizeWarningLimit: 1300,
    rolldownOptions: {
      output: { codeSplitting: chunks },
      // Lets the bundler drop unused components. Otherwise each page would load the whole kit, because it imports the index.
      treeshake: {
        moduleSideEffects: [
          { test: /\/src\/(kit|shell\/components)\/[^?]*\.tsx?$/, sideEffects: false },
          { test: /\/underscore\/modules\/index[^/]*\.js$/, sideEffects: false },
        ],
      },
    },
  },
});
