// How questions and texts are compared by their words and by their meaning.
export * from './meaning.ts'
export { chunkPassageText, makeTermSnippet, PASSAGE_GAP, PASSAGE_TEXT_CAP, scoreHay, selectPassages, snippetFor } from './passages.ts'
export * from './sources.ts'
export { matcherFor, queryTerms, termMatches, termVariants } from './terms.ts'
