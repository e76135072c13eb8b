import { useEffect, useRef, useState } from "react";

/**
 * An answer that is saved as soon as it is given. Quick changes are sent one after the other, the last one in any case;
 * a refused one goes back to what the platform has, and so does one of which nobody can tell yet. `isSaving` is for
 * whoever wants to see that something happens.
 */
export function useSaved<Value>(stored: Value, save: (value: Value) => Promise<boolean | undefined>) {
  const [value, show] = useState(stored);
  const [isSaving, setSaving] = useState(false);
  const state = useRef({ stored, wanted: stored, isRunning: false });

  // The platform has another answer than the page knew.
  const known = JSON.stringify(stored);
  useEffect(() => {
    const { current } = state;
    if (current.isRunning) return;
    current.stored = JSON.parse(known);
    current.wanted = current.stored;
    show(current.stored);
  }, [known]);

  async function run(): Promise<void> {
    const { current } = state;
    current.isRunning = true;
    setSaving(true);
    let isUnsure = false;
    while (isUnsure || current.wanted !== current.stored) {
      const sent = current.wanted;
      const isStored = await save(sent);
      // Whoever has changed their mind meanwhile wants the later answer in any case.
      isUnsure = isStored === undefined && current.wanted !== sent;
      if (isStored) {
        current.stored = sent;
      } else if (!isUnsure) {
        current.wanted = current.stored;
        show(current.stored);
      }
    }
    current.isRunning = false;
    setSaving(false);
  }

  const change = (next: Value) => {
    state.current.wanted = next;
    show(next);
    if (!state.current.isRunning) void run();
  };
  return { value, change, isSaving };
}
