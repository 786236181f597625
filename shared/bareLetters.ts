// Letters that are no others with a mark, but are typed so where a keyboard lacks them: "strasse" finds "Straße", "lodz" finds "Łódź".
const BARE: Readonly<Record<string, string>> = { ß: 'ss', ł: 'l', ø: 'o', đ: 'd', ı: 'i', æ: 'ae', œ: 'oe' }

/** Of a text in small letters. */
export const bareLetters = (text: string): string => text.replace(/[ßłøđıæœ]/g, (letter) => BARE[letter] ?? letter)
