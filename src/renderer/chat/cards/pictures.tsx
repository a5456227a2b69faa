import { Modal } from "../../ui/Modal";

export interface GalleryPicture {
  src: string;
  label: string;
}

export interface PictureSet {
  pictures: GalleryPicture[];
  index: number;
}

/** Shows a picture full size; with a set, that set at its index. Every row and card that shows pictures is given it. */
export type ShowPicture = (src: string, set?: PictureSet) => void;

export interface PictureProps {
  /** Empty for a picture that is too large to show. */
  src: string;
  onOpen(src: string): void;
  label?: string;
}

export function Picture({ src, onOpen, label = "Picture" }: PictureProps) {
  if (!src) return <p className="note">{label} is too large to show here. It is kept in the saved conversation.</p>;
  return (
    <button type="button" className="picture" aria-label={`${label}: open full size`} onClick={() => onOpen(src)}>
      <img src={src} alt="" style={{ maxWidth: "100%", maxHeight: 240 }} />
    </button>
  );
}

export interface GalleryProps {
  shots: readonly GalleryPicture[];
  onOpen(index: number): void;
}

export function Gallery({ shots, onOpen }: GalleryProps) {
  return shots.map(({ src, label }, i) => <Picture key={src} src={src} label={label} onOpen={() => onOpen(i)} />);
}

export interface LightboxProps {
  src: string;
  set?: PictureSet;
  onClose(): void;
}

export function Lightbox({ src, set, onClose }: LightboxProps) {
  return (
    <Modal label="Picture" onClose={onClose}>
      <img src={set?.pictures[set.index]?.src ?? src} alt="" style={{ maxWidth: "100%" }} />
    </Modal>
  );
}
