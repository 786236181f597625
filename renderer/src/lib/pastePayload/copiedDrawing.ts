// Objects of a drawing are copied as one item with their vectors and a picture, for other programs. The browser hands our own form of
// that item to no paste event, so this window knows it again by the picture: by its exact size in bytes.
let last: { size: number; json: string } | null = null

/** Called when the clipboard has taken them. */
export async function noteCopiedDrawing(json: string): Promise<void> {
  last = null
  try {
    for (const item of await navigator.clipboard.read()) {
      if (!item.types.includes('image/png')) continue
      const { size } = await item.getType('image/png')
      last = { size, json }
    }
  } catch {
    // Where it may not be read, the picture itself is pasted.
  }
}

/** The objects behind a pasted picture, when they were copied here last. */
export function copiedDrawingIn({ files, types }: DataTransfer): string {
  const [picture, another] = files
  if (!last || another || picture?.type !== 'image/png' || !types.includes('image/svg+xml')) return ''
  return picture.size === last.size ? last.json : ''
}
