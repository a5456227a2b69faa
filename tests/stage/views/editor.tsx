import { useEffect, useRef } from "react";
import { loadWidget } from "../../../src/renderer/code/editor/load";
import { editorOptions, foldOptions } from "../../../src/renderer/code/editor/options";
import type { Scene } from "../stage";

const before = `import { round } from "./money";

export function total(lines: Line[], tax: number): number {
  const net = lines.map((line) => round(line.price * line.off));
  return sum(net) + round(sum(net) * tax);
}
`;
const after = before
  .replace("round(line.price * line.off)", "line.price * line.off")
  .replace("sum(net) + round(sum(net) * tax)", "round(sum(net) * (1 + tax))");

type Widget = Awaited<ReturnType<typeof loadWidget>>;

function Editor({ make }: { make(widget: Widget, element: HTMLElement): { dispose(): void } }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    let made: { dispose(): void } | undefined;
    void loadWidget().then((widget) => {
      made = make(widget, box.current!);
    });
    return () => made?.dispose();
  }, [make]);
  return <div ref={box} style={{ height: 320, margin: 24 }} />;
}

const edit = ({ monaco, languageFor }: Widget, element: HTMLElement) =>
  monaco.editor.create(element, { ...editorOptions, value: before, language: languageFor("src/cart/total.ts") });

const diff = ({ monaco, languageFor }: Widget, element: HTMLElement) => {
  const made = monaco.editor.createDiffEditor(element, {
    ...editorOptions,
    ...foldOptions({ fold: true, context: 3 }),
    renderSideBySide: false,
    readOnly: true,
  });
  const model = (text: string) => monaco.editor.createModel(text, languageFor("total.ts"));
  made.setModel({ original: model(before), modified: model(after) });
  return made;
};

export const scenes: Record<string, Scene> = {
  both: {
    view: () => (
      <>
        <Editor make={edit} />
        <Editor make={diff} />
      </>
    ),
  },
};
