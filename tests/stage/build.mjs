// Builds the stage as the app's page is built, unless that is done, and prints its folder.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { buildPage, makeBuild, sourcesHash } from "../../scripts/build.mjs";
import { root } from "../../scripts/prepare.mjs";

const folder = join(root, ".cache/stage", sourcesHash(["src", "tests/stage"]));
if (!existsSync(folder)) await makeBuild(folder, (making) => buildPage("tests/stage", making));
console.log(folder);
