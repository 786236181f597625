// Shortcuts go by what a key writes. Its place tells only where it writes something else: with Alt, or in another alphabet.

/** On a French keyboard A stands where others have Q, and on a German one the minus has the place of the slash. */
const SPEAKS_FOR_ITSELF = /^[a-z+-]$/i

/** "KeyQ", "BracketLeft": where the key stands on an American keyboard. */
export const isAtPlace = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>, place: string): boolean =>
  !SPEAKS_FOR_ITSELF.test(key) && code.toLowerCase() === place.toLowerCase()
