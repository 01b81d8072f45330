import type { RefObject } from "react";

/** An open list, menu or dialog. */
interface Layer {
  elementRef: RefObject<HTMLElement | null>;
  onEscape(event: KeyboardEvent): void;
}

const openLayers = new Set<Layer>();

/** For each key the layer that was on top when it was pressed: no other one hears of that press. */
const keyOwners = new Map<string, Layer>();

/** Gives what closes it again. */
export function openLayer(layer: Layer): () => void {
  openLayers.add(layer);
  return () => openLayers.delete(layer);
}

export function isTopLayer(elementRef: Layer["elementRef"]): boolean {
  return findTopLayer()?.elementRef === elementRef;
}

export function isDialogOpen(): boolean {
  return findTopLayer()?.elementRef.current?.matches("[aria-modal=true]") ?? false;
}

/** Whether a key was pressed in an open list, menu or dialog, which may have closed since. */
export function isKeyTakenByLayer({ code }: KeyboardEvent): boolean {
  return keyOwners.has(code);
}

/** What stands last in the document lies on top. */
function findTopLayer(): Layer | undefined {
  return [...openLayers].reduce<Layer | undefined>(
    (top, layer) => (top && !isBehind(top.elementRef.current, layer) ? top : layer),
    undefined,
  );
}

function isBehind(element: HTMLElement | null, { elementRef }: Layer): boolean {
  if (!element || !elementRef.current) return !element;
  const position = element.compareDocumentPosition(elementRef.current);
  return (position & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

function noteOwner({ code, repeat }: KeyboardEvent): void {
  if (repeat) return;
  const top = findTopLayer();
  if (top) keyOwners.set(code, top);
  else keyOwners.delete(code);
}

function handleEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.repeat || event.isComposing || event.defaultPrevented) return;
  const owner = keyOwners.get(event.code);
  if (owner && openLayers.has(owner)) owner.onEscape(event);
}

window.addEventListener("keydown", noteOwner, true);
window.addEventListener("keydown", handleEscape);
