/*
 * Calls the handler directly with a bare request and a response that only records, so no server is
 * needed. The tests share `looks`, which the handler reads anew at each request; that is how a
 * draft set halfway through a test shows up at once.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { expect, test } from "vitest";
import type { ChatMod, Widget } from "../../../shared/looks/look";
import { serveWidgets } from "./pages";

const look = (html: string): ChatMod => ({
  layout: { rules: [] },
  css: "",
  widgets: [{ id: "clock", html } as Widget],
});
/**
 * The draft has to start as null, since the second test first expects a 404 for it. The markup
 * closes body and html itself, to show that it isn't altered.
 */
const looks: { current: ChatMod; draft: ChatMod | null } = { current: look("<b>now</b></body></html>"), draft: null };

function ask(url: string) {
  const answer = { status: 0, headers: {} as Record<string, string>, body: "" };
  const response = {
    writeHead(status: number, headers: Record<string, string>) {
      Object.assign(answer, { status, headers });
      return response;
    },
    end(body = "") {
      answer.body = body;
    },
  };
  serveWidgets(() => looks)({ url } as IncomingMessage, response as unknown as ServerResponse);
  return answer;
}

test("a widget's page holds its markup as it stands, under rules that leave it nothing but drawing", () => {
  const { status, headers, body } = ask("/current/clock?v=abc");
  expect(status).toBe(200);
  expect(body).toContain("<body><b>now</b></body></html></body>");
  expect(headers["content-security-policy"]).toMatch(/^sandbox allow-scripts; default-src 'none'; /);
  expect(ask("/current/clock?v=other").body).toBe(body);
});

test("a draft's widgets are there while it waits, and nothing is there under any other address", () => {
  expect(ask("/draft/clock").status).toBe(404);
  looks.draft = look("<i>new</i>");
  expect(ask("/draft/clock").body).toContain("<i>new</i>");
  // The page around it holds its frame on this host.
  expect(ask("/fence").headers["content-security-policy"]).toMatch(/; frame-src 'self'$/);
  // A capital letter, a further path part, an unknown look, an unknown id, a doubled slash and the
  // bare root: each must end in the same empty 404.
  const others = ["/current/Clock", "/current/clock/more", "/latest/clock", "/current/other", "//current/clock", "/"];
  for (const url of others) {
    expect(ask(url)).toEqual({ status: 404, headers: { "cache-control": "no-store" }, body: "" });
  }
});
