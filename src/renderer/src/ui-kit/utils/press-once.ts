const buttons = "a, button, [role=button]";

/** Held for long, a key presses one button once: neither it again, nor what has the focus after it. */
function ignoreRepeatedPress(event: KeyboardEvent): void {
  const { key, repeat, target } = event;
  if (!repeat || !(target instanceof Element)) return;
  const isPress =
    (key === "Enter" && target.matches(`${buttons}, input`)) ||
    (key === " " && target.matches(buttons));
  if (isPress) event.preventDefault();
}

window.addEventListener("keydown", ignoreRepeatedPress, true);
