import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import {
  type CSSProperties,
  memo,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { t } from "../../translations/translator.ts";
import type { TextLayer } from "./open-pdf.ts";
import { type PageArea, PageCanvas } from "./page-canvas.ts";

/** Size of a PDF page in points (1/72 inch). */
export interface PageSize {
  width: number;
  height: number;
}

/** Draws a page only after this delay, so that pages are skipped while the user scrolls quickly. */
const DRAW_DELAY_MS = 60;

export const getPageSize = (page: PDFPageProxy): PageSize => {
  const { width, height } = page.getViewport({ scale: 1 });
  return { width, height };
};

function getVisibleArea(element: HTMLElement, scroller: HTMLElement): PageArea | undefined {
  const [page, view] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
  const [left, top] = [Math.max(page.left, view.left), Math.max(page.top, view.top)];
  const width = Math.min(page.right, view.right) - left;
  const height = Math.min(page.bottom, view.bottom) - top;
  return width > 0 && height > 0 ? { left: left - page.left, top: top - page.top, width, height } : undefined;
}

interface PageContentProps {
  page: PDFPageProxy;
  Text: typeof TextLayer;
  scroller: RefObject<HTMLElement | null>;
  /** Increases whenever scrolling or zooming has ended. The page is then drawn again. */
  viewChangeCount: number;
  onDrawn(): void;
}

/**
 * The content of a page near the visible area: its image, and the same text above it for screen readers and copying.
 */
function PageContent({ page, Text, scroller, viewChangeCount, onDrawn }: PageContentProps) {
  const canvasContainer = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const pageCanvas = useRef<PageCanvas>(null);

  useLayoutEffect(() => {
    if (!canvasContainer.current) return;
    const canvas = new PageCanvas(page, canvasContainer.current);
    pageCanvas.current = canvas;
    return () => canvas.clear();
  }, [page]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: draws again when the user has stopped scrolling or zooming
  useEffect(() => {
    const holder = canvasContainer.current;
    if (holder && scroller.current) {
      pageCanvas.current?.draw(holder.clientWidth, getVisibleArea(holder, scroller.current)).then(onDrawn);
    }
  }, [page, viewChangeCount]);

  useEffect(() => {
    const container = text.current;
    if (!container) return;
    const viewport = page.getViewport({ scale: 1 });
    const layer = new Text({ textContentSource: page.streamTextContent(), container, viewport });
    layer.render().catch(() => {});
    return () => {
      layer.cancel();
      container.replaceChildren();
    };
  }, [page, Text]);

  return (
    <>
      <div ref={canvasContainer} className="document-viewer__pictures" />
      <div ref={text} className="document-viewer__text" />
    </>
  );
}

interface PdfPageProps extends Omit<PageContentProps, "page" | "onDrawn"> {
  pdf: PDFDocumentProxy;
  number: number;
  /**
   * Each page has the size of the first page until it is loaded, because most documents have pages of the same size.
   */
  firstPageSize: PageSize;
  /** `availableWidth`: in CSS pixels at a zoom of 1. `maxScale`: maximum number of CSS pixels per point. */
  availableWidth: number;
  maxScale: number;
  isNear: boolean;
}

export const PdfPage = memo(function PdfPage({
  pdf,
  number,
  firstPageSize,
  availableWidth,
  maxScale,
  isNear,
  ...rest
}: PdfPageProps) {
  const [size, setSize] = useState(firstPageSize);
  const [page, setPage] = useState<PDFPageProxy>();
  /** Whether the page is still being loaded or drawn. */
  const [isLoading, setIsLoading] = useState(false);
  const onDrawn = useCallback(() => setIsLoading(false), []);

  useEffect(() => {
    if (!isNear) return;
    let isCancelled = false;
    setIsLoading(true);
    const timer = setTimeout(async () => {
      const loadedPage = await pdf.getPage(number).catch(() => undefined);
      if (isCancelled) return;
      if (!loadedPage) return onDrawn();
      setSize(getPageSize(loadedPage));
      setPage(loadedPage);
    }, DRAW_DELAY_MS);
    return () => {
      isCancelled = true;
      clearTimeout(timer);
      onDrawn();
      setPage((loadedPage) => {
        // Releases the page after its drawing was cancelled.
        if (loadedPage) setTimeout(() => loadedPage.cleanup());
        return undefined;
      });
    };
  }, [pdf, number, isNear, onDrawn]);

  const scale = Math.min(availableWidth / size.width, maxScale);
  const style = {
    "--total-scale-factor": `calc(var(--zoom) * ${scale})`,
    "--page-width": `${size.width * scale}px`,
    "--page-shape": size.width / size.height,
  } as CSSProperties;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is only for form fields
    <div
      className="document-viewer__page"
      role="group"
      aria-label={t("Document Page", [number])}
      aria-busy={isLoading}
      data-page={number}
      style={style}
    >
      {isNear && page && <PageContent page={page} onDrawn={onDrawn} {...rest} />}
    </div>
  );
});
