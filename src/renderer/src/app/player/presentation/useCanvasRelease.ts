import { type RefObject, useEffect } from "react";

/** Gives back the canvas's memory as soon as it leaves the page. */
export function useCanvasRelease(canvasRef: RefObject<HTMLCanvasElement | null>): void {
  useEffect(() => {
    const canvas = canvasRef.current;
    return () => {
      if (canvas) Object.assign(canvas, { height: 1, width: 1 });
    };
  }, [canvasRef]);
}
