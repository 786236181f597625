// What the bell and the navigation show.
export interface AttentionBadgeCounts {
  /** Everything open that a person or Ombrix raised; not what the system notes for itself. */
  headline: number
  byIntent: Record<string, number>
}
