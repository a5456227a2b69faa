import type { ComponentProps } from "react";
import { Modal } from "../ui/Modal";
import { useGuarded } from "./guarded";
import { Walled } from "./Wall";

/** A dialog that no look restyles. */
export function GuardedModal({ className = "", children, ...rest }: ComponentProps<typeof Modal>) {
  const guarded = useGuarded();
  return (
    <Modal className={`${className} ${guarded ? "guarded" : ""}`} {...rest}>
      {guarded ? <Walled className={className}>{children}</Walled> : children}
    </Modal>
  );
}
