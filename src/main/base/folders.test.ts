import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { asWritten, isBelow, isInside, realFolder } from "./folders";

const root = realpathSync(mkdtempSync(join(tmpdir(), "folders-")));
afterAll(() => rmSync(root, { recursive: true }));

test.each([
  ["/home", "/home", true, false],
  ["/home", "/home/a/b", true, true],
  ["/home", "/home/..a", true, true],
  ["/home", "/homes", false, false],
  ["/home/a", "/home", false, false],
])("%s holds %s: %s, below itself: %s", (folder, path, inside, below) => {
  expect([isInside(folder, path), isBelow(folder, path)]).toEqual([inside, below]);
});

test("a folder behind a link is known by its real name, also before it is there", () => {
  mkdirSync(join(root, "real"));
  symlinkSync("real", join(root, "link"));
  for (const name of ["", "new", "new/er"]) expect(realFolder(join(root, "link", name))).toBe(join(root, "real", name));
});

test("a path that was typed in another spelling is the one on the disk", async () => {
  const [office, shop] = ["Bu\u0308ro", "Shop"];
  for (const name of [shop, "shop 2"]) mkdirSync(join(root, office, name), { recursive: true });
  for (const typed of ["b\u00fcro/shop", "B\u00dcRO/Shop", `${office}/SHOP`])
    expect(await asWritten(join(root, typed))).toBe(join(root, office, shop));
  // Where case counts, both are there.
  mkdirSync(join(root, office, "shop"), { recursive: true });
  const second = readdirSync(join(root, office)).includes("shop") ? "shop" : shop;
  expect(await asWritten(join(root, office, "shop"))).toBe(join(root, office, second));
});
