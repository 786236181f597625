// Checks of what a model wrote: its JSON, and whether its facts come from what it was given.
export { contractFor, type OutputContract } from './contracts.ts'
export { extractJson, extractModelJson } from './extractJson.ts'
export { checkInventedSpecifics, type Review, reviewOutput, reviewProse } from './grounding.ts'
export {
  GROUNDING_RULE,
  GROUNDING_RULE_ANSWER,
  GROUNDING_RULE_ANSWER_SMALL,
  GROUNDING_RULE_SMALL,
  isContentWriting,
  SHEET_DATA_RULE,
  suppliedText,
  withSmallRule,
} from './rules.ts'
export { parseStructured, type StructuredResult, salvageTruncated } from './structured.ts'
