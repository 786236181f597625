// What searches know of meanings: how near a question is to things of the workspace. Whoever has an embedding model
// installs it here; until then every search goes by words alone.
export { forgetMeanings } from './kept.ts'

import type { MeaningType } from './kept.ts'

export type { MeaningType }

export interface Meanings {
  /** The cosine of the question and each thing of this type, by id; null when no model answers. Asked again for the same question, it is quick. */
  nearness(question: string, type: MeaningType): Promise<ReadonlyMap<string, number> | null>
  /** The same for texts that are not stored, in their order; at most 16 of them reach the model at once. */
  nearnessOfTexts(question: string, texts: readonly string[]): Promise<readonly (number | null)[] | null>
  /** Whether the active organisation has anything of this type whose meaning is known. */
  isActive(type: MeaningType): boolean
  /** Reads what is new or was changed. */
  refresh(type: MeaningType, force?: boolean): Promise<Refreshed>
}
export interface Refreshed {
  embedded: number
  /** Why it ended early. */
  reason?: string
}

const NONE: Meanings = {
  nearness: async () => null,
  nearnessOfTexts: async () => null,
  isActive: () => false,
  refresh: async () => ({ embedded: 0, reason: 'There is no model on this device that reads meanings.' }),
}
let installed = NONE

export const meanings = (): Meanings => installed
export function setMeanings(given: Meanings | null): void {
  installed = given ?? NONE
}
