/** What listeners get that may say no, with the event's own members beside. */
export function createCancellableEvent<Details extends object>(details: Details) {
  return {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      this.defaultPrevented = true;
    },
  };
}
