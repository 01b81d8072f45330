/**
 * The window has the system's title bar, but in full screen it has none. The page marks its own with
 * `data-title-bar`, and knows its height from `--title-bar-height`.
 */
const style = new CSSStyleSheet();
style.replaceSync(`@media not (display-mode: fullscreen) {
  :root { --title-bar-height: 0px; }
  [data-title-bar] { display: none; }
}`);
document.adoptedStyleSheets.push(style);
