/*
 * Draws an agent's "More actions" menu: a main page and sub-pages for review, role and clone.
 * MoreMenu keeps the current page in state and draws the matching component from PAGES, giving
 * each the same props. Through go a page swaps itself for another while the menu stays open;
 * through act an entry closes the menu and then does its work. Which entries appear depends on the
 * actions supplied and on the agent's info, and opening the menu starts it on the main page again.
 */
import { type ReactNode, useState } from "react";
import { PixelIcon } from "../../pixel/PixelIcon";
import type { AgentActions, AgentInfo } from "../../state/agentInfo";
import { MenuItem } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import type { MenuEntry } from "../../ui/Popup";
import { DropMenu } from "../../ui/Popup";
import { modelsOf } from "./ModelChip";

/**
 * PAGES is indexed by this type, so a new name here needs a component there.
 */
type Page = "main" | "review" | "role" | "clone";

interface EntryProps extends Pick<MenuEntry, "icon" | "label" | "disabled" | "bad" | "onPick"> {
  /** A small second line. */
  about?: string;
  /**
   * The tooltip. On an entry that can be disabled it also tells why.
   */
  title?: string;
  /**
   * Drawn as a tile with a 16 pixel icon, in place of a menu row with one of 14.
   */
  tile?: boolean;
  /** One of several, and whether it is the one. */
  checked?: boolean;
}

/**
 * With checked left out, React writes no aria-current at all, so a plain action isn't marked as
 * one of a choice. A false is written out, which suits the roles not held.
 */
function Entry({ icon, label, about, title, disabled, bad, tile, checked, onPick }: EntryProps) {
  return (
    <button
      type="button"
      role="menuitem"
      className={`${tile ? "lifts brightens menu-tile" : "menu-item"} ${bad ? "bad" : ""}`}
      aria-current={checked}
      title={title}
      disabled={disabled}
      onClick={onPick}
    >
      {icon && <OutlineIcon name={icon} size={tile ? 16 : 14} />}
      <span>
        {checked && "✓ "}
        {label}
        {about && <span className="about">{about}</span>}
      </span>
    </button>
  );
}

/**
 * Serves as a sub-page's heading and as the way back in one row.
 */
function Back({ title, onBack }: { title: string; onBack(): void }) {
  return (
    <MenuItem className="menu-item back" onClick={onBack}>
      <PixelIcon name="back" scale={1} />
      {title}
    </MenuItem>
  );
}

interface PageProps {
  info: AgentInfo;
  actions: AgentActions;
  /**
   * Swaps the page and leaves the menu open.
   */
  go(page: Page): void;
  /** Closes the menu, then acts. */
  act(action: () => void): () => void;
}

/**
 * The title is used twice: drawn as the heading, and given as the group's name to assistive
 * technology.
 */
function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div role="group" aria-label={title}>
      <div className="menu-head">{title}</div>
      {children}
    </div>
  );
}

/**
 * An entry whose optional action is missing is left out, while one that has to wait is disabled
 * with the reason in its tooltip. The checks on can compare with false, so a missing can, or a
 * missing flag in it, counts as allowed. A sleepBlock of any text both disables "Put to sleep" and
 * explains it. Rename and Group come as a pair: without either action the whole "Manage" group
 * goes, the role entry included.
 */
function Main({ info, actions, go, act }: PageProps) {
  const { branch, can, started, canSwitch, handbook = "CLAUDE.md" } = info;
  // These are passed on as bare functions, so none of them may rely on being called as a method of
  // actions.
  const { askReview, memory, handoff, rename, group, remove } = actions;
  const cloneHint = started ? "Fork this chat into a new branch" : "Nothing to copy until the conversation has started";
  return (
    <>
      <div className="menu-tiles">
        {branch && askReview && (
          <Entry
            tile
            icon="search"
            label="Review"
            title="Ask a peer to look at the branch"
            onPick={() => go("review")}
          />
        )}
        {can?.clone !== false && actions.clone && (
          <Entry tile icon="clone" label="Clone" title={cloneHint} disabled={!started} onPick={() => go("clone")} />
        )}
        {branch && <Entry tile icon="library" label="Handbook" title={handbook} onPick={act(actions.handbook)} />}
        {memory && (
          <Entry
            tile
            icon="memory"
            label="Memory"
            title="Notes every agent in this project shares"
            onPick={act(memory)}
          />
        )}
      </div>
      {branch && handoff && (
        <Group title="Hand over">
          <Entry icon="handoff" label="Hand off…" about="Give this branch to another agent" onPick={act(handoff)} />
        </Group>
      )}
      {rename && group && (
        <Group title="Manage">
          <Entry icon="pencil" label="Rename" onPick={act(rename)} />
          {can?.changeRole !== false && (
            <Entry
              icon="tag"
              label="Change role…"
              about={`Now: ${info.role || "no role"}`}
              title={canSwitch ? undefined : "Wait until it finishes its turn"}
              disabled={!canSwitch}
              onPick={() => go("role")}
            />
          )}
          <Entry icon="grid" label="Group…" about="A label to group it under in the list" onPick={act(group)} />
        </Group>
      )}
      <Group title="Session">
        {!info.asleep && (
          <Entry
            icon="moon"
            label="Put to sleep"
            about="Stop it; Wake starts it again"
            title={info.sleepBlock}
            disabled={info.sleepBlock !== undefined}
            onPick={act(actions.sleep)}
          />
        )}
        <Entry
          icon="reload"
          label="Restart agent"
          about="Same conversation, fresh program"
          onPick={act(actions.restart)}
        />
        {remove && <Entry icon="cross" label="Remove agent" bad onPick={act(remove)} />}
      </Group>
    </>
  );
}

/**
 * Each row passes a reviewer's id to askReview, and the last passes the word "new" instead. With
 * no reviewers, that last row is the only one besides the way back.
 */
function Review({ actions: { reviewers, askReview }, go, act }: PageProps) {
  return (
    <>
      <Back title="Review" onBack={() => go("main")} />
      {reviewers.map(({ id, name }) => (
        <Entry key={id} label={`Ask ${name}`} onPick={act(() => askReview?.(id))} />
      ))}
      <Entry icon="plus" label="Hire a new reviewer" onPick={act(() => askReview?.("new"))} />
    </>
  );
}

function ChangeRole({ info, actions, go, act }: PageProps) {
  // Picking the role already held only closes the menu. Having no role counts as "": with
  // info.role undefined, "No role" compares "" with "" and setRole isn't called, while from
  // "Tester" it differs and setRole(null) runs. Roles are compared by title, as that is what
  // info.role is matched with throughout this page.
  const pick = (title: string, choose: () => void) => act(() => title !== (info.role ?? "") && choose());
  return (
    <>
      <Back title="Change role" onBack={() => go("main")} />
      <Entry label="No role" about="normal agent" checked={!info.role} onPick={pick("", () => actions.setRole(null))} />
      {actions.roles.map((role) => (
        <Entry
          key={role.id}
          label={role.title}
          title={role.blurb}
          checked={role.title === info.role}
          onPick={pick(role.title, () => actions.setRole(role))}
        />
      ))}
    </>
  );
}

/**
 * "Same model" calls clone without an argument, and the other rows pass the model's value. Entries
 * with an empty value are left out, since they name no model to pass.
 */
function Clone({ info, actions, go, act }: PageProps) {
  return (
    <>
      <Back title="Clone into a new branch" onBack={() => go("main")} />
      <Entry label="Same model" onPick={act(() => actions.clone?.())} />
      {modelsOf(info)
        .filter(({ value }) => value)
        .map(({ value, label }) => (
          <Entry key={value} label={label} onPick={act(() => actions.clone?.(value))} />
        ))}
    </>
  );
}

const PAGES = { main: Main, review: Review, role: ChangeRole, clone: Clone };

export function MoreMenu({ info, actions }: { info: AgentInfo; actions: AgentActions }) {
  // The state setter is itself the go that the pages receive. The page is also the key of the div
  // around them, so a change of page mounts a new element and the withKeyboard ref runs again for
  // it.
  const [page, go] = useState<Page>("main");
  // The capital matters: JSX would take a lower-case name for an HTML tag.
  const Shown = PAGES[page];
  return (
    <DropMenu
      label="More actions"
      hint="Review, clone, handbook and more"
      className="icon-btn"
      place="drop above end more"
      button={<PixelIcon name="dots" />}
      onOpen={() => go("main")}
    >
      {(close) => (
        <div key={page} ref={withKeyboard}>
          <Shown
            info={info}
            actions={actions}
            go={go}
            act={(action) => () => {
              close();
              action();
            }}
          />
        </div>
      )}
    </DropMenu>
  );
}
