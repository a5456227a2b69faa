/*
 * The toolbar over an agent's page: moving through its history, the address field, picking an
 * element, opening the page outside and choosing a size. `AddressBar` keeps no state; it derives
 * its buttons from the preview state and reports picking and size to its parent. `Address` holds
 * what is typed apart from where the page is, because the page may move while someone is typing.
 * Focus, keys, submit and blur each rewrite that state, and the field's text is derived from it.
 */
import { type FormEvent, useId, useLayoutEffect, useRef, useState } from "react";
import type { DevServer } from "../../shared/devServer";
import type { PreviewState } from "../../shared/preview";
import { Field } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { withKeyboard, writeOver } from "../ui/keyboard";
import { isPressed } from "../ui/press";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { loadPage, loadTyped, pageName, shortAddress } from "./page";
import { DEVICES, type Device } from "./sight";

interface AddressProps {
  agentId: string;
  url: string;
  servers: readonly DevServer[];
}

/**
 * Updates replace the whole object, so a field left out is dropped. An undefined `typed` shows the
 * page's name, while an empty string is a field that was cleared by hand and stays empty.
 */
interface Shown {
  typed?: string;
  /** The page is there, or called off. */
  isLoaded?: boolean;
  /** Where the page was when the person came to the field: what they are about to type over stays in its place. */
  held?: string;
}

/** Shows where the page is; what is being typed there stays, wherever the page goes. */
function Address({ agentId, url: now, servers }: AddressProps) {
  const [{ typed, held }, setShown] = useState<Shown>({});
  // The held address wins over the page's own until it is dropped, by a submit or by leaving the
  // field.
  const url = held ?? now;
  // Can be called again and again: once A is held, `url` is A even if the page has gone on to B,
  // so A is written again. With no address yet, the typed text is held instead.
  const hold = () => setShown((shown) => ({ ...shown, held: url || shown.typed }));
  const list = useId();
  const field = useRef<HTMLInputElement>(null);
  const shown = typed ?? pageName(url);
  // An agent may have opened the tab: Enter would load the page anew under its hands.
  useLayoutEffect(() => (isPressed() ? withKeyboard(field.current) : undefined), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next address is typed over the name of the page that came
  useLayoutEffect(() => {
    // While something is typed, `shown` changes with each key, and the text must not be touched
    // then.
    if (typed === undefined && document.activeElement === field.current) writeOver(field.current);
  }, [shown]);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    writeOver(field.current);
    // Drops `held`, so that the field follows the page again. Blank text counts as nothing typed
    // and brings back the page's name.
    setShown({ typed: typed?.trim() ? typed : undefined });
    // Nothing was typed: Enter loads the address the field shows, which may be the held one and
    // not where the page is by now.
    if (typed === undefined && url) return void loadPage(agentId, url);
    if (!typed?.trim()) return;
    void run(async () => {
      // If this fails, the update below is not reached and the typed text stays. Afterwards, text
      // that has changed is left alone; if the person is back in the field, the text is only
      // marked as loaded, and blur removes it.
      await loadTyped(agentId, typed);
      // While it loaded, the next address may have been begun, or the person come back to this one.
      setShown((shown) => (shown.typed !== typed ? shown : shown.held ? { ...shown, isLoaded: true } : {}));
    });
  };
  return (
    <form className="address" onSubmit={submit}>
      <Field
        ref={field}
        aria-label="Address"
        placeholder="Address, port or file"
        spellCheck={false}
        autoComplete="off"
        list={list}
        value={shown}
        onFocus={(event) => {
          hold();
          event.currentTarget.select();
        }}
        onBlur={() => setShown(({ typed, isLoaded }) => ({ typed: isLoaded ? undefined : typed }))}
        onMouseDown={hold}
        onChange={(typed) => setShown(({ held }) => ({ typed, held }))}
        onKeyDown={(event) => {
          // Focus alone is not enough: a submit drops `held` while the cursor stays in the field,
          // and no new focus event follows.
          hold();
          // With nothing typed, Escape keeps its usual effect.
          if (event.key !== "Escape" || typed === undefined) return;
          event.preventDefault();
          // Holds where the page is now, not the older held address. An empty one becomes
          // undefined, since `held ?? now` would stick to an empty string and hide a page that
          // comes later.
          setShown({ held: now || undefined });
        }}
      />
      <datalist id={list}>
        {servers.map((server) => (
          <option key={server.port} value={server.url}>
            {shortAddress(server.url)}
          </option>
        ))}
      </datalist>
    </form>
  );
}

interface BarProps extends Omit<AddressProps, "url"> {
  state?: PreviewState;
  device: Device;
  onDevice(device: Device): void;
  picking: boolean;
  onPicking(on: boolean): void;
}

export function AddressBar({ agentId, state, servers, device, onDevice, picking, onPicking }: BarProps) {
  // Without a state or an address this is empty, which disables picking and opening outside. The
  // reload button stays usable while loading, as it is the stop button then.
  const url = state?.url ?? "";
  const loading = state?.loading === true;
  // Returns the click handler, so the click event doesn't reach `movePreview`.
  const move = (where: "back" | "forward" | "reload" | "stop") => () => qm.movePreview(agentId, where);
  return (
    <div className="ruled across web-bar" role="toolbar" aria-label="Page">
      <IconButton icon="back" label="Back" disabled={!state?.canGoBack} onClick={move("back")} />
      <IconButton icon="forward" label="Forward" disabled={!state?.canGoForward} onClick={move("forward")} />
      <IconButton
        icon={loading ? "cross" : "reload"}
        label={loading ? "Stop loading" : "Reload"}
        tip={loading ? "Stop loading" : "Load the page again"}
        disabled={!url && !loading}
        onClick={move(loading ? "stop" : "reload")}
      />
      <Address agentId={agentId} url={url} servers={servers} />
      <IconButton
        icon="pointer"
        label="Pick an element"
        tip="Put a part of the page into your message"
        disabled={!url}
        pressed={picking}
        onClick={() => onPicking(!picking)}
      />
      <IconButton
        icon="external"
        label="Open outside"
        tip="Open the page in your own browser"
        disabled={!url}
        onClick={() => void run(() => qm.openExternal(url))}
      />
      <span className="web-sizes" role="group" aria-label="Size">
        {DEVICES.map((one) => (
          <IconButton
            key={one.id}
            icon={one.icon}
            label={one.label}
            tip={one.tip}
            pressed={one.id === device.id}
            onClick={() => onDevice(one)}
          />
        ))}
      </span>
    </div>
  );
}
