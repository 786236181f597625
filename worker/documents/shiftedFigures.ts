// Raised and lowered figures, where all words stand on one line: "10³" would be 103.

const PLAIN = '0123456789+-=()'
const [RAISED, LOWERED] = ['⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾', '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎']

/** `shift`: above 0 for raised words, below 0 for lowered ones. Letters have no such signs and stay. */
export function shiftedFigures(text: string, shift: number): string {
  const signs = shift > 0 ? RAISED : LOWERED
  return shift && [...text].every((sign) => PLAIN.includes(sign)) ? text.replace(/./g, (sign) => signs[PLAIN.indexOf(sign)] ?? sign) : text
}
