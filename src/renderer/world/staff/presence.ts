import { Container, Rectangle } from "pixi.js";
import type { Area } from "../paint";
import type { Lens } from "../zoom";
import { RoleLabel } from "./label";

const FADE_MS = 500;

/** One who isn't an agent, as the person meets them: they come and go softly, and under the pointer say who they are. */
export class Presence {
  /** Sorted with the furniture; who wants taps on it listens here. */
  // Dynamic: they also walk away from a pointer that rests.
  readonly view = new Container({ eventMode: "dynamic", interactiveChildren: false, cursor: "help", visible: false });
  shown = false;
  labelShown = false;
  private readonly label: RoleLabel;

  constructor(layer: Container, name: string, { x, y, w, h }: Area) {
    this.label = new RoleLabel(name);
    this.label.position.set(x + w / 2, y - 1);
    this.label.zIndex = 1;
    this.view.sortableChildren = true;
    this.view.addChild(this.label);
    this.view.hitArea = new Rectangle(x, y, w, h);
    this.view.alpha = 0;
    this.view.on("pointerover", () => {
      this.labelShown = true;
    });
    this.view.on("pointerout", () => {
      this.labelShown = false;
    });
    layer.addChild(this.view);
  }

  /** Hidden and gone. */
  get faded(): boolean {
    return !this.shown && this.view.alpha === 0;
  }

  get fades(): boolean {
    return this.view.alpha !== (this.shown ? 1 : 0);
  }

  /** Answers whether there is anything to see. */
  update(dtMs: number, lens: Lens): boolean {
    const { view, label } = this;
    view.alpha = Math.max(0, Math.min(1, view.alpha + (this.shown ? dtMs : -dtMs) / FADE_MS));
    view.visible = view.alpha > 0;
    if (!view.visible) this.labelShown = false;
    label.show(this.labelShown, lens);
    return view.visible;
  }
}
