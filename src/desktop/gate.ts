interface Gate {
  readonly isOpen: boolean;
  /** Resolves once the gate is open. */
  readonly opened: Promise<void>;
  open(): void;
  /** Lets others wait again; those who wait already go on waiting. */
  close(): void;
}

/** A promise that others wait for until it is opened. */
export function createGate(): Gate {
  let pass: (() => void) | undefined;
  let opened: Promise<void>;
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
