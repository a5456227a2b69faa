/*
 * Runs a real page server on a temporary home folder and checks which files it gives out and with
 * which code it refuses the rest. Each test gets a new folder and server; it shares a page with
 * `urlFor`, cuts the path out of the address and asks for it, or for its neighbours, over plain
 * HTTP. The refusals cover paths that climb out, links, hidden files, a home folder that is too
 * broad to share, and requests under a foreign host or origin.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type PageServer, startPageServer } from "./pageServer";

let dir: string;
let server: PageServer;
beforeEach(async () => {
  // The temporary folder may itself lie behind a link, and the server answers with real paths, so
  // expected paths have to start from the real one.
  dir = realpathSync(mkdtempSync(join(tmpdir(), "pages-")));
  for (const path of ["home/site/sub", "linked"]) mkdirSync(join(dir, path), { recursive: true });
  for (const path of ["home/site/my page.html", "home/site/sub/a.css", "home/private.txt", "home/alone.html"]) {
    // Every file holds its own path, so a body shows which file was served.
    writeFileSync(join(dir, path), path);
  }
  symlinkSync(join(dir, "home"), join(dir, "linked", "home"));
  // The server is given its home through a link, so it has to compare real paths to recognise it.
  server = await startPageServer(join(dir, "linked", "home"));
});
afterEach(async () => {
  await server.close();
  rmSync(dir, { recursive: true, force: true });
});

/** Asks with the path exactly as given; fetch would tidy it first. */
function ask(path: string, headers: Record<string, string> = {}, method = "GET") {
  return new Promise<{ code: number; type?: string; body: string }>((done, failed) => {
    request({ host: "127.0.0.1", port: server.port, path, headers, method }, (answer) => {
      let body = "";
      answer.on("data", (chunk) => {
        body += chunk;
      });
      answer.on("end", () => done({ code: answer.statusCode!, type: answer.headers["content-type"], body }));
    })
      .on("error", failed)
      .end();
  });
}
const pathOf = (url: string) => url.slice(`http://127.0.0.1:${server.port}`.length);

test("a page is served with what lies beside it, and nothing above", async () => {
  // A link inside the shared folder whose target lies above it.
  symlinkSync(join(dir, "home", "private.txt"), join(dir, "home", "site", "out.txt"));
  mkdirSync(join(dir, "home", "site", ".git"));
  for (const secret of [".env", ".git/config"]) writeFileSync(join(dir, "home", "site", secret), "secret");
  // The link has a harmless name but leads to a hidden file: the check has to look at the target.
  symlinkSync(".env", join(dir, "home", "site", "env.txt"));
  const url = server.urlFor(join(dir, "home", "site", "my page.html"));
  const page = pathOf(url);
  // A slash, 32 hex digits and a slash make 34 characters, so `root` ends in the slash that names
  // are added to.
  const root = page.slice(0, 34);
  expect(await ask(`${page}?v=1`)).toEqual({
    code: 200,
    type: "text/html; charset=utf-8",
    body: "home/site/my page.html",
  });
  expect(await ask(`${root}sub/a.css`)).toMatchObject({ code: 200, type: "text/css; charset=utf-8" });
  expect(server.pathOf(url)).toBe(join(dir, "home", "site", "my page.html"));
  // The host is compared as text, so another name for the same machine isn't an address of this
  // server.
  expect(server.pathOf(url.replace("127.0.0.1", "localhost"))).toBeUndefined();
  expect(server.pathOf("nonsense")).toBeUndefined();

  // Paths are decoded once, after the token is split off. So `%2e%2e` climbs out and gets 403,
  // while `%252e%252e` turns into the plain name `%2e%2e`, which doesn't exist: 404. `%zz` can't
  // be decoded: 400. A folder, or a name with a null character, is no file: 404.
  const refused = {
    [`${root}../private.txt`]: 403,
    [`${root}%2e%2e/private.txt`]: 403,
    [`${root}%2e%2e%2fprivate.txt`]: 403,
    [`${root}%252e%252e/private.txt`]: 404,
    [`${root}/etc/passwd`]: 403,
    [`${root}out.txt`]: 403,
    [`${root}.env`]: 403,
    [`${root}env.txt`]: 403,
    [`${root}.git/config`]: 403,
    [`${root}sub`]: 404,
    [`${root}a%00b`]: 404,
    [`${root}%zz`]: 400,
    [`/${"0".repeat(32)}/my%20page.html`]: 404,
    "/": 404,
  };
  for (const [path, code] of Object.entries(refused)) expect(await ask(path), path).toMatchObject({ code, body: "" });
  for (const method of ["HEAD", "POST"]) expect((await ask(page, {}, method)).code).toBe(404);
});

test("a home folder isn't shared whole, not even through a link", async () => {
  for (const home of ["home", "linked/home"]) {
    const page = pathOf(server.urlFor(join(dir, home, "alone.html")));
    expect((await ask(page)).code).toBe(200);
    for (const other of ["private.txt", "site/my%20page.html", "gone"]) {
      // Even "gone" gets 403 and not 404, because a page shared alone is compared by name before
      // the disk is looked at.
      expect((await ask(page.slice(0, 34) + other)).code, other).toBe(403);
    }
  }
  // Nor by way of a folder that holds it.
  writeFileSync(join(dir, "above.html"), "");
  // The page's folder isn't the home but contains it, which also makes the share a single file.
  expect((await ask(`${pathOf(server.urlFor(join(dir, "above.html"))).slice(0, 34)}home/private.txt`)).code).toBe(403);
});

test("no other site reaches it, whatever name it goes by", async () => {
  const page = pathOf(server.urlFor(join(dir, "home", "site", "my page.html")));
  expect((await ask(page, { host: `evil.example:${server.port}` })).code).toBe(403);
  expect((await ask(page, { origin: "http://evil.example" })).code).toBe(403);
  expect((await ask(page, { origin: `http://127.0.0.1:${server.port}` })).code).toBe(200);
});
