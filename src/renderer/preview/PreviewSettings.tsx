/*
 * The settings section for the agents' pages: three switches, and below them the list of sites
 * with a way to clear them. `Sites` loads its list through `follow` and doesn't change it after
 * clearing. A cleared site therefore leaves the list when the list is loaded again.
 */
import { useContext, useEffect, useState } from "react";
import type { PreviewSite } from "../../shared/preview";
import { counted } from "../../shared/words";
import { Flag } from "../state/Flag";
import { follow } from "../state/follow";
import { AskContext } from "../ui/AskContext";
import { QuietButton, SmallButton } from "../ui/Controls";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import "./preview.css";

/**
 * The third value of `allowed`, null, has no entry: it stands for no answer, and the list shows
 * none.
 */
const ANSWERS = new Map([
  [true, "Allowed"],
  [false, "Refused"],
]);

/** The sites that the agents' pages were on, with what they keep here. */
function Sites() {
  // Undefined until the first list arrives, which is different from an empty list.
  const [sites, setSites] = useState<PreviewSite[]>();
  const ask = useContext(AskContext);
  // The loader and the subscription go in together, and what `follow` returns is handed to the
  // effect as its cleanup.
  useEffect(() => follow(async () => setSites(await qm.previewSites()), qm.onSites), []);

  // Without an argument it clears all sites. The buttons therefore call it inside an arrow
  // function; passed directly, it would take the click event for a site.
  const clear = (one?: PreviewSite) =>
    run(async () => {
      // The part about being asked again is left out just for a single site whose `allowed` is
      // null. For all sites `one?.allowed` is undefined, not null, so the sentence stays in.
      const sure = await ask({
        title: one ? `Clear ${one.site}?` : "Clear all sites?",
        // About servers on this computer nobody is asked.
        body: `You are signed out there, for all agents${one?.allowed === null ? "" : ", and asked again before it opens"}.`,
        confirm: "Clear",
        danger: true,
      });
      // Nothing is cleared before the question has been answered with yes.
      if (!sure) return;
      await (one ? qm.clearPreviewSite(one.site) : qm.clearPreviewSites());
    });

  // An empty array is truthy, so it gets past this line and shows the heading with its note. Only
  // the time before the first answer renders nothing.
  if (!sites) return null;
  return (
    <section className="setting">
      <div className="name">
        <div className="grow">
          <h4>Sites</h4>
          <small>{sites.length ? "Your answers, and what the sites keep" : "No site has kept anything yet"}</small>
        </div>
        {sites.length > 1 && <SmallButton onClick={() => clear()}>Clear all</SmallButton>}
      </div>
      {sites.length > 0 && (
        <ul className="web-sites more">
          {sites.map((one) => {
            // The note joins the parts that exist: a site with an answer and no cookies shows just
            // the answer, and one with neither shows an empty note, as zero cookies count as
            // nothing to tell.
            const { site, allowed, cookies } = one;
            return (
              <li className="across" key={site}>
                <span className="cut grow" title={site}>
                  {site}
                </span>
                <span className="note">
                  {[
                    allowed === null ? undefined : ANSWERS.get(allowed),
                    cookies ? counted(cookies, "cookie") : undefined,
                  ]
                    .filter(Boolean)
                    .join(" · ")}
                </span>
                <QuietButton aria-label={`Clear ${site}`} onClick={() => clear(one)}>
                  Clear
                </QuietButton>
              </li>
            );
          })}
        </ul>
      )}
    </section>
  );
}

export function PreviewSettings() {
  return (
    <>
      <h3>Preview</h3>
      <p>Each agent has a page of its own, which you see in its Preview tab.</p>
      <Flag
        of="agentBrowser"
        name="Let agents use their page"
        about="With a browser tool they click and look at it themselves, on your sign-ins there"
      />
      <Flag
        of="openPreviewOnBrowse"
        name="Show the page when an agent starts to browse"
        about="The Preview tab of the agent you are looking at opens by itself"
      />
      <Flag
        of="openPagesInApp"
        name="Show pages that agents open"
        about="A web page or PDF that an agent opens in a browser shows in its Preview, too"
      />
      <Sites />
    </>
  );
}
