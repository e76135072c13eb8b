import { useEffect, useRef, useState } from "react";

/**
 * Saves a value after each change. Quick changes are sent one after another, and always the last one. If a save is
 * refused or its result is unknown, the previous value is shown again.
 */
export function useAutoSavedValue<Value>(savedValue: Value, saveValue: (value: Value) => Promise<boolean | undefined>) {
  const [value, setValue] = useState(savedValue);
  const [isSaving, setIsSaving] = useState(false);
  const state = useRef({ stored: savedValue, wantedValue: savedValue, isRunning: false });

  // Takes over a new value from the platform.
  const savedValueText = JSON.stringify(savedValue);
  useEffect(() => {
    const { current } = state;
    if (current.isRunning) return;
    current.stored = JSON.parse(savedValueText);
    current.wantedValue = current.stored;
    setValue(current.stored);
  }, [savedValueText]);

  async function run(): Promise<void> {
    const { current } = state;
    current.isRunning = true;
    setIsSaving(true);
    let isResultUnknown = false;
    while (isResultUnknown || current.wantedValue !== current.stored) {
      const sentValue = current.wantedValue;
      const isSaved = await saveValue(sentValue);
      // If the result is unknown and the user has changed the value since, the new value must be sent in any case.
      isResultUnknown = isSaved === undefined && current.wantedValue !== sentValue;
      if (isSaved) {
        current.stored = sentValue;
      } else if (!isResultUnknown) {
        current.wantedValue = current.stored;
        setValue(current.stored);
      }
    }
    current.isRunning = false;
    setIsSaving(false);
  }

  const change = (nextValue: Value) => {
    state.current.wantedValue = nextValue;
    setValue(nextValue);
    if (!state.current.isRunning) void run();
  };
  return { value, change, isSaving };
}
