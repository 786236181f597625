const WORDS: Readonly<Record<string, string>> = { sheet: 'spreadsheet', slides: 'deck', map: 'diagram', design: 'design', draw: 'drawing' }

/** What a document of that type is called in a sentence. */
export const documentWord = (docType: string): string => (Object.hasOwn(WORDS, docType) && WORDS[docType]) || 'document'
