let leavingSince = 0;
export const markAppAsLeaving = () => {
  leavingSince = Date.now();
};

/**
 * Whether the app itself has begun to leave this page within the last second. A download does not leave the page, so
 * the value expires.
 */
export const isAppLeaving = (): boolean => Date.now() - leavingSince < 1000;

/**
 * Opens the URL in place of the app. Use the functions of this file to leave the page, because tests can replace them,
 * unlike those of `window.location`.
 */
export const openUrlInThisWindow = (url: string): void => {
  markAppAsLeaving();
  window.location.assign(url);
};
export const reloadPage = (): void => {
  markAppAsLeaving();
  window.location.reload();
};
/** Opens the URL without a history entry for the current page. */
export const replaceWithUrl = (url: string): void => {
  markAppAsLeaving();
  window.location.replace(url);
};
