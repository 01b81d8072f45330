/** The time as the maker's services have it: they refuse what is signed by a clock that is off. */
export class ServiceClock {
  private differenceMs = 0;

  now(): number {
    return Date.now() + this.differenceMs;
  }

  /** `date` is the header of that name in a refusal. */
  follow(date: string | null | undefined): void {
    const theirTime = Date.parse(date ?? "");
    if (!Number.isNaN(theirTime)) this.differenceMs = theirTime - Date.now();
  }
}
