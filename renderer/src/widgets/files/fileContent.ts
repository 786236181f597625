// What a file widget holds, and the size that shows a picture best.
export type FileContent = { kind: 'empty' } | { kind: 'link'; address: string } | { kind: 'stored'; id: string }

export function readFileContent(content: string): FileContent {
  const text = content.trim()
  if (!text) return { kind: 'empty' }
  return /^https?:\/\//i.test(text) ? { kind: 'link', address: text } : { kind: 'stored', id: text.replace(/^zv-file:\/\//, '') }
}

/** The name of the site, or the address itself when it names none. */
export const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : address)

export const asWebAddress = (typed: string): string => (/^https?:\/\//i.test(typed.trim()) ? typed.trim() : `https://${typed.trim()}`)

const AREA = 480 * 320
const HEADER = 32
const LARGEST = { width: 800, height: 600 }

/** Every picture gets the same area, in its own proportions. */
export function pictureFit(width: number, height: number): { width: number; height: number } | null {
  if (!(width > 0 && height > 0)) return null
  const fitted = Math.round(Math.sqrt(AREA / (width / height)))
  return {
    width: Math.min(LARGEST.width, Math.round((fitted * width) / height)),
    height: Math.min(LARGEST.height, fitted) + HEADER,
  }
}
