import {
  getDocument,
  PDFDataRangeTransport,
  type PDFDocumentLoadingTask,
  PDFWorker,
  TextLayer,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import PdfWorker from "pdfjs-dist/legacy/build/pdf.worker.mjs?worker";
import { type PartialFile, startPartialDownload } from "./partial-download.ts";

/** Files that some PDFs need: common fonts, character maps for Asian languages, and decoders for rare image formats. */
const pdfAssetUrlsByPath = import.meta.glob<string>(
  [
    "/node_modules/pdfjs-dist/cmaps/*.bcmap",
    "/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}",
    "/node_modules/pdfjs-dist/wasm/*.wasm",
  ],
  { query: "?url&no-inline", import: "default", eager: true },
);
const pdfAssetUrlsByName = new Map(
  Object.entries(pdfAssetUrlsByPath).map(([file, url]) => [file.split("/").pop(), url]),
);

class PdfAssetLoader {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const response = await fetch(pdfAssetUrlsByName.get(filename) ?? filename);
    if (!response.ok) throw new Error(`${filename} could not be loaded`);
    return new Uint8Array(await response.arrayBuffer());
  }
}

/**
 * Gives the PDF library the parts of the file that it requests, and meanwhile loads the whole file from the beginning.
 */
class PartialFileTransport extends PDFDataRangeTransport {
  constructor(
    private readonly file: PartialFile,
    private readonly onRefusal: () => void,
  ) {
    super(file.length, null);
    file.readAll((bytes) => this.onDataProgressiveRead(bytes)).then(() => this.onDataProgressiveDone(), onRefusal);
  }

  override requestDataRange(begin: number, end: number): void {
    this.file.readPart(begin, end).then((part) => this.onDataRange(begin, part), this.onRefusal);
  }
}

let preloadedWorker: Worker | undefined;

/** Starts the worker of the PDF library before the user opens a document, because the worker's code is large. */
export function preloadPdfWorker(): void {
  preloadedWorker ??= new PdfWorker();
}

/**
 * Opens a PDF. `pdf` resolves as soon as the first page can be drawn, while the rest of the file is still loading.
 * `onRefusal` is called if the platform refuses to send the rest.
 */
export function openPdf(url: string, onRefusal: () => void) {
  const port = preloadedWorker ?? new PdfWorker();
  preloadedWorker = undefined;
  const worker = PDFWorker.create({ port });
  const abortController = new AbortController();
  const handleRefusal = () => !abortController.signal.aborted && onRefusal();
  let task: PDFDocumentLoadingTask | undefined;
  const open = async () => {
    const file = await startPartialDownload(url, abortController.signal);
    abortController.signal.throwIfAborted();
    const source =
      file instanceof Uint8Array ? { data: file } : { range: new PartialFileTransport(file, handleRefusal) };
    task = getDocument({ ...source, worker, BinaryDataFactory: PdfAssetLoader });
    return task.promise;
  };
  return {
    pdf: open(),
    close() {
      abortController.abort();
      TextLayer.cleanup();
      // Ends the worker, which releases the file's memory.
      Promise.resolve(task?.destroy()).finally(() => port.terminate());
    },
  };
}

export { TextLayer };
