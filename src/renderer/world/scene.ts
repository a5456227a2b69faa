import { Container } from "pixi.js";
import type { Ambience } from "./ambience/ambience";
import type { VisitorsView } from "./cars/visitors";
import type { Mail } from "./crew/mail";
import { drawFloors } from "./furniture/floors";
import { drawShadows } from "./furniture/furniture";
import { OFFICE, TILE } from "./layout";
import type { Layers } from "./life/part";
import { drawGarden } from "./outside/garden";
import { drawGrounds, drawLampPosts, groundsArea, lampArea } from "./outside/grounds";
import type { Signs } from "./outside/signboards";
import type { Street } from "./outside/street";
import { woods } from "./outside/woods";
import { still } from "./surface";

const INSIDE = { x: 0, y: 0, w: OFFICE.map.w * TILE, h: OFFICE.map.h * TILE };

interface Pieces {
  street: Street;
  signs: Signs;
  visitors: VisitorsView;
  ambience: Ambience;
  mail: Mail;
}

/** The office's layers. What never changes is grouped, so that the renderer leaves it alone. */
export class Scene {
  readonly root = new Container();
  /** What floats over the agents, and above that their names, and above all what waits for the person. */
  readonly floating = new Container();
  readonly tags = new Container();
  readonly urgent = new Container();
  readonly layers: Layers = {
    yard: new Container(),
    road: new Container(),
    sorted: new Container({ sortableChildren: true, isRenderGroup: true }),
    inside: new Container(),
    air: new Container({ eventMode: "none", interactiveChildren: false }),
  };

  /** Lays everything in its place, back to front. */
  compose({ street, signs, visitors, ambience, mail }: Pieces): void {
    const { yard, road: onRoad, sorted, inside, air } = this.layers;
    const scenery = new Container({ isRenderGroup: true, eventMode: "none" });
    const grounds = still(groundsArea(OFFICE.map), (g) => {
      drawGrounds(g, OFFICE.map);
      drawGarden(g);
    });
    scenery.addChild(grounds);
    const road = new Container({ isRenderGroup: true, eventMode: "none" });
    const lamps = still(lampArea(OFFICE.map), drawLampPosts);
    road.addChild(signs.sign, street.view, lamps, visitors.view, onRoad);
    const cover = new Container({ isRenderGroup: true });
    cover.addChild(
      woods(OFFICE.map),
      // What the boards and the tanks say can be read in any weather.
      ambience.rain,
      signs.view,
      yard,
      ambience.outside,
      still({ ...INSIDE, h: INSIDE.h + 16 }, (g) => {
        drawFloors(g, OFFICE.map);
        drawShadows(g, OFFICE.furniture);
      }),
    );
    const overlays = new Container({ isRenderGroup: true });
    const { floating, tags, urgent } = this;
    overlays.addChild(inside, ambience.inside, mail.view, air, floating, visitors.bubbles, tags, urgent);
    this.root.addChild(scenery, road, cover, sorted, overlays);
  }
}
