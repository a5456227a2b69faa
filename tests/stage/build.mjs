// Builds the stage as the app's page is built, unless that is done, and prints its folder.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { buildPage, makeBuild, sourcesHash } from "../../scripts/build.mjs";
import { root } from "../../scripts/prepare.mjs";

// A test opens many pages, which would ask for hundreds of small files each. The large parts stay by themselves, each with
// what asks for it: a page loads them when it shows them.
const LARGE =
  /monaco|text.editor|mermaid|cytoscape|katex|markdown.math|pixi|renderer.world|xyflow|d3-|workflows.flow|tests.stage.views/;
const most = { name: "most", test: (file) => !LARGE.test(file) };
const output = { strictExecutionOrder: true, codeSplitting: { includeDependenciesRecursively: false, groups: [most] } };

const folder = join(root, ".cache/stage", sourcesHash(["src", "tests/stage"]));
if (!existsSync(folder)) await makeBuild(folder, (making) => buildPage("tests/stage", making, output));
console.log(folder);
