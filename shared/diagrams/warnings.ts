// What an importer could not carry over, as sentences for the user.
export const MOST_WARNINGS = 200

/** A damaged file can give thousands of warnings; nobody reads more than these. */
export function warn(warnings: string[], sentence: string): void {
  if (warnings.length < MOST_WARNINGS) warnings.push(sentence)
  else if (warnings.length === MOST_WARNINGS) warnings.push('There were more problems than can be listed here')
}
