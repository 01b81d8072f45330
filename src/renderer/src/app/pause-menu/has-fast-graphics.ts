/** Without them a blurred picture would hold up every step in the menu for a tenth of a second. */
export function hasFastGraphics(): boolean {
  const context = document
    .createElement("canvas")
    .getContext("webgl", { failIfMajorPerformanceCaveat: true });
  context?.getExtension("WEBGL_lose_context")?.loseContext();
  return context !== null;
}
