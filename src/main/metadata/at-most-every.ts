/** Runs at once; calls that come sooner than the interval run once more at its end. */
export function atMostEvery(intervalMs: number, run: () => void): () => void {
  let isWaiting = false;
  let isWanted = false;
  const call = () => {
    isWanted = isWaiting;
    if (isWaiting) return;
    isWaiting = true;
    setTimeout(() => {
      isWaiting = false;
      if (isWanted) call();
    }, intervalMs).unref();
    run();
  };
  return call;
}
