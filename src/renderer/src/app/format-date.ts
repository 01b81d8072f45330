const dateFormat = new Intl.DateTimeFormat(undefined, { dateStyle: "medium" });
const dateTimeFormat = new Intl.DateTimeFormat(undefined, {
  dateStyle: "medium",
  timeStyle: "short",
});

/** "Mar 7, 2026", as the user's country writes it. */
export const formatDate = (time: string): string => format(dateFormat, time);

/** "Mar 7, 2026, 9:05 AM" */
export const formatDateTime = (time: string): string => format(dateTimeFormat, time);

/** Never breaks inside. */
function format({ format: write }: Intl.DateTimeFormat, time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? "Unknown time" : write(date).replaceAll(" ", "\u00a0");
}
