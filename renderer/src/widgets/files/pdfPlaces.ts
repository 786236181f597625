// Where one was in each PDF: the full view opens there, and so does whoever comes back to the desk, also tomorrow.
import { isObject } from '../../../../shared/records/common.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

interface PdfPlace {
  /** How far down, as a part of the whole: pages are as wide as there is room. */
  part: number
  zoom: number
}
const KEY = 'zv.pdf.places'
const MOST_PLACES = 200

function read(): [string, PdfPlace][] {
  const stored = readStored(KEY)
  return Object.entries(isObject(stored) ? stored : {}).flatMap(([fileId, place]): [string, PdfPlace][] =>
    isObject(place) && typeof place.part === 'number' && typeof place.zoom === 'number' ? [[fileId, place as unknown as PdfPlace]] : [],
  )
}
const places = new Map(read())
onFlush(() => writeStored(KEY, Object.fromEntries([...places].slice(-MOST_PLACES))))

export const placeIn = (fileId: string): PdfPlace => places.get(fileId) ?? { part: 0, zoom: 1 }
export function keepPlace(fileId: string, place: PdfPlace): void {
  // The latest stands last, and is forgotten last.
  places.delete(fileId)
  places.set(fileId, place)
}
