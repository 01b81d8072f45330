/** For a field that gets the focus: what is typed next replaces its text. */
export function selectOnceClicked(field: HTMLInputElement): void {
  // The click that gives the focus would set the caret afterwards.
  requestAnimationFrame(() => field.select());
}
