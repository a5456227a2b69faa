/*
 * Plugs forms into the chat: code blocks in the form language go to FormBlock, messages that parse
 * as an answer go to AnswerCard, and Reads draws nothing but passes the conversation's rows to
 * readForms whenever they change.
 */
import { useLayoutEffect } from "react";
import { parseFormAnswer } from "../../shared/formAnswer";
import type { ReadAlong } from "../chat/parts";
import type { View } from "../state/views";
import { AnswerCard, copiedAnswer } from "./AnswerCard";
import { FormBlock } from "./FormBlock";
import { LANGUAGE, readForms } from "./forms";

function Reads({ agentId, rows, whole }: ReadAlong) {
  // Before the replies are seen: a form that is answered never looks open.
  useLayoutEffect(() => readForms({ agentId, rows, whole }), [agentId, rows, whole]);
  return null;
}

export const forms: View = {
  blocks: { [LANGUAGE]: FormBlock },
  chat: {
    Reads,
    message: { is: (text) => parseFormAnswer(text) !== undefined, Card: AnswerCard, copied: copiedAnswer },
  },
};
