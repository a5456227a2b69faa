import { type ComponentProps, useState } from "react";
import { hasLooks } from "../state/looks";
import { Modal } from "../ui/Modal";
import { useGuarded } from "./guarded";
import { Walled } from "./Wall";

type Props = ComponentProps<typeof Modal>;

const Framed = ({ walled, className = "", children, ...rest }: Props & { walled: boolean }) => (
  <Modal className={`${className} ${walled ? "guarded" : ""}`} {...rest}>
    {walled ? <Walled className={className}>{children}</Walled> : children}
  </Modal>
);

/** A dialog that no look restyles. */
export const GuardedModal = (props: Props) => <Framed walled={useGuarded()} {...props} />;

/** The same for a dialog in which looks come and go: what it shows never begins anew. */
export function LastingModal(props: Props) {
  const [walled] = useState(hasLooks);
  return <Framed walled={walled} {...props} />;
}
