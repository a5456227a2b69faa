import { afterEach, expect, test } from "vitest";
import { type OfficeServer, startMcpServer } from "../../src/main/office/mcpServer";
import { type Office, openOffice } from "../support/office";

let office: Office;
let server: OfficeServer;
afterEach(async () => {
  await office?.close();
  server?.close();
});

test("what is said first waits until the program has asked for the office's tools, and can be answered with them", async () => {
  const listed: string[] = [];
  const said: unknown[][] = [];
  office = await openOffice({}, ({ services }) => services.answer({ officeUrl: () => server.url }));
  server = await startMcpServer({
    agentForToken: office.agents.forToken,
    onToolsListed: (id) => listed.push(id),
    listAgents: () => [],
    send(...mail) {
      said.push(mail);
      return "delivered";
    },
    remember: () => {},
    recall: () => [],
  });
  const { id } = await office.ask("add-agent", office.project, {}, "bob");
  const program = await office.standins.run(1);
  await office.until(() => listed.includes(id));
  // Not awaited, since it can't be delivered before `knowsOffice` is called below.
  const sent = office.ask("chat:send", id, "wait 200");
  office.agents.mailbox.fromOffice(id, 'go\ncall mcp__quillmoor__send_message {"to":"anna","message":"gone"}');
  await new Promise((resolve) => setTimeout(resolve, 1_500));
  expect(program.typed()).toBe("");
  // The stub above only notes that the tools were listed, so the test has to pass this on itself.
  // Until then both texts wait.
  office.agents.knowsOffice(id);
  await sent;
  await office.until(() => said.length > 0);
  expect(said).toEqual([[id, "anna", "gone", true]]);
});
