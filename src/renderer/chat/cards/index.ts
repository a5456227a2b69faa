// The cards that the conversation is made of.
export { Code, type CodeProps } from "../../text/code/Code";
export { Markdown, type MarkdownProps } from "../../text/markdown/Markdown";
export { Lightbox, type LightboxProps } from "../../text/pictures/Lightbox";
export {
  Gallery,
  type GalleryPicture,
  type GalleryProps,
  Picture,
  type PictureProps,
  type PictureSet,
  type ShowPicture,
} from "../../text/pictures/pictures";
export { StepGroupView, type StepGroupViewProps } from "./StepGroupView";
export { ToolCard, type ToolCardProps } from "./tools/ToolCard";
