// Claude Code's screen: pure readers of its visible rows, and drivers that press keys only after reading it.
import type { ScreenReader } from "../../provider";
import { remoteReader } from "../../shared/remote";
import { answerQuestions, showsQuestion } from "./answerQuestions";
import { parseAsk } from "./ask";
import { clearBox, readBox, stopAgents, toMainBox } from "./box";
import { answerMenu } from "./choose";
import { answerPlan, setMode } from "./drivers";
import { addDirPrompt, answerAddDir, answerTrust, trustPrompt } from "./folders";
import {
  autoUnavailable,
  checksPrompt,
  draftText,
  goesOnLater,
  goOnLaterOption,
  holdsText,
  inputReady,
  lastLine,
  looksWorking,
  readMode,
  retrying,
  saysShellMark,
  talkText,
  typedText,
} from "./input";
import { anyMenu, genericMenu, planMenu, promptWaits } from "./menus";
import { driveRewind, openRewindList } from "./rewind";
import { inRewind, rewindList } from "./rewindList";
import { isCut } from "./screenShapes";
import { btwOverlay } from "./sideQuestion";
import { inSubagent } from "./subagentView";

/**
 * Gathers the functions of the neighbouring modules into the one object through which Claude
 * Code's screen is read and driven. It holds no state: the readers judge the screen they are
 * given, and drivers such as answerTrust fetch it anew through their io. Most entries keep their
 * own name; driveAnswers is answerQuestions, and readRemote is built here from the pattern of a
 * session's address. On one screen inputReady and anyMenu are never both true, since the first
 * needs an input box and the second says no when there is one.
 */
export const claudeScreen: ScreenReader = {
  trustPrompt,
  answerTrust,
  addDirPrompt,
  answerAddDir,
  inputReady,
  checksPrompt,
  looksWorking,
  retrying,
  anyMenu,
  promptWaits,
  planMenu,
  genericMenu,
  isCut,
  answerMenu,
  answerPlan,
  parseAsk,
  showsQuestion,
  driveAnswers: answerQuestions,
  readMode,
  setMode,
  autoUnavailable,
  goesOnLater,
  goOnLaterOption,
  rewindList,
  inRewind,
  openRewindList,
  driveRewind,
  btwOverlay,
  readRemote: remoteReader(/https:\/\/claude\.ai\/code\/session_[\w-]+/),
  inSubagent,
  toMainBox,
  stopAgents,
  typedText,
  draftText,
  readBox,
  clearBox,
  holdsText,
  saysShellMark,
  lastLine,
  talkText,
};
