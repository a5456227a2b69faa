import { galleryShown } from "./zoom";
import "./pictures.css";
import { counted } from "../../../shared/words";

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
      <img src={src} alt="" />
    </button>
  );
}

export interface GalleryProps {
  shots: readonly GalleryPicture[];
  onOpen(index: number): void;
}

/** The pictures that came with one message. */
export function Gallery({ shots, onOpen }: GalleryProps) {
  const { shown, more } = galleryShown(shots.length);
  return (
    <div className="wraps gallery" role="group" aria-label={`${counted(shots.length, "picture")} with this message`}>
      {shots.slice(0, shown).map(({ src, label }, i) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a message's pictures never move
          key={i}
          type="button"
          title={label}
          aria-label={`${label}: open full size`}
          onClick={() => onOpen(i)}
        >
          <img className="covers" src={src} alt="" />
          <span className="cut">{label}</span>
        </button>
      ))}
      {more > 0 && (
        <button
          type="button"
          className="rest"
          aria-label={`${counted(more, "more picture")}: open the next one`}
          onClick={() => onOpen(shown)}
        >
          <b>+{more}</b>
          more
        </button>
      )}
    </div>
  );
}
