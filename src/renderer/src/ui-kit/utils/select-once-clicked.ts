/** For a field that gets the focus: what is typed next replaces its text. */
export function selectOnceClicked(field: HTMLInputElement): void {
  // The click that gives the focus would set the caret afterwards.
  requestAnimationFrame(() => {
    // Selecting would take the focus back from where the user has clicked since.
    if (document.activeElement === field) field.select();
  });
}
