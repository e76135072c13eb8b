import { getDocument, PDFWorker, TextLayer } from "pdfjs-dist/legacy/build/pdf.mjs";
import PdfWorker from "pdfjs-dist/legacy/build/pdf.worker.mjs?worker";

/** What some files leave out: common fonts, tables of Asian letters, readers for rare kinds of pictures. */
const supplies = import.meta.glob<string>(
  [
    "/node_modules/pdfjs-dist/cmaps/*.bcmap",
    "/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}",
    "/node_modules/pdfjs-dist/wasm/*.wasm",
  ],
  { query: "?url&no-inline", import: "default", eager: true },
);
const addresses = new Map(Object.entries(supplies).map(([file, address]) => [file.split("/").pop(), address]));

class Supplies {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const answer = await fetch(addresses.get(filename) ?? filename);
    if (!answer.ok) throw new Error(`${filename} could not be loaded`);
    return new Uint8Array(await answer.arrayBuffer());
  }
}

/** Resolves when the first page can be drawn; the rest of the file comes as it is reached. */
export function openPdf(url: string) {
  const port = new PdfWorker();
  const task = getDocument({ url, worker: PDFWorker.create({ port }), BinaryDataFactory: Supplies });
  return {
    pdf: task.promise,
    close() {
      TextLayer.cleanup();
      // All that the file took goes with its worker.
      task.destroy().finally(() => port.terminate());
    },
  };
}

export { TextLayer };
