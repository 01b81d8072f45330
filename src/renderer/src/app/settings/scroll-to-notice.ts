/** Notices stand above a page's settings, which may be scrolled. */
export function scrollToNotice(notice: HTMLElement | null): void {
  notice?.scrollIntoView({ block: "center" });
}
