import {
  getDocument,
  PDFDataRangeTransport,
  type PDFDocumentLoadingTask,
  PDFWorker,
  TextLayer,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import PdfWorker from "pdfjs-dist/legacy/build/pdf.worker.mjs?worker";
import { type FileInParts, openFile } from "./file-bytes.ts";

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

/** Gives the library the parts that it asks for, and meanwhile all others in their order. */
class Parts extends PDFDataRangeTransport {
  constructor(
    private readonly file: FileInParts,
    private readonly onRefusal: () => void,
  ) {
    super(file.length, null);
    file.readAll((bytes) => this.onDataProgressiveRead(bytes)).then(() => this.onDataProgressiveDone(), onRefusal);
  }

  override requestDataRange(begin: number, end: number): void {
    this.file.readPart(begin, end).then((part) => this.onDataRange(begin, part), this.onRefusal);
  }
}

let prepared: Worker | undefined;

/** Gets the part ready that reads the file: it is larger than all the rest. */
export function prepare(): void {
  prepared ??= new PdfWorker();
}

/**
 * Resolves when the first page can be drawn; the rest of the file comes as it is reached. `onRefusal` hears when the
 * platform gives no more of it.
 */
export function openPdf(url: string, onRefusal: () => void) {
  const port = prepared ?? new PdfWorker();
  prepared = undefined;
  const worker = PDFWorker.create({ port });
  const left = new AbortController();
  const refused = () => !left.signal.aborted && onRefusal();
  let task: PDFDocumentLoadingTask | undefined;
  const open = async () => {
    const file = await openFile(url, left.signal);
    left.signal.throwIfAborted();
    const source = file instanceof Uint8Array ? { data: file } : { range: new Parts(file, refused) };
    task = getDocument({ ...source, worker, BinaryDataFactory: Supplies });
    return task.promise;
  };
  return {
    pdf: open(),
    close() {
      left.abort();
      TextLayer.cleanup();
      // All that the file took goes with its worker.
      Promise.resolve(task?.destroy()).finally(() => port.terminate());
    },
  };
}

export { TextLayer };
