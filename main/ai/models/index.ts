// Models for this device: which one suits the computer, where it lies, and how it gets here.
export { downloadModels } from './download.ts'
export { fetchModelFile } from './fetchFile.ts'
export { removeModel } from './files.ts'
export { downloadBase, modelsFolder, shippedFolder } from './folders.ts'
export { freeDiskBytes } from './freeSpace.ts'
export { ensureVerified, locate, tierReadiness } from './locate.ts'
export { keepModelsOfBundle } from './preserve.ts'
export { type LocalModelTier, memoryGB, modelCatalogue, recommendTier, replaceCatalogue, tierById, tierFor } from './tiers.ts'
