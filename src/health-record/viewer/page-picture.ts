import type { PDFPageProxy, RenderTask } from "pdfjs-dist";

/**
 * Pixels of the canvas that holds a whole page. An iPhone gives all canvases together 64 million and then draws
 * nothing more; a few pages stand at a time.
 */
export const PAGE_PIXELS = 3_000_000;

/** In CSS pixels, from the page's corner. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

const giveBack = (canvas: HTMLCanvasElement | undefined) => {
  if (!canvas) return;
  canvas.remove();
  // Safari keeps the memory of a canvas that is merely dropped.
  canvas.width = 0;
  canvas.height = 0;
};

/** One layer of a drawn page. The old drawing stands until the new one is finished. */
class Layer {
  #canvas?: HTMLCanvasElement;
  #task?: RenderTask;
  #drawn = "";

  constructor(
    private readonly page: PDFPageProxy,
    private readonly holder: HTMLElement,
    private readonly name: string,
  ) {}

  /**
   * `scale` is pixels a point; `area`, in pixels too, is the part of the page that is drawn. Resolves when the latest
   * drawing stands, or cannot be had.
   */
  async draw(scale: number, area: Area): Promise<void> {
    const wanted = [scale, ...Object.values(area)].map(Math.round).join() + scale.toFixed(3);
    if (wanted === this.#drawn) return this.#latest();
    this.#task?.cancel();
    this.#drawn = wanted;
    const viewport = this.page.getViewport({ scale });
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.floor(area.width));
    canvas.height = Math.max(1, Math.floor(area.height));
    canvas.className = this.name;
    canvas.setAttribute("aria-hidden", "true");
    // In parts of the page, so that the drawing grows with it while the person zooms.
    canvas.style.left = `${(area.left / viewport.width) * 100}%`;
    canvas.style.top = `${(area.top / viewport.height) * 100}%`;
    canvas.style.width = `${(area.width / viewport.width) * 100}%`;
    canvas.style.height = `${(area.height / viewport.height) * 100}%`;
    const task = this.page.render({ canvas, viewport, transform: [1, 0, 0, 1, -area.left, -area.top] });
    this.#task = task;
    try {
      await task.promise;
    } catch {
      giveBack(canvas);
      if (this.#task !== task) return this.#latest();
      this.#drawn = "";
      return;
    }
    if (this.#task !== task) {
      giveBack(canvas);
      return this.#latest();
    }
    this.holder.append(canvas);
    giveBack(this.#canvas);
    this.#canvas = canvas;
  }

  #latest(): Promise<void> | undefined {
    return this.#task?.promise.catch(() => {});
  }

  clear(): void {
    this.#task?.cancel();
    this.#task = undefined;
    this.#drawn = "";
    giveBack(this.#canvas);
    this.#canvas = undefined;
  }
}

/**
 * A page drawn as a whole, and, where the person has zoomed in further than that canvas may grow, what they see of it
 * once more and sharp.
 */
export class PagePicture {
  readonly #whole: Layer;
  readonly #detail: Layer;

  constructor(
    private readonly page: PDFPageProxy,
    holder: HTMLElement,
  ) {
    this.#whole = new Layer(page, holder, "document-viewer__whole");
    this.#detail = new Layer(page, holder, "document-viewer__detail");
  }

  /** `width` is how wide the page stands, in CSS pixels. Resolves when the whole page is drawn, or cannot be. */
  draw(width: number, seen: Area | undefined): Promise<void> {
    const { width: points, height } = this.page.getViewport({ scale: 1 });
    const ratio = window.devicePixelRatio || 1;
    const sharp = (width / points) * ratio;
    const scale = Math.min(sharp, Math.sqrt(PAGE_PIXELS / (points * height)));
    const whole = this.#whole.draw(scale, { left: 0, top: 0, width: points * scale, height: height * scale });
    if (scale === sharp || !seen) {
      this.#detail.clear();
      return whole;
    }
    const [left, top] = [Math.floor(seen.left * ratio), Math.floor(seen.top * ratio)];
    void this.#detail.draw(sharp, { left, top, width: seen.width * ratio, height: seen.height * ratio });
    return whole;
  }

  clear(): void {
    this.#whole.clear();
    this.#detail.clear();
  }
}
