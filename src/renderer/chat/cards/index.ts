// The cards that the conversation is made of.
export { Code, type CodeProps } from "./Code";
export { Markdown, type MarkdownProps } from "./Markdown";
export {
  Gallery,
  type GalleryPicture,
  type GalleryProps,
  Lightbox,
  type LightboxProps,
  Picture,
  type PictureProps,
  type PictureSet,
  type ShowPicture,
} from "./pictures";
export { StepGroupView, type StepGroupViewProps } from "./StepGroupView";
export { groupSteps } from "./steps";
export { ToolCard, type ToolCardProps } from "./ToolCard";
