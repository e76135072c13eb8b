import { faMagnifyingGlassMinus, faMagnifyingGlassPlus } from "@fortawesome/free-solid-svg-icons";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { UiSpinner, useKiv, useMobileLayout } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { pageInView } from "./paging.ts";
import { PdfPages } from "./pdf-pages.tsx";
import { isPicture, Picture } from "./picture.tsx";
import { ToolButton } from "./tool-button.tsx";
import { LEAST_ZOOM, useZoom } from "./use-zoom.ts";
import "./viewer.css";

interface DocumentFrameProps {
  /** Where the content is; the frame waits while there is none. */
  address: string | undefined;
  /** There will be no address. */
  isRefused: boolean;
  type?: string;
  title: string;
  hasZoomButtons: boolean;
  /** Before and after the zoom buttons. */
  start?: ReactNode;
  end?: ReactNode;
  /** Stands in place of a content that could not be shown. */
  failure: ReactNode;
}

/** CSS pixels a point: as large as on paper. */
const PAPER = 96 / 72;
const REST = 300;
const LEAST_HEIGHT = 320;

/** The frame fills the window below it; inside a clinic's page the window has no height of its own. */
function useHeight() {
  const KIV = useKiv();
  const frame = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const fill = () => {
      const element = frame.current;
      if (!element || KIV.config.isInIFrame()) return;
      const top = element.getBoundingClientRect().top + window.scrollY;
      const room = window.innerHeight - top;
      element.style.setProperty("--viewer-height", `${Math.max(LEAST_HEIGHT, room)}px`);
      // On a phone held sideways the header alone may fill the window.
      if (room < LEAST_HEIGHT) element.scrollIntoView?.();
    };
    fill();
    window.addEventListener("resize", fill);
    return () => window.removeEventListener("resize", fill);
  }, [KIV]);
  return frame;
}

const LONG = 3000;

/** A document may have to come from the clinic's own system first. */
function Waiting() {
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), LONG);
    return () => clearTimeout(timer);
  }, []);
  return (
    <>
      <UiSpinner />
      {isLong && (
        <p className="document-viewer__message" role="status">
          {t("Dossier Loading Actions")}
        </p>
      )}
    </>
  );
}

/** A document's pages, one under the other, with zoom and page number. */
export function DocumentFrame(props: DocumentFrameProps) {
  const { address, isRefused, type, title, hasZoomButtons, start, end, failure } = props;
  const isMobile = useMobileLayout();
  const frame = useHeight();
  const scroller = useRef<HTMLDivElement>(null);
  const { zoom, zoomIn, zoomOut } = useZoom(scroller);
  const [room, setRoom] = useState(0);
  /** Where the person reads when the frame gets another width, as a share of the whole. */
  const place = useRef(0);
  const [pages, setPages] = useState(0);
  const [current, setCurrent] = useState(0);
  const [rest, setRest] = useState(0);
  const [state, setState] = useState<"loading" | "open" | "failed">("loading");

  // biome-ignore lint/correctness/useExhaustiveDependencies: another address is another content
  useEffect(() => setState("loading"), [address]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => {
      // While a mask covers the page, the frame has no width. Without pages, it would begin at the first one again.
      if (element.clientWidth === 0) return;
      place.current = element.scrollTop / element.scrollHeight;
      setRoom(element.clientWidth);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width makes all pages higher or lower
  useLayoutEffect(() => {
    const element = scroller.current;
    if (element) element.scrollTop = place.current * element.scrollHeight;
  }, [room]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: all of these move the pages
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let timer: ReturnType<typeof setTimeout>;
    const settle = () => {
      const tops = [...element.querySelectorAll<HTMLElement>("[data-page]")].map(({ offsetTop }) => offsetTop);
      const isAtEnd = element.scrollTop > 0 && element.scrollTop + element.clientHeight >= element.scrollHeight - 1;
      setCurrent(pageInView(tops, element.scrollTop, isAtEnd));
      setRest((times) => times + 1);
    };
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(settle, REST);
    };
    wait();
    element.addEventListener("scroll", wait, { passive: true });
    return () => {
      clearTimeout(timer);
      element.removeEventListener("scroll", wait);
    };
  }, [zoom, room, pages]);

  const hasFailed = isRefused || state === "failed";
  const content = {
    room,
    onFailure: () => setState("failed"),
    onOpen: (count = 0) => {
      setPages(count);
      setState("open");
    },
  };
  return (
    <section
      className={`document-viewer ${pages > 1 ? "document-viewer--long" : ""}`}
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
              disabled={zoom === LEAST_ZOOM}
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
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by keyboard
        tabIndex={0}
      >
        {hasFailed && failure}
        {!hasFailed && (state === "loading" || !address) && <Waiting />}
        {address &&
          room > 0 &&
          !hasFailed &&
          (isPicture(type) ? (
            <Picture key={address} address={address} title={title} {...content} />
          ) : (
            <PdfPages
              address={address}
              scroller={scroller}
              mostScale={isMobile ? Number.POSITIVE_INFINITY : PAPER}
              rest={rest}
              {...content}
            />
          ))}
      </div>
      {pages > 0 && state === "open" && (
        <p className="document-viewer__paging" aria-live="polite">
          {t("KIV PDF Paging", [current + 1, pages])}
        </p>
      )}
      {pages > 1 && end && (
        <p className="document-viewer__on-paper">{t("Document Print File", [pages, t("Results Keep Save")])}</p>
      )}
    </section>
  );
}
