/*
 * Draws a form from a reply's text as live fields, or leaves the code block as it is. FormBlock
 * looks the form up in the store, picks the data to show and decides whether it is locked.
 * A2uiView draws the components from "root" down, and what the person types or presses goes back
 * through onSet and onPress into the store's functions.
 */
import { type ReactNode, useContext, useMemo } from "react";
import { SayContext } from "../chat/say";
import type { BlockProps } from "../text/markdown/blocks";
import { answeredData, withoutSecrets } from "./answer";
import { draftOf, filledIn, fillIn, nameOf, press, useForms } from "./forms";
import { Piece } from "./Piece";
import { type A2uiSurface, type Data, parseSurface, pathOf } from "./surface";
import "./forms.css";

interface A2uiViewProps {
  surface: A2uiSurface;
  data: Data;
  /** Nothing in it can be changed any more. */
  locked: boolean;
  sent?: string;
  /** Why it can't be answered now. */
  note?: string;
  onSet(path: string, value: unknown): void;
  onPress(buttonId: string): void;
}

function A2uiView({ surface, data, locked, sent, note, onSet, onPress }: A2uiViewProps) {
  const set = (binding: unknown, value: unknown) => {
    const path = pathOf(binding);
    if (path) onSet(path, value);
  };
  // Each Piece gets this function to draw its own children, so the whole tree unfolds from one
  // call. An id without a component draws nothing.
  const draw = (id: string): ReactNode => {
    const component = surface.components.get(id);
    return component && <Piece component={component} data={data} draw={draw} set={set} press={onPress} sent={sent} />;
  };
  return (
    <fieldset className="form" aria-label={sent && locked ? "Form, answered" : "Form"} disabled={locked}>
      {draw("root")}
      {note && (
        <p className="note form-note" role="status">
          {note}
        </p>
      )}
    </fieldset>
  );
}

/** A form in a reply. Where nobody can answer it, the block stays code. */
export function FormBlock({ text, agentId, reply, place, code }: BlockProps) {
  const say = useContext(SayContext);
  const surface = useMemo(() => parseSurface(text), [text]);
  const name = useMemo(() => nameOf(reply, text), [reply, text]);
  const known = useForms(({ chats }) => chats[agentId]?.forms.has(name));
  const answer = useForms(({ chats }) => chats[agentId]?.forms.get(name)?.answer);
  const replaced = useForms(({ chats }) => chats[agentId]?.forms.get(name)?.replaced) ?? false;
  // The draft goes by the block's place, while the form and its answer go by the name made from
  // reply and text.
  const key = `${agentId}/${place}`;
  const draft = useForms((all) => draftOf(all, key));
  const sending = draft.sending !== undefined;
  // Its answer stands in the chat at once, but may still come back.
  const taken = sending ? undefined : answer;
  // Until an answer is taken, the fields show the draft, also while it is being sent. Afterwards
  // they are filled from the answer, with hidden fields masked.
  const data = useMemo(() => {
    if (!surface) return {};
    return taken ? answeredData(surface, withoutSecrets(surface, taken)) : filledIn(surface, draft);
  }, [surface, taken, draft]);
  // This has to stay below the hooks, which must run in the same order on each render.
  if (!surface || !known || !say) return code;
  return (
    <A2uiView
      surface={surface}
      data={data}
      locked={taken !== undefined || replaced}
      sent={draft.sending ?? taken?.sourceComponentId}
      note={sending ? "Sending…" : replaced ? "The form further down has taken its place." : undefined}
      onSet={(path, value) => fillIn(key, path, value)}
      onPress={(buttonId) => void press(key, surface, buttonId, say)}
    />
  );
}
