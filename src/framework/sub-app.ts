/** A page that can be started and stopped. Only one runs at a time, and `onStop` must release the page's state. */
export interface SubApp {
  /** The module name, such as `LoginApp`. */
  name: string;
  /** The page's name, which is also the first segment of its routes. */
  page: string;
  /** The translation key of the page's heading. */
  title?: string;
  onStart?(options?: unknown): void;
  onStop?(): void;
}
