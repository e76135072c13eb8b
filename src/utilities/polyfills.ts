/** The dialog library needs `AbortSignal.timeout` to handle the focus. Safari has supported it since version 16. */
AbortSignal.timeout ??= (delay) => {
  const controller = new AbortController();
  setTimeout(() => controller.abort(new DOMException("Too late", "TimeoutError")), delay);
  return controller.signal;
};

export {};
