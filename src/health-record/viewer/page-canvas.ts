import type { PDFPageProxy, RenderTask } from "pdfjs-dist";

/**
 * Maximum number of pixels of a page's canvas. An iPhone allows 64 million pixels for all canvases together, and
 * several pages are drawn at a time.
 */
export const MAX_CANVAS_PIXELS = 3_000_000;

/**
 * A part of a page, measured from the page's top left corner. `PageCanvas` uses CSS pixels, `CanvasLayer` uses pixels
 * of the canvas.
 */
export interface PageArea {
  left: number;
  top: number;
  width: number;
  height: number;
}

const releaseCanvas = (canvas: HTMLCanvasElement | undefined) => {
  if (!canvas) return;
  canvas.remove();
  // Safari only releases the memory of a canvas after its size is set to 0.
  canvas.width = 0;
  canvas.height = 0;
};

/** One layer of a drawn page. The old drawing stays until the new one is finished. */
class CanvasLayer {
  #canvas?: HTMLCanvasElement;
  #task?: RenderTask;
  #drawn = "";

  constructor(
    private readonly page: PDFPageProxy,
    private readonly containerElement: HTMLElement,
    private readonly name: string,
  ) {}

  /**
   * Draws a part of the page. `scale` is in pixels per point, `area` is in pixels. Resolves when the latest drawing is
   * finished or has failed.
   */
  async draw(scale: number, area: PageArea): Promise<void> {
    const drawingKey = [scale, ...Object.values(area)].map(Math.round).join() + scale.toFixed(3);
    if (drawingKey === this.#drawn) return this.#latest();
    this.#task?.cancel();
    this.#drawn = drawingKey;
    const viewport = this.page.getViewport({ scale });
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.floor(area.width));
    canvas.height = Math.max(1, Math.floor(area.height));
    canvas.className = this.name;
    canvas.setAttribute("aria-hidden", "true");
    // In percent of the page, so that the drawing grows with the page during zooming.
    canvas.style.left = `${(area.left / viewport.width) * 100}%`;
    canvas.style.top = `${(area.top / viewport.height) * 100}%`;
    canvas.style.width = `${(area.width / viewport.width) * 100}%`;
    canvas.style.height = `${(area.height / viewport.height) * 100}%`;
    const task = this.page.render({ canvas, viewport, transform: [1, 0, 0, 1, -area.left, -area.top] });
    this.#task = task;
    try {
      await task.promise;
    } catch {
      releaseCanvas(canvas);
      if (this.#task !== task) return this.#latest();
      this.#drawn = "";
      return;
    }
    if (this.#task !== task) {
      releaseCanvas(canvas);
      return this.#latest();
    }
    this.containerElement.append(canvas);
    releaseCanvas(this.#canvas);
    this.#canvas = canvas;
  }

  #latest(): Promise<void> | undefined {
    return this.#task?.promise.catch(() => {});
  }

  clear(): void {
    this.#task?.cancel();
    this.#task = undefined;
    this.#drawn = "";
    releaseCanvas(this.#canvas);
    this.#canvas = undefined;
  }
}

/**
 * Draws a whole page. If the user zooms in so far that the canvas would become too large, draws the page less sharply,
 * and only the visible part at full sharpness.
 */
export class PageCanvas {
  readonly #whole: CanvasLayer;
  readonly #detail: CanvasLayer;

  constructor(
    private readonly page: PDFPageProxy,
    containerElement: HTMLElement,
  ) {
    this.#whole = new CanvasLayer(page, containerElement, "document-viewer__whole");
    this.#detail = new CanvasLayer(page, containerElement, "document-viewer__detail");
  }

  /** `width` is the width of the page in CSS pixels. Resolves when the whole page is drawn, or drawing has failed. */
  draw(width: number, visibleArea: PageArea | undefined): Promise<void> {
    const { width: points, height } = this.page.getViewport({ scale: 1 });
    const ratio = window.devicePixelRatio || 1;
    const sharpScale = (width / points) * ratio;
    const scale = Math.min(sharpScale, Math.sqrt(MAX_CANVAS_PIXELS / (points * height)));
    const whole = this.#whole.draw(scale, { left: 0, top: 0, width: points * scale, height: height * scale });
    if (scale === sharpScale || !visibleArea) {
      this.#detail.clear();
      return whole;
    }
    const [left, top] = [Math.floor(visibleArea.left * ratio), Math.floor(visibleArea.top * ratio)];
    void this.#detail.draw(sharpScale, {
      left,
      top,
      width: visibleArea.width * ratio,
      height: visibleArea.height * ratio,
    });
    return whole;
  }

  clear(): void {
    this.#whole.clear();
    this.#detail.clear();
  }
}
