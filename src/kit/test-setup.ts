// The test page lacks this browser function, which dialogs and lists ask for as soon as they open.
globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") } as typeof CSS;
