/*
 * Starts the platform from the command line, either with the built app from dist or, with --dev,
 * with pages that Vite transforms on request. The port is checked before anything starts, and a
 * failed start ends the process with code 1.
 */
import { readFile } from "node:fs/promises";
import { createServer as createHttpServer } from "node:http";
import { fileURLToPath } from "node:url";
import { demoPassword } from "./demo/people.ts";
import { type PlatformOptions, startPlatform } from "./start-platform.ts";

const root = fileURLToPath(new URL("..", import.meta.url));
/**
 * An unset or empty PORT gives 8080. Text that is no number becomes NaN, which the check below
 * refuses.
 */
const port = Number(process.env.PORT || 8080);

const isDevelopment = process.argv.includes("--dev");
/** Development page with every component of the kit in all its states. The built app does not contain it. */
const galleryUrl = "/kiv/gallery.html";

const startHotReload = async (): Promise<Partial<PlatformOptions>> => {
  // Imported only here, so that a normal start does not load Vite.
  const { createServer } = await import("vite");
  const server = createHttpServer();
  // Hot reload shares the HTTP server that is handed to the platform, so it needs no port of its
  // own.
  const vite = await createServer({
    root,
    appType: "custom",
    server: { middlewareMode: true, hmr: { server } },
  });
  const page = async (name: string, url: string) =>
    vite.transformIndexHtml(url, await readFile(`${root}${name}.html`, "utf8"));
  return {
    server,
    appPage: (url) => page("index", url),
    appFiles: async (request, response, next) => {
      const { url = "" } = request;
      if (!url.startsWith(galleryUrl)) return vite.middlewares(request, response, next);
      response.setHeader("content-type", "text/html; charset=utf-8");
      response.end(await page("gallery", url));
    },
  };
};

// Port 0 is allowed: the operating system then picks a free one.
if (!Number.isInteger(port) || port < 0 || port > 65_535) {
  console.error(`PORT is "${process.env.PORT}", which is no port number.`);
  process.exit(1);
}

try {
  const app = isDevelopment ? await startHotReload() : { dist: `${root}dist` };
  const { url } = await startPlatform({ port, ...app });
  console.log(`
  ${url}/kiv/index.php

  Sign in as   patient@demo.example, operator@demo.example or doctor@demo.example
  Password     ${demoPassword}${isDevelopment ? `\n\n  Components   ${url}${galleryUrl}` : ""}
`);
} catch (error) {
  const isPortTaken = (error as NodeJS.ErrnoException).code === "EADDRINUSE";
  console.error(isPortTaken ? `Port ${port} is taken. Choose another one: PORT=${port + 1} npm start` : error);
  process.exit(1);
}
