/** The dialog library needs this function to handle the focus. Safari has it since version 16. */
AbortSignal.timeout ??= (delay) => {
  const controller = new AbortController();
  setTimeout(() => controller.abort(new DOMException("Too late", "TimeoutError")), delay);
  return controller.signal;
};

export {};
