/** The window hands it to the system's browser or mail program. */
export function openExternalLink(address: string): void {
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(address);
  window.open(hasScheme ? address : `https://${address}`, "_blank", "noopener");
}
