/** A promise that others wait for until it is opened. */
export function createGate() {
  let pass: (() => void) | undefined;
  let opened: Promise<void>;
  /** Lets others wait again; those who wait already go on waiting. */
  const close = () => {
    if (pass) return;
    opened = new Promise((resolve) => {
      pass = resolve;
    });
  };
  close();
  return {
    get isOpen() {
      return !pass;
    },
    /** Resolves once the gate is open. */
    get opened() {
      return opened;
    },
    open() {
      pass?.();
      pass = undefined;
    },
    close,
  };
}
