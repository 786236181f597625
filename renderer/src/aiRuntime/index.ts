// AI as every screen sees it: where it runs, who answered, which model.
export { AiMark } from './AiMark.tsx'
export { AiRouteNote } from './AiRouteNote.tsx'
export { MODEL_CHOICES, type ModelChoice, useModelChoice } from './modelChoice.ts'
export { RelatedThingsList } from './RelatedThingsList.tsx'
export { RequestSources, useRequestSources } from './RequestSources.tsx'
export { useAiStatusStore, useAiWarmingUp, useLocalAiStatusStore, useLocalEngineStore } from './status.ts'
export { tellWhatToCheck } from './toCheck.ts'
