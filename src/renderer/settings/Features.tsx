import { LibrarySetting } from "./LibrarySetting";
import { TodosSetting } from "./TodosSetting";
import { WorkflowsSetting } from "./WorkflowsSetting";

export const Features = () => (
  <>
    <h3>Features</h3>
    <p>What agents are given besides your words. Each costs some tokens; the figures say how many.</p>
    <WorkflowsSetting asks />
    <LibrarySetting />
    <TodosSetting limits />
  </>
);
