/*
 * Has code blocks marked mermaid shown by DiagramBlock.
 */
import type { View } from "../state/views";
import { DiagramBlock } from "./DiagramBlock";

export const diagrams: View = { blocks: { mermaid: DiagramBlock } };
