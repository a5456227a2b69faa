import { type ComponentType, lazy, Suspense, useState } from "react";

const loaders: (() => Promise<unknown>)[] = [];

/**
 * A view whose code loads apart from the window's first screen, which stands sooner without it. Once the code is there
 * the view is drawn at once, like any other.
 */
export function late<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  let loading: Promise<{ default: ComponentType<Props> }> | undefined;
  const start = () => {
    loading ??= load().then((view) => {
      loaded = view;
      return { default: view };
    });
    return loading;
  };
  loaders.push(start);
  const Waiting = lazy(start) as unknown as ComponentType<Props>;
  // biome-ignore lint/correctness/noComponentHookFactories: made once for each view, where its module begins
  return function Late(props: Props) {
    // One that began to wait stays what it is: another component would begin with nothing.
    const [View] = useState(() => loaded ?? Waiting);
    return (
      <Suspense>
        <View {...props} />
      </Suspense>
    );
  };
}

/** Loads the code of all late views, so that nobody waits for it; one by one, since all at once would hold up the page. */
export async function loadLateViews(): Promise<void> {
  for (const load of [...loaders]) await load().catch(() => {});
}
