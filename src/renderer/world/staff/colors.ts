/*
 * Gives each kind of staff its palette, made of four base colours and a set of extra letters that
 * the costume rows paint with.
 */
import { type Colors, personColors } from "../../pixel/palette";
import type { StaffKind } from "./figures";

/**
 * A letter means something only within its own kind: `r` is orange for the courier and teal for
 * git. A letter newly used in a costume needs a colour here too. The Record type makes the
 * compiler ask for an entry for every StaffKind, so none can be forgotten.
 */
export const STAFF_COLORS: Readonly<Record<StaffKind, Colors>> = {
  boy: personColors(
    { hair: 0x4a3020, skin: 0xd09464, clothes: 0xc9ad6e, trousers: 0x5a4a3c },
    { r: 0xc8303e, R: 0x8e2030, w: 0xfaf6ea, W: 0xd4ccb8 },
  ),
  supervisor: personColors(
    { hair: 0x5a3825, skin: 0xf0bc94, clothes: 0x8fb4d8, trousers: 0x4a4452 },
    { b: 0x2a2024, y: 0xd8a030, Y: 0xa87820, l: 0xf4f4f8, g: 0xf2c230, w: 0xfff0dc },
  ),
  librarian: personColors(
    { hair: 0xc8c4d4, skin: 0xf8d4b4, clothes: 0x7a3550, trousers: 0x7a3550 },
    { f: 0xb07818, g: 0xf2c230, w: 0xf4fbff },
  ),
  courier: personColors(
    { hair: 0x4a3020, skin: 0xecb78c, clothes: 0xd8782a, trousers: 0x4a4452 },
    { r: 0xe88a34, R: 0xa8561a, l: 0xffc078, w: 0xfff0c0, m: 0x5a3424, M: 0x8a5a38, g: 0xf2c230 },
  ),
  pizza: personColors(
    { hair: 0x4a3020, skin: 0xecb78c, clothes: 0xc8302e, trousers: 0x3a3440 },
    { r: 0xc8302e, R: 0x8e2028, l: 0xf08070, w: 0xfaf6ea },
  ),
  git: personColors(
    { hair: 0x4a3020, skin: 0xecb78c, clothes: 0x2e8c7a, trousers: 0x3a3440 },
    { r: 0x2e8c7a, R: 0x1f6a5c, l: 0x9ae0cc, g: 0xf05033, w: 0xffffff },
  ),
  guard: personColors(
    { hair: 0x4a3020, skin: 0xd09464, clothes: 0x4a4a5c, trousers: 0x34343f },
    { r: 0x3a3a48, R: 0x24242e, g: 0xf2c230, w: 0xf4f4f8 },
  ),
};
