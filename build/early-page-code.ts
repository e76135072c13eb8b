import type { Plugin, Rolldown } from "vite";

type OutputChunk = Rolldown.OutputChunk;

interface Styled {
  viteMetadata?: { importedCss: Set<string> };
}

/**
 * Runs in the page. The app's own code has the line to itself first: its first request is then answered while the rest
 * arrives.
 */
const fetchEarly = (base: string, names: string[], frame: number[], pages: Record<string, number[] | undefined>) => {
  const page = location.hash.slice(1).split("/")[0] ?? "";
  const waiting = [...new Set([...frame, ...(pages[page] ?? [])])].sort((one, other) => one - other);
  // Safari knows this from 17 on. Before, it takes what was fetched ahead as a script for a module, too.
  const isKnown = document.createElement("link").relList.supports("modulepreload");
  const fetchAhead = (link: HTMLLinkElement, kind: string) => {
    link.rel = isKnown && kind === "script" ? "modulepreload" : "preload";
    link.as = kind;
  };
  const fetchNext = (count: number) => {
    const links = waiting.splice(0, count).map((position) => {
      const name = names[position] ?? "";
      const link = document.createElement("link");
      fetchAhead(link, name.endsWith(".js") ? "script" : name.endsWith(".css") ? "style" : "fetch");
      link.crossOrigin = "";
      link.fetchPriority = "low";
      link.href = base + name;
      return link;
    });
    document.head.append(...links);
  };
  for (const own of document.querySelectorAll<HTMLLinkElement>("link[rel=modulepreload]")) {
    // The smaller part of the app's code makes room for the rest, or the line would idle until its first bytes arrive. A
    // browser opens six lines to a server: that of the larger part is then free for what the app asks.
    if (own.href.includes("/base-")) own.addEventListener("load", () => fetchNext(5), { once: true });
    if (!isKnown) fetchAhead(own, "script");
  }
  // By then the app has asked.
  document.addEventListener("DOMContentLoaded", () => fetchNext(waiting.length), { once: true });
  // A phone takes long over the first date that it writes, and has nothing else to do yet.
  setTimeout(() => new Intl.DateTimeFormat("en-US").format());
};

/**
 * The route in the address says which page will be shown. Its code and texts, and the frame's, are fetched beside the
 * app's own, where they would otherwise come one after the other.
 */
export function earlyPageCode(): Plugin {
  let base = "/";
  return {
    name: "early-page-code",
    apply: "build",
    configResolved(config) {
      base = config.base;
    },
    transformIndexHtml: {
      order: "post",
      handler(_, { bundle = {}, chunk: entry }) {
        const chunks = Object.values(bundle).filter((output): output is OutputChunk => output.type === "chunk");
        const filesOf = (file: string, found = new Set<string>()): Set<string> => {
          const chunk = chunks.find(({ fileName }) => fileName === file);
          if (!chunk || found.has(file)) return found;
          found.add(file);
          for (const style of (chunk as Styled).viteMetadata?.importedCss ?? []) found.add(style);
          for (const each of chunk.imports) filesOf(each, found);
          return found;
        };
        const first = filesOf(entry?.fileName ?? "");
        // English stands in for whatever another language lacks, so it is always needed.
        const textsOf = (folder: string) =>
          Object.values(bundle).flatMap((output) =>
            output.type === "asset" && output.originalFileNames.includes(`src/phrases/${folder}en.json`)
              ? output.fileName
              : [],
          );
        const needed = (chunk: OutputChunk | undefined, texts: string) =>
          [...textsOf(texts), ...filesOf(chunk?.fileName ?? "")].filter((file) => !first.has(file));

        const isFrame = ({ moduleIds }: OutputChunk) => moduleIds.some((id) => id.endsWith("/src/shell/frame.ts"));
        const frame = needed(chunks.find(isFrame), "");
        const pages = chunks.flatMap((chunk): [string, string[]][] => {
          const page = /\/src\/pages\/([^/]+)\/index\.ts$/.exec(chunk.facadeModuleId ?? "")?.[1];
          return page ? [[page, needed(chunk, `${page}/`)]] : [];
        });
        const sizeOf = (file: string) => {
          const output = bundle[file];
          // The frame comes before any page, and the platform can search for free times in the meantime.
          if (frame.includes(file) || file.includes("/early-search-")) return Number.MAX_VALUE;
          return (output?.type === "chunk" ? output.code : output?.source)?.length ?? 0;
        };
        const names = [...new Set([frame, ...pages.map(([, files]) => files)].flat())];
        names.sort((one, other) => sizeOf(other) - sizeOf(one));
        const positions = (files: string[]) => files.map((file) => names.indexOf(file));
        const positionsOfPages = Object.fromEntries(pages.map(([page, files]) => [page, positions(files)]));
        const values = [base, names, positions(frame), positionsOfPages].map((value) => JSON.stringify(value));
        return [{ tag: "script", children: `(${fetchEarly})(${values})`, injectTo: "head" }];
      },
    },
  };
}
