import { faMagnifyingGlassMinus, faMagnifyingGlassPlus } from "@fortawesome/free-solid-svg-icons";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { UiSpinner, useIsNarrowWindow, useKiv } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { DocumentImage, isWebImageType } from "./document-image.tsx";
import { PdfPages } from "./pdf-pages.tsx";
import { ToolButton } from "./tool-button.tsx";
import { MIN_ZOOM, useZoom } from "./use-zoom.ts";
import { getVisiblePageIndex } from "./visible-page.ts";
import "./viewer.css";

interface ZoomableDocumentProps {
  /** URL of the document's file. Undefined until the token for the URL has arrived. */
  url: string | undefined;
  /** The document cannot be loaded, so there will be no URL. */
  isRefused: boolean;
  type?: string;
  title: string;
  hasZoomButtons: boolean;
  /** Content before and after the zoom buttons. */
  start?: ReactNode;
  end?: ReactNode;
  /** Shown if the document could not be loaded. */
  failure: ReactNode;
}

/** CSS pixels per point at the size of printed paper. */
const CSS_PIXELS_PER_POINT = 96 / 72;
const SCROLL_END_DELAY_MS = 300;
const MIN_HEIGHT_PX = 320;

/**
 * Makes the document fill the rest of the window. Does nothing if the app is embedded, because the window then has no
 * fixed height.
 */
function useFullHeightRef() {
  const KIV = useKiv();
  const frame = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const updateHeight = () => {
      const element = frame.current;
      if (!element || KIV.config.isInIFrame()) return;
      const top = element.getBoundingClientRect().top + window.scrollY;
      const availableHeight = window.innerHeight - top;
      element.style.setProperty("--viewer-height", `${Math.max(MIN_HEIGHT_PX, availableHeight)}px`);
      // Scrolls to the document if the header leaves too little space, for example on a phone in landscape format.
      if (availableHeight < MIN_HEIGHT_PX) element.scrollIntoView?.();
    };
    updateHeight();
    window.addEventListener("resize", updateHeight);
    return () => window.removeEventListener("resize", updateHeight);
  }, [KIV]);
  return frame;
}

const LOADING_MESSAGE_DELAY_MS = 3000;

/** Shows a message after a while, because the document may have to be loaded from the clinic's own system. */
function LoadingIndicator() {
  const [isMessageShown, setIsMessageShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsMessageShown(true), LOADING_MESSAGE_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <>
      <UiSpinner />
      {isMessageShown && (
        <p className="document-viewer__message" role="status">
          {t("Dossier Loading Actions")}
        </p>
      )}
    </>
  );
}

/** Shows an image, or the pages of a PDF below each other, with zoom buttons and the page number. */
export function ZoomableDocument(props: ZoomableDocumentProps) {
  const { url, isRefused, type, title, hasZoomButtons, start, end, failure } = props;
  const isMobile = useIsNarrowWindow();
  const frame = useFullHeightRef();
  const scroller = useRef<HTMLDivElement>(null);
  const { zoom, zoomIn, zoomOut } = useZoom(scroller);
  const [availableWidth, setAvailableWidth] = useState(0);
  /** The scroll position as a fraction of the whole height. Restores the position when the width changes. */
  const scrollRatio = useRef(0);
  const [pageCount, setPageCount] = useState(0);
  const [currentPageIndex, setCurrentPageIndex] = useState(0);
  const [viewChangeCount, setViewChangeCount] = useState(0);
  const [state, setState] = useState<"loading" | "open" | "failed">("loading");

  // biome-ignore lint/correctness/useExhaustiveDependencies: another URL loads another document
  useEffect(() => setState("loading"), [url]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const updateWidth = () => {
      // Ignores a width of 0, which the element has while a loading mask hides the page. Otherwise the pages would be
      // removed, and the document would start at its first page again.
      if (element.clientWidth === 0) return;
      scrollRatio.current = element.scrollTop / element.scrollHeight;
      setAvailableWidth(element.clientWidth);
    };
    updateWidth();
    const observer = new ResizeObserver(updateWidth);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height of all pages changes with the width
  useLayoutEffect(() => {
    const element = scroller.current;
    if (element) element.scrollTop = scrollRatio.current * element.scrollHeight;
  }, [availableWidth]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the visible page can change with each of these values
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let timer: ReturnType<typeof setTimeout>;
    const updateCurrentPage = () => {
      const pageTops = [...element.querySelectorAll<HTMLElement>("[data-page]")].map(({ offsetTop }) => offsetTop);
      const isAtEnd = element.scrollTop > 0 && element.scrollTop + element.clientHeight >= element.scrollHeight - 1;
      setCurrentPageIndex(getVisiblePageIndex(pageTops, element.scrollTop, isAtEnd));
      setViewChangeCount((times) => times + 1);
    };
    const scheduleUpdate = () => {
      clearTimeout(timer);
      timer = setTimeout(updateCurrentPage, SCROLL_END_DELAY_MS);
    };
    scheduleUpdate();
    element.addEventListener("scroll", scheduleUpdate, { passive: true });
    return () => {
      clearTimeout(timer);
      element.removeEventListener("scroll", scheduleUpdate);
    };
  }, [zoom, availableWidth, pageCount]);

  const hasFailed = isRefused || state === "failed";
  const content = {
    availableWidth,
    onFailure: () => setState("failed"),
    onOpen: (count = 0) => {
      setPageCount(count);
      setState("open");
    },
  };
  return (
    <section
      className={`document-viewer ${pageCount > 1 ? "document-viewer--long" : ""}`}
      ref={frame}
      aria-label={title}
      data-e2eid="document-viewer"
    >
      <div className="document-viewer__tools">
        {start}
        {hasZoomButtons && (
          <>
            <ToolButton
              label={t("Document Zoom Out")}
              icon={faMagnifyingGlassMinus}
              disabled={zoom === MIN_ZOOM}
              onClick={zoomOut}
            />
            <ToolButton label={t("Document Zoom In")} icon={faMagnifyingGlassPlus} onClick={zoomIn} />
          </>
        )}
        {end}
      </div>
      <div
        ref={scroller}
        className="document-viewer__content"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users can only scroll this element if it can be focused
        tabIndex={0}
      >
        {hasFailed && failure}
        {!hasFailed && (state === "loading" || !url) && <LoadingIndicator />}
        {url &&
          availableWidth > 0 &&
          !hasFailed &&
          (isWebImageType(type) ? (
            <DocumentImage key={url} url={url} title={title} {...content} />
          ) : (
            <PdfPages
              url={url}
              scroller={scroller}
              maxScale={isMobile ? Number.POSITIVE_INFINITY : CSS_PIXELS_PER_POINT}
              viewChangeCount={viewChangeCount}
              {...content}
            />
          ))}
      </div>
      {pageCount > 0 && state === "open" && (
        <p className="document-viewer__paging" aria-live="polite">
          {t("KIV PDF Paging", [currentPageIndex + 1, pageCount])}
        </p>
      )}
      {pageCount > 1 && end && (
        <p className="document-viewer__on-paper">{t("Document Print File", [pageCount, t("Results Keep Save")])}</p>
      )}
    </section>
  );
}
