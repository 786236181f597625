// Documents that several people write in at once. Load it when one is first needed: it brings the library for shared documents with it.
export { useDocCollabStore } from './docCollabStore.ts'
export { firstUpdate, isLiveOfficeKind, LiveDocument } from './liveDocument.ts'
export { liveSchema } from './liveSchema.ts'
export { liveCarets, liveText, seedLiveText, textOf } from './liveText.ts'
export * from './service.ts'
export { takeNewerText } from './takeNewerText.ts'
export { useLiveComments } from './useLiveComments.ts'
