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
    chunkSizeWarningLimit: 900,
  },
});
