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
import { t } from "../../phrases/translator.ts";
import type { TextLayer } from "./open-pdf.ts";
import { type Area, PagePicture } from "./page-picture.ts";

/** In points. */
export interface PageSize {
  width: number;
  height: number;
}

/** A page that somebody only scrolls past is not worth the work. */
const PASSING = 60;

export const sizeOf = (page: PDFPageProxy): PageSize => {
  const { width, height } = page.getViewport({ scale: 1 });
  return { width, height };
};

function areaInView(element: HTMLElement, scroller: HTMLElement): Area | undefined {
  const [page, view] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
  const [left, top] = [Math.max(page.left, view.left), Math.max(page.top, view.top)];
  const width = Math.min(page.right, view.right) - left;
  const height = Math.min(page.bottom, view.bottom) - top;
  return width > 0 && height > 0 ? { left: left - page.left, top: top - page.top, width, height } : undefined;
}

interface ContentProps {
  page: PDFPageProxy;
  Text: typeof TextLayer;
  scroller: RefObject<HTMLElement | null>;
  /** Changes when scrolling and zooming have come to rest. */
  rest: number;
  onDrawn(): void;
}

/** What a page holds while it is near: its picture, and over it the same text for screen readers and for copying. */
function PageContent({ page, Text, scroller, rest, onDrawn }: ContentProps) {
  const pictures = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const picture = useRef<PagePicture>(null);

  useLayoutEffect(() => {
    if (!pictures.current) return;
    const drawn = new PagePicture(page, pictures.current);
    picture.current = drawn;
    return () => drawn.clear();
  }, [page]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: drawn again whenever the person has come to rest
  useEffect(() => {
    const holder = pictures.current;
    if (holder && scroller.current) {
      picture.current?.draw(holder.clientWidth, areaInView(holder, scroller.current)).then(onDrawn);
    }
  }, [page, rest]);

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
      <div ref={pictures} className="document-viewer__pictures" />
      <div ref={text} className="document-viewer__text" />
    </>
  );
}

interface PdfPageProps extends Omit<ContentProps, "page" | "onDrawn"> {
  pdf: PDFDocumentProxy;
  number: number;
  /** Of the first page, which most others share. */
  usualSize: PageSize;
  /** CSS pixels that a page may take at a zoom of 1, and at most for each point. */
  room: number;
  mostScale: number;
  isNear: boolean;
}

export const PdfPage = memo(function PdfPage({
  pdf,
  number,
  usualSize,
  room,
  mostScale,
  isNear,
  ...rest
}: PdfPageProps) {
  const [size, setSize] = useState(usualSize);
  const [page, setPage] = useState<PDFPageProxy>();
  /** Its part of the file is still on the way. */
  const [isAwaited, setIsAwaited] = useState(false);
  const onDrawn = useCallback(() => setIsAwaited(false), []);

  useEffect(() => {
    if (!isNear) return;
    let isGone = false;
    setIsAwaited(true);
    const timer = setTimeout(async () => {
      const found = await pdf.getPage(number).catch(() => undefined);
      if (isGone) return;
      if (!found) return onDrawn();
      setSize(sizeOf(found));
      setPage(found);
    }, PASSING);
    return () => {
      isGone = true;
      clearTimeout(timer);
      onDrawn();
      setPage((found) => {
        // After the drawing has been given up
        if (found) setTimeout(() => found.cleanup());
        return undefined;
      });
    };
  }, [pdf, number, isNear, onDrawn]);

  const scale = Math.min(room / size.width, mostScale);
  const style = {
    "--total-scale-factor": `calc(var(--zoom) * ${scale})`,
    "--page-width": `${size.width * scale}px`,
    "--page-shape": size.width / size.height,
  } as CSSProperties;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a page is no group of form fields
    <div
      className="document-viewer__page"
      role="group"
      aria-label={t("Document Page", [number])}
      aria-busy={isAwaited}
      data-page={number}
      style={style}
    >
      {isNear && page && <PageContent page={page} onDrawn={onDrawn} {...rest} />}
    </div>
  );
});
