/** The window hands it to the system's browser or mail program. */
export function openExternalLink(address: string): void {
  const hasScheme = /^[a-z][a-z\d+.-]*:(?!\d+(?:[/?#]|$))/i.test(address); // else a port
  window.open(hasScheme ? address : `https://${address}`, "_blank", "noopener");
}
