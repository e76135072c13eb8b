import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { handlebarsTemplates } from "./build/handlebars-templates.ts";

export default defineConfig({
  base: "/kiv/",
  plugins: [handlebarsTemplates(), react()],
  build: {
    target: "es2022",
    sourcemap: false,
    manifest: true,
    // The writer of receipts is the largest piece; it comes only when somebody prints one.
    chunkSizeWarningLimit: 1300,
  },
});
