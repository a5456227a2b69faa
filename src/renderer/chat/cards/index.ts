// The cards that the conversation is made of.
export { Code, type CodeProps } from "./code/Code";
export { Lightbox, type LightboxProps } from "./Lightbox";
export { Markdown, type MarkdownProps } from "./markdown/Markdown";
export {
  Gallery,
  type GalleryPicture,
  type GalleryProps,
  Picture,
  type PictureProps,
  type PictureSet,
  type ShowPicture,
} from "./pictures";
export { StepGroupView, type StepGroupViewProps } from "./StepGroupView";
export { groupSteps } from "./steps";
export { ToolCard, type ToolCardProps } from "./tools/ToolCard";
