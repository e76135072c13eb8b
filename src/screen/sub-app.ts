/** A page with its state: at most one runs, and it drops what it holds when it stops. */
export interface SubApp {
  /** Module name, such as `LoginApp`. */
  name: string;
  /** Page name, which is also the first segment of the page's routes. */
  page: string;
  /** Translation key of the page's title in the header. */
  title?: string;
  onStart?(options?: unknown): void;
  onStop?(): void;
}
