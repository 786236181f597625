const sentences = new Intl.Segmenter(undefined, { granularity: 'sentence' })
/** With where each begins; "4.20 m" ends none. */
export const sentencesOf = (text: string): Intl.SegmentData[] => [...sentences.segment(text)]
