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
  // What everything waits for, then what the app asks for first.
  const waiting = [...new Set([...(pages[page] ?? []).slice(0, 2), ...frame, ...(pages[page] ?? [])])].map(
    (position) => names[position] ?? "",
  );
  const fetchNext = () => {
    const name = waiting.shift();
    if (!name) return;
    const kind = name.split(".").pop();
    const link = document.createElement("link");
    link.rel = kind === "js" ? "modulepreload" : "preload";
    if (kind !== "js") link.as = kind === "css" ? "style" : "fetch";
    link.crossOrigin = "";
    link.fetchPriority = "low";
    link.onload = link.onerror = fetchNext;
    link.href = base + name;
    document.head.append(link);
  };
  // A browser opens six lines to a server. One stays free for what the app asks meanwhile.
  const fetchAll = () => {
    for (let line = 0; line < 5; line++) fetchNext();
  };
  const own = document.querySelector("link[rel=modulepreload][href*='/app-']");
  if (own) own.addEventListener("load", fetchAll, { once: true });
  else fetchAll();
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
        const names: string[] = [];
        // English stands in for whatever another language lacks, so it is always needed.
        const textsOf = (folder: string) =>
          Object.values(bundle).flatMap((output) =>
            output.type === "asset" && output.originalFileNames.includes(`src/phrases/${folder}en.json`)
              ? output.fileName
              : [],
          );
        const positions = (chunk: OutputChunk | undefined, texts: string) =>
          [...textsOf(texts), ...filesOf(chunk?.fileName ?? "")].flatMap((file) => {
            if (first.has(file)) return [];
            if (!names.includes(file)) names.push(file);
            return names.indexOf(file);
          });

        const isFrame = ({ moduleIds }: OutputChunk) => moduleIds.some((id) => id.endsWith("/src/shell/frame.ts"));
        const frame = positions(chunks.find(isFrame), "");
        const sizeOf = (position: number) => {
          const output = bundle[names[position] ?? ""];
          return output?.type === "chunk" ? output.code.length : 0;
        };
        // The largest file first: behind all the small ones it would be the one that everything waits for.
        const largestFirst = (list: number[]) => {
          const largest = [...list].sort((one, other) => sizeOf(other) - sizeOf(one)).slice(0, 1);
          return [...largest, ...list.filter((position) => !largest.includes(position))];
        };
        const pages = chunks.flatMap((chunk): [string, number[]][] => {
          const page = /\/src\/pages\/([^/]+)\/index\.ts$/.exec(chunk.facadeModuleId ?? "")?.[1];
          return page ? [[page, largestFirst(positions(chunk, `${page}/`))]] : [];
        });
        const values = [base, names, frame, Object.fromEntries(pages)].map((value) => JSON.stringify(value));
        return [{ tag: "script", children: `(${fetchEarly})(${values})`, injectTo: "head" }];
      },
    },
  };
}
