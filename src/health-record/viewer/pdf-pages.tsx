import type { PDFDocumentProxy } from "pdfjs-dist";
import { type RefObject, useEffect, useRef, useState } from "react";
import type { TextLayer } from "./open-pdf.ts";
import { type PageSize, PdfPage, sizeOf } from "./pdf-page.tsx";

interface OpenPdf {
  pdf: PDFDocumentProxy;
  Text: typeof TextLayer;
  usualSize: PageSize;
}

interface PdfPagesProps {
  address: string;
  scroller: RefObject<HTMLElement | null>;
  room: number;
  mostScale: number;
  rest: number;
  onOpen(pages: number): void;
  onFailure(): void;
}

/** The numbers of the pages on the screen and half a screen around it. */
function useNearPages(scroller: RefObject<HTMLElement | null>, open: OpenPdf | undefined): ReadonlySet<number> {
  const [near, setNear] = useState<ReadonlySet<number>>(new Set());
  useEffect(() => {
    if (!open || !scroller.current) return;
    const observer = new IntersectionObserver(
      (changes) =>
        setNear((before) => {
          const after = new Set(before);
          for (const { target, isIntersecting } of changes) {
            const number = Number((target as HTMLElement).dataset.page);
            if (isIntersecting) after.add(number);
            else after.delete(number);
          }
          return after;
        }),
      { root: scroller.current, rootMargin: "50% 0px" },
    );
    for (const page of scroller.current.querySelectorAll("[data-page]")) observer.observe(page);
    return () => observer.disconnect();
  }, [scroller, open]);
  return near;
}

/** Every page has its place from the start; only those near the person are drawn. */
export function PdfPages({ address, onOpen, onFailure, ...rest }: PdfPagesProps) {
  const [open, setOpen] = useState<OpenPdf>();
  const near = useNearPages(rest.scroller, open);
  const told = useRef({ onOpen, onFailure });
  told.current = { onOpen, onFailure };

  useEffect(() => {
    let isGone = false;
    let close: (() => void) | undefined;
    const load = async () => {
      const { openPdf, TextLayer } = await import("./open-pdf.ts");
      if (isGone) return;
      const opening = openPdf(address, () => told.current.onFailure());
      close = opening.close;
      const pdf = await opening.pdf;
      const usualSize = sizeOf(await pdf.getPage(1));
      if (isGone) return;
      setOpen({ pdf, Text: TextLayer, usualSize });
      told.current.onOpen(pdf.numPages);
    };
    load().catch(() => !isGone && told.current.onFailure());
    return () => {
      isGone = true;
      setOpen(undefined);
      close?.();
    };
  }, [address]);

  if (!open) return null;
  return Array.from({ length: open.pdf.numPages }, (_, index) => index + 1).map((number) => (
    <PdfPage key={number} number={number} isNear={near.has(number)} {...open} {...rest} />
  ));
}
