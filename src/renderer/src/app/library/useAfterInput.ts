import { useEffect, useState } from "react";

/**
 * Follows a value once no further key press or click waits to be answered. What is drawn with it comes
 * in one go, unlike with React's own deferred values: in parts, each would wait for a frame.
 */
export function useAfterInput<Value>(value: Value): Value {
  const [shown, setShown] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setShown(value));
    return () => clearTimeout(timer);
  }, [value]);
  return shown;
}
