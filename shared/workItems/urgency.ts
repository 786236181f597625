// How urgent an item is, in words. "normal" is stored as null.
export const URGENCIES = [
  { value: 'low', label: 'Low' },
  { value: 'normal', label: 'Normal' },
  { value: 'high', label: 'High' },
  { value: 'urgent', label: 'Urgent' },
] as const

/** null for an item of normal urgency; a word from elsewhere stands for itself. */
export const urgencyLabel = (urgency: string | null | undefined): string | null =>
  !urgency || urgency === 'normal' ? null : (URGENCIES.find(({ value }) => value === urgency)?.label ?? urgency)
