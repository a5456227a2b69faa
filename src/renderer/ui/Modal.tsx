import {
  createContext,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { create } from "zustand";
import { Button } from "./Controls";
import { IconButton } from "./Icons";
import { openDialog, withKeyboard } from "./keyboard";
import { listen } from "./together";

/**
 * Closes a native dialog by its backdrop, which counts as the dialog element itself. A drag that only ends there,
 * as when text is marked up to the edge, closes nothing, nor does the second half of the double click that opened it.
 */
function closeOnBackdrop(onClose: () => void) {
  let pressed = false;
  return {
    onMouseDown: (event: MouseEvent) => {
      pressed = event.target === event.currentTarget && event.detail < 2;
    },
    onClick: (event: MouseEvent) => {
      if (pressed && event.target === event.currentTarget) onClose();
    },
  };
}

/** The open dialogs, the one on top last. */
export const useModals = create<{ open: readonly HTMLDialogElement[] }>(() => ({ open: [] }));

/** Puts a dialog, with those inside it, on top of the others. */
function raise(dialog: HTMLDialogElement): void {
  const { open } = useModals.getState();
  const mine = open.filter((one) => dialog.contains(one));
  if (mine.includes(open.at(-1)!)) return;
  for (const one of mine) {
    one.close();
    one.showModal();
  }
  useModals.setState({ open: [...open.filter((one) => !mine.includes(one)), ...mine] });
}

/** Another value each time the dialogs under it are opened: one that is open already comes to the front. */
export const Opening = createContext<unknown>(undefined);

interface ModalProps {
  label: string;
  className?: string;
  role?: string;
  /** The owner hides the dialog; it may be told twice. */
  onClose(): void;
  children: ReactNode;
}

/** A dialog over the whole window. */
export function Modal({ label, className = "", role, onClose, children }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const latest = useRef(onClose);
  latest.current = onClose;
  const [backdrop] = useState(() => closeOnBackdrop(() => latest.current()));
  // The content comes once the dialog is open: nothing in a closed one can take the focus.
  const [shown, setShown] = useState(false);

  useLayoutEffect(() => {
    const element = dialog.current!;
    const giveBack = openDialog(element, role === "alertdialog");
    setShown(true);
    useModals.setState(({ open }) => ({ open: [...open, element] }));
    return () => {
      element.close();
      useModals.setState(({ open }) => ({ open: open.filter((one) => one !== element) }));
      // A native dialog gives the focus back only when it closes before it leaves the page.
      giveBack();
    };
  }, [role]);

  const opening = useContext(Opening);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another opening is what asks for it
  useLayoutEffect(() => raise(dialog.current!), [opening]);

  useEffect(() => {
    const element = dialog.current!;
    // What had the keyboard may have gone with the content it stood in.
    const hold = () => {
      if (document.activeElement === document.body && element.open) element.focus({ preventScroll: true });
    };
    const onLeave = () => requestAnimationFrame(hold);
    hold();
    return listen(element, "focusout", onLeave);
  });

  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      className={`dialog ${className}`}
      aria-label={label}
      role={role}
      onCancel={(event) => {
        // A dialog inside this one, or a file field, has its own way out.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        onClose();
      }}
      // The browser may close it without asking, as on a second Esc. On the way to the front it is open again by now.
      onClose={(event) => event.target === event.currentTarget && !event.currentTarget.open && onClose()}
      {...backdrop}
    >
      {/* Those inside come along with this one. */}
      <Opening value={undefined}>{shown && children}</Opening>
    </dialog>
  );
}

interface HeadProps {
  title: string;
  /** The name of the cross. */
  closeLabel?: string;
  onClose(): void;
  children?: ReactNode;
}

/** The head of a dialog: its title, what belongs beside it, and the way out. */
export function DialogHead({ title, closeLabel = "Close", onClose, children }: HeadProps) {
  return (
    <div className="across dialog-head">
      <h2 className="cut grow">{title}</h2>
      {children}
      <IconButton icon="cross" label={closeLabel} tip="Esc" onClick={onClose} />
    </div>
  );
}

export interface Question {
  title: string;
  body?: string;
  /** The words of the button that says yes. */
  confirm: string;
  /** Confirming destroys something. */
  danger?: boolean;
}

/** Marks a confirmation: pop-ups under it stay open and leave Esc to it. */
export const CONFIRM = "[data-confirm]";

export function ConfirmDialog({ title, body, confirm, danger, onAnswer }: Question & { onAnswer(yes: boolean): void }) {
  return (
    <Modal label={title} className="confirm" role="alertdialog" onClose={() => onAnswer(false)}>
      <div className="ask" data-confirm="">
        <h2>{title}</h2>
        {body && <p>{body}</p>}
        <div className="choices">
          {/* Enter must never destroy anything. */}
          <Button ref={withKeyboard} onClick={() => onAnswer(false)}>
            Cancel
          </Button>
          <button type="button" className={`btn ${danger ? "danger" : "primary"}`} onClick={() => onAnswer(true)}>
            {confirm}
          </button>
        </div>
      </div>
    </Modal>
  );
}

/** Asks a yes/no question inside the window: `ask` answers a promise, and the node goes anywhere in the asking view. */
export function useConfirm(): [ask: (question: Question) => Promise<boolean>, node: ReactNode] {
  const [question, setQuestion] = useState<Question>();
  const resolver = useRef<(yes: boolean) => void>(undefined);

  const answer = useCallback((yes: boolean) => {
    resolver.current?.(yes);
    resolver.current = undefined;
    setQuestion(undefined);
  }, []);

  const ask = useCallback((next: Question) => {
    // A question that another one replaces counts as cancelled.
    resolver.current?.(false);
    setQuestion(next);
    return new Promise<boolean>((resolve) => {
      resolver.current = resolve;
    });
  }, []);

  return [ask, question && <ConfirmDialog key={question.title} {...question} onAnswer={answer} />];
}
