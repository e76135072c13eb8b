import { useEffect, useRef, useState } from "react";

/**
 * Saves a value after each change. If the user changes the value again while a save is running, only the latest value
 * is sent next. If a save is refused or its result is unknown, the last saved value is shown again.
 */
export function useAutoSavedValue<Value>(savedValue: Value, saveValue: (value: Value) => Promise<boolean | undefined>) {
  const [value, setValue] = useState(savedValue);
  const [isSaving, setIsSaving] = useState(false);
  const state = useRef({ savedValue, wantedValue: savedValue, isRunning: false });

  // Shows a new value from the platform, unless a save is running.
  const savedValueText = JSON.stringify(savedValue);
  useEffect(() => {
    const { current } = state;
    if (current.isRunning) return;
    current.savedValue = JSON.parse(savedValueText);
    current.wantedValue = current.savedValue;
    setValue(current.savedValue);
  }, [savedValueText]);

  async function run(): Promise<void> {
    const { current } = state;
    current.isRunning = true;
    setIsSaving(true);
    let isResultUnknown = false;
    while (isResultUnknown || current.wantedValue !== current.savedValue) {
      const sentValue = current.wantedValue;
      const isSaved = await saveValue(sentValue);
      // If the result of a save is unknown and the user has changed the value again, sends the new value even if it
      // equals the last saved one.
      isResultUnknown = isSaved === undefined && current.wantedValue !== sentValue;
      if (isSaved) {
        current.savedValue = sentValue;
      } else if (!isResultUnknown) {
        current.wantedValue = current.savedValue;
        setValue(current.savedValue);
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
