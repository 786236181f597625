// Passages of the workspace that answer a question.
export { chunkSearchChats, chunkSearchDocuments, chunkSearchFiles, chunkSearchWidgets, scoreOfPlace } from './chunkSearches.ts'
export { documentScopeText, pickDocumentPassages } from './documentScope.ts'
export { passageSearchDocuments, relatedDocuments, semanticSearchDocuments } from './documents.ts'
