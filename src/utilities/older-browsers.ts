/** The library of dialogs follows the focus with it; Safari has it since 16. */
AbortSignal.timeout ??= (delay) => {
  const controller = new AbortController();
  setTimeout(() => controller.abort(new DOMException("Too late", "TimeoutError")), delay);
  return controller.signal;
};

export {};
