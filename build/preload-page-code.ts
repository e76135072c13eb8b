import type { Plugin, Rolldown } from "vite";

type OutputChunk = Rolldown.OutputChunk;

interface ChunkWithStyles {
  viteMetadata?: { importedCss: Set<string> };
}

/**
 * Runs in the page. Preloads files only after the first part of the app's own code has arrived, so that they do not
 * delay this code and the app's first request.
 */
const preloadFilesInPage = (
  base: string,
  names: string[],
  framePositions: number[],
  positionsByPage: Record<string, number[] | undefined>,
) => {
  const page = location.hash.slice(1).split("/")[0] ?? "";
  const pendingPositions = [...new Set([...framePositions, ...(positionsByPage[page] ?? [])])].sort(
    (first, second) => first - second,
  );
  // Preloads modules as scripts in Safari before 17. This browser does not support `modulepreload`, but also uses a
  // preloaded script for a module.
  const supportsModulePreload = document.createElement("link").relList.supports("modulepreload");
  const setPreloadType = (link: HTMLLinkElement, kind: string) => {
    link.rel = supportsModulePreload && kind === "script" ? "modulepreload" : "preload";
    link.as = kind;
  };
  const preloadNext = (count: number) => {
    const links = pendingPositions.splice(0, count).map((position) => {
      const name = names[position] ?? "";
      const link = document.createElement("link");
      setPreloadType(link, name.endsWith(".js") ? "script" : name.endsWith(".css") ? "style" : "fetch");
      link.crossOrigin = "";
      link.fetchPriority = "low";
      link.href = base + name;
      return link;
    });
    document.head.append(...links);
  };
  for (const appLink of document.querySelectorAll<HTMLLinkElement>("link[rel=modulepreload]")) {
    // Starts preloading when the smaller of the app's two files has arrived, because the connection would otherwise be
    // idle for a moment. Preloads five files, because browsers open six connections to a server and the app needs one
    // for its requests.
    if (appLink.href.includes("/base-")) appLink.addEventListener("load", () => preloadNext(5), { once: true });
    if (!supportsModulePreload) setPreloadType(appLink, "script");
  }
  // Preloads the remaining files after the app has sent its first request.
  document.addEventListener("DOMContentLoaded", () => preloadNext(pendingPositions.length), { once: true });
  // Formats a date in advance, because the first one takes long on a phone, and the browser is still idle here.
  setTimeout(() => new Intl.DateTimeFormat("en-US").format());
};

/**
 * Preloads the code and the English texts of the page in the URL's route, and of the frame, in parallel with the app's
 * own code. Otherwise the browser would load them one after the other.
 */
export function preloadPageCode(): Plugin {
  let base = "/";
  return {
    name: "preload-page-code",
    apply: "build",
    configResolved(config) {
      base = config.base;
    },
    transformIndexHtml: {
      order: "post",
      handler(_, { bundle = {}, chunk: entry }) {
        const chunks = Object.values(bundle).filter((output): output is OutputChunk => output.type === "chunk");
        const collectFiles = (file: string, files = new Set<string>()): Set<string> => {
          const chunk = chunks.find(({ fileName }) => fileName === file);
          if (!chunk || files.has(file)) return files;
          files.add(file);
          for (const style of (chunk as ChunkWithStyles).viteMetadata?.importedCss ?? []) files.add(style);
          for (const importedFile of chunk.imports) collectFiles(importedFile, files);
          return files;
        };
        const appFiles = collectFiles(entry?.fileName ?? "");
        // Returns the file with the English texts. Every language needs this file, because English texts replace
        // missing translations.
        const getTranslationFiles = (folder: string) =>
          Object.values(bundle).flatMap((output) =>
            output.type === "asset" && output.originalFileNames.includes(`src/translations/${folder}en.json`)
              ? output.fileName
              : [],
          );
        const getAdditionalFiles = (chunk: OutputChunk | undefined, translationFolder: string) =>
          [...getTranslationFiles(translationFolder), ...collectFiles(chunk?.fileName ?? "")].filter(
            (file) => !appFiles.has(file),
          );

        const isFrame = ({ moduleIds }: OutputChunk) =>
          moduleIds.some((id) => id.endsWith("/src/shell/start-shell.ts"));
        const frameFiles = getAdditionalFiles(chunks.find(isFrame), "");
        const filesByPage = chunks.flatMap((chunk): [string, string[]][] => {
          const page = /\/src\/pages\/([^/]+)\/index\.ts$/.exec(chunk.facadeModuleId ?? "")?.[1];
          return page ? [[page, getAdditionalFiles(chunk, `${page}/`)]] : [];
        });
        const getSortSize = (file: string) => {
          const output = bundle[file];
          // Puts the frame (header and menu) first, because every page needs it. Also puts the code that prefetches
          // slots first, because the platform can then search while the browser loads the other files.
          if (frameFiles.includes(file) || file.includes("/early-search-")) return Number.MAX_VALUE;
          return (output?.type === "chunk" ? output.code : output?.source)?.length ?? 0;
        };
        const names = [...new Set([frameFiles, ...filesByPage.map(([, files]) => files)].flat())];
        names.sort((first, second) => getSortSize(second) - getSortSize(first));
        const getPositions = (files: string[]) => files.map((file) => names.indexOf(file));
        const positionsOfPages = Object.fromEntries(filesByPage.map(([page, files]) => [page, getPositions(files)]));
        const values = [base, names, getPositions(frameFiles), positionsOfPages].map((value) => JSON.stringify(value));
        return [{ tag: "script", children: `(${preloadFilesInPage})(${values})`, injectTo: "head" }];
      },
    },
  };
}
