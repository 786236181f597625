// What the core and the processes that turn speech into text say to each other.
export type SpeechModel = 'tiny' | 'base'
export interface SpeechChunk {
  /** Seconds; the last one may have no end. */
  timestamp?: [number | null, number | null]
  text?: string
}
export interface SpeechText {
  text?: string
  chunks?: SpeechChunk[]
}
/** Each has an `id` of its own beside it. */
export type SpeechRequest = { type: 'load' } | { type: 'transcribe'; samples: Float32Array }
export interface SpeechSetup {
  model: SpeechModel
  /** Where the model's files are kept. */
  cacheFolder: string
  /** Another place than usual to fetch them from. */
  host?: string
}
