/*
 * Opens the PDF at `url` and renders an element for each of its pages, sized like the first page
 * until its own size is known. The effect in `PdfPages` imports the PDF code, opens the file and
 * stores the result. That renders the pages, after which `useNearPages` can observe them and tell
 * each one whether to draw.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { type RefObject, useEffect, useRef, useState } from "react";
import type { TextLayer } from "./open-pdf.ts";
import { getPageSize, type PageSize, PdfPage } from "./pdf-page.tsx";

interface OpenedPdf {
  pdf: PDFDocumentProxy;
  Text: typeof TextLayer;
  firstPageSize: PageSize;
}

interface PdfPagesProps {
  url: string;
  scroller: RefObject<HTMLElement | null>;
  availableWidth: number;
  maxScale: number;
  viewChangeCount: number;
  onOpen(pages: number): void;
  onFailure(): void;
}

/** Returns the numbers of the visible pages, and of those up to half a screen away. */
function useNearPages(scroller: RefObject<HTMLElement | null>, openedPdf: OpenedPdf | undefined): ReadonlySet<number> {
  const [nearPages, setNearPages] = useState<ReadonlySet<number>>(new Set());
  useEffect(() => {
    if (!openedPdf || !scroller.current) return;
    const observer = new IntersectionObserver(
      (changes) =>
        setNearPages((previousPages) => {
          // The observer reports only pages whose state changed, so the others are carried over. A
          // new set is needed because React ignores an update that returns the same object.
          const newPages = new Set(previousPages);
          for (const { target, isIntersecting } of changes) {
            const number = Number((target as HTMLElement).dataset.page);
            if (isIntersecting) newPages.add(number);
            else newPages.delete(number);
          }
          return newPages;
        }),
      { root: scroller.current, rootMargin: "50% 0px" },
    );
    // The page elements already exist here, because effects run after the render that `openedPdf`
    // caused.
    for (const page of scroller.current.querySelectorAll("[data-page]")) observer.observe(page);
    return () => observer.disconnect();
  }, [scroller, openedPdf]);
  return nearPages;
}

/** Reserves the space of all pages at once, but only draws those near the visible area. */
export function PdfPages({ url, onOpen, onFailure, ...rest }: PdfPagesProps) {
  const [openedPdf, setOpenedPdf] = useState<OpenedPdf>();
  const nearPages = useNearPages(rest.scroller, openedPdf);
  // Keeps the latest callbacks within reach of the effect, so that a parent passing new functions
  // doesn't make it open the file again.
  const callbacks = useRef({ onOpen, onFailure });
  callbacks.current = { onOpen, onFailure };

  useEffect(() => {
    let isUnmounted = false;
    let close: (() => void) | undefined;
    const load = async () => {
      const { openPdf, TextLayer } = await import("./open-pdf.ts");
      if (isUnmounted) return;
      const opening = openPdf(url, () => callbacks.current.onFailure());
      // Stored before the first wait on the file, so that the cleanup can also stop an opening
      // that is still under way.
      close = opening.close;
      const pdf = await opening.pdf;
      const firstPageSize = getPageSize(await pdf.getPage(1));
      if (isUnmounted) return;
      setOpenedPdf({ pdf, Text: TextLayer, firstPageSize });
      callbacks.current.onOpen(pdf.numPages);
    };
    load().catch(() => !isUnmounted && callbacks.current.onFailure());
    return () => {
      isUnmounted = true;
      // Removes the old document's pages when `url` changes, before its worker is ended.
      setOpenedPdf(undefined);
      close?.();
    };
  }, [url]);

  if (!openedPdf) return null;
  return Array.from({ length: openedPdf.pdf.numPages }, (_, index) => index + 1).map((number) => (
    <PdfPage key={number} number={number} isNear={nearPages.has(number)} {...openedPdf} {...rest} />
  ));
}
