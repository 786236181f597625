// The workspace's content as text for the AI.
export { DOC_TEXT_CAP, extractDocText, FAR, loadFormulas, WITH_FORMULAS } from './documentText.ts'
export { isDeskOfSeveral, isNamedForAll, isReadForAll, isTaskForAll, isWidgetForAll, namesForAllIn, readFor } from './forAll.ts'
export {
  type MentionResolution,
  mentionedDeskIds,
  mentionKindLabel,
  reportResolutions,
  resolveMentions,
  resolveOne,
} from './mentions.ts'
export { mainWidgetResolvers } from './resolvers.ts'
export { readShortDocument, shortDocument } from './shortDocument.ts'
export { resolveWidgetInputs, widgetActionScope, wiredText } from './widgetInputs.ts'
