const createFormatter = (options: Intl.DateTimeFormatOptions) => {
  const { format } = new Intl.DateTimeFormat(undefined, options);
  return (time: string): string => {
    const date = new Date(time);
    if (Number.isNaN(date.getTime())) return "Unknown time";
    return format(date).replaceAll(" ", "\u00a0"); // never breaks inside
  };
};

/** "Mar 7, 2026", as the user's country writes it. */
export const formatDate = createFormatter({ dateStyle: "medium" });

/** "9:05 AM" */
export const formatTime = createFormatter({ timeStyle: "short" });

/** "Mar 7, 2026, 9:05 AM" */
export const formatDateTime = createFormatter({ dateStyle: "medium", timeStyle: "short" });
